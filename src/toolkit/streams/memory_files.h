// A tree of folders and files in memory, with names and times but without contents. Paths are
// absolute and use "/"; several slashes count as one, and a folder's path may end with slashes.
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

  // Return the object itself if it has this class, else null.
  virtual btkMemFile* AsFile() { return nullptr; }
  virtual btkMemDir* AsDir() { return nullptr; }

  bool IsDir() const { return isDir_; }
  const char* GetName() const { return name_.c_str(); }  // "/" for the root
  btkMemFS* GetFileSystem() const { return fileSystem_; }
  btkMemDir* GetParent() const { return parent_; }  // null for the root
  btkTime GetCreationTime() const { return created_; }
  const std::vector<btkMFSEntry*>* GetChildren();  // null for a file
  void GetFullPath(btkString* path) const;

  // Prints the entry and everything in it to standard output.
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
  // An existing entry with the same name is ignored.
  btkMemDir(btkMemDir* parent, const char* name);
  ~btkMemDir() override;
  btkMemDir* AsDir() override { return this; }

  const std::vector<btkMFSEntry*>* GetChildren() const { return &children_; }
  btkTime GetModificationTime() const { return modified_; }  // not changed by creating entries

  // Moves an entry from its old folder into this one. False if the entry is in another file system,
  // or if it contains this folder.
  bool AddChild(btkMFSEntry* entry);
  bool RemoveChild(btkMFSEntry* entry);  // also deletes it; false when it isn't in this folder

  // Follows a path, which has no slash at its start, as far as it exists. Returns the last entry
  // found; `rest` gets a "/" and the remaining path, or is empty. Returns null when a file is in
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

// A path that doesn't begin with "/" is refused: functions return null or false.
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
  // Creates missing parents, too; replaces an existing file.
  btkMemFile* CreateFile(const char* path);
  bool Remove(const char* path);  // also removes everything in a folder; the root can't be removed
  void Clear();

 private:
  btkMemDir* root_ = nullptr;
};
