// The text of a dimension: its value among what its designer wrote around it, and what other
// annotations attach to it.
#pragma once

#include <cstdint>
#include <string>

#include "host/interface/zem.h"

struct dtarnAnnotationRecord;
struct dtarnDimensionValue;
struct dtarnFile;

// The codes stand in shape files.
enum dtarnNotation : uint8_t {
  DTARN_NOTATION_PLAIN = 0,
  DTARN_NOTATION_BASIC = 1,  // an exact value, in a box
  DTARN_NOTATION_INSPECTION = 2,
};
dtarnNotation dtarnDimensionGetNotation(const ZemModelitem* dimension);

struct dtarnDimensionText {
  std::string text;  // with codes (text_codes.h), but for those in front of all texts
  int valueLine = 0;
};

// False, reported, for a text that can't be understood or has no value where it should have one.
bool dtarnDimensionGetLines(dtarnFile* job, const dtarnAnnotationRecord& record,
                            const dtarnDimensionValue& value, dtarnNotation notation,
                            dtarnDimensionText* text);
