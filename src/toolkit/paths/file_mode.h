// What a file is opened for.
//
// btkFileHandle takes READ, WRITE or both; the others are for file streams, which open a file with READ, WRITE (which
// empties it), READ | WRITE, or APPEND | WRITE with or without READ. TRUNCATE goes with WRITE. Other combinations are
// refused.
#pragma once

#include <cstdint>

enum btkFileMode : int32_t {
  BTK_FILE_READ = 1,
  BTK_FILE_WRITE = 2,
  BTK_FILE_BOTH = 3,
  BTK_FILE_AT_END = 4,  // the stream begins at the end of the file
  BTK_FILE_APPEND =
      8,  // all that is written goes to the end, also when other processes write there
  BTK_FILE_TRUNCATE = 16,
  BTK_FILE_BINARY = 32,  // lines end with a line feed alone
};
