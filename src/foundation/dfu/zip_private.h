// Inside the library: what packing and unpacking share.
#pragma once

constexpr unsigned long kUtf8Names = 0x800;  // general-purpose flag of an entry

// True for an archive without entries, which the archive library refuses to open.
bool dfuZipIsEmpty(const char* name);
