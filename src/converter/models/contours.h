// The boundaries of a face: loops for its exact form, and edges that are shown as lines.
#pragma once

#include "converter/models/surface.h"
#include "host/interface/zem.h"

struct dglFace;
struct dtarnFile;

// Converts the edges of a face's contours, each once for both faces at it. Those that the recipe
// wants are added to the current node. `face` may be null; otherwise it gets its loops, and false
// means that one of them lacks something: the face can't be trimmed then.
bool dtarnFileConvertFaceContours(dtarnFile* job, ZemSurface surface, const ZemGeomitemdata* data,
                                  dglFace* face, const dtarnMapping& mapping);
