// Keeps track of the feature and the layers to which the geometry belongs that is being converted.
// They are stored as current attributes of the structure file, which every new face, curve or datum
// copies.
#pragma once

#include <cstdint>

#include "host/interface/zem.h"

struct dtarnFile;

// Makes `feature` the running feature, to which all geometry belongs that is converted next. Null
// means no feature. With `naming`, the feature's name is read even if the recipe doesn't ask for
// names.
void dtarnFileSetLayerAttribute(dtarnFile* job, const ZemModelitem* feature, bool naming);

// Clears the running feature and the current layers, so geometry that is converted next belongs to
// none.
void dtarnFileLeaveFeature(dtarnFile* job);

// Returns whether the layers show an item, and adds the names of its layers to the current "Layer"
// attribute. `id` and `type` are those under which the layers list the item. `item` may be null;
// then the host isn't asked whether the item itself is hidden.
bool dtarnFileLayerAttrAddItem(dtarnFile* job, const ZemModelitem* item, int32_t id, int32_t type);

// Returns whether a feature is shown. It is hidden if a layer hides the feature, its group, the
// leader of its pattern, and so on upwards. Replaces the current "Layer" attribute. Always returns
// true while solid geometry is converted, for a model without layers, and if `byLayer` is false.
bool dtarnFileFeatureGroupShown(dtarnFile* job, const ZemModelitem* feature, bool byLayer = true);

// Returns whether an item is to be converted, given whether the model's layers show it. Hidden
// items are converted, too, unless the recipe says otherwise, because viewers can hide them. If an
// output format can't hide layers, a warning says so, once in a job.
bool dtarnFileTakesItem(dtarnFile* job, bool isShown);

// Returns whether a file of the job will show items on hidden layers because its format has no
// layers.
bool dtarnFileShowsHiddenLayers(const dtarnFile* job);

// Finds the feature to which `feature` is subordinate: the head of its group, or else the leader of
// its pattern. Returns false if there is neither.
bool dtarnFeatureGetLeader(const ZemFeature* feature, ZemFeature* leader);

// Adds a layer to the current "Layer" attribute, so items that are converted next lie on it. `mark`
// (DTARN_MARK_...) makes the structure file list this layer.
void dtarnFileAddLayer(dtarnFile* job, const char* name, uint32_t mark);
