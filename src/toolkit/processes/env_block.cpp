/*
 * Builds sorted environment blocks, looks variables up in them and makes changed copies. A block
 * is one allocation: a head, the array of pointers, then the texts. Callers hold the address of
 * the array, and headOf steps back from it to the head. A change goes through search for the
 * position, splice for the copy and replace, which swaps it in and frees the old block; a failed
 * allocation thus leaves the caller's block as it was. Path lists and stored edits build on these
 * steps. Templates serve both character types, and the public functions pick one.
 */
#include "toolkit/processes/env_block.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "platform/win/crt.h"
#include "platform/win/system.h"
#include "platform/win/texts.h"
#include "toolkit/memory/alloc.h"
#include "toolkit/paths/path_string.h"
#include "toolkit/runtime/table.h"
#include "toolkit/unicode/compare.h"

namespace {

template <class Unit>
using View = std::basic_string_view<Unit>;
template <class Unit>
using Text = std::basic_string<Unit>;
template <class Unit>
using Block = const Unit* const*;

// The header of an environment block. It is stored in front of the block's array, in the same piece
// of memory. The texts of the variables follow after the array.
template <class Unit>
struct Head {
  // Counted in characters, not bytes. An empty block has 1.
  uint64_t count;  // length of all texts, with the final zero
  // Points into the same allocation, behind the array. A bytewise copy of a block would still
  // refer to the old memory, so copies go through build or splice.
  const Unit* text;
};

// Valid only for an address that build or splice returned, since other arrays have no head in
// front. Null must be ruled out before the call, because the subtraction would turn it into an
// address that no longer looks like null.
template <class Unit>
const Head<Unit>* headOf(Block<Unit> block) {
  return reinterpret_cast<const Head<Unit>*>(block) - 1;
}

// ---- Order

int compareUnits(const char* a, const char* b, size_t count) {
  return ustr_ncasecmp_u8(a, b, count);
}
int compareUnits(const char16_t* a, const char16_t* b, size_t count) {
  return ustr_ncasecmp_u16(a, b, count);
}

// A text without '=' is all name, because substr limits the npos from find to the length. A text
// that begins with '=' has an empty name.
template <class Unit>
View<Unit> nameOf(View<Unit> entry) {
  return entry.substr(0, entry.find('='));
}

// Compares the names of two variables in texts such as "NAME=value". The result is negative, 0 or
// positive. The '=' is compared, too, so that it decides the order if one name begins with the
// other.
template <class Unit>
int compare(const Unit* a, const Unit* b) {
  const View<Unit> nameA = nameOf<Unit>(a);
  const View<Unit> nameB = nameOf<Unit>(b);
  // The shorter name decides how much is compared. For "A=1" and "AB=2" that is 1 + 1 characters,
  // "A=" against "AB"; without the + 1 the two names would count as equal. If a text has no '=',
  // the extra character is its final zero, so nothing behind the text is read.
  return compareUnits(a, b, std::min(nameA.size(), nameB.size()) + 1);
}

// ---- Creating blocks from texts

template <class Unit>
Block<Unit> build(const std::vector<View<Unit>>& entries) {
  // Starts at 1 for the zero that ends the whole block. "A=1" and "B=22" add 4 and 5, which makes
  // 10.
  size_t count = 1;
  for (const View<Unit>& entry : entries) count += entry.size() + 1;
  // One pointer more than there are variables, for the null at the end.
  const size_t arraySize = (entries.size() + 1) * sizeof(Unit*);
  auto* head =
      static_cast<Head<Unit>*>(btk_alloc(sizeof(Head<Unit>) + arraySize + count * sizeof(Unit)));
  if (!head) return nullptr;
  auto** array = reinterpret_cast<const Unit**>(head + 1);
  auto* text = reinterpret_cast<Unit*>(array + entries.size() + 1);
  *head = {count, text};
  const Unit** next = array;
  // The texts are stored in the given order; only the pointers are sorted below. Without entries,
  // the block is just a null pointer and one zero.
  for (const View<Unit>& entry : entries) {
    *next++ = text;
    text = std::copy(entry.begin(), entry.end(), text);
    *text++ = 0;
  }
  *text = 0;
  *next = nullptr;
  // The binary search in search depends on this order. The sort is stable, so names that differ
  // only in case stay in the order in which they were given.
  std::stable_sort(array, next, [](const Unit* a, const Unit* b) { return compare(a, b) < 0; });
  return array;
}

template <class Unit>
Block<Unit> buildFrom(const std::vector<Text<Unit>>& texts) {
  std::vector<View<Unit>> entries;
  for (const Text<Unit>& text : texts) {
    if (!text.empty()) entries.push_back(text);  // an empty text would end the block
  }
  return build(entries);
}

// Returns the texts of all variables in the order in which they are stored.
template <class Unit>
std::vector<View<Unit>> entriesOf(Block<Unit> block) {
  std::vector<View<Unit>> entries;
  // The step uses the view that was just added: its length plus its zero leads to the next text.
  // The views point into the block and must not outlive it.
  for (const Unit* text = headOf(block)->text; *text; text += entries.back().size() + 1) {
    entries.emplace_back(text);
  }
  return entries;
}

// Copies `source` through its stored texts, not its array, so it must have a head. An array from
// elsewhere has to go through convert.
template <class Unit>
Block<Unit> create(Block<Unit> source) {
  if (source) return build(entriesOf(source));
  std::vector<Text<Unit>> texts;
  for (const std::string& entry : win::GetEnvironmentStrings()) {
    texts.push_back(win::textOf<Unit>(entry));
  }
  return buildFrom(texts);
}

// Reads only the array up to its null pointer, so the source needs neither a head nor an order;
// build sorts the result. A null source gives an empty block.
template <class To, class From>
Block<To> convert(Block<From> source) {
  std::vector<Text<To>> texts;
  for (; source && *source; source++) texts.push_back(win::textOf<To>(win::narrowOf(*source)));
  return buildFrom(texts);
}

// Returns a changed copy of an environment block. `cut` characters at the address `at` are replaced
// by `entry`: either they are the whole variable at `index`, or `cut` is 0 and `entry` is inserted
// there. An empty `entry` removes the variable. The order of the others doesn't change, so no names
// have to be compared.
template <class Unit>
Block<Unit> splice(Block<Unit> block, size_t index, const Unit* at, size_t cut, View<Unit> entry) {
  const Head<Unit>& old = *headOf(block);
  // `put` counts the new text with its zero, just as `cut` must include the zero of the old one.
  const size_t oldEntries = btk_envblk_count(block), put = entry.empty() ? 0 : entry.size() + 1;
  // In a block with "A=1" and "B=2", the old count is 9. Replacing "A=1" (cut 4) by "A=23" (put 5)
  // gives 9 - 4 + 5 = 10, still with 2 entries.
  const size_t entries = oldEntries - (cut > 0) + (put > 0), count = old.count - cut + put;
  auto* head = static_cast<Head<Unit>*>(
      btk_alloc(sizeof(Head<Unit>) + (entries + 1) * sizeof(Unit*) + count * sizeof(Unit)));
  if (!head) return nullptr;
  auto** const array = reinterpret_cast<const Unit**>(head + 1);
  auto* const text = reinterpret_cast<Unit*>(array + entries + 1);
  *head = {count, text};

  // The new texts consist of everything before `at`, the entry, and everything after the cut. The
  // last piece brings the final zero along, even if the entry is inserted at the very end.
  Unit* const place = std::copy(old.text, at, text);
  Unit* rest = std::copy(entry.begin(), entry.end(), place);
  if (put > 0) *rest++ = 0;
  std::copy(at + cut, old.text + old.count, rest);

  // Translates an address in the old texts into one in the new texts. In the example above, "B=2"
  // moves from offset 4 to offset 5 + (4 - 0 - 4) = 5. This needs the final value of `rest`,
  // behind the new entry's zero.
  const auto moved = [&](const Unit* each) {
    return each < at ? text + (each - old.text) : rest + (each - at - cut);
  };
  const Unit** next = std::transform(block, block + index, array, moved);
  if (put > 0) *next++ = place;
  // Skips the pointer at `index` if its text was cut out, since that text has no counterpart in
  // the copy.
  next = std::transform(block + index + (cut > 0), block + oldEntries, next, moved);
  *next = nullptr;
  return array;
}

// Frees the old block only once the new one exists. Whatever points into the old block, such as a
// result of get, is invalid afterwards, so callers must be done with it by then.
template <class Unit>
bool replace(Block<Unit>* block, Block<Unit> made) {
  if (!made) return false;
  btk_envblk_free(*block);
  *block = made;
  return true;
}

// ---- Variables

template <class Unit>
bool isName(const Unit* name) {
  return name && *name && View<Unit>(name).find('=') == View<Unit>::npos;
}

// `index` is written even if the result is false: 0 for an invalid name or a null block, otherwise
// the place where the name belongs. The '=' in the key shows compare where the name ends.
template <class Unit>
bool search(const Unit* name, Block<Unit> block, size_t* index) {
  *index = 0;
  if (!isName(name) || !block) return false;
  const Text<Unit> key = Text<Unit>(name) + Unit{'='};
  const Block<Unit> end = block + btk_envblk_count(block);
  const auto [first, last] = std::equal_range(
      block, end, key.c_str(), [](const Unit* a, const Unit* b) { return compare(a, b) < 0; });
  // The range holds the entries whose names match without regard to case. With http_proxy at 0 and
  // HTTP_PROXY at 1, the name HTTP_PROXY gives 1, while Http_Proxy matches neither exactly and
  // gives 0, the first. If the range is empty, `first` is the place for an insertion.
  const Block<Unit> exact =
      std::find_if(first, last, [&](View<Unit> entry) { return entry.starts_with(key); });
  *index = static_cast<size_t>((exact == last ? first : exact) - block);
  return first != last;
}

template <class Unit>
const Unit* get(const Unit* name, Block<Unit> block) {
  size_t index;
  if (!search(name, block, &index)) return nullptr;
  const View<Unit> entry = block[index];
  // Skips the name and its '=', which is 5 characters for "PATH=x". The limit keeps the result
  // within the text if there is no '='.
  return entry.data() + std::min(nameOf(entry).size() + 1, entry.size());
}

// Handles a new variable, a text that isn't longer than the old one, and a longer text. `value`
// may point into *block, because the new text is complete before replace frees the old block.
template <class Unit>
Block<Unit> set(const Unit* name, const Unit* value, Block<Unit>* block) {
  if (!isName(name) || !value || !block || !*block) return nullptr;
  // The address of the final zero. A text inserted there leaves the offsets of the others alone.
  const auto endOf = [](Block<Unit> each) { return headOf(each)->text + headOf(each)->count - 1; };
  Text<Unit> made = Text<Unit>(name) + Unit{'='} + value;
  size_t index;
  if (!search(name, *block, &index)) {
    // The text is stored last, but its pointer goes to the sorted place at `index`.
    return replace(block, splice<Unit>(*block, index, endOf(*block), 0, made)) ? *block : nullptr;
  }
  const View<Unit> old = (*block)[index];
  // Setting PATH to 54321 where "Path=12345" is stored needs 10 characters of 10, so the result is
  // "Path=54321". "path=1234567" needs 12, so it takes the way below and brings its own spelling.
  if (made.size() <= old.size()) {
    made = Text<Unit>(nameOf(old)) + Unit{'='} + value;
    const Block<Unit> changed = splice<Unit>(*block, index, old.data(), old.size() + 1, made);
    return replace(block, changed) ? *block : nullptr;
  }
  // A longer text is taken out and then added at the end. The removal leaves the gap at `index`,
  // so the same index is right for the insertion. *block stays intact through both steps.
  const Block<Unit> without = splice<Unit>(*block, index, old.data(), old.size() + 1, {});
  const Block<Unit> changed =
      without ? splice<Unit>(without, index, endOf(without), 0, made) : nullptr;
  // `changed` has its own copy of the texts, so the block in between can go whether or not the
  // second step worked.
  btk_envblk_free(without);
  return replace(block, changed) ? *block : nullptr;
}

template <class Unit>
bool unset(const Unit* name, Block<Unit>* block) {
  if (!name || !*name || !block || !*block) return false;
  size_t index;
  // A name with '=' isn't found either and gives true. Of two names that differ only in case, just
  // the one that search picks is removed below.
  if (!search(name, *block, &index)) return true;
  const View<Unit> old = (*block)[index];
  return replace(block, splice<Unit>(*block, index, old.data(), old.size() + 1, {}));
}

const char* ownValue(const char* name) { return btk_getenv(name); }
const char16_t* ownValue(const char16_t* name) { return btk_wgetenv(name); }

template <class Unit>
bool copyVariable(const Unit* name, Block<Unit>* block, Block<Unit> source) {
  if (!isName(name) || !block || !*block) return false;
  const Unit* value = source ? get(name, source) : ownValue(name);
  // A variable that is missing in the source doesn't remove the one in the block.
  return !value || set(name, value, block);
}

// ---- Lists of paths

std::string formOf(const btkFSString& path, char) { return path.MB(); }
// The second parameter only selects the overload for a character type.
std::u16string formOf(const btkFSString& path, char16_t) { return path.WC(); }

// An empty text equals only another empty one, which is settled before btkFSString is asked. If
// either text isn't accepted as a path, the characters have to match exactly, so such elements can
// still be found and removed.
template <class Unit>
bool isSamePath(View<Unit> element, const Unit* path) {
  if (element.empty() || !*path) return element.empty() && !*path;
  btkFSString one, other;
  const bool arePaths = one.Set(Text<Unit>(element).c_str()) && other.Set(path);
  return arePaths ? one == other : element == path;
}

// Empty elements count: "a;;c" gives "a", "" and "c", and an empty list gives one empty element.
// The views keep pointing into the list, which lets removePath recognise the last one.
template <class Unit>
std::vector<View<Unit>> elementsOf(View<Unit> list) {
  std::vector<View<Unit>> elements;
  for (size_t end; (end = list.find(';')) != list.npos; list.remove_prefix(end + 1)) {
    elements.push_back(list.substr(0, end));
  }
  elements.push_back(list);
  return elements;
}

template <class Unit>
bool isListCall(const Unit* name, const Unit* path, const Block<Unit>* block) {
  return isName(name) && path && block && *block;
}

template <class Unit>
btkStatus insert(const Unit* name, const Unit* path, Block<Unit>* block, bool atFront) {
  btkFSString form;
  // isListCall comes first, since it rejects a null path before Set gets it.
  if (!isListCall(name, path, block) || !form.Set(path)) return BTK_E_INVALID_ARG;
  Text<Unit> list = formOf(form, Unit{});
  const Unit* old = get(name, *block);
  // A missing or empty value gets no separator, which would add an empty element. The parentheses
  // matter: `old + Unit{';'}` would move the pointer instead of joining texts.
  if (old && *old) list = atFront ? list + Unit{';'} + old : old + (Unit{';'} + list);
  return set(name, list.c_str(), block) ? BTK_E_OK : BTK_E_NO_MEMORY;
}

template <class Unit>
btkStatus contains(const Unit* name, const Unit* path, Block<Unit> block) {
  if (!isListCall(name, path, &block)) return BTK_E_INVALID_ARG;
  const Unit* list = get(name, block);
  if (!list) return BTK_E_NOT_FOUND;
  const std::vector<View<Unit>> elements = elementsOf<Unit>(list);
  const bool found = std::any_of(elements.begin(), elements.end(),
                                 [&](View<Unit> element) { return isSamePath(element, path); });
  return found ? BTK_E_OK : BTK_E_NOT_FOUND;
}

// Removes a path from a variable that holds a list of paths, together with the separator after it.
// The last path has no separator after it, so removing b from "a;b" leaves "a;".
template <class Unit>
btkStatus removePath(const Unit* name, const Unit* path, Block<Unit>* block) {
  // Checks the arguments, and avoids a new block if there is nothing to remove. After BTK_E_OK the
  // variable exists, so get below can't return null.
  const btkStatus status = contains(name, path, block ? *block : nullptr);
  if (status != BTK_E_OK) return status == BTK_E_NOT_FOUND ? BTK_E_OK : status;
  const View<Unit> list = get(name, *block);
  Text<Unit> left;
  // Removing b from "a;b;c" collects "a;", skips b and adds "c". Every equal element goes, so
  // "b;b" leaves an empty value, and the variable stays set.
  for (const View<Unit>& element : elementsOf(list)) {
    if (isSamePath(element, path)) continue;
    left += element;
    // Compares addresses, not texts, because an earlier element may have the same text as the last
    // one.
    if (element.data() + element.size() != list.data() + list.size()) left += Unit{';'};
  }
  return set(name, left.c_str(), block) ? BTK_E_OK : BTK_E_NO_MEMORY;
}

// ---- Stored changes

template <class Unit>
btkStatus apply(const btkEnvEdit& edit, const Unit* name, const Unit* value, Block<Unit>* block) {
  const bool ifSet = edit.flags & BTK_ENV_IF_SET;
  const bool ifNotSet = edit.flags & BTK_ENV_IF_NOT_SET;
  if (ifSet && ifNotSet) return BTK_E_INVALID_ARG;
  const bool isSet = block && get(name, *block);
  // A condition that isn't met counts as success, and the block stays as it is.
  if ((ifSet && !isSet) || (ifNotSet && isSet)) return BTK_E_OK;

  switch (edit.operation) {
    case BTK_ENV_SET:
      return set(name, value, block) ? BTK_E_OK : BTK_E_NO_MEMORY;
    case BTK_ENV_UNSET:
      unset(name, block);
      return BTK_E_OK;
    case BTK_ENV_APPEND:
    case BTK_ENV_PREPEND:
      if (edit.flags & BTK_ENV_ONCE) {
        const btkStatus status = contains(name, value, block ? *block : nullptr);
        // Only BTK_E_NOT_FOUND leads on to insert. BTK_E_OK means that the path is already there,
        // and errors are passed on.
        if (status != BTK_E_NOT_FOUND) return status;
      }
      return insert(name, value, block, edit.operation == BTK_ENV_PREPEND);
    case BTK_ENV_REMOVE:
      return removePath(name, value, block);
    case BTK_ENV_COPY:
      // The value isn't used here. Unit has to be given, because template deduction fails for
      // nullptr.
      return copyVariable<Unit>(name, block, nullptr) ? BTK_E_OK : BTK_E_NO_MEMORY;
    default:
      return BTK_E_OK;
  }
}

}  // namespace

// ---- Making

btkEnvBlock btk_envblk_create(btkEnvBlock source) { return create(source); }
btkEnvBlockW btk_envblk_create_w(btkEnvBlockW source) { return create(source); }
btkEnvBlock btk_envblk_from_wide(btkEnvBlockW texts) { return convert<char>(texts); }
btkEnvBlockW btk_envblk_to_wide(btkEnvBlock texts) { return convert<char16_t>(texts); }
btkEnvBlock btk_envblk_empty() { return build<char>({}); }
btkEnvBlockW btk_envblk_empty_w() { return build<char16_t>({}); }

// The head is a number and a pointer for both character types, so one cast serves both. Null is
// caught here because headOf can't take it.
void btk_envblk_free(const void* block) {
  if (block) btk_dealloc(const_cast<Head<char>*>(headOf(static_cast<btkEnvBlock>(block))));
}

// ---- Reading

size_t btk_envblk_count(const void* block) {
  size_t count = 0;
  // Reads the entries as untyped pointers, so the character type doesn't matter. A null block has
  // 0 entries.
  for (auto* entry = static_cast<const void* const*>(block); entry && *entry; entry++) count++;
  return count;
}

const char* btk_envblk_text(btkEnvBlock block) { return block ? headOf(block)->text : nullptr; }
const char16_t* btk_envblk_text_w(btkEnvBlockW block) {
  return block ? headOf(block)->text : nullptr;
}

bool btk_envblk_search(const char* name, btkEnvBlock block, size_t* index) {
  return search(name, block, index);
}
bool btk_envblk_search_w(const char16_t* name, btkEnvBlockW block, size_t* index) {
  return search(name, block, index);
}

const char* btk_envblk_get(const char* name, btkEnvBlock block) { return get(name, block); }
const char16_t* btk_envblk_get_w(const char16_t* name, btkEnvBlockW block) {
  return get(name, block);
}

int btk_envblk_compare(const char* a, const char* b) { return compare(a, b); }
int btk_envblk_compare_w(const char16_t* a, const char16_t* b) { return compare(a, b); }

// ---- Changing

btkEnvBlock btk_envblk_set(const char* name, const char* value, btkEnvBlock* block) {
  return set(name, value, block);
}
btkEnvBlockW btk_envblk_set_w(const char16_t* name, const char16_t* value, btkEnvBlockW* block) {
  return set(name, value, block);
}

bool btk_envblk_unset(const char* name, btkEnvBlock* block) { return unset(name, block); }
bool btk_envblk_unset_w(const char16_t* name, btkEnvBlockW* block) { return unset(name, block); }

bool btk_envblk_copy_var(const char* name, btkEnvBlock* block, btkEnvBlock source) {
  return copyVariable(name, block, source);
}
bool btk_envblk_copy_var_w(const char16_t* name, btkEnvBlockW* block, btkEnvBlockW source) {
  return copyVariable(name, block, source);
}

// ---- Lists of paths

btkStatus btk_envblk_list_append(const char* name, const char* path, btkEnvBlock* block) {
  return insert(name, path, block, false);
}
btkStatus btk_envblk_list_append_w(const char16_t* name, const char16_t* path,
                                   btkEnvBlockW* block) {
  return insert(name, path, block, false);
}
btkStatus btk_envblk_list_prepend(const char* name, const char* path, btkEnvBlock* block) {
  return insert(name, path, block, true);
}
btkStatus btk_envblk_list_prepend_w(const char16_t* name, const char16_t* path,
                                    btkEnvBlockW* block) {
  return insert(name, path, block, true);
}

btkStatus btk_envblk_list_contains(const char* name, const char* path, btkEnvBlock block) {
  return contains(name, path, block);
}
btkStatus btk_envblk_list_contains_w(const char16_t* name, const char16_t* path,
                                     btkEnvBlockW block) {
  return contains(name, path, block);
}

btkStatus btk_envblk_list_remove(const char* name, const char* path, btkEnvBlock* block) {
  return removePath(name, path, block);
}
btkStatus btk_envblk_list_remove_w(const char16_t* name, const char16_t* path,
                                   btkEnvBlockW* block) {
  return removePath(name, path, block);
}

// ---- Stored changes

void btk_envblk_edit_init(btkEnvEdit* edit, uint32_t operation) { *edit = {operation, 0, {}, {}}; }
void btk_envblk_edit_init_default(btkEnvEdit* edit) { btk_envblk_edit_init(edit, BTK_ENV_UNSET); }

void btk_envblk_edit_release(btkEnvEdit* edit) {
  // Without this flag the record only borrows its texts, and their owner has to free them.
  if (!(edit->flags & BTK_ENV_OWNS_TEXTS)) return;
  btk_dealloc(edit->name);
  btk_dealloc(edit->value);
  edit->name = edit->value = nullptr;
}

btkStatus btk_envblk_edit_apply(const btkEnvEdit* edit, btkEnvBlock* block, const char* value) {
  const std::string name = win::narrowOf(edit->name);
  const std::string own = win::narrowOf(edit->value);
  // A missing value stays null, so that it can be told from an empty one. `own` has to live until
  // apply returns, as `value` may point into it.
  if (!value && edit->value) value = own.c_str();
  return apply(*edit, name.c_str(), value, block);
}
btkStatus btk_envblk_edit_apply_w(const btkEnvEdit* edit, btkEnvBlockW* block,
                                  const char16_t* value) {
  return apply<char16_t>(*edit, edit->name, value ? value : edit->value, block);
}
