// Inside the library: exact curves and surfaces.
#pragma once

#include "writers/ol4/output.h"

struct dglCurve;
struct dglFace;
struct dglSettings;

namespace ol4 {

// An edge in space. False for one that has no form in the file.
bool putCurve(Output* output, const dglCurve* curve, const dglSettings& limits);

void putPolyline(Output* output, int32_t count, const double (*points)[3]);

// Surface and loops of a face that has a surface: its own form, if the file knows it, and a NURB surface
// with the loops in its parameters. A face that fills its own surface needs no second one.
void putSurfaces(Output* output, dglFace* face, const dglSettings& limits);

}  // namespace ol4
