// Inside the library: reads exact curves and surfaces from a stream.
#pragma once

#include "readers/ol4/input.h"
#include "writers/ol4/tokens.h"

struct dglCurve;
struct dglSurface;

namespace ol4 {

// Read a curve or surface, whose record begins with the keyword `token`, up to the keyword at its
// end. Lengths and positions are multiplied by `scale`. The end points that the file has for a
// curve may be up to `tolerance` away from it. When the record is damaged, the functions return
// null, and isGood() of the input is false afterwards. When the record is valid but the curve or
// surface can't be created, they report the problem and return null.
dglCurve* readCurve(Input* input, Token token, double scale, double tolerance);
dglCurve* readTrim(Input* input, Token token);  // in the parameters of a surface
dglSurface* readSurface(Input* input, Token token, double scale);

}  // namespace ol4
