// Unit codes, as structure files hold them. 0 means none or unknown.
#pragma once

#include <cstdint>

enum dvfLengthUnit : uint8_t {
  DVF_LENGTH_KILOMETRE = 3,
  DVF_LENGTH_METRE = 4,
  DVF_LENGTH_DECIMETRE = 5,
  DVF_LENGTH_CENTIMETRE = 6,
  DVF_LENGTH_MILLIMETRE = 7,
  DVF_LENGTH_MICROMETRE = 8,
  DVF_LENGTH_NANOMETRE = 9,
  DVF_LENGTH_MILE = 10,
  DVF_LENGTH_YARD = 11,
  DVF_LENGTH_FOOT = 12,
  DVF_LENGTH_INCH = 13,
  DVF_LENGTH_MIL = 14,
  DVF_LENGTH_MICROINCH = 15,
  DVF_LENGTH_TYPOGRAPHIC_POINT = 16,
};

enum dvfMassUnit : uint8_t {
  DVF_MASS_TONNE = 3,
  DVF_MASS_KILOGRAM = 4,
  DVF_MASS_GRAM = 5,
  DVF_MASS_MILLIGRAM = 6,
  DVF_MASS_SHORT_TON = 7,
  DVF_MASS_POUND = 8,
  DVF_MASS_OUNCE = 9,
  DVF_MASS_SLUG = 10,
};

// These functions return the code of the unit that has this size, such as 0.001 metres. It may
// differ by a thousandth. They return 0 if there is no such unit.
uint8_t dvfLengthUnitCode(double metres);
uint8_t dvfMassUnitCode(double kilograms);

double dvfLengthUnitMetres(uint8_t code);  // returns 0 if the code is 0 or unknown
