// The simplified representation that the job names, as the assembly walk sees it.
#pragma once

#include "host/interface/zem.h"

// Whether it shows the component. Everything is shown when the job names none, and when the host can't
// say.
bool dtarnComponentIsInRepresentation(const ZemAsmcomppath& path);

// Whether it says anything of the assembly or of what is below it, so that this occurrence may differ
// from others. False without a representation.
bool dtarnAssemblyIsInRepresentation(const ZemAsmcomppath& path);
