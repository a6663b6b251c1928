// Conversion of the views and author states that the author of the job's model has saved.
//
//   dispatch.cpp         decides which states are converted (a pass, see models/passes.inc)
//   views.h              named views
//   representations.cpp  simplified representations
//   part_shapes.cpp      reduced shapes of parts for representations (also a pass)
//   sections.h           sections
//   host_states.cpp      all other states, read with the host's functions
//   data.h               all other states, read from the host's neutral data
//   combined.h           combined states, which refer to states of the other kinds
//   steps.h              steps of a process assembly
//   annotations.h        the annotations that a combined state shows
//   deferral.h           annotations that wait for an active combined state (two passes)
//   build.h, filter.h    tools that all of these use
//
// Paths of components start at the job's model. A state has entries only for the components about
// which it says something (structure/dvf/states), so its size doesn't depend on the size of the
// product.
#pragma once

#include <cstdint>
#include <string>

struct dtarnFile;

void dtarnModelConvertViews(dtarnFile* job);

// Converts the simplified representations of the job's model, which hide or replace components.
// Always returns 1: representations that can't be converted are reported.
int dtarnModelConvertSimpreps(dtarnFile* job);

// dtarnFileConvertHostStates and dtarnFileConvertNDStates convert all states except the views, and
// always return 1. The first one asks the host for each state. The second one reads the host's
// neutral data, which describe all states together.
int dtarnFileConvertHostStates(dtarnFile* job);
int dtarnFileConvertNDStates(dtarnFile* job);

// A part can have simplified representations, which give it a reduced shape. Records that a state
// shows the representation `id` of the part `modelName`, such as "bolt.prt", so this representation
// must get a shape file. Adding an id twice stores it once. Returns a pointer to the stored id.
const int32_t* dtarnSubstitutionIdAdd(dtarnFile* job, const std::string& modelName, int32_t id);

// The recipe can give the quilts and cables of parts components of their own. Returns whether it
// does. The reduced shape of a part then also contains its quilts and cables, so states that show
// this shape must hide those of the whole part.
bool dtarnPartsHaveComponents(const dtarnFile* job);

// Combined states, the views that a product's author has saved, can hide items of components and
// show their annotations. The host names them only if it has loaded these components. Returns
// whether all components of the product must be loaded with it for this reason. That isn't possible
// in minimum-memory mode, nor in an assembly that a user has open, because they would stay there.
bool dtarnStatesNeedModels(dtarnFile* job);
