// Inside the library: the base dimensions of quantities, and the three orders in which they are
// written.
#pragma once

#include <cmath>

#include "neutral/model/values.h"

struct ndDimension {
  const char* siName;
  xint (ND_QuantType_K01::*exponent)();
  void (ND_QuantType_K01_i::*setExponent)(xint);
  xrchandle<ND_UnitDef_K01> (ND_UnitSystemDefCustom_L03::*unit)();
  void (ND_UnitSystemDefCustom_L03_i::*setUnit)(xrchandle<ND_UnitDef_K01>);
};
#define DIMENSION(siName, name)                                                                    \
  {                                                                                                \
    siName, &ND_QuantType_K01::get##name, &ND_QuantType_K01_i::set##name,                          \
        &ND_UnitSystemDefCustom_L03::getUnit_##name, &ND_UnitSystemDefCustom_L03_i::setUnit_##name \
  }
inline constexpr ndDimension kLength = DIMENSION("m", Length), kTime = DIMENSION("sec", Time),
                             kMass = DIMENSION("kg", Mass),
                             kTemperature = DIMENSION("K", Temperature),
                             kCurrent = DIMENSION("A", Current),
                             kLuminosity = DIMENSION("cd", Luminosity),
                             kAngle = DIMENSION("rad", Angle);
#undef DIMENSION

// The seven dimensions in three orders: that of the schema, that in the names of SI units, and that
// in the names of units which are made from a system's units.
inline constexpr const ndDimension* kDimensions[] = {&kLength,  &kTime,       &kMass, &kTemperature,
                                                     &kCurrent, &kLuminosity, &kAngle};
inline constexpr const ndDimension* kOrderInSIName[] = {
    &kLength, &kMass, &kTime, &kTemperature, &kCurrent, &kLuminosity, &kAngle};
inline constexpr const ndDimension* kOrderInSystemName[] = {
    &kLength, &kMass, &kTime, &kAngle, &kTemperature, &kCurrent, &kLuminosity};

inline constexpr xint kOwnSystem = 0;  // `System` of units that can be converted

// Two scales that differ by less than this are equal. Scales are written with nine digits or more,
// so a unit this near to SI is meant to be SI.
inline constexpr double kUnitTolerance = 1e-9;

// Returns the scale of a unit that a system of units contains: how many SI units it is. This is for
// computing the scale of a compound unit such as mm/sec. A scale of 0 means that none was given,
// and counts as 1.
inline double ndFactorOf(ND_UnitDef_K01& unit) {
  const double scale = unit.getScale();
  return scale == 0 || !ndIsSet(scale) ? 1 : scale;
}
// Returns what must be added to convert a number from the unit to SI, after it was multiplied by
// the unit's scale: 273.15 for degrees Celsius. Only units of temperature need this; for others the
// result is 0.
inline double ndOffsetOf(ND_UnitDef_K01& unit) {
  const double offset = unit.getOffset();
  return ndIsSet(offset) ? offset : 0;
}
