// Named views of the model, as records of the structure file. The pass is dtarnModelConvertViews.
#pragma once

#include <string>

#include "converter/states/filter.h"

struct dtarnFile;
struct dvfViewState;

// The host's standard orientation, which none of its views holds: the file has it as a view of this
// name, combined states have it among their items.
constexpr char kStandardView[] = "STANDARD";
constexpr char kStandardOrientation[] = "Standard Orientation";

// The first view of this name in the file; null without one.
dvfViewState* dtarnViewFind(const dtarnFile* job, const char* name);

// One view, at the end of the file's list; one that the filter rejects is marked and stays for
// combined states. Null after a warning when the host doesn't know it.
dvfViewState* dtarnViewConvert(dtarnFile* job, const std::string& name,
                               const dtarnStateFilter& filter);
