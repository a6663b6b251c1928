// The lines and the text of a dimension, as the converter draws them itself.
#pragma once

#include <cstdint>

#include "converter/annotations/dimension_location.h"
#include "converter/annotations/dimension_text.h"
#include "converter/annotations/dimension_value.h"
#include "host/interface/zem.h"

struct dtarnAnnotationRecord;
struct dtarnAnnotationSetup;
struct dtarnFile;
struct dvfMarkup;

struct dtarnDimension {
  int32_t type = -1;  // ZEM_DIM_...
  dtarnDimensionValue value = {};
  dtarnDimensionText text;
  dtarnDimensionLocation location;
};

// On its plane. False, reported, when nobody knows where.
bool dtarnDimensionDraw(dtarnFile* job, dvfMarkup* markup, const dtarnAnnotationRecord& record,
                        const dtarnDimension& dimension, const dtarnAnnotationSetup& setup,
                        const ZemAnnotationPlane& plane);

// Facing the viewer.
void dtarnDimensionDrawFloating(dvfMarkup* markup, const dtarnDimension& dimension);
