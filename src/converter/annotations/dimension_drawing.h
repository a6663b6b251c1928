// Draws the lines and the text of a dimension, without the host's help.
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

// Draws a dimension in its annotation plane. Returns false after it has reported that the plane or
// the position of the text isn't valid.
bool dtarnDimensionDraw(dtarnFile* job, dvfMarkup* markup, const dtarnAnnotationRecord& record,
                        const dtarnDimension& dimension, const dtarnAnnotationSetup& setup,
                        const ZemAnnotationPlane& plane);

// Draws a dimension without a plane. Viewers always turn its text towards the user.
void dtarnDimensionDrawFloating(dvfMarkup* markup, const dtarnDimension& dimension);
