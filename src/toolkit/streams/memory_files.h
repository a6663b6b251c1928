// A tree of folders and files in memory, with names and times but without contents. Paths are
// absolute and use "/"; several slashes count as one, and a folder's path may end with slashes.
// Only programs outside the repository use this header.
//
// A derived class is notified of each entry that is created or deleted. Its destructor has to call
// Clear, because the destructor of btkMemFS runs too late to notify it.
//
// A folder owns its entries. Only one thread at a time may use a file system.
#pragma once

#include <string_view>
#include <vector>

#include "toolkit/strings/string.h"
#include "toolkit/time/time.h"

class btkMemFS;
class btkMemDir;
class btkMemFile;

class btkMFSEntry {
 public:
  virtual ~btkMFSEntry() = default;
  btkMFSEntry(const btkMFSEntry&) = delete;

  // AsFile returns this object if it is a file, and AsDir if it is a folder. Otherwise they return
  // null.
  virtual btkMemFile* AsFile() { return nullptr; }
  virtual btkMemDir* AsDir() { return nullptr; }

  bool IsDir() const { return isDir_; }
  const char* GetName() const { return name_.c_str(); }  // "/" for the root
  btkMemFS* GetFileSystem() const { return fileSystem_; }
  btkMemDir* GetParent() const { return parent_; }  // null for the root
  btkTime GetCreationTime() const { return created_; }
  const std::vector<btkMFSEntry*>* GetChildren();  // null for a file
  void GetFullPath(btkString* path) const;

  // Prints this file or folder, and everything in it, to standard output.
  void Dump();

 protected:
  btkMFSEntry(btkMemFS* fileSystem, btkMemDir* parent, const char* name, bool isDir);
  void join();  // adds the entry to its folder; called when it is fully constructed

 private:
  friend btkMemDir;
  friend btkMemFile;
  void tellOfEnd();  // notifies the file system, only once

  bool isDir_;
  bool isToldOf_ = false;
  btkString name_;
  btkMemFS* fileSystem_;
  btkMemDir* parent_;
  btkTime created_;
};

class btkMemDir : public btkMFSEntry {
 public:
  // Creates a folder within `parent`. Doesn't check whether there is an entry of this name already.
  btkMemDir(btkMemDir* parent, const char* name);
  ~btkMemDir() override;
  btkMemDir* AsDir() override { return this; }

  const std::vector<btkMFSEntry*>* GetChildren() const { return &children_; }
  btkTime GetModificationTime() const { return modified_; }  // not changed by creating entries

  // Moves a file or folder from where it is into this folder. Returns false if it belongs to
  // another btkMemFS, or if it contains this folder.
  bool AddChild(btkMFSEntry* entry);
  bool RemoveChild(btkMFSEntry* entry);  // also deletes it; false when it isn't in this folder

  // Follows a path, which has no slash at its start, as far as it exists. Returns the last file or
  // folder that was found. `rest` becomes "/" and the remaining path, or is empty if everything was
  // found. Returns null when there is a file where the path needs a folder.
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

// A tree of files and folders. Paths have to begin with "/"; for others, functions return null or
// false.
class btkMemFS {
 public:
  btkMemFS() = default;
  virtual ~btkMemFS() { Clear(); }
  btkMemFS(const btkMemFS&) = delete;

  virtual void OnCreate(btkMFSEntry*) {}
  virtual void OnDelete(btkMFSEntry*) {}  // called for a folder before its contents

  static bool IsValidPath(const char* path) { return path && *path == '/'; }
  btkMemDir* GetRoot();  // created by the first call
  btkMFSEntry* Lookup(const char* path);
  btkMFSEntry* LookupPartial(const char* path, btkString* rest);  // works like btkMemDir::Resolve

  btkMemDir* MakeDir(const char* path);  // creates missing parents, too; returns an existing folder
  // Creates a file, and the folders that are missing on the way to it. Replaces an existing file.
  btkMemFile* CreateFile(const char* path);
  bool Remove(const char* path);  // also removes everything in a folder; the root can't be removed
  void Clear();

 private:
  btkMemDir* root_ = nullptr;
};
