#include "toolkit/files/names/callback_list.h"

#include <algorithm>
#include <cstdarg>
#include <iterator>
#include <vector>

#include "toolkit/memory/array.h"
#include "toolkit/report/errors.h"

namespace {

btkCallbackEntry* globalList = nullptr;

bool isSame(const btkCallbackEntry& a, const btkCallbackEntry& b) {
  return a.function.address == b.function.address && a.a == b.a && a.b == b.b;
}

bool matches(const btkCallbackEntry& entry, const btkCallbackEntry& pattern) {
  const auto fits = [](int64_t value, int64_t wanted) {
    return wanted == kAnyCallbackValue || value == wanted;
  };
  const bool isFunction = pattern.function.address == kAnyCallback.address ||
                          pattern.function.address == entry.function.address;
  return isFunction && fits(entry.a, pattern.a) && fits(entry.b, pattern.b);
}

template <class... Numbers>
int32_t call(const btkCallbackEntry& entry, Numbers... numbers) {
  using Function = int32_t (*)(Numbers..., int64_t, int64_t);
  return reinterpret_cast<Function>(entry.function.address)(numbers..., entry.a, entry.b);
}

std::vector<btkCallbackEntry> entriesOf(btkCallbackEntry** list) {
  return *list ? std::vector(*list, *list + xar_count(list)) : std::vector<btkCallbackEntry>();
}

// Returns the index of an entry, or -1 if it isn't in the list.
int32_t indexOf(btkCallbackEntry** list, const btkCallbackEntry& entry) {
  int32_t i = (*list ? xar_count(list) : 0) - 1;
  while (i >= 0 && !isSame((*list)[i], entry)) i--;
  return i;
}

// Calls the callbacks between `first` and `last`, which are copies of the list's entries. A callback
// may change the list: those that it removes before their turn aren't called.
template <class Entry, class... Numbers>
int32_t callEach(btkCallbackEntry** list, Entry first, Entry last, Numbers... numbers) {
  for (; first != last; ++first) {
    if (indexOf(list, *first) < 0 || call(*first, numbers...) == 0) continue;
    const int32_t place = indexOf(list, *first);  // the callback may have moved or removed it
    if (place >= 0) xar_remove(list, place, 1);
  }
  return 0;
}

template <class... Numbers>
int32_t callFromLast(btkCallbackEntry** list, Numbers... numbers) {
  const std::vector<btkCallbackEntry> entries = entriesOf(list);
  return callEach(list, entries.rbegin(), entries.rend(), numbers...);
}

}  // namespace

int32_t cb_list_add(btkCallbackEntry** list, btkCallback function, int64_t a, int64_t b) {
  cb_list_remove(list, function, a, b);
  xar_append(list, btkCallbackEntry{function, a, b});
  return 0;
}

int32_t cb_list_remove(btkCallbackEntry** list, btkCallback function, int64_t a, int64_t b) {
  for (int32_t i = (*list ? xar_count(list) : 0) - 1; i >= 0; i--) {
    if (matches((*list)[i], {function, a, b})) xar_remove(list, i, 1);
  }
  return 0;
}

int32_t cb_list_select(btkCallbackEntry** to, const btkCallbackEntry* from, btkCallback function,
                       int64_t a, int64_t b) {
  for (int32_t i = (from ? xar_count(&from) : 0) - 1; i >= 0; i--) {
    const btkCallbackEntry entry = from[i];
    if (matches(entry, {function, a, b})) cb_list_add(to, entry.function, entry.a, entry.b);
  }
  return *to ? xar_count(to) : 0;
}

int32_t cb_list_call(btkCallbackEntry** list) { return callFromLast(list); }
int32_t cb_list_call_with(btkCallbackEntry** list, int64_t x) { return callFromLast(list, x); }

int32_t cb_list_call_with2(btkCallbackEntry** list, int64_t x, int64_t y) {
  const std::vector<btkCallbackEntry> entries = entriesOf(list);
  return callEach(list, entries.begin(), entries.end(), x, y);
}

int32_t cb_noop() { return 0; }
int32_t cb_false() { return 0; }
int32_t cb_true() { return 1; }

int32_t global_cb_add(btkCallback function, int64_t a, int64_t b) {
  return cb_list_add(&globalList, function, a, b);
}
int32_t global_cb_remove(btkCallback function, int64_t a, int64_t b) {
  return cb_list_remove(&globalList, function, a, b);
}
int32_t global_cb_select(btkCallbackEntry** to, btkCallback function, int64_t a, int64_t b) {
  return cb_list_select(to, globalList, function, a, b);
}
int32_t global_cb_call(int64_t x) { return cb_list_call_with(&globalList, x); }

// ---- Arrays of values

static bool isCount(const char* routine, int32_t count) {
  if (count < static_cast<int32_t>(std::size(btkCallbackData{}))) return true;
  dbg_err_crash(routine, "bad number of args");
  return false;
}

void set_to_gencb_data(btkCallbackData& data, int32_t count, ...) {
  if (!isCount("set_to_gencb_data", count)) return;
  std::fill(std::begin(data), std::end(data), 0);
  va_list values;
  va_start(values, count);
  for (int32_t i = 0; i < count; i++) data[i] = va_arg(values, int64_t);
  va_end(values);
}

void get_from_gencb_data(const btkCallbackData& data, int32_t count, ...) {
  if (!isCount("get_from_gencb_data", count)) return;
  va_list variables;
  va_start(variables, count);
  for (int32_t i = 0; i < count; i++) *va_arg(variables, int64_t*) = data[i];
  va_end(variables);
}
