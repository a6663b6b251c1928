// Start of the library, and the unit of length for output.
#pragma once

// Starts the library at the first call. The init functions of all other libraries call it first.
void dpgInit();

// The unit of length for output: the one that the environment variable KSTEL_UNIT names, or metres.
struct dpgLengthUnit {
  const char* abbreviation;
  float metresPerUnit;
  float unitsPerMetre;
};
extern dpgLengthUnit dpgUnit;

// Sets dpgUnit anew, after KSTEL_UNIT has changed.
void dpgUnitRead();
