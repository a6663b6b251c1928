/*
 * Each operation is written once as a template for narrow and 16-bit texts, and the public
 * functions only choose the type. Texts enter an array through `insert`, which stores a copy, and
 * `freeTexts` releases these copies together with the array. The sorted functions share
 * `findPlace`, a binary search that relies on the order of `compare`. An array must therefore be
 * sorted that way before a search or a unique insertion, and unique insertions then keep the
 * order. Splitting and conversion append to new arrays.
 */
#include "toolkit/editing/text_arrays.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "toolkit/editing/bounded.h"
#include "toolkit/editing/trim.h"
#include "toolkit/memory/array.h"
#include "toolkit/text/convert.h"
#include "toolkit/text/copies.h"
#include "toolkit/text/wide.h"

namespace {

// These overloads let the templates below pick the function for their type of text.
int compare(const char* a, const char* b) { return strcmp(a, b); }
int compare(const char16_t* a, const char16_t* b) { return wstrcmp(a, b); }
char* copyOf(const char* text) { return str_dup(text); }
char16_t* copyOf(const char16_t* text) { return wstr_dup(text); }

constexpr int32_t kGrowth = 4;

template <class Unit>
void freeTexts(Unit*** texts) {
  // The texts must go first, because the array that holds their addresses is released next.
  for (Unit* text : xar_elements(*texts)) freemem(text);
  xar_free(texts);
}

template <class Unit>
Unit** newArray() {
  return static_cast<Unit**>(xar_alloc(0, sizeof(Unit*), kGrowth));
}

// Creates the array if there is none yet. The caller keeps ownership of `text`, since the array
// gets a copy.
template <class Unit>
void insert(Unit*** texts, int32_t index, const Unit* text) {
  if (!*texts) *texts = newArray<Unit>();
  Unit* const copy = copyOf(text);
  // Index -1 is replaced by the count, which is the position behind the last text. The elements
  // are pointers, so the address of the pointer is passed, not the text.
  xar_insert(texts, index == -1 ? xar_count(texts) : index, 1, &copy);
}

template <class Unit>
Unit** duplicate(const Unit* const* texts) {
  Unit** copies = newArray<Unit>();
  for (const Unit* text : xar_elements(texts)) insert(&copies, -1, text);
  return copies;
}

// Looks at one text after the other, so the array needn't be sorted, and null entries are skipped.
template <class Unit>
int32_t find(const Unit* const* texts, const Unit* key) {
  const auto all = xar_elements(texts);
  const auto found = std::find_if(
      all.begin(), all.end(), [&](const Unit* text) { return text && compare(text, key) == 0; });
  return found == all.end() ? -1 : static_cast<int32_t>(found - all.begin());
}

// Finds the first text that isn't less than `key`. In "a", "b", "c" the key "bb" gives index 2 and
// false, since "c" is there. Unlike `find`, this compares entries without a check for null, so the
// array must not contain any.
template <class Unit>
bool findPlace(const Unit* const* texts, const Unit* key, int32_t* index) {
  const auto all = xar_elements(texts);
  const auto found = std::lower_bound(
      all.begin(), all.end(), key,
      [](const Unit* text, const Unit* wanted) { return compare(text, wanted) < 0; });
  if (index) *index = static_cast<int32_t>(found - all.begin());
  return found != all.end() && compare(*found, key) == 0;
}

// The place from the search is also the place for the insertion, so the array stays sorted. If the
// text exists already, `index` becomes its position and no copy is made.
template <class Unit>
bool addUnique(Unit*** texts, const Unit* text, int32_t* index) {
  int32_t place = 0;
  const bool isNew = !findPlace<Unit>(*texts, text, &place);
  if (isNew) insert(texts, place, text);
  if (index) *index = place;
  return isNew;
}

template <class Visit>
void forEachWord(const char* text, Visit visit) {
  constexpr char kSpace[] = " \t\n\v\f\r";
  // White space is skipped before the first word and after each one, so the loop sees either a
  // word or the end. Repeated, leading and trailing white space therefore gives no empty words.
  for (text += strspn(text, kSpace); *text; text += strspn(text, kSpace)) {
    const size_t length = strcspn(text, kSpace);
    // The word isn't terminated within `text`, so it is passed on as a string of its own.
    visit(std::string(text, length));
    text += length;
  }
}

void insertNarrow(char*** texts, const char* text) { insert(texts, -1, text); }
// The converted text is temporary, but it lives until `insert` has made its copy.
void insertNarrow(char16_t*** texts, const char* text) { insert(texts, -1, wstr_of(text).c_str()); }

}  // namespace

void str_xar_free(char*** texts) { freeTexts(texts); }
void wstr_xar_free(char16_t*** texts) { freeTexts(texts); }

char** str_xar_dup(const char* const* texts) { return duplicate(texts); }
char16_t** wstr_xar_dup(const char16_t* const* texts) { return duplicate(texts); }

void str_xar_insert(char*** texts, int32_t index, const char* text) { insert(texts, index, text); }
void wstr_xar_insert(char16_t*** texts, int32_t index, const char16_t* text) {
  insert(texts, index, text);
}

int32_t str_xar_find(const char* const* texts, const char* key) { return find(texts, key); }
int32_t wstr_xar_find(const char16_t* const* texts, const char16_t* key) {
  return find(texts, key);
}

void str_xar_sort(char** texts) {
  // ptr_array_sort passes the texts themselves to the comparison, not the addresses of the
  // entries.
  ptr_array_sort(
      xar_count(&texts),
      [](const void* a, const void* b) -> int32_t {
        return strcmp(static_cast<const char*>(a), static_cast<const char*>(b));
      },
      texts);
}
void wstr_xar_sort(char16_t** texts) { ptr_array_sort(xar_count(&texts), wstr_compare_cb, texts); }
// This order doesn't suit the binary search, which expects that of `wstr_xar_sort`. For example,
// "a" comes before "B" here, but after it there.
void wstr_xar_sort_nocase(char16_t** texts) {
  ptr_array_sort(
      xar_count(&texts),
      [](const void* a, const void* b) -> int32_t {
        return wstr_casecmp(static_cast<const char16_t*>(a), static_cast<const char16_t*>(b));
      },
      texts);
}

bool str_xar_search(const char* const* texts, const char* key, int32_t* index) {
  return findPlace(texts, key, index);
}
bool wstr_xar_search(const char16_t* const* texts, const char16_t* key, int32_t* index) {
  return findPlace(texts, key, index);
}

bool str_xar_add_unique(char*** texts, const char* text) { return addUnique(texts, text, nullptr); }
bool wstr_xar_add_unique(char16_t*** texts, const char16_t* text) {
  return addUnique(texts, text, nullptr);
}
bool wstr_xar_add_unique_at(char16_t*** texts, const char16_t* text, int32_t* index) {
  return addUnique(texts, text, index);
}

char** str_xar_from_words(const char* text) {
  char** words = newArray<char>();
  forEachWord(text, [&](const std::string& word) { insertNarrow(&words, word.c_str()); });
  return words;
}
char16_t** wstr_xar_from_words(const char* text) {
  char16_t** words = newArray<char16_t>();
  forEachWord(text, [&](const std::string& word) { insertNarrow(&words, word.c_str()); });
  return words;
}

int32_t str_xar_to_wstr_xar(const char* const* texts, char16_t*** wide) {
  // The old texts are released before the pointer to their array is overwritten. The new ones are
  // appended in order, so each text keeps its index.
  freeTexts(wide);
  *wide = newArray<char16_t>();
  for (const char* text : xar_elements(texts)) insertNarrow(wide, text);
  return xar_count(wide);
}

bool str_xar_join(const char* const* texts, int32_t first, const char* separator, int32_t room,
                  char* output, int32_t* last) {
  const int32_t count = xar_count(&texts);
  const size_t gap = strlen(separator);
  size_t total = 0;
  char* end = output;
  int32_t i = first;
  for (; i < count; i++) {
    // Every text is counted with a separator behind it, because the loop writes one there even
    // after the last text. The sum must stay below `room` to leave a byte for the terminator. With
    // "a", "b", "c", a comma and room 4, "a" makes 2 and "b" would make 4, so only "a" is written.
    total += strlen(texts[i]) + gap;
    if (total >= static_cast<size_t>(room)) break;
    str_append_at(&end, texts[i]);
    str_append_at(&end, separator);
  }
  // `i` is the first text that wasn't written. If none was, `last` becomes `first` - 1.
  if (last) *last = i - 1;
  // The terminator replaces the start of the last separator. Without any text there is no
  // separator to remove, so it goes to the start.
  if (room > 0) *(end == output ? output : end - gap) = 0;
  return i >= count;
}

bool int_xar_to_text_w(char16_t* output, const int32_t* numbers) {
  // 171 units, 5 for ", ..." and the terminator make the 177 that callers must provide.
  constexpr size_t kMost = 171;
  std::string text;
  for (const int32_t number : xar_elements(numbers)) {
    const std::string piece = (text.empty() ? "" : ", ") + std::to_string(number);
    // The check comes before the number is added, so a number is either complete or missing. The
    // first one always fits, so the dots never stand alone.
    if (text.size() + piece.size() > kMost) {
      text += ", ...";
      break;
    }
    text += piece;
  }
  // Digits, signs, commas, blanks and dots are ASCII, so each byte can be copied as one unit. The
  // extra element is the terminator.
  std::copy_n(text.c_str(), text.size() + 1, output);
  return !text.empty();
}

void* str_copy_cb(void* text) { return str_dup(static_cast<const char*>(text)); }
void* wstr_copy_cb(void* text) { return wstr_dup(static_cast<const char16_t*>(text)); }
// Receives the texts themselves, as ptr_array_sort passes them, while `wstr_ptr_casecmp` receives
// addresses of entries and reads the text from there. They can't replace each other.
int32_t wstr_compare_cb(const void* a, const void* b) {
  return wstrcmp(static_cast<const char16_t*>(a), static_cast<const char16_t*>(b));
}
int32_t wstr_ptr_casecmp(const void* a, const void* b) {
  return wstr_casecmp(*static_cast<const char16_t* const*>(a),
                      *static_cast<const char16_t* const*>(b));
}
