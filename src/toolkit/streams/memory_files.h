// A tree of folders and files in memory, by absolute paths with "/": names and times, no contents. Several slashes are
// one, and a folder's path may end with some.
//
// A derived file system is told of each entry that comes and goes. Its destructor calls Clear, since the one here comes
// too late to tell it of the rest.
//
// A folder owns what is in it. One thread uses a file system at a time.
#pragma once

#include <string_view>
#include <vector>

#include "toolkit/core/time.h"
#include "toolkit/strings/string.h"

class btkMemFS;
class btkMemDir;
class btkMemFile;

class btkMFSEntry {
 public:
  virtual ~btkMFSEntry() = default;
  btkMFSEntry(const btkMFSEntry&) = delete;

  // Itself in the class that is named, null in the other.
  virtual btkMemFile* AsFile() { return nullptr; }
  virtual btkMemDir* AsDir() { return nullptr; }

  bool IsDir() const { return isDir_; }
  const char* GetName() const { return name_.c_str(); }  // "/" for the root
  btkMemFS* GetFileSystem() const { return fileSystem_; }
  btkMemDir* GetParent() const { return parent_; }  // null for the root
  btkTime GetCreationTime() const { return created_; }
  const std::vector<btkMFSEntry*>* GetChildren();  // null for a file
  void GetFullPath(btkString* path) const;

  // Prints it, with all that it holds, to standard output.
  void Dump();

 protected:
  btkMFSEntry(btkMemFS* fileSystem, btkMemDir* parent, const char* name, bool isDir);
  void join();  // its folder, when it is complete

 private:
  friend btkMemDir;
  friend btkMemFile;
  void tellOfEnd();  // the file system, once

  bool isDir_;
  bool isToldOf_ = false;
  btkString name_;
  btkMemFS* fileSystem_;
  btkMemDir* parent_;
  btkTime created_;
};

class btkMemDir : public btkMFSEntry {
 public:
  btkMemDir(btkMemDir* parent, const char* name);  // whether or not there is one of that name
  ~btkMemDir() override;
  btkMemDir* AsDir() override { return this; }

  const std::vector<btkMFSEntry*>* GetChildren() const { return &children_; }
  btkTime GetModificationTime() const {
    return modified_;
  }  // entries that are only made don't count

  // From the folder of the same file system that has it now. False for one that this folder lies in.
  bool AddChild(btkMFSEntry* entry);
  bool RemoveChild(btkMFSEntry* entry);  // and deletes it. False when it isn't here

  // The deepest entry along a path without a slash in front, and "/" with what is left of it. Null when a file is in
  // the way.
  btkMFSEntry* Resolve(const char* path, btkString* rest);

 private:
  friend btkMFSEntry;
  friend btkMemFS;
  explicit btkMemDir(btkMemFS* fileSystem);  // the root
  btkMFSEntry* find(std::string_view name) const;
  void clear();
  bool take(const btkMFSEntry* entry);

  std::vector<btkMFSEntry*> children_;
  btkTime modified_;
};

class btkMemFile : public btkMFSEntry {
 public:
  btkMemFile(btkMemDir* parent, const char* name);
  ~btkMemFile() override;
  btkMemFile* AsFile() override { return this; }
};

// A path that doesn't begin with "/" is refused everywhere: null, or false.
class btkMemFS {
 public:
  btkMemFS() = default;
  virtual ~btkMemFS() { Clear(); }
  btkMemFS(const btkMemFS&) = delete;

  virtual void OnCreate(btkMFSEntry*) {}
  virtual void OnDelete(btkMFSEntry*) {}  // a folder before what is in it

  static bool IsValidPath(const char* path) { return path && *path == '/'; }
  btkMemDir* GetRoot();  // made by the first call
  btkMFSEntry* Lookup(const char* path);
  btkMFSEntry* LookupPartial(const char* path, btkString* rest);  // as btkMemDir::Resolve

  btkMemDir* MakeDir(const char* path);      // with its parents; one that is there is fine
  btkMemFile* CreateFile(const char* path);  // likewise, in place of a file that is there
  bool Remove(const char* path);             // with all that it holds; never the root
  void Clear();

 private:
  btkMemDir* root_ = nullptr;
};
