// Shared strings: one copy of each text, so that names compare by pointer.
//
// They live until dpgPurge, which runs after every job. Never keep one in a static variable.
#pragma once

struct dpgHash;

// The shared copy of `text`. Without `create`, null when nobody shared that text yet. Null for
// null.
const char* dpgStringShare(const char* text, bool create = true);

// The table itself; made on first use, together with the attribute keys.
dpgHash* dpgStringTableInit();
