// Lists of callbacks, each stored with two values that are passed to it. A callback that returns a
// value other than 0 is removed from its list. Only programs outside the repository use this
// header.
//
//   btkCallbackEntry* list = nullptr;
//   cb_list_add(&list, onChange, 1, 2);
//   cb_list_call_with(&list, event);  // onChange(event, 1, 2)
//
// A callback may change the list that is calling it. Lists have no lock. Free them with xar_free.
#pragma once

#include <cstdint>

// A callback: any function that takes 64-bit integers and returns int32_t. How many it takes isn't
// checked, so whoever calls the list has to pass the right number.
struct btkCallback {
  template <class... Numbers>
  btkCallback(int32_t (*function)(Numbers...)) : address(reinterpret_cast<void (*)()>(function)) {}
  void (*address)();
};

struct btkCallbackEntry {
  btkCallback function;
  int64_t a, b;
};

// Each entry of a callback list consists of a function and two values for it. In a search of such a
// list, kAnyCallback stands for any function, and kAnyCallbackValue for any value.
inline const btkCallback kAnyCallback = reinterpret_cast<int32_t (*)()>(~uintptr_t{0});
constexpr int64_t kAnyCallbackValue = -1;

// The two functions below add and remove entries of a list. They return 0. cb_list_add first
// removes an equal entry, then appends the new one.
int32_t cb_list_add(btkCallbackEntry** list, btkCallback function, int64_t a, int64_t b);
int32_t cb_list_remove(btkCallbackEntry** list, btkCallback function, int64_t a, int64_t b);
// Calls the functions in a list, from the last entry to the first. Each gets the two values that
// are stored with it, and for cb_list_call_with `x` before them. Always returns 0.
int32_t cb_list_call(btkCallbackEntry** list);
int32_t cb_list_call_with(btkCallbackEntry** list, int64_t x);
// Calls the functions in a list, from the first entry to the last. Each gets `x`, `y` and the two
// values that are stored with it. Always returns 0.
int32_t cb_list_call_with2(btkCallbackEntry** list, int64_t x, int64_t y);

// Each entry of a list consists of a function and two values. Copies all entries with this function
// and the values `a` and `b` to the end of the list `to`, the last one first. kAnyCallback matches
// every function, and kAnyCallbackValue every value. Returns the length of `to`.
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

// ---- Passing data to a callback

// An array for passing up to 19 values to a callback; the last element is unused. set_to_gencb_data
// stores values in it, and get_from_gencb_data reads them. If `count` is above 19, both report an
// error and change nothing.
using btkCallbackData = int64_t[20];
// Stores `count` values in `data`. They follow as arguments of type int64_t.
void set_to_gencb_data(btkCallbackData& data, int32_t count, ...);
// Copies the first `count` values of `data` to variables, whose addresses follow as arguments of
// type int64_t*.
void get_from_gencb_data(const btkCallbackData& data, int32_t count, ...);
