// Lists of callbacks, each stored with two values that are passed to it. A callback that returns a
// value other than 0 is removed from its list.
//
//   btkCallbackEntry* list = nullptr;
//   cb_list_add(&list, onChange, 1, 2);
//   cb_list_call_with(&list, event);  // onChange(event, 1, 2)
//
// A callback may change the list that is calling it. Lists have no lock. Free them with xar_free.
#pragma once

#include <cstdint>

// Any function that takes 64-bit integers and returns int32_t. The code that calls the list has to
// pass the right number of arguments.
struct btkCallback {
  template <class... Numbers>
  btkCallback(int32_t (*function)(Numbers...)) : address(reinterpret_cast<void (*)()>(function)) {}
  void (*address)();
};

struct btkCallbackEntry {
  btkCallback function;
  int64_t a, b;
};

// When searching a list, these match every function and every value.
inline const btkCallback kAnyCallback = reinterpret_cast<int32_t (*)()>(~uintptr_t{0});
constexpr int64_t kAnyCallbackValue = -1;

// These functions return 0. cb_list_add first removes an equal entry, then appends the new one.
int32_t cb_list_add(btkCallbackEntry** list, btkCallback function, int64_t a, int64_t b);
int32_t cb_list_remove(btkCallbackEntry** list, btkCallback function, int64_t a, int64_t b);
// Calls the entries from the last to the first, like cb_list_call_with.
int32_t cb_list_call(btkCallbackEntry** list);
int32_t cb_list_call_with(btkCallbackEntry** list, int64_t x);
// Calls the entries from the first to the last.
int32_t cb_list_call_with2(btkCallbackEntry** list, int64_t x, int64_t y);

// Appends all matching entries, the last one first, to the list `to`. Returns the length of `to`.
int32_t cb_list_select(btkCallbackEntry** to, const btkCallbackEntry* from, btkCallback function,
                       int64_t a, int64_t b);

int32_t cb_noop();
int32_t cb_false();
int32_t cb_true();

// ---- A list for the whole process

int32_t global_cb_add(btkCallback function, int64_t a, int64_t b);
int32_t global_cb_remove(btkCallback function, int64_t a, int64_t b);
int32_t global_cb_select(btkCallbackEntry** to, btkCallback function, int64_t a, int64_t b);
int32_t global_cb_call(int64_t x);

// ---- Arrays of up to 19 values, for passing data to a callback. A larger count is reported as an
// error and changes nothing

using btkCallbackData = int64_t[20];
// Takes `count` further arguments of type int64_t.
void set_to_gencb_data(btkCallbackData& data, int32_t count, ...);
// Takes `count` further arguments of type int64_t*.
void get_from_gencb_data(const btkCallbackData& data, int32_t count, ...);
