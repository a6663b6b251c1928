// A list of files and folders, such as the contents of a folder. Only programs outside the
// repository use this header.
//
//   btkFSList models(btkFSEntry("C:\\models"), "*.prt");
//   models.Sort(btkFSList::CompareBySize);
//   if (!models.CopyAll(backup)) ...            // the status of each entry tells what failed
//
// Patterns are those of btkString::MatchPattern. A folder that doesn't exist adds no entries. If a
// folder can't be read completely, the list's status becomes the system's error number.
#pragma once

#include <memory>

#include "toolkit/containers/xarray.h"
#include "toolkit/paths/entry.h"

class btkFSList : public btkObject {
 public:
  class FilterObj {
   public:
    virtual ~FilterObj() = default;
    virtual bool Accept(const btkFSEntryInfo* entry) = 0;
  };
  // Compares two entries for sorting. Returns a negative number, 0 or a positive number if `a`
  // comes before, equals or comes after `b`.
  using Comparison = int32_t(btkFSEntryInfo& a, btkFSEntryInfo& b);

  btkFSList() = default;
  explicit btkFSList(uint32_t count);  // `count` entries without a path
  btkFSList(const btkFSList& other);
  btkFSList(const btkFSList& other, FilterObj& filter) { Add(other, filter); }
  // Makes a list of everything in the given folders that matches `pattern`. Entries of `folders`
  // that are files are ignored.
  btkFSList(const btkFSList& folders, const char* pattern);
  explicit btkFSList(const btkFSEntry& folder) { addContents(folder, nullptr); }
  btkFSList(const btkFSEntry& folder, const char* pattern) { Add(folder, pattern); }
  explicit btkFSList(const char* pattern) { *this += pattern; }

  btkFSList& operator=(const btkFSList& other);
  btkFSList& operator=(const btkFSEntry& entry);
  btkFSList& operator=(const char* pattern);  // matching entries of the current folder

  btkFSList& operator+=(const btkFSEntry& entry);  // does nothing for a drive without a path
  btkFSList& operator+=(const btkFSList& other);
  btkFSList& operator+=(const char* pattern);
  void Add(const btkFSEntry& entry) { *this += entry; }
  void Add(const btkFSEntry& folder, const char* pattern) { addContents(folder, pattern); }
  void Add(const btkFSList& other, FilterObj& filter);

  // Removes all paths in `other` from this list. If a path is in this list several times, only one
  // of them is removed.
  btkFSList& operator-=(const btkFSList& other);
  btkFSList& operator-=(const char* pattern);
  void Remove(const btkFSEntry& entry);
  void RemoveAt(uint32_t index) { entries_.RemoveAt(index); }
  void RemoveIf(FilterObj& filter);
  void KeepIf(FilterObj& filter);
  void KeepMatching(const char* pattern);  // compares the whole path
  void Clear() {
    entries_.RemoveAll();
    ClearStatus();
  }

  uint32_t GetCount() const { return entries_.Count(); }
  btkFSEntryInfo* GetAt(uint32_t index) const { return entries_[index].get(); }
  int32_t IndexOf(const btkFSEntry& entry) const;  // -1: not in the list
  int32_t Find(FilterObj& filter) const;

  void Sort(Comparison* comparison);  // reads sizes and times from the disk again
  void Reverse();
  static Comparison CompareByName, CompareByExtension, CompareByTime, CompareBySize;

  // The three functions below copy, move or remove all entries. After a failure they go on with the
  // next entry. They return false if one of them failed. They also return false if an error
  // occurred when the list was made, since entries may be missing then.
  bool CopyAll(const btkFSEntry& target);
  // Moves each entry to exactly the path `target`, not into that folder. So this works for a list
  // with a single entry only.
  bool MoveAll(btkFSEntry& target);
  bool RemoveAll();

 private:
  template <class Condition>
  void removeWhere(const Condition& condition);
  void append(const btkFSEntryInfo& entry);
  void addContents(const btkFSEntry& folder, const char* pattern);
  // If `other` is incomplete, this list is, too, because it is made from `other`.
  void takeStatusOf(const btkFSList& other) {
    if (other.HasStatus()) SetStatus(other.GetStatus());
  }

  btkXArray<std::unique_ptr<btkFSEntryInfo>> entries_;
};
