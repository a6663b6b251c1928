// Reorders lines with Hebrew text for drawing from left to right. Only programs outside the
// repository use this header.
#pragma once

#include <cstdint>

// Brings the characters of a line into the order in which they are drawn from left to right.
// `isRightToLeft` is the direction of the whole line. If the order changes, returns true, and
// `*result` becomes a new text, which the caller frees with freemem. Otherwise returns false, and
// `*result` becomes `text`. Only the part before the first line feed is reordered.
//
// Direction marks (U+200E, U+200F), embeddings and overrides (U+202A to U+202E) are obeyed and stay
// in the text.
bool bidi_reorder_line(char16_t* text, char16_t** result, bool isRightToLeft);
