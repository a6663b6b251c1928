#include "toolkit/files/names/callback_list.h"

#include <algorithm>
#include <cstdarg>
#include <iterator>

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

// Removes an entry of the list after its callback has been called. Searches for the entry, because
// the callback may have moved or removed it.
void removeCalled(btkCallbackEntry** list, const btkCallbackEntry& called) {
  for (int32_t i = xar_count(list) - 1; i >= 0; i--) {
    if (isSame((*list)[i], called)) {
      xar_remove(list, i, 1);
      return;
    }
  }
}

template <class... Numbers>
int32_t callFromLast(btkCallbackEntry** list, Numbers... numbers) {
  for (int32_t i = *list ? xar_count(list) : 0; i > 0; i = std::min(i - 1, xar_count(list))) {
    const btkCallbackEntry entry = (*list)[i - 1];
    if (call(entry, numbers...) != 0) removeCalled(list, entry);
  }
  return 0;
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
  const int32_t count = *list ? xar_count(list) : 0;
  for (int32_t called = 0, i = 0; called < count && i < xar_count(list); called++) {
    const btkCallbackEntry entry = (*list)[i];
    if (call(entry, x, y) != 0) removeCalled(list, entry);
    if (i < xar_count(list) && isSame((*list)[i], entry)) i++;
  }
  return 0;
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
