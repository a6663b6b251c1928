/*
 * Keeps features in a tree of doubly linked chains: a shape holds the top-level chain, and a
 * feature holds the chain of its children. Adding a feature detaches it from its old place first,
 * so the same calls also move a subtree. Deleting and copying work on whole subtrees.
 */
#include "structure/dvf/shapes/feature.h"

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "foundation/dpg/string_table.h"
#include "structure/dvf/chain.h"
#include "structure/dvf/shapes/shape.h"

dvfFeature* dvfFeatureCreate() { return dpgPoolNew<dvfFeature>(); }

void dvfFeatureDetach(dvfFeature* feature) {
  // `hasParent` tells which member of the union `owner` is in use. If it is false and the shape is
  // null, the feature is in no chain and nothing is unlinked.
  if (feature->hasParent) {
    dvfChainRemove(&feature->owner.parent->firstChild, feature);
  } else if (feature->owner.shape) {
    dvfChainRemove(&feature->owner.shape->features, feature);
  }
  feature->owner.shape = nullptr;
  feature->hasParent = false;
}

void dvfFeatureFreeList(dvfFeature* first) {
  while (first) {
    dvfFeature* next = first->next;
    // Recursion goes down to the children only, while the loop handles siblings. Stack use thus
    // grows with the depth of the tree, not with the length of a chain.
    dvfFeatureFreeList(first->firstChild);
    dpgAttrListFree(&first->attributes);
    free(first->name);
    dpgPoolDelete(first);
    first = next;
  }
}

void dvfFeatureDelete(dvfFeature* feature) {
  // dvfFeatureFreeList follows `next`, so the feature must leave its chain first. Otherwise its
  // later siblings would be freed too.
  dvfFeatureDetach(feature);
  dvfFeatureFreeList(feature);
}

dvfFeature* dvfFeatureCopy(const dvfFeature* feature) {
  dvfFeature* copy = dvfFeatureCreate();
  copy->id = feature->id;
  copy->name = dpgStrdup(feature->name);
  dpgAttrListCopy(&copy->attributes, &feature->attributes);
  for (const dvfFeature* child = feature->firstChild; child; child = child->next) {
    dvfFeatureAddChild(copy, dvfFeatureCopy(child));
  }
  return copy;
}

// The id is a shared string, which is why dvfFeatureFreeList frees the name but not the id.
void dvfFeatureSetId(dvfFeature* feature, const char* id) { feature->id = dpgStringShare(id); }

void dvfFeatureSetName(dvfFeature* feature, const char* name) {
  dpgReplaceText(&feature->name, name);
}

void dvfContainerAddFeature(dvfShape* shape, dvfFeature* feature) {
  dvfFeatureDetach(feature);
  dvfChainAppend(&shape->features, feature);
  feature->owner.shape = shape;
}

void dvfFeatureAddChild(dvfFeature* parent, dvfFeature* feature) {
  dvfFeatureDetach(feature);
  dvfChainAppend(&parent->firstChild, feature);
  feature->owner.parent = parent;
  feature->hasParent = true;
}
