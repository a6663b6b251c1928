// Converts the named views of a model to views in the structure file. dtarnModelConvertViews
// (states.h) converts all of them.
#pragma once

#include <cstdint>
#include <string>

#include "converter/states/filter.h"

struct dtarnFile;
struct dvfViewState;

// The host has a standard orientation, which isn't among its named views. Combined states, the views
// that authors have saved, refer to it by this id. kStandardView is its name in the structure file,
// which a named view can have, too. kStandardOrientation is its name in texts.
constexpr int32_t kStandardViewId = -1;
constexpr char kStandardView[] = "STANDARD";
constexpr char kStandardOrientation[] = "Standard Orientation";

// Returns the first converted view with this name, or null. Named views come before the standard
// orientation.
dvfViewState* dtarnViewFind(const dtarnFile* job, const char* name);

// Converts the host's view with this name, adds it to the views of the structure file and returns
// it. If `filter` rejects the view, it is only kept for a while, because combined states may refer
// to it. Returns null after a warning when the host doesn't know the view.
dvfViewState* dtarnViewConvert(dtarnFile* job, const std::string& name,
                               const dtarnStateFilter& filter);
