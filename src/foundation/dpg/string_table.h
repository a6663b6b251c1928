// Shared strings: each text is stored once, so equal names have equal pointers.
//
// They are freed by dpgPurge, which runs after every job, so never keep one in a static variable.
#pragma once

struct dpgHash;

// Returns the shared copy of `text`, or null for null. Without `create`, returns null when
// there is no copy yet.
const char* dpgStringShare(const char* text, bool create = true);

// For assertions: true when `text` is itself a shared copy, or null.
inline bool dpgStringIsShared(const char* text) { return dpgStringShare(text, false) == text; }

// Returns the table of shared strings. The first call creates it together with the table of
// attribute keys. The table is replaced when it grows, so don't keep the pointer.
dpgHash* dpgStringTableInit();
