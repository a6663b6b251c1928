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

  // Reads the length of the array. Returns false if the host fails. Without an array the length is
  // 0.
  bool measure() { return !data || ZemArraySizeGet(data, &count) == 0; }
};
