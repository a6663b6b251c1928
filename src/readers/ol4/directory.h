// Inside the library: finds the streams in a file of version 5. reader.h explains the directory's
// layout.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace ol4 {

struct Entry {
  int64_t starts[2], ends[2];  // [0]: exact geometry, [1]: triangles
};

// Reads the directory of a file of version 5, a table that says where the exact geometry and the
// triangles are in the file. `content` is the whole file and has at least two bytes. Returns false
// after reporting an error.
bool readDirectory(const char* path, std::string_view content, bool isBigEndian,
                   std::vector<Entry>* entries);

}  // namespace ol4
