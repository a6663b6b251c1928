// The value of a dimension with its tolerance, as text with codes (text_codes.h).
#pragma once

#include <cstdint>
#include <string>

#include "host/interface/zem.h"

struct dtarnFile;

// Down to what an angle is told.
enum dtarnAngleUnit : int32_t {
  DTARN_ANGLE_NONE = 0,  // it's a length
  DTARN_ANGLE_DEGREES = 1,
  DTARN_ANGLE_MINUTES = 2,
  DTARN_ANGLE_SECONDS = 3,
};

struct dtarnDimensionValue {
  double number;          // in model units or degrees
  int32_t angleUnit;      // DTARN_ANGLE_...
  int32_t toleranceType;  // ZEM_TOLERANCE_...
  bool isMetric;          // no zeros at the end; otherwise none in front
};

// "" when the host doesn't tell all of it (reported), or for an unknown form of tolerance: part of a
// value would be a wrong one.
std::string dtarnDimensionValueText(const ZemModelitem* dimension,
                                    const dtarnDimensionValue& value);

// ZEM_TOLERANCE_NONE for one that isn't shown, or when the host doesn't tell whether it is.
int32_t dtarnDimensionGetToleranceType(const ZemModelitem* dimension);

// A number as it stands in texts: "12.5". It has `decimals`, or fewer when zeros at the end go.
std::string dtarnNumberText(double number, int decimals, bool keepsZeros);

// For angles that don't say it themselves: from the recipe, else from the host's options.
int32_t dtarnFileGetAngleUnit(dtarnFile* job);
