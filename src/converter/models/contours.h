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

// Whether a face is nowhere wider than `distance`, in the model's length unit: each of its edges is
// that close to the others. Such a face needs no triangles if they may be that far from the
// surface, since its neighbours meet there. False if the host doesn't give the edges.
bool dtarnFaceIsNarrow(dtarnFile* job, ZemSurface surface, double distance);
