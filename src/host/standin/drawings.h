// What drawings hold. They are models of the type ZEM_MDL_DRAWING, and the models that they show are
// their components.
#pragma once

#include <string>
#include <vector>

#include "host/standin/model.h"

namespace host {

struct Sheet {
  std::string name;
  int size = 0;  // the host's number of a standard paper; 99 and 100: any
  double width = 0, height = 0;
  int unit = 0;  // ZEM_SHEET_...
  bool isPortrait = false;
};

struct Drawing {
  std::vector<Sheet> sheets;
  int current = 1;  // sheets count from 1

  const Sheet* find(int number) const;  // null when there is none
};

// Millimetres in a ZEM_SHEET_...; 0 for a unit that doesn't exist.
double sheetUnit(int unit);

// A PDF file with a page for each sheet, which shows its name. `comment` is lines of text.
std::string pdfOf(const Drawing& drawing, const std::string& comment);

}  // namespace host
