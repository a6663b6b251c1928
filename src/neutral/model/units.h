// Units of measure: made for a quantity, and values converted between them.
//
// A number v in a unit is v * Scale + Offset in SI units; an offset that isn't set is 0. All of
// this is for units of system 0.
#pragma once

#include "neutral/schema/values.h"

// ---- Making

// "m^2kgsec^-2" from the exponents; null when all are 0, and without a quantity.
xstring makeSIUnitName(const xrchandle<ND_QuantType_K01>& quantity);

// The SI unit of a new quantity with these exponents.
xrchandle<ND_UnitDef_K01> createSIUnitDef(int length, int time, int mass, int temperature,
                                          int current, int luminosity, int angle);

// The unit of a quantity in a custom system, named by the system's units: "mm kg/sec^2". Null when
// the system lacks a unit that the quantity needs.
xrchandle<ND_UnitDef_K01> createSystemUnitDef(const xrchandle<ND_QuantType_K01>& quantity,
                                              const xrchandle<ND_UnitSystemDef_L03>& system);

// The units of SI or of a custom system; null for the other standard systems.
xrchandle<ND_UnitSystemDefCustom_L03> getUnitSystemDefinition(
    const xrchandle<ND_UnitSystemDef_L03>& system);

// Metres in one length unit of the system, 1 when nothing says. An unknown system is a broken
// invariant, which ends the process unless a hook lets btk_abort return (toolkit/core/abort.h);
// then it has 1, too.
double getLengthToSIFactor(const xrchandle<ND_UnitSystemDef_L03>& system);

// ---- Comparing

bool sameQuantType(const xrchandle<ND_QuantType_K01>& a, const xrchandle<ND_QuantType_K01>& b);
// Units of one quantity are the same, whatever their scales; only those without a quantity are told
// apart by them.
bool sameUnit(const xrchandle<ND_UnitDef_K01>& a, const xrchandle<ND_UnitDef_K01>& b);

// ---- Converting real values. False leaves `result` as it is

bool convertValueToSI(const xrchandle<ND_Value_K01>& value, xrchandle<ND_Value_K01>& result);
bool convertValueToUnitSystem(const xrchandle<ND_Value_K01>& value,
                              const xrchandle<ND_UnitSystemDef_L03>& system,
                              xrchandle<ND_Value_K01>& result);
// Takes values in SI units of the same quantity, and those without a unit, which count as such.
bool convertValueToUnit(const xrchandle<ND_Value_K01>& value, const xrchandle<ND_UnitDef_K01>& unit,
                        xrchandle<ND_Value_K01>& result);
// Also hands out the system's unit. Without one the number stays as it is.
double convertFromSI(double number, const xrchandle<ND_QuantType_K01>& quantity,
                     const xrchandle<ND_UnitSystemDef_L03>& system,
                     xrchandle<ND_UnitDef_K01>& unit);
