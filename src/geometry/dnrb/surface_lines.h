// Chooses the values of u and v at which a NURB surface is sampled for its triangles.
#pragma once

#include <cstdint>

struct dnrbSurface;

// Returns ascending values from edge to edge, in arrays that the caller releases with free(). Lines
// are left out when no polyline along the surface needs them to stay within `tolerance`, except for
// lines through creases.
void dnrbSurfaceGetTessellationParameters(const dnrbSurface* surface, double tolerance,
                                          uint32_t* countU, double** uParameters, uint32_t* countV,
                                          double** vParameters);

// Adds to lengths[i] the length of the net from its first row (or column, in the function for V) to
// number i, summed over all columns (or rows).
void dnrbControlNetChordLengthsU(int32_t countU, int32_t countV, const double (*const rows[])[4],
                                 double* lengths);
void dnrbControlNetChordLengthsV(int32_t countU, int32_t countV, const double (*const rows[])[4],
                                 double* lengths);
