// Inside the library: where the streams of version 5 are. The directory's layout: reader.h.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace ol4 {

struct Entry {
  int64_t starts[2], ends[2];  // of exact geometry and triangles
};

// False after a report. `content` is the whole file, of two bytes at least.
bool readDirectory(const char* path, std::string_view content, bool isBigEndian,
                   std::vector<Entry>* entries);

}  // namespace ol4
