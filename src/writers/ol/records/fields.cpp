#include "writers/ol/records/fields.h"

#include <algorithm>

namespace ol {
namespace {

constexpr int kDoubleSection = 4;  // the section with exact geometry

// Records that store numbers in double precision, whichever section of the file contains them.
// Other records do that only in section 4, which has the exact geometry.
constexpr Tag kDoubleRecords[] = {Tag::massPropertyDouble, Tag::datumPointDouble,
                                  Tag::datumAxisDouble,    Tag::datumCsysDouble,
                                  Tag::shapeTolerances,    Tag::property};

}  // namespace

Fields::Fields(int version, int section, Tag record)
    : doubles_(section == kDoubleSection ||
               std::find(std::begin(kDoubleRecords), std::end(kDoubleRecords), record) !=
                   std::end(kDoubleRecords)),
      version_(version) {}

}  // namespace ol
