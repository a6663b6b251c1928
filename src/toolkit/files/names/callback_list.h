// Lists of callbacks with two bound values. One whose call answers other than 0 leaves its list.
//
//   btkCallbackEntry* list = nullptr;
//   cb_list_add(&list, onChange, 1, 2);
//   cb_list_call_with(&list, event);  // onChange(event, 1, 2)
//
// Callbacks may change the list that calls them. Nothing here takes a lock. The array is for xar_free.
#pragma once

#include <cstdint>

// Any function of 64-bit numbers that answers an int32_t. Who calls the list has to know how many it takes.
struct btkCallback {
  template <class... Numbers>
  btkCallback(int32_t (*function)(Numbers...)) : address(reinterpret_cast<void (*)()>(function)) {}
  void (*address)();
};

struct btkCallbackEntry {
  btkCallback function;
  int64_t a, b;
};

// In a pattern: every function, every value.
inline const btkCallback kAnyCallback = reinterpret_cast<int32_t (*)()>(~uintptr_t{0});
constexpr int64_t kAnyCallbackValue = -1;

// They answer 0. What is added replaces what it matches, and is the last one.
int32_t cb_list_add(btkCallbackEntry** list, btkCallback function, int64_t a, int64_t b);
int32_t cb_list_remove(btkCallbackEntry** list, btkCallback function, int64_t a, int64_t b);
int32_t cb_list_call(btkCallbackEntry** list);  // from the last to the first, like the next
int32_t cb_list_call_with(btkCallbackEntry** list, int64_t x);
int32_t cb_list_call_with2(btkCallbackEntry** list, int64_t x, int64_t y);  // from the first

// Adds what matches, the last one first, to another list; answers how many that has.
int32_t cb_list_select(btkCallbackEntry** to, const btkCallbackEntry* from, btkCallback function,
                       int64_t a, int64_t b);

int32_t cb_noop();
int32_t cb_false();
int32_t cb_true();

// ---- A list of the process

int32_t global_cb_add(btkCallback function, int64_t a, int64_t b);
int32_t global_cb_remove(btkCallback function, int64_t a, int64_t b);
int32_t global_cb_select(btkCallbackEntry** to, btkCallback function, int64_t a, int64_t b);
int32_t global_cb_call(int64_t x);

// ---- Up to 19 values for the other side of a callback. More are reported, and nothing changes

using btkCallbackData = int64_t[20];
void set_to_gencb_data(btkCallbackData& data, int32_t count, ...);          // of int64_t
void get_from_gencb_data(const btkCallbackData& data, int32_t count, ...);  // of int64_t*
