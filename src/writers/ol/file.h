// Inside the library: the frame of a shape file, around its sections.
//
// Once all sections of a binary file are in memory it needs nothing of the job any more: another
// thread compresses and writes them while the job goes on.
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "writers/ol/records/output.h"

namespace ol {

enum Mode : int32_t { MODE_V6 = 1, MODE_V7, MODE_V7A, MODE_V7B, MODE_V8, MODE_V9, MODE_THUMBNAIL };

struct Section {
  int32_t number;
  int64_t offset = -1;
  std::string bytes = {};  // of a binary file, until they are written
};

struct File {
  File() = default;
  File(File&& other)
      : mode(other.mode),
        fileName(std::move(other.fileName)),
        output(std::exchange(other.output, {})),
        sections(std::move(other.sections)) {}
  ~File();  // a file that wasn't finished is removed

  Mode mode;
  std::string fileName;
  Output output;
  std::vector<Section> sections;
};

// First with offsets of -1, which stay in an ASCII file, and again when all sections are written.
void writeHeader(File* file, int64_t end);

// Writes what is in memory and closes the file. Unless it is whole, it is removed and false is
// returned (reported).
bool finish(File* file);

}  // namespace ol
