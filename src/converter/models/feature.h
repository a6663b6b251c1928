// The feature and the layers that geometry belongs to while it is converted, kept as attributes of
// the structure file that every new face, curve or datum copies.
#pragma once

#include <cstdint>

#include "host/interface/zem.h"

struct dtarnFile;

// Makes a feature the running one; null: none. With `naming`, its name is read even when the recipe
// doesn't want names.
void dtarnFileSetLayerAttribute(dtarnFile* job, const ZemModelitem* feature, bool naming);

// What is converted next belongs to no feature and to no layer.
void dtarnFileLeaveFeature(dtarnFile* job);

// Whether an item is shown; adds the names of its layers to the current "Layer" attribute. The item
// may be null; `id` and `type` are what the layers know it by.
bool dtarnFileLayerAttrAddItem(dtarnFile* job, const ZemModelitem* item, int32_t id, int32_t type);

// The same for a feature, the group that it belongs to, the pattern of that, and so on: hidden when
// one of them is. Replaces the current "Layer" attribute. Always shown while solid geometry is
// converted, for a model without layers and without `byLayer`.
bool dtarnFileFeatureGroupShown(dtarnFile* job, const ZemModelitem* feature, bool byLayer = true);

// Whether to convert something that the model's layers show or hide. What they hide is converted too,
// unless the recipe says otherwise, and viewers hide it. Where a format can't tell them to, a
// warning says so, once in a job.
bool dtarnFileTakesItem(dtarnFile* job, bool isShown);

// Whether some file of the job will show what is on hidden layers, because its format knows none.
bool dtarnFileShowsHiddenLayers(const dtarnFile* job);

// What the feature hangs on: the head of its group, else the leader of its pattern. False when there is
// neither.
bool dtarnFeatureGetLeader(const ZemFeature* feature, ZemFeature* leader);

// Puts what is converted next on a layer that viewers know; `mark` (DTARN_MARK_...) makes the
// structure file write it.
void dtarnFileAddLayer(dtarnFile* job, const char* name, uint32_t mark);
