// What notes can't show yet. The run's own text stands in its place.
#include "converter/annotations/note_text.h"
#include "foundation/dpg/error.h"

bool dtarnDimensionGetText(dtarnFile*, const ZemModelitem* dimension, std::string*) {
  dpgWarning(1, "Notes can't show the value of a dimension yet (%d)\n", dimension->id);
  return false;
}

bool dtarnGtolGetText(dtarnFile*, const ZemModelitem* gtol, std::string*) {
  dpgWarning(1, "Notes can't show a geometric tolerance yet (%d)\n", gtol->id);
  return false;
}
