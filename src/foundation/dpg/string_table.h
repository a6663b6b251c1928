// Shared strings: each text is stored once, so equal names have equal pointers.
//
// They are freed by dpgPurge, which runs after every job, so never keep one in a static variable.
#pragma once

struct dpgHash;

// Equal texts can share a single copy in memory, so that their pointers are equal too. Returns the
// shared copy of `text`, or null when `text` is null. When there is no copy yet, creates it, or
// returns null if `create` is false.
const char* dpgStringShare(const char* text, bool create = true);

// For assertions: returns true when `text` is null or was returned by dpgStringShare, which keeps a
// single copy of equal texts.
inline bool dpgStringIsShared(const char* text) { return dpgStringShare(text, false) == text; }

// Returns the table of shared strings, in which each text is stored only once. The first call
// creates it together with the table of attribute keys. The table is replaced when it grows, so
// don't keep the pointer.
dpgHash* dpgStringTableInit();
