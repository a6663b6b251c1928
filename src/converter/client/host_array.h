// Owns an array that the host has allocated, and frees it at the end of the scope.
#pragma once

#include "converter/client/host.h"

template <class T>
struct dtarnHostArray {
  T* data = nullptr;  // pass its address to the host's function
  int count = 0;      // set by measure()

  dtarnHostArray() = default;
  dtarnHostArray(const dtarnHostArray&) = delete;
  dtarnHostArray& operator=(const dtarnHostArray&) = delete;
  ~dtarnHostArray() {
    if (data) ZemArrayFree(&data);
  }

  // Sets `count` to the length of the array, or to 0 if there is no array. Returns false if the
  // host fails.
  bool measure() { return !data || ZemArraySizeGet(data, &count) == 0; }
};
