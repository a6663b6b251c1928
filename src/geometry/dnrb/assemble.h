// Inside the library: assembles curves and surfaces from finished parts.
//
// The functions take ownership of the parts. They also find out whether the curve or surface is
// closed, and which sides of a surface are a single point. When a part is null, the others are
// freed and the result is null.
#pragma once

#include <cstdint>

struct dnrbControlNet;
struct dnrbControlPolygon;
struct dnrbCurve;
struct dnrbKnotVector;
struct dnrbSurface;

dnrbCurve* dnrbCurveAssemble(dnrbKnotVector* vector, dnrbControlPolygon* polygon, bool rational);
dnrbSurface* dnrbSurfaceAssemble(dnrbKnotVector* knotsU, dnrbKnotVector* knotsV,
                                 dnrbControlNet* net, bool rational);
