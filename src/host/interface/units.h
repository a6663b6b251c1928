// Units of measure and their conversion.
#ifndef ZEM_UNITS_H
#define ZEM_UNITS_H

#include "host/interface/common.h"

using ZemUnit = struct ZemUnitObject*;
using ZemUnitsystem = struct ZemUnitsystemObject*;

// Passed as `unitType` to ZemUnitsystemUnitGet, which takes a plain int, so these numbers are part
// of the interface and must keep their values.
enum ZemUnitType : int {
  ZEM_UNIT_LENGTH = 0,
  ZEM_UNIT_MASS = 1,
  ZEM_UNIT_FORCE = 2,
  ZEM_UNIT_TIME = 3,
};

// Filled by ZemUnitConversionCalculate for one direction, `from` to `to`. A factor alone can't
// relate units whose zero points differ, as with degrees Celsius and Fahrenheit.
struct ZemUnitConversion {
  double scale;
  double offset;
};

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemMdlPrincipalunitsystemGet, (ZemMdl, model), (ZemUnitsystem*, system))
ZEM_FUNCTION(ZemUnitsystemTypeGet, (ZemUnitsystem, system), (int*, type))
ZEM_FUNCTION(ZemUnitsystemUnitGet, (ZemUnitsystem, system), (int, unitType), (ZemUnit*, unit))
ZEM_FUNCTION(ZemUnitInit, (ZemMdl, model), (const char16_t*, name), (ZemUnit*, unit))
ZEM_FUNCTION(ZemUnitConversionCalculate, (ZemUnit, from), (ZemUnit, to),
             (ZemUnitConversion*, conversion))
ZEM_FUNCTION(ZemUnitNameGet, (ZemUnit, unit), (char16_t*, name))
ZEM_FUNCTION(ZemUnitExpressionGet, (ZemUnit, unit), (char16_t*, name))

#endif
