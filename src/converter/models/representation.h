// Answers questions about the simplified representation in which the job converts its assembly.
#pragma once

#include "host/interface/zem.h"

// Returns whether the job's simplified representation, which leaves out some components, shows this
// one. Also returns true if the job names no representation, or if the host can't tell.
bool dtarnComponentIsInRepresentation(const ZemAsmcomppath& path);

// A simplified representation has rules that hide or replace components. Returns whether the job's
// representation has such rules for the assembly or anything below it. If so, this occurrence of
// the assembly may look different from others. Returns false if the job names no representation.
bool dtarnAssemblyIsInRepresentation(const ZemAsmcomppath& path);
