// Ids of features and bends of an electronic board, by which the ECAD system that designed the
// board knows them. They are stored as attributes of features; the ids of a bend are stored with
// the feature that the bend's faces belong to.
#pragma once

#include <cstdint>

#include "host/interface/zem.h"

struct dtarnFile;
struct dtarnModel;
struct dvfFeature;

// Adds the ECAD ids of a bend to the feature that is being converted. Does nothing if the face
// isn't part of a bend.
void dtarnFileAddBoardAttributes(dtarnFile* job, ZemSurface surface, int32_t faceId);

// Copies the ECAD ids from the parameters of `feature` to the attributes of `entry`.
void dtarnFeatureAddBoardIds(const ZemFeature* feature, dvfFeature* entry);

// Features that got ids before they have a place in the feature tree are kept with the model. With
// `create`, returns the kept feature with this id and creates it if necessary; the model keeps
// ownership. Without `create`, removes the feature from the model and passes ownership to the
// caller, or returns null if there is none. `id` must be a shared text (dpgStringShare); for a null
// id the result is null.
dvfFeature* dtarnModelEcadFeatureGet(const char* id, dtarnModel* model, bool create);
