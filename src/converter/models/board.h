// Ids of features and bends of an electronic board, by which the ECAD system that designed the
// board knows them. They are stored as attributes of features; the ids of a bend are stored with
// the feature that the bend's faces belong to.
#pragma once

#include <cstdint>

#include "host/interface/zem.h"

struct dtarnFile;
struct dtarnModel;
struct dvfFeature;

// The system that designed an electronic board (ECAD) knows each bend of it by an id. If the face
// is part of a bend, adds this id to the attributes of the feature that is being converted. Does
// nothing for other faces.
void dtarnFileAddBoardAttributes(dtarnFile* job, ZemSurface surface, int32_t faceId);

// The system that designed an electronic board (ECAD) knows its features by ids. The host stores
// such an id in parameters of the feature. Copies it to `entry`, the feature in the output.
void dtarnFeatureAddBoardIds(const ZemFeature* feature, dvfFeature* entry);

// The model keeps features that have ids but no place in the feature tree yet. This function finds
// such a feature by its `id`, which must come from dpgStringShare. (That function returns the same
// pointer for equal texts.)
// If `create` is true, the feature is created if necessary, and the model still owns it. If
// `create` is false, the feature is removed from the model, and the caller owns it; the result is
// null if there is none. For a null id the result is always null.
dvfFeature* dtarnModelEcadFeatureGet(const char* id, dtarnModel* model, bool create);
