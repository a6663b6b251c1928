// Named views of the model, as records of the structure file. The pass is dtarnModelConvertViews.
#pragma once

#include <string>

#include "converter/states/filter.h"

struct dtarnFile;
struct dvfViewState;

// One view, at the end of the file's list; one that the filter rejects is marked and stays for
// combined states. Null after a warning when the host doesn't know it.
dvfViewState* dtarnViewConvert(dtarnFile* job, const std::string& name,
                               const dtarnStateFilter& filter);
