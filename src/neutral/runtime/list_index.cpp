/*
 * Finds the places of list entries by hashed keys, without reading the whole list for each search.
 * Entries have rising numbers that don't change when others are removed; notes tie the hash of a
 * key or of a watched object to such a number. Reported changes only collect entries in unread_,
 * and the next search reads those again, or the whole list when the reports don't account for
 * every change.
 */
#include "neutral/runtime/list_index.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <numeric>

namespace {

// Returns a hash of the text that doesn't depend on letter case.
uint32_t codeOfBytes(std::string_view text) {
  uint32_t code = 2166136261u;  // FNV-1a
  for (const char c : text) {
    const char upper = c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
    code = (code ^ static_cast<unsigned char>(upper)) * 16777619u;
  }
  // The table uses the low bits, so the high ones are mixed in.
  return code ^ code >> 15;
}

uint32_t codeOf(const xstring& text) {
  const std::string_view narrow = text.c_str();
  // Plain ASCII skips ToUpper, since codeOfBytes already ignores the case of a to z.
  const bool isPlain = std::all_of(narrow.begin(), narrow.end(), [](char c) { return c >= 0; });
  return codeOfBytes(isPlain ? narrow : std::string_view(text.ToUpper().c_str()));
}

uint32_t codeOf(const xobject* object) {
  // Addresses are aligned and differ little in their low bits, so the upper half of the product is
  // used.
  return static_cast<uint32_t>(reinterpret_cast<uintptr_t>(object) * 0x9e3779b97f4a7c15u >> 32);
}

}  // namespace

// ---- Keys

void ndKeys::add(const xstring& text) {
  if (!text.IsEmpty()) codes_.push_back(codeOf(text));
}

void ndKeys::add(xint number) {
  char digits[12];
  const auto end = std::to_chars(digits, std::end(digits), number).ptr;
  // The number is hashed as its digits, so a search for the text "42" finds the number 42.
  codes_.push_back(codeOfBytes({digits, end}));
}

void ndKeys::watch(xobject& object) {
  object.watch();
  codes_.push_back(codeOf(&object));
}

// ---- Notes

template <class Visit>
void ndListIndex::visitNotes(uint32_t code, Visit visit) {
  if (notesAt_.empty()) return;
  // `next` points into notes_ or notesAt_, so `visit` must not add notes.
  for (int* next = &notesAt_[code & (notesAt_.size() - 1)]; *next >= 0;) {
    Note& note = notes_[*next];
    // A note from an earlier reading is outdated. It is unlinked here, but stays in notes_ until
    // everything is read again.
    if (note.reading != readings_[note.entry]) {
      *next = note.next;
      continue;
    }
    if (note.code == code) visit(note.entry);
    next = &note.next;
  }
}

void ndListIndex::link(int note) {
  int& first = notesAt_[notes_[note].code & (notesAt_.size() - 1)];
  notes_[note].next = std::exchange(first, note);
}

void ndListIndex::readEntry(int entry, int place) {
  ndKeys keys;
  readKeys(place, keys);
  const uint32_t reading = ++readings_[entry];
  for (const uint32_t code : keys.codes_) {
    notes_.push_back({code, reading, entry, -1});
    // During readAll the table is still empty, and the notes are linked once its size is known.
    if (!notesAt_.empty()) link(static_cast<int>(notes_.size()) - 1);
  }
}

void ndListIndex::readAll() {
  isCurrent_ = false;  // also afterwards, if an entry can't be read
  entries_.resize(size());
  std::iota(entries_.begin(), entries_.end(), 0);
  readings_.assign(entries_.size(), 0);
  unread_.clear();
  notes_.clear();
  notesAt_.clear();
  for (const int entry : entries_) readEntry(entry, entry);
  // With 100 notes the limit is 1200 and the table gets 2048 places, a power of two as the mask
  // requires.
  limit_ = 2 * notes_.size() + 1000;
  notesAt_.assign(std::bit_ceil(limit_), -1);
  for (size_t i = 0; i < notes_.size(); i++) link(static_cast<int>(i));
  isCurrent_ = true;
}

// ---- Changes

void ndListIndex::noteChanges(std::span<const xobject* const> changed) {
  for (const xobject* object : changed) {
    if (object == list_) isCurrent_ = false;
    // Two objects with the same hash only cause a needless reading.
    visitNotes(codeOf(object), [&](int entry) { unread_.push_back(entry); });
  }
}

// Each function that reports a change of the list calls this one. Returns true when that change is
// the only one since the last report, so that the index can be corrected without reading the whole
// list.
bool ndListIndex::isOnlyChange() {
  if (!changes_.read(changed_)) isCurrent_ = false;
  if (changed_.empty() || changed_.back() != list_) isCurrent_ = false;
  if (isCurrent_) noteChanges({changed_.data(), changed_.size() - 1});
  if (unread_.size() > entries_.size() + 1000) isCurrent_ = false;  // nobody searches at present
  return isCurrent_;
}

void ndListIndex::appended() {
  if (!isOnlyChange()) return;
  // The new number is higher than all earlier ones, which keeps entries_ sorted: after 0, 1, 2
  // lose 1, the next is 3.
  entries_.push_back(static_cast<int>(readings_.size()));
  readings_.push_back(0);
  unread_.push_back(entries_.back());
}

void ndListIndex::replaced(int place) {
  if (isOnlyChange()) unread_.push_back(entries_[place]);
}

void ndListIndex::removed(int a, int b) {
  if (!isOnlyChange()) return;
  const int end = static_cast<int>(entries_.size());
  const auto first = entries_.begin() + std::min({a, b, end});
  const auto last = entries_.begin() + std::min(std::max(a, b), end);
  // Raising the count outdates the notes of a removed entry without searching for them.
  for (auto entry = first; entry != last; ++entry) readings_[*entry]++;
  entries_.erase(first, last);
}

void ndListIndex::update() {
  if (changes_.read(changed_)) {
    noteChanges(changed_);
  } else {
    isCurrent_ = false;
  }
  if (!isCurrent_ || notes_.size() > limit_) return readAll();
  std::sort(unread_.begin(), unread_.end());
  unread_.erase(std::unique(unread_.begin(), unread_.end()), unread_.end());
  for (const int entry : unread_) {
    const auto place = std::lower_bound(entries_.begin(), entries_.end(), entry);
    if (place == entries_.end() || *place != entry) continue;  // removed meanwhile
    readEntry(entry, static_cast<int>(place - entries_.begin()));
  }
  // This comes last, so entries stay listed if reading one of them throws.
  unread_.clear();
}

// ---- Searching

std::vector<int> ndListIndex::find(std::span<const xstring> names) {
  update();
  std::vector<int> found;
  for (const xstring& name : names) {
    // Only hashes are compared, so a place can be found whose key differs from the name.
    visitNotes(codeOf(name), [&](int entry) { found.push_back(entry); });
  }
  std::sort(found.begin(), found.end());
  found.erase(std::unique(found.begin(), found.end()), found.end());
  for (int& entry : found) {
    // The numbers become places in the present list. Entries 0, 2, 3 are at places 0, 1, 2.
    entry = static_cast<int>(std::lower_bound(entries_.begin(), entries_.end(), entry) -
                             entries_.begin());
  }
  return found;
}
