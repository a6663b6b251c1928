// Converts the boundaries of a face: the loops that trim its exact surface, and the edges that are
// shown as lines.
#pragma once

#include "converter/models/surface.h"
#include "host/interface/zem.h"

struct dglFace;
struct dtarnFile;

// Converts the edges of a face. Two faces that meet at an edge share its curve. If the recipe asks
// for edges, they are also added to the current structure node as lines. If `face` isn't null, it
// gets the boundaries. Returns false if a boundary is incomplete, so the face can't be trimmed.
bool dtarnFileConvertFaceContours(dtarnFile* job, ZemSurface surface, const ZemGeomitemdata* data,
                                  dglFace* face, const dtarnMapping& mapping);
