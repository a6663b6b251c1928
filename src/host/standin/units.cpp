// Units of measure. Models differ in their unit of length only.

#include "host/standin/serve.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

struct Unit {
  const char* name;
  int type;      // ZEM_UNIT_LENGTH, …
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

int initUnit(const std::string& name, ZemUnit* unit) {
  const Unit* found = find(name);
  *unit = reinterpret_cast<ZemUnit>(const_cast<Unit*>(found));
  return found ? ZEM_TK_NO_ERROR : ZEM_TK_E_NOT_FOUND;
}

}  // namespace

void host::readUnits(JsonObject& json, Model* model) {
  Units& units = model->record<Units>();
  units.length = json.get("units", units.length);
  if (!find(units.length)) json.fail("units", "aren't known");
}

namespace serve {

int ZemMdlPrincipalunitsystemGet(ZemMdl model, ZemUnitsystem* system) {
  *system = reinterpret_cast<ZemUnitsystem>(&modelOf(model)->record<Units>());
  return ZEM_TK_NO_ERROR;
}

int ZemUnitsystemTypeGet(ZemUnitsystem, int* type) { return answer(1, type); }  // by mass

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
  if (unitOf(from)->type != unitOf(to)->type) return ZEM_TK_BAD_INPUTS;
  *conversion = {unitOf(from)->scale / unitOf(to)->scale, 0};
  return ZEM_TK_NO_ERROR;
}

int ZemUnitNameGet(ZemUnit unit, char16_t* name) {
  return copyText(unitOf(unit)->name, name, ZEM_NAME_SIZE);
}

}  // namespace serve
