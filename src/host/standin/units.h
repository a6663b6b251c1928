// Units of measure, with their size in SI units.
#pragma once

#include <string>

namespace host {

struct Unit {
  const char* name;
  int type;  // ZEM_UNIT_LENGTH, …
  double scale;
};

const Unit* findUnit(const std::string& name);  // null when unknown

}  // namespace host
