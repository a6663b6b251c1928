// Answers questions of the assembly walk about the simplified representation that the job names.
#pragma once

#include "host/interface/zem.h"

// Returns whether the representation shows a component. Also returns true if the job names no
// representation, or if the host can't tell.
bool dtarnComponentIsInRepresentation(const ZemAsmcomppath& path);

// Returns whether the representation has rules for the assembly or anything below it, so that this
// occurrence may differ from others. Returns false if the job names no representation.
bool dtarnAssemblyIsInRepresentation(const ZemAsmcomppath& path);
