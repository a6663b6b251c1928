// One-time start of the library, and the output length unit of the environment.
#pragma once

// Does nothing when called again. Every library's own start calls it first.
void dpgInit();

// The unit named by KSTEL_UNIT; metres when it names none.
struct dpgLengthUnit {
  const char* abbreviation;
  float metresPerUnit;
  float unitsPerMetre;
};
extern dpgLengthUnit dpgUnit;
