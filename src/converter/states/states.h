// Views and author states of the job's model: what its author saved for looking at it.
//
//   dispatch.cpp         which of them the recipe and the model ask for (a pass, models/passes.inc)
//   views.h              named views
//   representations.cpp  simplified representations
//   part_shapes.cpp      their reduced shapes of parts (a pass, too)
//   sections.h           sections
//   host_states.cpp      all others, by the host's functions
//   data.h               all others, by the host's neutral data
//   combined.h           combined states, which bring the others together
//   steps.h              the steps of a process assembly
//   annotations.h        the annotations that a combined state shows
//   deferral.h           those that are converted while one is active (two passes)
//   build.h, filter.h    what all of these use
//
// Paths of components start at the job's model. What a state says of a component goes into an entry
// of its own (structure/dvf/states), so states cost as much as they say, however large the product.
#pragma once

#include <cstdint>
#include <string>

struct dtarnFile;

void dtarnModelConvertViews(dtarnFile* job);

// 1, also when some couldn't be converted: those are named in warnings.
int dtarnModelConvertSimpreps(dtarnFile* job);

// Everything but the views, on one of two roads. 1 as well.
int dtarnFileConvertHostStates(dtarnFile* job);
int dtarnFileConvertNDStates(dtarnFile* job);

// Notes that a state of the job's model shows the representation `id` of the part "bolt.prt", which then
// gets a shape of its own. Returns the number in the part's list, where it stands once.
const int32_t* dtarnSubstitutionIdAdd(dtarnFile* job, const std::string& modelName, int32_t id);
