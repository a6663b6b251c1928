// The value of a dimension with its tolerance, as text with codes (text_codes.h).
#pragma once

#include <cstdint>
#include <string>

#include "host/interface/zem.h"

struct dtarnFile;

// The smallest unit in which an angle is written.
enum dtarnAngleUnit : int32_t {
  DTARN_ANGLE_NONE = 0,  // for lengths
  DTARN_ANGLE_DEGREES = 1,
  DTARN_ANGLE_MINUTES = 2,
  DTARN_ANGLE_SECONDS = 3,
};

struct dtarnDimensionValue {
  double number;          // in model units or degrees
  int32_t angleUnit;      // DTARN_ANGLE_...
  int32_t toleranceType;  // ZEM_TOLERANCE_...
  // Numbers are written without zeros at the end. Otherwise they keep these, but have no zero
  // before the decimal point.
  bool isMetric;
};

// Returns the value of a dimension with its tolerance. Returns "" after it has reported a failure
// of the host, and for an unknown type of tolerance, because an incomplete value would be wrong.
std::string dtarnDimensionValueText(const ZemModelitem* dimension,
                                    const dtarnDimensionValue& value);

// Returns the type of the tolerance (ZEM_TOLERANCE_...). Returns ZEM_TOLERANCE_NONE when the
// tolerance isn't shown, or when the host can't tell whether it is.
int32_t dtarnDimensionGetToleranceType(const ZemModelitem* dimension);

// Writes a number for a text, such as "12.5", with `decimals` decimals. Without `keepsZeros`, zeros
// at the end are left out.
std::string dtarnNumberText(double number, int decimals, bool keepsZeros);

// Returns the unit for angles that have none of their own, from the recipe or else from the host's
// options.
int32_t dtarnFileGetAngleUnit(dtarnFile* job);
