// Units of measure: creating them for a quantity, and converting values between them.
//
// A number v in a unit is v * Scale + Offset in SI units; an offset that isn't set is 0. All
// functions here are for units of system 0.
#pragma once

#include "neutral/schema/values.h"

// ---- Making

// Makes a name such as "m^2kgsec^-2" from the exponents. Returns null when all exponents are 0 or
// there is no quantity.
xstring makeSIUnitName(const xrchandle<ND_QuantType_K01>& quantity);

// Creates the SI unit of a new quantity with these exponents.
xrchandle<ND_UnitDef_K01> createSIUnitDef(int length, int time, int mass, int temperature,
                                          int current, int luminosity, int angle);

// Creates the unit of a quantity in a custom system. Its name consists of the system's units, as in
// "mm kg/sec^2". Returns null when the system lacks a unit that the quantity needs.
xrchandle<ND_UnitDef_K01> createSystemUnitDef(const xrchandle<ND_QuantType_K01>& quantity,
                                              const xrchandle<ND_UnitSystemDef_L03>& system);

// Returns the units of SI or of a custom system, or null for the other standard systems.
xrchandle<ND_UnitSystemDefCustom_L03> getUnitSystemDefinition(
    const xrchandle<ND_UnitSystemDef_L03>& system);

// Returns the number of metres in one length unit of the system, or 1 when the system doesn't say.
// An unknown system ends the process, unless a hook lets btk_abort return (toolkit/core/abort.h);
// the result is then 1, too.
double getLengthToSIFactor(const xrchandle<ND_UnitSystemDef_L03>& system);

// ---- Comparing

bool sameQuantType(const xrchandle<ND_QuantType_K01>& a, const xrchandle<ND_QuantType_K01>& b);
// Whether two units are the same. Units of the same quantity are, whatever their scales. Only units
// without a quantity are compared by their scales.
bool sameUnit(const xrchandle<ND_UnitDef_K01>& a, const xrchandle<ND_UnitDef_K01>& b);

// ---- Converting real values. On false, `result` is unchanged

bool convertValueToSI(const xrchandle<ND_Value_K01>& value, xrchandle<ND_Value_K01>& result);
bool convertValueToUnitSystem(const xrchandle<ND_Value_K01>& value,
                              const xrchandle<ND_UnitSystemDef_L03>& system,
                              xrchandle<ND_Value_K01>& result);
// Converts a value that is in SI units of the same quantity, or has no unit, which counts as SI.
bool convertValueToUnit(const xrchandle<ND_Value_K01>& value, const xrchandle<ND_UnitDef_K01>& unit,
                        xrchandle<ND_Value_K01>& result);
// Converts a number from SI to the system's unit for the quantity, and sets `unit` to that unit.
// When there is none, the number is unchanged.
double convertFromSI(double number, const xrchandle<ND_QuantType_K01>& quantity,
                     const xrchandle<ND_UnitSystemDef_L03>& system,
                     xrchandle<ND_UnitDef_K01>& unit);
