// Prints NURB curves and surfaces on the console and in the log, for debugging.
#pragma once

#include <cstdint>

struct dnrbCurve;
struct dnrbSurface;

void dnrbCurveDump(const dnrbCurve* curve, int32_t indent);
void dnrbSurfaceDump(const dnrbSurface* surface, int32_t indent);
