// Shared strings: one copy of each text, so that names compare by pointer.
//
// They live until dpgPurge, which runs after every job. Never keep one in a static variable.
#pragma once

struct dpgHash;

// The shared copy of `text`, null for null. Without `create`, null when nobody shared it yet.
const char* dpgStringShare(const char* text, bool create = true);

// For assertions: whether `text` is a shared copy itself, or null.
inline bool dpgStringIsShared(const char* text) { return dpgStringShare(text, false) == text; }

// The table itself; made on first use, together with the attribute keys. Another one takes its place
// when it grows: don't keep the pointer.
dpgHash* dpgStringTableInit();
