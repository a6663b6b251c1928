// Units of measure: creating them for a quantity, and converting values between them. Only programs
// outside the repository use this header.
//
// A number v in a unit is v * Scale + Offset in SI units; an offset that isn't set is 0. All
// functions here are for units whose attribute System is 0.
#pragma once

#include "neutral/schema/values.h"

// ---- Making

// Makes the name of a quantity's SI unit, such as "m^2kgsec^-2", from the exponents of its
// dimensions. Returns null when all exponents are 0 or there is no quantity.
xstring makeSIUnitName(const xrchandle<ND_QuantType_K01>& quantity);

// Creates a new quantity, whose dimensions have these exponents, and returns its SI unit. For a
// speed, `length` is 1 and `time` is -1.
xrchandle<ND_UnitDef_K01> createSIUnitDef(int length, int time, int mass, int temperature,
                                          int current, int luminosity, int angle);

// Creates the unit that a quantity has in a custom system of units. Its name consists of the
// system's units, as in "mm kg/sec^2". Returns null when the system lacks a unit that the quantity
// needs.
xrchandle<ND_UnitDef_K01> createSystemUnitDef(const xrchandle<ND_QuantType_K01>& quantity,
                                              const xrchandle<ND_UnitSystemDef_L03>& system);

// Returns the units that belong to a system of units. Only SI and custom systems have such a list;
// returns null for the other standard systems.
xrchandle<ND_UnitSystemDefCustom_L03> getUnitSystemDefinition(
    const xrchandle<ND_UnitSystemDef_L03>& system);

// Returns the number of metres in one length unit of the system, or 1 when the system doesn't say.
// An unknown system ends the process, unless a hook lets btk_abort return (toolkit/core/abort.h);
// the result is then 1, too.
double getLengthToSIFactor(const xrchandle<ND_UnitSystemDef_L03>& system);

// ---- Comparing

bool sameQuantType(const xrchandle<ND_QuantType_K01>& a, const xrchandle<ND_QuantType_K01>& b);
// Returns true when two units measure the same quantity, whatever their scales. Only units without
// a quantity are compared by their scales.
bool sameUnit(const xrchandle<ND_UnitDef_K01>& a, const xrchandle<ND_UnitDef_K01>& b);

// ---- Converting real values. On false, `result` is unchanged

bool convertValueToSI(const xrchandle<ND_Value_K01>& value, xrchandle<ND_Value_K01>& result);
bool convertValueToUnitSystem(const xrchandle<ND_Value_K01>& value,
                              const xrchandle<ND_UnitSystemDef_L03>& system,
                              xrchandle<ND_Value_K01>& result);
// Converts a value from SI units to `unit` and stores it in `result`. Returns false when that isn't
// possible: the value must be a number in SI units of the same quantity, or have no unit, which
// counts as SI. Also returns false when the value has this unit already.
bool convertValueToUnit(const xrchandle<ND_Value_K01>& value, const xrchandle<ND_UnitDef_K01>& unit,
                        xrchandle<ND_Value_K01>& result);
// Converts a number from SI to the unit that `system` has for the quantity, and stores that unit in
// `unit`. When the system has none, returns the number unchanged.
double convertFromSI(double number, const xrchandle<ND_QuantType_K01>& quantity,
                     const xrchandle<ND_UnitSystemDef_L03>& system,
                     xrchandle<ND_UnitDef_K01>& unit);
