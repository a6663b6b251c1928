// Curves of the host as curves of the geometry kernel: those of edges, those that surfaces are made
// from, and curves of their own.
#pragma once

#include <cstdint>

#include "host/interface/zem.h"

struct dglCurve;
struct dtarnFile;

// A new curve in the units of the model. Null for what can't be converted, after a report unless
// it is a spline: the host has a B-spline for that.
dglCurve* dtarnFileConvertZokCurve(dtarnFile* job, const ZemCurvedata* data);

// The same for a curve in session, as a B-spline when its own form can't be converted.
dglCurve* dtarnFileConvertCurveForm(dtarnFile* job, ZemCurve curve, int32_t id, int type);

// Adds a converted curve to the current node, placed with its model and in the current look.
void dtarnFileAddCurve(dtarnFile* job, dglCurve* curve, int32_t id);

enum dtarnCurveResult : int {
  DTARN_CURVE_FAILED = 0,
  DTARN_CURVE_CONVERTED = 2,
  DTARN_CURVE_COMPOSITE = 3,  // its members are converted
};

// Converts and adds a curve of its own, in the look of the model or of datums.
dtarnCurveResult dtarnFileConvertCurve(dtarnFile* job, ZemCurve curve, int32_t id);
