// The value of a dimension with its tolerance, as text with codes (text_codes.h).
#pragma once

#include <cstdint>
#include <string>

#include "host/interface/zem.h"

struct dtarnFile;

// How exactly an angle is written: in degrees only, in degrees and minutes, or in degrees, minutes
// and seconds.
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
  // If true, numbers are written without zeros at the end, such as 0.5. If false, they keep these
  // zeros but have no zero before the decimal point, such as .50.
  bool isMetric;
};

// Returns the value of a dimension with its tolerance. Returns "" after it has reported a failure
// of the host, and for an unknown type of tolerance, because an incomplete value would be wrong.
std::string dtarnDimensionValueText(const ZemModelitem* dimension,
                                    const dtarnDimensionValue& value);

// Returns the type of the tolerance (ZEM_TOLERANCE_...). Returns ZEM_TOLERANCE_NONE when the
// tolerance isn't shown, or when the host can't tell whether it is.
int32_t dtarnDimensionGetToleranceType(const ZemModelitem* dimension);

// Returns a number as text with this number of decimals, such as "12.50". Without `keepsZeros`,
// zeros at the end are left out, as in "12.5".
std::string dtarnNumberText(double number, int decimals, bool keepsZeros);

// Returns the unit (DTARN_ANGLE_...) in which angles are written if the dimension itself has none.
// It comes from the recipe, the settings of the conversion, or else from the host's options.
int32_t dtarnFileGetAngleUnit(dtarnFile* job);
