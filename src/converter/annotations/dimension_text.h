// The text of a dimension: its value, the texts that its designer has put around it, and texts of
// other annotations that are attached to the dimension.
#pragma once

#include <cstdint>
#include <string>

#include "host/interface/zem.h"

struct dtarnAnnotationRecord;
struct dtarnDimensionValue;
struct dtarnFile;

// Whether a dimension is an ordinary one, an exact value (basic), or one that must be inspected.
// These codes are written to shape files.
enum dtarnNotation : uint8_t {
  DTARN_NOTATION_PLAIN = 0,
  DTARN_NOTATION_BASIC = 1,  // an exact value, in a box
  DTARN_NOTATION_INSPECTION = 2,
};
dtarnNotation dtarnDimensionGetNotation(const ZemModelitem* dimension);

struct dtarnDimensionText {
  std::string text;   // with codes (text_codes.h), but without kCodeStart
  int valueLine = 0;  // the line that contains the value, from 0
};

// Writes the text of a dimension into `text`: its value and all that stands around it. Returns
// false after it has reported that the host's text can't be understood, or that a value is missing.
bool dtarnDimensionGetLines(dtarnFile* job, const dtarnAnnotationRecord& record,
                            const dtarnDimensionValue& value, dtarnNotation notation,
                            dtarnDimensionText* text);
