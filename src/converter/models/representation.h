// Answers questions about the simplified representation in which the job converts its assembly.
#pragma once

#include <string>

#include "host/interface/zem.h"

// Returns whether the job's simplified representation, which leaves out some components, shows this
// one. Also returns true if the job names no representation, or if the host can't tell.
bool dtarnComponentIsInRepresentation(const ZemAsmcomppath& path);

// A simplified representation has rules that hide or replace components. Returns whether the job's
// representation has such rules for the assembly or anything below it. If so, this occurrence of
// the assembly may look different from others. Returns false if the job names no representation.
bool dtarnAssemblyIsInRepresentation(const ZemAsmcomppath& path);

// A part can have simplified representations of its own, which give it a reduced shape. Returns the
// name of the one in which the job's representation shows the part, or "" if it shows the whole part.
std::string dtarnReducedShapeName(const ZemAsmcomppath& path);

// Replaces the loaded model of a part by the model of its reduced shape with this name. Returns 0 or
// the host's status.
int dtarnReducedShapeRetrieve(const std::string& name, ZemMdl* part);
