// The formats in which a product can be written. foundation/drcp/formats.inc lists them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/drcp/key.h"
#include "structure/dvf/names/output_place.h"

enum dvfFormatId : int32_t {
#define FORMAT(id, ...) DVF_FORMAT_##id,
#include "foundation/drcp/formats.inc"
#undef FORMAT
};

// A line of the list, which explains the members.
struct dvfFormat {
  dvfFormatId id;
  drcpKey setting;
  std::vector<std::string> structures;
  std::vector<std::string> shapes;
  std::vector<std::string> others;
  dvfOutputFolder folder;
  bool hasGeometry;
};

const std::vector<dvfFormat>& dvfFormats();  // index: dvfFormatId

// Returns the value of the format's setting in the job's recipe. If it is above 0, the job writes
// the format, for this release of its viewers.
int dvfFormatRelease(const dvfFile* file, const dvfFormat& format);

// dvfFormatOfStructure returns the format that has structure files with this name, and
// dvfFormatOfShape the one that has shapes or other files with this name. They return null if there
// is none.
const dvfFormat* dvfFormatOfStructure(std::string_view path);
const dvfFormat* dvfFormatOfShape(std::string_view path);
