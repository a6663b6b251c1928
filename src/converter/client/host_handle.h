// A handle that the host gave, given back at the end of the scope. Arrays: client/host_array.h.
#pragma once

#include <type_traits>

#include "converter/client/host.h"

// `release` takes the handle or its address.
template <class T, auto release>
struct dtarnHostHandle {
  T data = nullptr;  // what the host's function fills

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

// Not for selections that a placement, an attachment or a leader names: they stay with it.
using dtarnOwnedSelection = dtarnHostHandle<ZemSelection, ZemSelectionFree>;
using dtarnOwnedTextStyle = dtarnHostHandle<ZemTextStyle, ZemTextStyleFree>;
using dtarnOwnedPlacement = dtarnHostHandle<ZemNotePlacement, ZemNoteAttachRelease>;
using dtarnOwnedAttachment = dtarnHostHandle<ZemDtlattach, ZemDtlattachFree>;
using dtarnOwnedText = dtarnHostHandle<char16_t*, ZemWstringFree>;

// An array of selections, which goes back as a whole.
struct dtarnOwnedSelections : dtarnHostHandle<ZemSelection*, ZemSelectionarrayFree> {
  int count = 0;  // after measure()

  // False when the host can't say how long it is. Without an array there is nothing in it.
  bool measure() { return !data || ZemArraySizeGet(data, &count) == 0; }
};
