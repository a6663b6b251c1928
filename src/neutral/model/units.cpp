#include "neutral/model/units.h"

#include <optional>

#include "neutral/model/dimensions.h"
#include "objects/abort.h"

namespace {

using Quantity = xrchandle<ND_QuantType_K01>;
using Unit = xrchandle<ND_UnitDef_K01>;
using System = xrchandle<ND_UnitSystemDef_L03>;

using Dimension = ndDimension;

enum : xint { kSystemIsCode = 1, kSystemIsDefinition = 2 };  // labels of ND_UnitSystemDef_L03
enum : xint { kCodeSI = 0, kCodeInch = 1 };

xint exponentOf(const Quantity& quantity, const Dimension& dimension) {
  const xint exponent = (quantity.get()->*dimension.exponent)();
  return exponent == xintNil ? 0 : exponent;
}

Unit makeUnit(const Quantity& type, double scale, double offset, const xstring& name,
              const xstring& expression) {
  return xnew<ND_UnitDef_K01_i>(type, kOwnSystem, scale, offset, name, expression);
}

Unit makeSIUnit(const Quantity& quantity) {
  const xstring name = makeSIUnitName(quantity);
  return makeUnit(quantity, 1, 0, name, name);
}

bool isSI(const Unit& unit) {
  return std::abs(unit->getScale() - 1) <= kUnitTolerance &&
         std::abs(ndOffsetOf(*unit)) <= kUnitTolerance;
}

std::optional<double> realOf(const xrchandle<ND_Value_K01>& value) {
  const auto real = ndSimpleValue(value, ND_REAL);
  if (real.isNull() || !ndIsSet(real->getReal())) return std::nullopt;
  return real->getReal();
}

// Returns true when the unit has a scale, so that numbers can be converted from and to this unit.
bool hasScale(const Unit& unit) {
  return xisobject(unit.get()) && unit->getScale() != 0 && ndIsSet(unit->getScale());
}

// Convert a number from a unit to SI units, or back. The unit must have a scale (see hasScale).
double toSI(double number, const Unit& unit) {
  return number * unit->getScale() + ndOffsetOf(*unit);
}
double fromSI(double number, const Unit& unit) {
  return (number - ndOffsetOf(*unit)) / unit->getScale();
}

// ---- Names of units in a custom system

struct Fraction {
  std::string numerator, denominator;

  void add(std::string term, xint exponent) {
    const int64_t power = std::abs(int64_t(exponent));
    if (power > 1) term += '^' + std::to_string(power);
    std::string& side = exponent > 0 ? numerator : denominator;
    side += (side.empty() ? "" : " ") + term;
  }
  std::string text() const {
    const std::string top = numerator.empty() ? "1" : numerator;
    if (denominator.empty()) return top;
    if (denominator.find(' ') != denominator.npos) return top + " / (" + denominator + ')';
    return top + '/' + denominator;
  }
};

std::string termOf(const Unit& unit, xint exponent) {
  const xstring name = unit->getName(), expression = unit->getExpression();
  if (!name.IsEmpty()) return name.c_str();
  if (exponent == 1) return expression.c_str();
  return std::string("(") + expression.c_str() + ')';
}

bool isTemperature(const Quantity& quantity) {
  for (const Dimension* dimension : kDimensions) {
    if (exponentOf(quantity, *dimension) != (dimension == &kTemperature)) return false;
  }
  return true;
}

}  // namespace

// ---- Making

xstring makeSIUnitName(const Quantity& quantity) {
  xstring name;
  if (!xisobject(quantity.get())) return name;
  for (const Dimension* dimension : kOrderInSIName) {
    const xint exponent = exponentOf(quantity, *dimension);
    if (exponent != 0) name += dimension->siName;
    if (exponent != 0 && exponent != 1) name += ("^" + std::to_string(exponent)).c_str();
  }
  return name;
}

Unit createSIUnitDef(int length, int time, int mass, int temperature, int current, int luminosity,
                     int angle) {
  return makeSIUnit(
      xnew<ND_QuantType_K01_i>(length, time, mass, temperature, current, luminosity, angle, 1, ""));
}

Unit createSystemUnitDef(const Quantity& quantity, const System& system) {
  if (!xisobject(quantity.get()) || !xisobject(system.get())) return nullptr;
  const auto units = system->getDefinition();
  if (!xisobject(units.get())) return nullptr;
  if (isTemperature(quantity)) {  // the only quantity whose zero may be different
    const Unit unit = units->getUnit_Temperature();
    if (!xisobject(unit.get())) return nullptr;
    return makeUnit(quantity, unit->getScale(), ndOffsetOf(*unit), unit->getName(),
                    unit->getExpression());
  }
  Fraction name;
  double scale = 1;
  for (const Dimension* dimension : kOrderInSystemName) {
    const xint exponent = exponentOf(quantity, *dimension);
    if (exponent == 0) continue;
    const Unit unit = (units.get()->*dimension->unit)();
    if (!xisobject(unit.get())) return nullptr;
    name.add(termOf(unit, exponent), exponent);
    scale *= std::pow(ndFactorOf(*unit), exponent);
  }
  return makeUnit(quantity, scale, 0, name.text().c_str(), name.text().c_str());
}

xrchandle<ND_UnitSystemDefCustom_L03> getUnitSystemDefinition(const System& system) {
  if (!xisobject(system.get())) return nullptr;
  if (system->getdiscr() == kSystemIsDefinition) {
    const auto units = system->getDefinition();
    return xisobject(units.get()) ? units : nullptr;
  }
  if (system->getdiscr() != kSystemIsCode || system->getCode() != kCodeSI) return nullptr;
  const auto units = xnew<ND_UnitSystemDefCustom_L03_i>();
  for (const Dimension* dimension : kDimensions) {
    const auto quantity = xnew<ND_QuantType_K01_i>(0, 0, 0, 0, 0, 0, 0, 1, "");
    (quantity.get()->*dimension->setExponent)(1);
    (units.get()->*dimension->setUnit)(makeSIUnit(quantity));
  }
  return units;
}

double getLengthToSIFactor(const System& system) {
  if (!xisobject(system.get())) return 1;
  if (system->getdiscr() == kSystemIsDefinition) {
    const auto units = system->getDefinition();
    const Unit length = xisobject(units.get()) ? units->getUnit_Length() : nullptr;
    return xisobject(length.get()) && ndIsSet(length->getScale()) ? length->getScale() : 1;
  }
  if (system->getdiscr() == kSystemIsCode && system->getCode() == kCodeSI) return 1;
  if (system->getdiscr() == kSystemIsCode && system->getCode() == kCodeInch) return 0.0254;
  const bool isCode = system->getdiscr() == kSystemIsCode;
  xabort(isCode ? "Unknow Standard Unit System" : "Unknown System Type", nullptr);
  return 1;
}

// ---- Comparing

bool sameQuantType(const Quantity& a, const Quantity& b) {
  if (!xisobject(a.get()) || !xisobject(b.get())) return xisobject(a.get()) == xisobject(b.get());
  for (const Dimension* dimension : kDimensions) {
    if (exponentOf(a, *dimension) != exponentOf(b, *dimension)) return false;
  }
  return true;
}

bool sameUnit(const Unit& a, const Unit& b) {
  if (!xisobject(a.get()) || !xisobject(b.get())) return xisobject(a.get()) == xisobject(b.get());
  const Quantity typeA = a->getType(), typeB = b->getType();
  if (xisobject(typeA.get()) || xisobject(typeB.get())) return sameQuantType(typeA, typeB);
  return a->getSystem() == b->getSystem() && a->getScale() == b->getScale() &&
         a->getOffset() == b->getOffset();
}

// ---- Converting

bool convertValueToSI(const xrchandle<ND_Value_K01>& value, xrchandle<ND_Value_K01>& result) {
  const Unit unit = xisobject(value.get()) ? value->getunit() : nullptr;
  if (!xisobject(unit.get()) || unit->getSystem() != kOwnSystem) return false;
  if (isSI(unit)) {
    result = value;
    return true;
  }
  const xstring name = makeSIUnitName(unit->getType());
  const auto number = realOf(value);
  if (name.IsEmpty() || !number || !hasScale(unit)) return false;
  result = makeRealValueK01(toSI(*number, unit), value->getDoubleEpsilon(),
                            makeUnit(unit->getType(), 1, 0, "", name));
  return true;
}

bool convertValueToUnitSystem(const xrchandle<ND_Value_K01>& value, const System& system,
                              xrchandle<ND_Value_K01>& result) {
  if (!xisobject(system.get())) return false;
  if (system->getdiscr() == kSystemIsCode && system->getCode() == kCodeSI) {
    return convertValueToSI(value, result);
  }
  const Unit unit = xisobject(value.get()) ? value->getunit() : nullptr;
  const auto number = realOf(value);
  if (system->getdiscr() != kSystemIsDefinition || !hasScale(unit) || !number) return false;
  Unit target;
  const double converted = convertFromSI(toSI(*number, unit), unit->getType(), system, target);
  result = makeRealValueK01(converted, value->getDoubleEpsilon(), target);
  return true;
}

bool convertValueToUnit(const xrchandle<ND_Value_K01>& value, const Unit& unit,
                        xrchandle<ND_Value_K01>& result) {
  const auto number = realOf(value);
  if (!number || !hasScale(unit)) return false;
  const Unit old = value->getunit();
  if (hasScale(old) && old->getScale() > 0 && !isSI(old)) return false;
  if (isSI(unit) && sameUnit(old, unit)) return false;
  const Quantity quantity = xisobject(old.get()) ? old->getType() : nullptr,
                 wanted = unit->getType();
  if (xisobject(quantity.get()) && xisobject(wanted.get()) && !sameQuantType(quantity, wanted)) {
    return false;
  }
  result = makeRealValueK01(fromSI(*number, unit), kRealEpsilon, unit);
  return true;
}

double convertFromSI(double number, const Quantity& quantity, const System& system, Unit& unit) {
  unit = createSystemUnitDef(quantity, system);
  if (!hasScale(unit)) return number;
  return fromSI(number, unit);
}
