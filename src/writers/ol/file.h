// Inside the library: the frame of a shape file around its sections.
//
// Once all sections of a binary file are in memory, writing needs no data of the job any more. So
// another thread can compress and write them while the job continues.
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
  std::string bytes = {};  // content in a binary file, until it is written
};

struct File {
  File() = default;
  File(File&& other)
      : mode(other.mode),
        fileName(std::move(other.fileName)),
        output(std::exchange(other.output, {})),
        sections(std::move(other.sections)) {}
  ~File();  // removes a file that wasn't finished

  Mode mode;
  std::string fileName;
  Output output;
  std::vector<Section> sections;
};

// Writes the header, with the offsets of all sections. Call it first before the sections, with
// `end` -1, as the offsets aren't known then. For a binary file, call it again when all sections
// are written; `end` is the length of the file.
void writeHeader(File* file, int64_t end);

// Writes the sections that are still in memory, closes the file and returns true. If anything has
// failed, reports an error, removes the file and returns false.
bool finish(File* file);

}  // namespace ol
