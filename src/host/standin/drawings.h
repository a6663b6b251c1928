// Drawings and their sheets. A drawing is a model of the type ZEM_MDL_DRAWING, and the models that
// it shows are its components.
#pragma once

#include <array>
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

  const Sheet* find(int number) const;  // null when there is no such sheet
};

// Returns how many millimetres a unit (ZEM_SHEET_...) has; 0 for an unknown unit.
double sheetUnit(int unit);

// A line through two or more points on a sheet. 40 units are a millimetre, as on a plotter; the
// lower left corner of the sheet is (0, 0).
using SheetLine = std::vector<std::array<int, 2>>;

// Returns the lines that a sheet of the drawing shows: the edges of the drawing's models, seen
// straight from the front. The models stand side by side, each as large as its part of the sheet
// allows. Hidden edges are shown, too.
std::vector<SheetLine> linesOn(const Sheet& sheet, const Model& drawing);

// Returns a PDF file with one page for each sheet. `comment` holds lines that begin with "%" and is
// put at the head of the file.
std::string pdfOf(Model* model, const std::string& comment);

}  // namespace host
