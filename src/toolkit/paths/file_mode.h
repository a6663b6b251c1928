// Modes for opening files.
//
// btkFileHandle accepts only READ, WRITE or both. File streams open a file with READ, WRITE (which
// empties it), READ | WRITE, or APPEND | WRITE with or without READ; TRUNCATE can be added to
// WRITE. Other combinations are refused.
#pragma once

#include <cstdint>

enum btkFileMode : int32_t {
  BTK_FILE_READ = 1,
  BTK_FILE_WRITE = 2,
  BTK_FILE_BOTH = 3,
  BTK_FILE_AT_END = 4,  // the stream begins at the end of the file
  // Everything is written to the end of the file, even if other processes append to it at the same
  // time.
  BTK_FILE_APPEND = 8,
  BTK_FILE_TRUNCATE = 16,
  BTK_FILE_BINARY = 32,  // without this flag, lines end with CR LF in the file
};
