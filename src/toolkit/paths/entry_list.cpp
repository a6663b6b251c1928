/*
 * Fills, filters, sorts and processes lists of entries. Each list owns its entries through unique
 * pointers, so copying a list copies the entries themselves. Entries come in through append or
 * addContents, and every removal by a condition goes through removeWhere, which builds a new
 * array. The list's status says that something couldn't be read; it is handed on to lists made
 * from this one and lasts until Clear. Sizes and times are read only when a comparison asks for
 * them.
 */
#include "toolkit/paths/entry_list.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "platform/win/error.h"
#include "toolkit/paths/primitives.h"

// ---- Making and adding

btkFSList::btkFSList(uint32_t count) {
  while (count-- > 0) append(btkFSEntryInfo());
}

btkFSList::btkFSList(const btkFSList& other) : btkObject(other) { *this += other; }

btkFSList::btkFSList(const btkFSList& folders, const char* pattern) {
  takeStatusOf(folders);
  for (const auto& entry : folders.entries_) {
    // A valid entry answers from its stored data, so one that is marked as a link isn't searched.
    // Other entries ask the disk.
    if (entry->IsDirectory()) addContents(*entry, pattern);
  }
}

btkFSList& btkFSList::operator=(const btkFSList& other) {
  // Without this test, Clear would delete the entries before they could be copied.
  if (this == &other) return *this;
  Clear();
  return *this += other;
}

btkFSList& btkFSList::operator=(const btkFSEntry& entry) {
  const btkFSEntryInfo copy(entry);  // a copy, because `entry` may be in this list
  Clear();
  append(copy);
  return *this;
}

btkFSList& btkFSList::operator=(const char* pattern) {
  Clear();
  return *this += pattern;
}

void btkFSList::append(const btkFSEntryInfo& entry) {
  entries_.Append(std::make_unique<btkFSEntryInfo>(entry));
}

// Adds the files and folders in a folder whose names match `pattern`, in the system's order. Reads
// only names, no sizes or times.
void btkFSList::addContents(const btkFSEntry& folder, const char* pattern) {
  btkDirSearch search;
  // An empty path adds nothing and sets no status, so entries without a path do no harm here.
  if (!*folder.MB()) return;
  if (!Dir_First(&search, folder.MB())) {
    const uint32_t reason = win::GetLastError();
    const bool isMissing = reason == win::ERROR_NO_FILE || reason == win::ERROR_NO_FOLDER;
    if (!isMissing) SetStatus(static_cast<int32_t>(reason));
    return;
  }
  btkDirResult result;
  while ((result = Dir_Next(&search)) == BTK_DIR_FOUND) {
    const char* name = Dir_EntryName(&search);
    if (strcmp(name, ".") == 0 || strcmp(name, "..") == 0) continue;
    if (pattern && !btkString(name).MatchPattern(pattern)) continue;
    btkFSString path = folder.Path();
    if (path.AppendName(name)) {
      entries_.Append(std::make_unique<btkFSEntryInfo>(btkFSEntry(std::move(path))));
    }
  }
  // The error number is fetched before Dir_Close, because further system calls could replace it.
  // The entries found so far stay in the list.
  if (result == BTK_DIR_FAILED) SetStatus(static_cast<int32_t>(win::GetLastError()));
  Dir_Close(&search);
}

btkFSList& btkFSList::operator+=(const btkFSEntry& entry) {
  if (!entry.IsDrive()) append(btkFSEntryInfo(entry));
  return *this;
}

btkFSList& btkFSList::operator+=(const btkFSList& other) {
  const uint32_t count = other.GetCount();  // fixed now, because `other` may be this list
  takeStatusOf(other);
  // Growing the array moves only the pointers, so the entry being copied stays in place even if
  // `other` is this list. A list with c.txt alone, added to itself, has `count` 1 and ends up with
  // c.txt twice.
  for (uint32_t i = 0; i < count; i++) append(*other.entries_[i]);
  return *this;
}

btkFSList& btkFSList::operator+=(const char* pattern) {
  btkFSEntry folder;
  // A null or empty pattern adds nothing here, whereas a null pattern given to addContents means
  // everything.
  if (pattern && *pattern && folder.SetToCurrentDirectory()) addContents(folder, pattern);
  return *this;
}

void btkFSList::Add(const btkFSList& other, FilterObj& filter) {
  const uint32_t count = other.GetCount();
  takeStatusOf(other);
  for (uint32_t i = 0; i < count; i++) {
    if (filter.Accept(other.GetAt(i))) append(*other.entries_[i]);
  }
}

// ---- Removing

template <class Condition>
void btkFSList::removeWhere(const Condition& condition) {
  std::vector<bool> goes;  // filled completely before the list changes, because a filter may throw
  for (const auto& entry : entries_) goes.push_back(condition(*entry));
  btkXArray<std::unique_ptr<btkFSEntryInfo>> kept;
  for (uint32_t i = 0; i < GetCount(); i++) {
    if (!goes[i]) kept.Append(std::move(entries_[i]));
  }
  std::swap(entries_, kept);
}

btkFSList& btkFSList::operator-=(const btkFSList& other) {
  takeStatusOf(other);
  std::map<std::u16string, uint32_t> counts;
  for (const auto& entry : other.entries_) counts[entry->WC()]++;
  // The condition uses up the counts, so it relies on removeWhere asking once for each entry, from
  // first to last. With a, b, a in this list and a single a in `other`, the first a takes the
  // count from 1 to 0 and goes; the second finds 0 and stays.
  removeWhere([&](const btkFSEntryInfo& entry) {
    const auto found = counts.find(entry.WC());
    return found != counts.end() && found->second > 0 && found->second--;
  });
  return *this;
}

btkFSList& btkFSList::operator-=(const char* pattern) { return *this -= btkFSList(pattern); }

void btkFSList::Remove(const btkFSEntry& entry) {
  const int32_t index = IndexOf(entry);
  if (index >= 0) RemoveAt(index);
}

void btkFSList::RemoveIf(FilterObj& filter) {
  removeWhere([&](const btkFSEntryInfo& entry) { return filter.Accept(&entry); });
}

void btkFSList::KeepIf(FilterObj& filter) {
  removeWhere([&](const btkFSEntryInfo& entry) { return !filter.Accept(&entry); });
}

void btkFSList::KeepMatching(const char* pattern) {
  removeWhere([&](const btkFSEntryInfo& entry) { return !entry.Match(pattern); });
}

// ---- Looking up and sorting

int32_t btkFSList::IndexOf(const btkFSEntry& entry) const {
  for (uint32_t i = 0; i < GetCount(); i++) {
    // Only the paths are compared; size, time and type don't matter.
    if (*entries_[i] == entry) return static_cast<int32_t>(i);
  }
  return -1;
}

int32_t btkFSList::Find(FilterObj& filter) const {
  for (uint32_t i = 0; i < GetCount(); i++) {
    if (filter.Accept(GetAt(i))) return static_cast<int32_t>(i);
  }
  return -1;
}

void btkFSList::Sort(Comparison* comparison) {
  for (const auto& entry : entries_) entry->Invalidate();
  entries_.Sort([=](const auto& a, const auto& b) { return comparison(*a, *b); });
}

void btkFSList::Reverse() { std::reverse(entries_.begin(), entries_.end()); }

namespace {

template <class Value>
int32_t order(const Value& a, const Value& b) {
  // Compares instead of subtracting, because the difference of two 64-bit sizes may not fit into
  // the result. Sizes 3 and 5 give -1, 5 and 5 give 0, 5 and 3 give 1.
  return a < b ? -1 : b < a;
}

void read(btkFSEntryInfo& entry) {
  // Sort has invalidated all entries, so the first comparison of an entry reads it and later ones
  // use the stored data once that has succeeded.
  if (!entry.IsValid()) entry.Refresh();
}

}  // namespace

int32_t btkFSList::CompareByName(btkFSEntryInfo& a, btkFSEntryInfo& b) {
  return strcmp(a.MB(), b.MB());
}

int32_t btkFSList::CompareByExtension(btkFSEntryInfo& a, btkFSEntryInfo& b) {
  return strcmp(a.GetExtension(), b.GetExtension());
}

int32_t btkFSList::CompareByTime(btkFSEntryInfo& a, btkFSEntryInfo& b) {
  read(a), read(b);
  return order(a.GetTime(), b.GetTime());
}

int32_t btkFSList::CompareBySize(btkFSEntryInfo& a, btkFSEntryInfo& b) {
  read(a), read(b);
  return order(a.GetSize(), b.GetSize());
}

// ---- Operations on all entries

bool btkFSList::CopyAll(const btkFSEntry& target) {
  bool all = !HasStatus();
  // The operation stands before `&& all`, so it also runs after an earlier failure. The other way
  // round, the first failure would skip all later entries.
  for (const auto& entry : entries_) all = entry->CopyTo(target) && all;
  return all;
}

bool btkFSList::MoveAll(btkFSEntry& target) {
  bool all = !HasStatus();
  for (const auto& entry : entries_) all = entry->Rename(target, 0) && all;
  return all;
}

bool btkFSList::RemoveAll() {
  bool all = !HasStatus();
  for (const auto& entry : entries_) all = entry->RemoveTree() && all;
  return all;
}
