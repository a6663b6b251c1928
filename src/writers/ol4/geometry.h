// Inside the library: writes exact curves and surfaces.
#pragma once

#include "writers/ol4/output.h"

struct dglCurve;
struct dglFace;
struct dglSettings;

namespace ol4 {

// Writes a curve in space. Returns false if the file format can't represent it. `limits` say how
// finely it is divided if it must be written as a polyline.
bool putCurve(Output* output, const dglCurve* curve, const dglSettings& limits);

void putPolyline(Output* output, int32_t count, const double (*points)[3]);

// Writes the surface of a face and the loops (closed borders) on it. The face must have a surface.
// Writes the surface in its own form if the format knows it, and additionally as a NURB surface
// with the loops in its parameter plane. The NURB surface isn't necessary if the face covers its
// whole surface. `limits` are its allowed deviations.
void putSurfaces(Output* output, dglFace* face, const dglSettings& limits);

}  // namespace ol4
