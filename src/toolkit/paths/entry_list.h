// A list of files and folders: what is in a folder, or a choice of it.
//
//   btkFSList models(btkFSEntry("C:\\models"), "*.prt");
//   models.Sort(btkFSList::CompareBySize);
//   if (!models.CopyAll(backup)) ...            // each entry that failed has its status
//
// Patterns are those of btkString::MatchPattern. A missing folder adds nothing. One that can't be read to its end sets the
// list's status, a number of the system's.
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
  // Below 0, 0 or above, as the first comes before, with or behind the second.
  using Comparison = int32_t(btkFSEntryInfo& a, btkFSEntryInfo& b);

  btkFSList() = default;
  explicit btkFSList(uint32_t count);  // of entries without a path
  btkFSList(const btkFSList& other);
  btkFSList(const btkFSList& other, FilterObj& filter) { Add(other, filter); }
  btkFSList(const btkFSList& folders, const char* pattern);  // contents of those that are folders
  explicit btkFSList(const btkFSEntry& folder) { addContents(folder, nullptr); }
  btkFSList(const btkFSEntry& folder, const char* pattern) { Add(folder, pattern); }
  explicit btkFSList(const char* pattern) { *this += pattern; }

  btkFSList& operator=(const btkFSList& other);
  btkFSList& operator=(const btkFSEntry& entry);
  btkFSList& operator=(const char* pattern);  // in the current folder, here and below

  btkFSList& operator+=(const btkFSEntry& entry);  // not a bare drive
  btkFSList& operator+=(const btkFSList& other);
  btkFSList& operator+=(const char* pattern);
  void Add(const btkFSEntry& entry) { *this += entry; }
  void Add(const btkFSEntry& folder, const char* pattern) { addContents(folder, pattern); }
  void Add(const btkFSList& other, FilterObj& filter);

  // Takes one entry away for each path, even when it is there more often.
  btkFSList& operator-=(const btkFSList& other);
  btkFSList& operator-=(const char* pattern);
  void Remove(const btkFSEntry& entry);
  void RemoveAt(uint32_t index) { entries_.RemoveAt(index); }
  void RemoveIf(FilterObj& filter);
  void KeepIf(FilterObj& filter);
  void KeepMatching(const char* pattern);  // by the whole path
  void Clear() { entries_.RemoveAll(); }

  uint32_t GetCount() const { return entries_.Count(); }
  btkFSEntryInfo* GetAt(uint32_t index) const { return entries_[index].get(); }
  int32_t IndexOf(const btkFSEntry& entry) const;  // -1: not there
  int32_t Find(FilterObj& filter) const;

  void Sort(Comparison* comparison);  // by what the disk says now
  void Reverse();
  static Comparison CompareByName, CompareByExtension, CompareByTime, CompareBySize;

  // Each is tried. False when one failed, or when the list has a status: it may lack entries.
  bool CopyAll(const btkFSEntry& target);
  bool MoveAll(btkFSEntry& target);  // to this very path, so one at most
  bool RemoveAll();

 private:
  template <class Condition>
  void removeWhere(const Condition& condition);
  void append(const btkFSEntryInfo& entry);
  void addContents(const btkFSEntry& folder, const char* pattern);

  btkXArray<std::unique_ptr<btkFSEntryInfo>> entries_;
};
