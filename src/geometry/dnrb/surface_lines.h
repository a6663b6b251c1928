// The u and v values on which a NURB surface is sampled for its triangles.
#pragma once

#include <cstdint>

struct dnrbSurface;

// Ascending, from edge to edge, in arrays for free(). Lines that no polyline along the surface
// needs to stay within `tolerance` are left out; those through creases stay.
void dnrbSurfaceGetTessellationParameters(const dnrbSurface* surface, double tolerance,
                                          uint32_t* countU, double** uParameters, uint32_t* countV,
                                          double** vParameters);

// Adds to lengths[i] the length of the net from its first row (column) to row (column) i, summed
// over all columns (rows).
void dnrbControlNetChordLengthsU(int32_t countU, int32_t countV, const double (*const rows[])[4],
                                 double* lengths);
void dnrbControlNetChordLengthsV(int32_t countU, int32_t countV, const double (*const rows[])[4],
                                 double* lengths);
