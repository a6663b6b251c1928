// Keeps track of the feature and the layers to which the current geometry belongs. They are current
// attributes of the structure file, and every new face, curve or datum copies them.
#pragma once

#include <cstdint>
#include <string>

#include "host/interface/zem.h"

struct dtarnFile;

// Returns whether the shape file lists the features of the current model. Annotations refer to them
// by their ids, and the designers of electronic boards know them by ids, too.
bool dtarnFileListsFeatures(const dtarnFile* job);

// Selects the feature to which all geometry belongs that is converted next. Null means no feature.
// If `naming` is true, the feature's name is read even if the recipe doesn't ask for names.
void dtarnFileSetLayerAttribute(dtarnFile* job, const ZemModelitem* feature, bool naming);

// Makes geometry that is converted from now on belong to no feature and to no layer.
void dtarnFileLeaveFeature(dtarnFile* job);

// Returns false if an item is hidden by its layers. Also puts everything that is converted next on
// these layers, by adding their names to the "Layer" attribute. The layers list the item under `id`
// and `type`. If `item` isn't null, the host is also asked whether the item itself is hidden.
bool dtarnFileLayerAttrAddItem(dtarnFile* job, const ZemModelitem* item, int32_t id, int32_t type);

// Returns whether a feature is shown. It is hidden if a layer hides the feature itself, the group
// that contains it, or the first feature of its pattern (a repeated feature). The same is then
// examined for that group or first feature. Also puts everything that is converted next on the
// layers of these features, and on no others.
// Always returns true for a model without layers, and if `byLayer` is false. Also returns true
// while solid geometry is converted, because layers show or hide a solid only as a whole.
bool dtarnFileFeatureGroupShown(dtarnFile* job, const ZemModelitem* feature, bool byLayer = true);

// Returns whether an item is to be converted. `isShown` tells whether the model's layers show it.
// Hidden items are normally converted, too, because viewers can hide them; the recipe can change
// that. If an output format has no layers, a warning says that it will show hidden items, and names
// `what`.
bool dtarnFileTakesItem(dtarnFile* job, bool isShown, const char* what = "Bodies");

// Warns once in a job that things on hidden layers will be visible, such as `example`.
void dtarnTellHiddenLayers(const char* things, const std::string& example);

// Cables and pipelines are hidden together with the solid geometry of their model. Returns whether
// they are to be converted, as dtarnFileTakesItem does. Also puts everything that is converted next
// on the layers of the solid geometry, and on no others.
bool dtarnFileTakesSolid(dtarnFile* job);

// Returns whether a file of the job will show items on hidden layers because its format has no
// layers.
bool dtarnFileShowsHiddenLayers(const dtarnFile* job);

// Finds the feature on which the visibility of another one depends: the head of its group, or else
// the first feature of its pattern (a repeated feature). Returns false if there is neither.
bool dtarnFeatureGetLeader(const ZemFeature* feature, ZemFeature* leader);

// Adds a layer to the current "Layer" attribute, so items that are converted next lie on it. `mark`
// is 0 for a layer of the host. A layer that the converter itself has invented has a bit,
// DTARN_MARK_..., which tells the structure file to list this layer.
void dtarnFileAddLayer(dtarnFile* job, const char* name, uint32_t mark);
