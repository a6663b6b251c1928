// An array that the host handed out, given back at the end of the scope.
#pragma once

#include "converter/client/host.h"

template <class T>
struct dtarnHostArray {
  T* data = nullptr;  // what the host's function fills
  int count = 0;      // after measure()

  dtarnHostArray() = default;
  dtarnHostArray(const dtarnHostArray&) = delete;
  dtarnHostArray& operator=(const dtarnHostArray&) = delete;
  ~dtarnHostArray() {
    if (data) ZemArrayFree(&data);
  }

  // False when the host can't say how long it is. Without an array there is nothing in it.
  bool measure() { return !data || ZemArraySizeGet(data, &count) == 0; }
};
