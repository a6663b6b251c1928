// Lines of Hebrew in the order in which they are drawn from left to right.
#pragma once

#include <cstdint>

// `isRightToLeft`: the line as a whole. True: `*result` is a new text for freemem. False: the line stays as it is,
// and `*result` is `text`. Ends at the first line feed; what follows is copied.
//
// Marks (U+200E, U+200F), embeddings and overrides (U+202A to U+202E) count and stay in the text.
bool bidi_reorder_line(char16_t* text, char16_t** result, bool isRightToLeft);
