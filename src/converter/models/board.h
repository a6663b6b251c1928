// Ids by which the design of an electronic board in another system knows its features and its bends.
// They are attributes of features; those of a bend go to the feature that its faces belong to.
#pragma once

#include <cstdint>

#include "host/interface/zem.h"

struct dtarnFile;
struct dtarnModel;
struct dvfFeature;

// Of the running feature, for a face of a board.
void dtarnFileAddBoardAttributes(dtarnFile* job, ZemSurface surface, int32_t faceId);

// The ids that a feature has as parameters.
void dtarnFeatureAddBoardIds(const ZemFeature* feature, dvfFeature* entry);

// Features wait with the model until they get their place in the feature tree. With `create`, the
// waiting one with this id, made when there is none. Without, it waits no longer and is the
// caller's; null when there is none. Null without an id, which is a shared text.
dvfFeature* dtarnModelEcadFeatureGet(const char* id, dtarnModel* model, bool create);
