// Owns a handle or object of the host and releases it at the end of the scope. For arrays see
// client/host_array.h.
#pragma once

#include <type_traits>

#include "converter/client/host.h"

// Owns a host handle of the type T. `release` is the host's function that releases it, and takes
// either the handle or its address.
template <class T, auto release>
struct dtarnHostHandle {
  T data = nullptr;  // pass its address to the host's function

  dtarnHostHandle() = default;
  dtarnHostHandle(const dtarnHostHandle&) = delete;
  dtarnHostHandle& operator=(const dtarnHostHandle&) = delete;
  ~dtarnHostHandle() {
    if (!data) return;
    if constexpr (std::is_invocable_v<decltype(release), T>) {
      release(data);
    } else {
      release(&data);
    }
  }
};

// A selection is an item of a model with a point on it. Use this type for selections that must be
// released, but not for those that belong to a placement, an attachment or a leader: these are
// released with their owner.
using dtarnOwnedSelection = dtarnHostHandle<ZemSelection, ZemSelectionFree>;
using dtarnOwnedTextStyle = dtarnHostHandle<ZemTextStyle, ZemTextStyleFree>;
using dtarnOwnedPlacement = dtarnHostHandle<ZemNotePlacement, ZemNoteAttachRelease>;
using dtarnOwnedAttachment = dtarnHostHandle<ZemDtlattach, ZemDtlattachFree>;
using dtarnOwnedText = dtarnHostHandle<char16_t*, ZemWstringFree>;

// Owns an array of selections. (A selection is an item of a model with a point on it.) The
// destructor releases the whole array.
struct dtarnOwnedSelections : dtarnHostHandle<ZemSelection*, ZemSelectionarrayFree> {
  int count = 0;  // set by measure()

  // Sets `count` to the length of the array, or to 0 if there is no array. Returns false if the
  // host fails.
  bool measure() { return !data || ZemArraySizeGet(data, &count) == 0; }
};
