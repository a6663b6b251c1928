// Units of measure. Models can differ in their unit of length only.

#include "host/standin/units.h"

#include <map>

#include "host/standin/serve.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

constexpr int kOther = -1;

struct Unit {
  const char* name;
  int type;      // ZEM_UNIT_LENGTH, ..., or kOther for a unit that can't be converted
  double scale;  // in SI units
};

const Unit kUnits[] = {
    {"mm", ZEM_UNIT_LENGTH, 0.001},    {"cm", ZEM_UNIT_LENGTH, 0.01},
    {"m", ZEM_UNIT_LENGTH, 1},         {"mcm", ZEM_UNIT_LENGTH, 1e-6},
    {"inch", ZEM_UNIT_LENGTH, 0.0254}, {"foot", ZEM_UNIT_LENGTH, 0.3048},
    {"kg", ZEM_UNIT_MASS, 1},          {"N", ZEM_UNIT_FORCE, 1},
    {"sec", ZEM_UNIT_TIME, 1},
};

struct Units {
  std::string length = "mm";
};

const Unit* find(const std::string& name) {
  for (const Unit& unit : kUnits) {
    if (name == unit.name) return &unit;
  }
  return nullptr;
}

const Unit* unitOf(ZemUnit handle) { return reinterpret_cast<const Unit*>(handle); }

ZemStatus initUnit(const std::string& name, ZemUnit* unit) {
  const Unit* found = find(name);
  *unit = found ? handleTo<ZemUnit>(*found) : nullptr;
  return found ? ZEM_TK_NO_ERROR : ZEM_TK_E_NOT_FOUND;
}

bool isExpression(const Unit* unit) {
  return std::string(unit->name).find_first_of("^*/") != std::string::npos;
}

}  // namespace

ZemUnit host::unitCalled(const std::string& name) {
  static std::map<std::string, Unit> others;
  const Unit* known = find(name);
  if (!known) {
    const auto place = others.try_emplace(name).first;
    place->second = {place->first.c_str(), kOther, 1};
    known = &place->second;
  }
  return handleTo<ZemUnit>(*known);
}

LengthUnit host::lengthUnitOf(Model* model) {
  const std::string& name = model->record<Units>().length;
  return {name, find(name)->scale};
}

void host::setLengthUnit(Model* model, const std::string& name) {
  model->record<Units>().length = name;
}

double host::unitIn(Model* outer, Model* inner) {
  return lengthUnitOf(inner).metres / lengthUnitOf(outer).metres;
}

Matrix host::withUnits(const Matrix& placement, Model* inner, Model* outer) {
  const double unit = unitIn(outer, inner);
  Matrix matrix = placement;
  for (int i = 0; i < 12; i++) matrix[i] *= unit;
  return matrix;
}

void host::readUnits(JsonObject& json, Model* model) {
  Units& units = model->record<Units>();
  units.length = json.get("units", units.length);
  const Unit* found = find(units.length);
  if (found && found->type == ZEM_UNIT_LENGTH) return;
  std::string known;
  for (const Unit& unit : kUnits) {
    if (unit.type == ZEM_UNIT_LENGTH) known += (known.empty() ? "" : ", ") + std::string(unit.name);
  }
  json.fail("units", "are unknown: " + units.length + "; there are " + known);
}

namespace serve {

int ZemMdlPrincipalunitsystemGet(ZemMdl model, ZemUnitsystem* system) {
  *system = handleTo<ZemUnitsystem>(modelOf(model)->record<Units>());
  return ZEM_TK_NO_ERROR;
}

int ZemUnitsystemTypeGet(ZemUnitsystem, int* type) { return answer(1, type); }  // 1: based on mass

int ZemUnitsystemUnitGet(ZemUnitsystem system, int unitType, ZemUnit* unit) {
  switch (unitType) {
    case ZEM_UNIT_LENGTH:
      return initUnit(reinterpret_cast<const Units*>(system)->length, unit);
    case ZEM_UNIT_MASS:
      return initUnit("kg", unit);
    case ZEM_UNIT_FORCE:
      return initUnit("N", unit);
    case ZEM_UNIT_TIME:
      return initUnit("sec", unit);
  }
  return ZEM_TK_BAD_INPUTS;
}

int ZemUnitInit(ZemMdl, const char16_t* name, ZemUnit* unit) {
  return initUnit(plat::ToUtf8(name), unit);
}

int ZemUnitConversionCalculate(ZemUnit from, ZemUnit to, ZemUnitConversion* conversion) {
  if (unitOf(from)->type != unitOf(to)->type || unitOf(from)->type == kOther) {
    return ZEM_TK_BAD_INPUTS;
  }
  *conversion = {unitOf(from)->scale / unitOf(to)->scale, 0};
  return ZEM_TK_NO_ERROR;
}

int ZemUnitNameGet(ZemUnit unit, char16_t* name) {
  if (isExpression(unitOf(unit))) return ZEM_TK_NOT_DISPLAYED;
  return copyText(unitOf(unit)->name, name, ZEM_NAME_SIZE);
}

int ZemUnitExpressionGet(ZemUnit unit, char16_t* expression) {
  return copyText(unitOf(unit)->name, expression, ZEM_NAME_SIZE);
}

}  // namespace serve
