// Inside the library: exact curves and surfaces from a stream.
#pragma once

#include "readers/ol4/input.h"
#include "writers/ol4/tokens.h"

struct dglCurve;
struct dglSurface;

namespace ol4 {

// Up to its end keyword. Lengths and places are multiplied by `scale`. Null, and the input is bad, when
// the record is damaged; null alone for a curve or surface that can't be made, which was reported.
dglCurve* readCurve(Input* input, Token token, double scale, double tolerance);
dglCurve* readTrim(Input* input, Token token);  // in the parameters of a surface
dglSurface* readSurface(Input* input, Token token, double scale);

}  // namespace ol4
