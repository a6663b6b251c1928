// Named views of the model, as records of the structure file. dtarnModelConvertViews converts all
// of them.
#pragma once

#include <string>

#include "converter/states/filter.h"

struct dtarnFile;
struct dvfViewState;

// Names of the host's standard orientation, which isn't among its named views: first the name of
// its view in the file, then the name that combined states use.
constexpr char kStandardView[] = "STANDARD";
constexpr char kStandardOrientation[] = "Standard Orientation";

// Returns the first view of this name in the file, or null.
dvfViewState* dtarnViewFind(const dtarnFile* job, const char* name);

// Converts one view and appends it to the views of the file. A view that the filter rejects is
// marked and kept for combined states. Returns null after a warning when the host doesn't know the
// view.
dvfViewState* dtarnViewConvert(dtarnFile* job, const std::string& name,
                               const dtarnStateFilter& filter);
