#include "toolkit/streams/memory_files.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>
#include <utility>

// ---- Entries

btkMFSEntry::btkMFSEntry(btkMemFS* fileSystem, btkMemDir* parent, const char* name, bool isDir)
    : isDir_(isDir), name_(name), fileSystem_(fileSystem), parent_(parent) {
  btk_time_now(&created_);
}

void btkMFSEntry::join() {
  parent_->children_.push_back(this);
  try {
    fileSystem_->OnCreate(this);
  } catch (...) {  // undoes adding the entry
    parent_->take(this);
    throw;
  }
}

void btkMFSEntry::tellOfEnd() {
  if (!std::exchange(isToldOf_, true)) fileSystem_->OnDelete(this);
}

const std::vector<btkMFSEntry*>* btkMFSEntry::GetChildren() {
  btkMemDir* dir = AsDir();
  return dir ? dir->GetChildren() : nullptr;
}

void btkMFSEntry::GetFullPath(btkString* path) const {
  std::string names;
  for (const btkMFSEntry* entry = this; entry->parent_; entry = entry->parent_) {
    names.insert(0, std::string("/") + entry->GetName());
  }
  *path = names.empty() ? "/" : names.c_str();
}

void btkMFSEntry::Dump() {
  btkString path;
  GetFullPath(&path);
  printf("%s -> %s\n", path.c_str(), isDir_ ? "directory" : "file");
  if (const auto* children = GetChildren()) {
    for (btkMFSEntry* child : *children) child->Dump();
  }
  printf("\n");
  fflush(stdout);
}

// ---- Folders

btkMemDir::btkMemDir(btkMemFS* fileSystem) : btkMFSEntry(fileSystem, nullptr, "/", true) {
  btk_time_now(&modified_);
}

btkMemDir::btkMemDir(btkMemDir* parent, const char* name)
    : btkMFSEntry(parent->GetFileSystem(), parent, name, true) {
  btk_time_now(&modified_);
  join();
}

btkMemDir::~btkMemDir() {
  tellOfEnd();
  clear();
}

// Deletes everything in this folder. Uses no recursion, since folders may be nested too deeply for
// the stack. OnDelete is called for each file and folder while those that contain it still exist.
void btkMemDir::clear() {
  std::vector<btkMFSEntry*> gone;
  std::vector<btkMFSEntry*> next(children_.rbegin(), children_.rend());
  children_.clear();
  while (!next.empty()) {
    btkMFSEntry* entry = next.back();
    next.pop_back();
    gone.push_back(entry);
    entry->tellOfEnd();
    btkMemDir* dir = entry->AsDir();
    if (!dir) continue;
    next.insert(next.end(), dir->children_.rbegin(), dir->children_.rend());
    dir->children_.clear();
  }
  while (!gone.empty()) {
    delete gone.back();
    gone.pop_back();
  }
}

btkMFSEntry* btkMemDir::find(std::string_view name) const {
  const auto found = std::find_if(children_.begin(), children_.end(),
                                  [&](btkMFSEntry* child) { return child->name_.view() == name; });
  return found == children_.end() ? nullptr : *found;
}

bool btkMemDir::take(const btkMFSEntry* entry) {
  const auto found = std::find(children_.begin(), children_.end(), entry);
  if (found == children_.end()) return false;
  children_.erase(found);
  return true;
}

bool btkMemDir::AddChild(btkMFSEntry* entry) {
  if (entry->GetFileSystem() != GetFileSystem()) return false;
  for (const btkMFSEntry* folder = this; folder; folder = folder->GetParent()) {
    if (folder == entry) return false;
  }
  entry->parent_->take(entry);
  entry->parent_ = this;
  children_.push_back(entry);
  btk_time_now(&modified_);
  return true;
}

bool btkMemDir::RemoveChild(btkMFSEntry* entry) {
  if (!take(entry)) return false;
  btk_time_now(&modified_);
  delete entry;
  return true;
}

btkMFSEntry* btkMemDir::Resolve(const char* path, btkString* rest) {
  if (!path) return nullptr;
  for (btkMemDir* dir = this; dir;) {
    const size_t length = strcspn(path, "/");
    btkMFSEntry* child = dir->find({path, length});
    if (!child) {
      *rest = (std::string("/") + path).c_str();
      return dir;
    }
    if (!path[length]) {
      *rest = "";
      return child;
    }
    path += length;
    path += strspn(path, "/");
    dir = child->AsDir();
  }
  return nullptr;
}

// ---- Files

btkMemFile::btkMemFile(btkMemDir* parent, const char* name)
    : btkMFSEntry(parent->GetFileSystem(), parent, name, false) {
  join();
}

btkMemFile::~btkMemFile() { tellOfEnd(); }

// ---- The file system

btkMemDir* btkMemFS::GetRoot() {
  if (!root_) OnCreate(root_ = new btkMemDir(this));
  return root_;
}

void btkMemFS::Clear() {
  delete root_;
  root_ = nullptr;
}

btkMFSEntry* btkMemFS::LookupPartial(const char* path, btkString* rest) {
  if (!IsValidPath(path)) return nullptr;
  const char* names = path + strspn(path, "/");
  if (*names) return GetRoot()->Resolve(names, rest);
  *rest = "";
  return GetRoot();
}

btkMFSEntry* btkMemFS::Lookup(const char* path) {
  btkString rest;
  btkMFSEntry* entry = LookupPartial(path, &rest);
  const bool isWhole = rest.c_str()[strspn(rest.c_str(), "/")] == 0;
  return isWhole ? entry : nullptr;
}

btkMemDir* btkMemFS::MakeDir(const char* path) {
  btkString rest;
  btkMFSEntry* entry = LookupPartial(path, &rest);
  btkMemDir* dir = entry ? entry->AsDir() : nullptr;
  const char* next = rest.c_str();
  while (dir && *(next += strspn(next, "/"))) {
    const size_t length = strcspn(next, "/");
    dir = new btkMemDir(dir, std::string(next, length).c_str());
    next += length;
  }
  return dir;
}

btkMemFile* btkMemFS::CreateFile(const char* path) {
  btkMFSEntry* old = Lookup(path);
  const char* slash = IsValidPath(path) ? strrchr(path, '/') : nullptr;
  if (!slash || !slash[1] || (old && old->IsDir())) return nullptr;
  btkMemDir* parent = old ? old->GetParent() : MakeDir(std::string(path, slash + 1).c_str());
  if (old) parent->RemoveChild(old);
  return parent ? new btkMemFile(parent, slash + 1) : nullptr;
}

bool btkMemFS::Remove(const char* path) {
  btkMFSEntry* entry = Lookup(path);
  return entry && entry->GetParent() && entry->GetParent()->RemoveChild(entry);
}
