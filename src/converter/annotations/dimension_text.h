// The text of a dimension: its value, the texts that its designer has put around it, and texts of
// other annotations that are attached to the dimension.
#pragma once

#include <cstdint>
#include <string>

#include "host/interface/zem.h"

struct dtarnAnnotationRecord;
struct dtarnDimensionValue;
struct dtarnFile;

// How a dimension is marked. These codes are written to shape files.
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

// Makes the text of a dimension. Returns false after it has reported that the text can't be
// understood, or lacks a value that it should have.
bool dtarnDimensionGetLines(dtarnFile* job, const dtarnAnnotationRecord& record,
                            const dtarnDimensionValue& value, dtarnNotation notation,
                            dtarnDimensionText* text);
