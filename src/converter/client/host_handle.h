// Owns a handle or object of the host and releases it at the end of the scope. For arrays see
// client/host_array.h.
#pragma once

#include <type_traits>

#include "converter/client/host.h"

// `release` is the host's function that releases the handle. It takes the handle or its address.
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

// Don't use this for selections that belong to a placement, an attachment or a leader: these are
// released with their owner.
using dtarnOwnedSelection = dtarnHostHandle<ZemSelection, ZemSelectionFree>;
using dtarnOwnedTextStyle = dtarnHostHandle<ZemTextStyle, ZemTextStyleFree>;
using dtarnOwnedPlacement = dtarnHostHandle<ZemNotePlacement, ZemNoteAttachRelease>;
using dtarnOwnedAttachment = dtarnHostHandle<ZemDtlattach, ZemDtlattachFree>;
using dtarnOwnedText = dtarnHostHandle<char16_t*, ZemWstringFree>;

// Owns an array of selections, which is released as a whole.
struct dtarnOwnedSelections : dtarnHostHandle<ZemSelection*, ZemSelectionarrayFree> {
  int count = 0;  // set by measure()

  // Reads the length of the array. Returns false if the host fails. Without an array the length is
  // 0.
  bool measure() { return !data || ZemArraySizeGet(data, &count) == 0; }
};
