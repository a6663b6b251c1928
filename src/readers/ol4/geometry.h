// Inside the library: reads exact curves and surfaces from a stream.
#pragma once

#include "readers/ol4/input.h"
#include "writers/ol4/tokens.h"

struct dglCurve;
struct dglSurface;

namespace ol4 {

// These functions read a record up to its end keyword. Lengths and positions are multiplied by
// `scale`. They return null and make the input bad when the record is damaged. For a curve or
// surface that can't be created, they only return null, after a reported problem.
dglCurve* readCurve(Input* input, Token token, double scale, double tolerance);
dglCurve* readTrim(Input* input, Token token);  // in the parameters of a surface
dglSurface* readSurface(Input* input, Token token, double scale);

}  // namespace ol4
