// What an electronic board says about its bends: ids by which its design in another system knows
// them. They are attributes of the features that the faces belong to.
#pragma once

#include <cstdint>

#include "host/interface/zem.h"

struct dtarnFile;
struct dtarnModel;
struct dvfFeature;

// Of the running feature, for a face of a board.
void dtarnFileAddBoardAttributes(dtarnFile* job, ZemSurface surface, int32_t faceId);

// Features wait with the model until they get their place in the feature tree. With `create`, the
// waiting one with this id, made when there is none. Without, it waits no longer and is the
// caller's; null when there is none. Null without an id, which is a shared text.
dvfFeature* dtarnModelEcadFeatureGet(const char* id, dtarnModel* model, bool create);
