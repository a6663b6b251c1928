// Chooses the values of u and v at which a NURB surface is sampled for its triangles.
#pragma once

#include <cstdint>

struct dnrbSurface;

// Returns the values of u and of v at which the surface is sampled: ascending, from edge to edge,
// in arrays that the caller releases with free(). A value is left out when no polyline along the
// surface needs it to stay within `tolerance`, except for those at creases.
void dnrbSurfaceGetTessellationParameters(const dnrbSurface* surface, double tolerance,
                                          uint32_t* countU, double** uParameters, uint32_t* countV,
                                          double** vParameters);

// `rows` has the control points of a surface. Adds to lengths[i] the length of the way from row 0
// to row i along the control points of a column, summed over all columns. The function for V does
// the same with rows and columns exchanged.
void dnrbControlNetChordLengthsU(int32_t countU, int32_t countV, const double (*const rows[])[4],
                                 double* lengths);
void dnrbControlNetChordLengthsV(int32_t countU, int32_t countV, const double (*const rows[])[4],
                                 double* lengths);
