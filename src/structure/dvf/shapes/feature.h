// The feature tree of a shape: names and attributes of the features that made it. A feature is a
// step in the construction of the model, such as a hole or a round.
#pragma once

#include <cstdint>

#include "foundation/dpg/attributes.h"

struct dvfShape;

struct dvfFeature {
  dvfFeature* next;
  dvfFeature* previous;
  union {
    dvfShape* shape;     // of top-level features
    dvfFeature* parent;  // when `hasParent`
  } owner;
  dvfFeature* firstChild;
  const char* id;  // shared
  char* name;
  dpgAttrList attributes;
  uint8_t marker;  // for the converter's use
  bool hasParent;
};

dvfFeature* dvfFeatureCreate();
void dvfFeatureDelete(dvfFeature* feature);  // frees everything below it too
void dvfFeatureFreeList(dvfFeature* first);  // frees a whole chain without unlinking it
// Returns a copy of a feature with everything below it in the feature tree. The field `marker`
// isn't copied: it is 0 in the copy.
dvfFeature* dvfFeatureCopy(const dvfFeature* feature);
void dvfFeatureDetach(dvfFeature* feature);

void dvfFeatureSetId(dvfFeature* feature, const char* id);
void dvfFeatureSetName(dvfFeature* feature, const char* name);

void dvfContainerAddFeature(dvfShape* shape, dvfFeature* feature);
void dvfFeatureAddChild(dvfFeature* parent, dvfFeature* feature);
