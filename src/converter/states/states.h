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

// Converts the simplified representations of the job's model. Always returns 1: representations
// that can't be converted are reported.
int dtarnModelConvertSimpreps(dtarnFile* job);

// Convert all states except the views. The first function asks the host for each state, the second
// one reads the host's neutral data. Both always return 1.
int dtarnFileConvertHostStates(dtarnFile* job);
int dtarnFileConvertNDStates(dtarnFile* job);

// Records that a state shows the representation `id` of the part `modelName` (such as "bolt.prt"),
// so this representation gets a shape file. Returns a pointer to the stored id. Adding an id twice
// stores it once.
const int32_t* dtarnSubstitutionIdAdd(dtarnFile* job, const std::string& modelName, int32_t id);
