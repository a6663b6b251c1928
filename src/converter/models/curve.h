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

// Converts a curve that the host has in memory. If its exact form can't be converted, the host's
// approximation by a B-spline is used. Returns null if that fails, too. `id` and `type` are only
// for messages.
dglCurve* dtarnFileConvertCurveForm(dtarnFile* job, ZemCurve curve, int32_t id, int type);

// Adds a converted curve to the output node of the current model, in the current colour. `id` is
// the host's number of the curve. If the model is placed in another one, the curve is moved
// accordingly.
void dtarnFileAddCurve(dtarnFile* job, dglCurve* curve, int32_t id);

enum dtarnCurveResult : int {
  DTARN_CURVE_FAILED = 0,
  DTARN_CURVE_CONVERTED = 2,
  DTARN_CURVE_COMPOSITE = 3,  // the curve's members were converted instead
};

// Converts a curve that doesn't belong to a face, and adds it to the current structure node. A
// datum curve, which is only an aid for construction, gets its own colour, any other curve that of
// the model. Returns whether the curve was converted, was replaced by its members, or has failed.
dtarnCurveResult dtarnFileConvertCurve(dtarnFile* job, ZemCurve curve, int32_t id);
