// Converts the host's curves into curves of the geometry kernel: curves of edges, curves from which
// surfaces are made, and independent curves.
#pragma once

#include <cstdint>

#include "host/interface/zem.h"

struct dglCurve;
struct dtarnFile;

// Creates a curve in the model's units. Returns null if the curve can't be converted. That is
// reported as an error, except for a spline: the caller can ask the host for an equivalent
// B-spline.
dglCurve* dtarnFileConvertZokCurve(dtarnFile* job, const ZemCurvedata* data);

// Creates a kernel curve from a curve in the host's session. If its exact form can't be converted,
// the host's B-spline approximation is used. Returns null if that fails, too.
dglCurve* dtarnFileConvertCurveForm(dtarnFile* job, ZemCurve curve, int32_t id, int type);

// Adds a converted curve to the current node. Applies the model's placement and uses the current
// appearance.
void dtarnFileAddCurve(dtarnFile* job, dglCurve* curve, int32_t id);

enum dtarnCurveResult : int {
  DTARN_CURVE_FAILED = 0,
  DTARN_CURVE_CONVERTED = 2,
  DTARN_CURVE_COMPOSITE = 3,  // the curve's members were converted instead
};

// Converts an independent curve and adds it to the current node, with the model's appearance or,
// for a datum, the datum's colour.
dtarnCurveResult dtarnFileConvertCurve(dtarnFile* job, ZemCurve curve, int32_t id);
