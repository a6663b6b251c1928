// Converts the boundaries of a face: the loops that trim its exact surface, and the edges that are
// shown as lines.
#pragma once

#include "converter/models/surface.h"
#include "host/interface/zem.h"

struct dglFace;
struct dtarnFile;

// Converts the edges of a face's contours. An edge is converted once and shared by both faces that
// meet there. Edges are also added to the current node if the recipe asks for them. If `face` isn't
// null, it gets the loops. Returns false if a contour is incomplete, so the face can't be trimmed.
bool dtarnFileConvertFaceContours(dtarnFile* job, ZemSurface surface, const ZemGeomitemdata* data,
                                  dglFace* face, const dtarnMapping& mapping);
