#include "host/standin/units.h"

#include "host/interface/zem.h"

namespace host {

namespace {

const Unit kUnits[] = {
    {"mm", ZEM_UNIT_LENGTH, 0.001},    {"cm", ZEM_UNIT_LENGTH, 0.01},
    {"m", ZEM_UNIT_LENGTH, 1},         {"mcm", ZEM_UNIT_LENGTH, 1e-6},
    {"inch", ZEM_UNIT_LENGTH, 0.0254}, {"foot", ZEM_UNIT_LENGTH, 0.3048},
    {"kg", ZEM_UNIT_MASS, 1},          {"N", ZEM_UNIT_FORCE, 1},
    {"sec", ZEM_UNIT_TIME, 1},
};

}  // namespace

const Unit* findUnit(const std::string& name) {
  for (const Unit& unit : kUnits) {
    if (name == unit.name) return &unit;
  }
  return nullptr;
}

}  // namespace host
