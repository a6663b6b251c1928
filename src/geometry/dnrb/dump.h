// Text of NURB records on the console and in the log.
#pragma once

#include <cstdint>

struct dnrbCurve;
struct dnrbSurface;

void dnrbCurveDump(const dnrbCurve* curve, int32_t indent);
void dnrbSurfaceDump(const dnrbSurface* surface, int32_t indent);
