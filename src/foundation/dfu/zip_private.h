// Inside the library: what packing and unpacking share.
#pragma once

#include <cstddef>
#include <cstdint>

constexpr size_t kLongestEntryName = 2047;   // what reading an archive gives back
constexpr int64_t kLarge = 0xFFFF0000;       // leaves room for what compression may add
constexpr unsigned long kUtf8Names = 0x800;  // general-purpose flag of an entry

// True for an archive without entries, which the archive library refuses to open.
bool dfuZipIsEmpty(const char* name);
