/*
 * Builds, links, renames and frees the nodes of the product tree. Children form a doubly linked
 * list below their parent and library nodes a similar one in their file, while the top node is a
 * single pointer. Unlinking handles all three cases, and adding a child or deleting a node relies
 * on it. A parent may also hold an index of its children by name, so a node leaves it before its
 * link or name changes and enters it once a new one is set.
 */
#include "structure/dvf/assembly/assembly.h"

#include <algorithm>
#include <cassert>
#include <cstring>

#include "foundation/dpg/error.h"
#include "foundation/dpg/hash.h"
#include "foundation/dpg/memory.h"
#include "mesh/dot/octree.h"
#include "structure/dvf/assembly/alt_rep.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/key_frames.h"
#include "structure/dvf/assembly/layer_group.h"
#include "structure/dvf/assembly/overrides.h"
#include "structure/dvf/assembly/viewable.h"
#include "structure/dvf/file.h"
#include "structure/dvf/lookup.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "structure/dvf/shapes/coordinates.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/source.h"
#include "structure/dvf/states/state_item.h"

dvfReleaseHooks dvfRelease;

namespace {

enum : int32_t { BAD_INSTANCE = 11000 };

void freeDetails(dvfAssembly* node) {
  dvfAssemblyDetails* details = node->details;
  if (!details) return;
  dvfLayerGroupsFree(details->layerGroups);
  dvfComponentOverridesFree(details->componentOverrides);
  dvfComponentOverridesRelinked(node);
  dvfFaceOverridesFree(details->faceOverrides);
  dvfAssemblyFreeAltReps(node);
  dvfKeyFramesDelete(details->keyFrames);
  free(details->light);
  while (details->viewables) dvfViewableDelete(details->viewables);
  while (details->stateItems) dvfStateItemDelete(details->stateItems);
  free(details->note);
  if (details->hostModelKey && dvfRelease.hostModelKey) {
    dvfRelease.hostModelKey(details->hostModelKey);
  }
  if (details->hostHandle && dvfRelease.hostHandle) dvfRelease.hostHandle(details->hostHandle);
  if (details->componentHash) dpgHashFree(details->componentHash);
  if (details->secondHash) dpgHashFree(details->secondHash);
  free(details->extra);
  dvfLookupDrop(&details->childrenByName);
  // Details come from new and hold C++ containers, whose destructors must run. The node itself
  // comes from dpgCalloc and goes back with free.
  delete details;
}

// Frees a node of the product structure, but not its children. The node must be removed from its
// parent first, unless all its siblings are freed too.
void freeNode(dvfAssembly* node) {
  // The source points back to its library node, but by now it may name another one, which must
  // stay.
  if (node->source && node->source->library == node) node->source->library = nullptr;
  free(node->id);
  free(node->name);
  free(node->shapeFileName);
  dpgAttrListFree(&node->attributes);
  while (node->attributeGroups) dvfAttributeGroupDelete(node->attributeGroups);
  dvfAssemblyDeleteShape(node);
  freeDetails(node);
  free(node);
}

// Nameless children share the key 0. A search compares the names too, so neither they nor a hash
// collision can give a wrong match.
size_t keyOf(const dvfAssembly* child) {
  return child->name ? std::hash<std::string_view>()(child->name) : 0;
}

// enterName adds a node to the index by which its parent finds children by name (childrenByName).
// forgetName removes it.
void enterName(dvfAssembly* node) {
  if (!node->parent || !node->parent->details) return;
  dvfLookupEnter(node->parent->details->childrenByName, keyOf(node), node);
}
void forgetName(const dvfAssembly* node) {
  if (!node->parent || !node->parent->details) return;
  dvfLookupForget(&node->parent->details->childrenByName, keyOf(node), node);
}

// Used in assertions: returns whether the node's pointers and flags agree. A node is either a child
// of another node, a library node (the parent of a model's definition), the top node, or none of
// these.
[[maybe_unused]] bool knowsItsPlace(const dvfAssembly* node) {
  const bool isLibrary = node->owner && node->owner->top != node;
  return !(node->parent && node->owner) && !(node->flags & DVF_ASSEMBLY_CHILD) == !node->parent &&
         !(node->flags & DVF_ASSEMBLY_LIBRARY) == !isLibrary;
}

}  // namespace

dvfAssembly* dvfAssemblyCreate() {
  auto* node = static_cast<dvfAssembly*>(dpgCalloc(1, sizeof(dvfAssembly)));
  for (int i = 0; i < 16; i += 5) node->transform[i] = 1;
  dotBoxClear(node->boundingBox);
  return node;
}

void dvfAssemblyDelete(dvfAssembly* node) {
  if (!node) return;
  // Only library nodes and the top node know their file, so a child asks its parent. Deeper in the
  // tree this gives null, and the root pointers stay.
  if (dvfFile* file = node->owner ? node->owner : node->parent ? node->parent->owner : nullptr) {
    if (file->rootLibrary == node) file->rootLibrary = file->rootDefinition = nullptr;
    if (file->rootDefinition == node) file->rootDefinition = nullptr;
  }
  // Comes before any freeing, since it needs the neighbours' links and the node's name. The nodes
  // below skip this step because their parents go too.
  dvfAssemblyUnlink(node);
  dvfAssemblyDeleteTree(node->firstChild);
  freeNode(node);
}

// Siblings are handled by the loop and only levels by recursion, so the stack grows with the depth
// of the tree alone.
void dvfAssemblyDeleteTree(dvfAssembly* firstSibling) {
  for (dvfAssembly* node = firstSibling; node;) {
    dvfAssembly* next = node->nextSibling;
    dvfAssemblyDeleteTree(node->firstChild);
    freeNode(node);
    node = next;
  }
}

void dvfAssemblyAddChild(dvfAssembly* parent, dvfAssembly* child) {
  assert(child != parent);
  // Must come before lastChild is read, as the child may already be the last one here. With
  // children A, B and C, adding A again gives B, C, A.
  dvfAssemblyUnlink(child);
  child->previousSibling = parent->lastChild;
  (parent->lastChild ? parent->lastChild->nextSibling : parent->firstChild) = child;
  parent->lastChild = child;
  child->flags |= DVF_ASSEMBLY_CHILD;
  child->nextSibling = nullptr;
  child->parent = parent;
  // Needs child->parent, through which it finds the index.
  enterName(child);
}

void dvfAssemblyUnlink(dvfAssembly* node) {
  assert(knowsItsPlace(node));
  dvfAssembly** first;
  dvfAssembly** last;
  if (node->parent) {
    // Runs while parent and name are still set, because both lead to the index entry.
    forgetName(node);
    first = &node->parent->firstChild;
    last = &node->parent->lastChild;
  } else if (!node->owner) {
    return;
  } else if (node->owner->top == node) {
    node->owner->top = nullptr;
    node->owner = nullptr;
    return;
  } else {
    first = &node->owner->libraries;
    last = &node->owner->lastLibrary;
    if (node->source && node->source->library == node) node->source->library = nullptr;
  }
  (node->previousSibling ? node->previousSibling->nextSibling : *first) = node->nextSibling;
  (node->nextSibling ? node->nextSibling->previousSibling : *last) = node->previousSibling;
  node->nextSibling = nullptr;
  node->previousSibling = nullptr;
  node->parent = nullptr;
  node->owner = nullptr;
  node->flags &= ~(DVF_ASSEMBLY_CHILD | DVF_ASSEMBLY_LIBRARY);
}

dvfAssembly* dvfAssemblyFindChild(dvfAssembly* node, std::string_view name) {
  dvfLookup<dvfAssembly>* table = dvfAssemblyDetailsGet(node).childrenByName;
  const bool hadTable = table;
  const auto walk = [&](auto visit) {
    dvfAssembly* child = node->firstChild;
    while (child && !visit(child)) child = child->nextSibling;
  };
  dvfAssembly* found =
      dvfLookupFind(&table, std::hash<std::string_view>()(name), walk, keyOf,
                    [&](const dvfAssembly* child) { return child->name && name == child->name; });
  // Details are made only if the search has just built an index, so searching a node without one
  // doesn't allocate them.
  if (table && !hadTable) dvfAssemblyDetailsMake(node)->childrenByName = table;
  return found;
}

void dvfAssemblySetName(dvfAssembly* node, const char* name) {
  // The old text is the key of the index entry, so this must happen before it is replaced.
  forgetName(node);
  dpgReplaceText(&node->name, name);
  enterName(node);
}

void dvfAssemblySetId(dvfAssembly* node, const char* id) { dpgReplaceText(&node->id, id); }

void dvfAssemblySetShapeFileName(dvfAssembly* node, const char* name) {
  dpgReplaceText(&node->shapeFileName, name);
}

void dvfAssemblySetTransform(const dvfFile* file, dvfAssembly* node, const double matrix[16]) {
  memmove(node->transform, matrix, sizeof node->transform);
  dvfFileScaleMatrix(file, node->transform);
}

void dvfAssemblySetSource(dvfAssembly* node, dvfSource* source) {
  if (node->source && node->source->library == node) node->source->library = nullptr;
  node->source = source;
  if (source && (node->flags & DVF_ASSEMBLY_LIBRARY)) source->library = node;
}

int dvfAssemblySetAssemblyInstance(dvfAssembly* node, dvfAssembly* definition) {
  const bool isLibrary = definition && (definition->flags & DVF_ASSEMBLY_LIBRARY);
  const bool inLibrary =
      definition && definition->parent && (definition->parent->flags & DVF_ASSEMBLY_LIBRARY);
  // A null definition fails both tests and ends here, before it is dereferenced.
  if (!inLibrary && !(isLibrary && !definition->firstChild)) {
    return dpgError(BAD_INSTANCE, 1, "Bad dvfAssemblySetAssemblyInstance\n");
  }
  node->instanceOf = definition;
  // Reads node->instanceOf, so the assignment has to come first.
  dvfAssemblyKeepForMerge(node);
  definition->refCount++;
  if (isLibrary) definition->flags |= DVF_ASSEMBLY_REFERENCED;
  return 0;
}

void dvfAssemblySetSelectFlags(dvfAssembly* node, int32_t value) {
  if (!node) return;
  node->secondFlags |= DVF_ASSEMBLY_SELECT_SET;
  // Clearing first lets a later call undo a selection: value 1 leaves the two low bits at 3, any
  // other value leaves them at 1.
  node->secondFlags &= ~DVF_ASSEMBLY_SELECTED;
  if (value == 1) node->secondFlags |= DVF_ASSEMBLY_SELECTED;
}

bool dvfAssemblyIsInstanceType(const dvfAssembly* node) {
  return node && (node->componentType == 2 || node->componentType == 3);
}

// An instance's own flag counts only if it is 1. An instance with 0 whose definition has 1
// therefore returns 1.
uint8_t dvfAssemblyGetMergeFlag(const dvfAssembly* node) {
  if (node->mergeChildren == 1 || !node->instanceOf) return node->mergeChildren;
  return node->instanceOf->mergeChildren;
}

// An x range of 2 to 5 extended by 0 to 3 becomes 0 to 5, while replacing it gives 0 to 3.
void dvfRecordSetBox(dvfAssembly* node, const float box[6], int32_t mode) {
  for (int i = 0; i < 3; i++) {
    node->boundingBox[i] = mode == 1 ? std::min(node->boundingBox[i], box[i]) : box[i];
    node->boundingBox[3 + i] =
        mode == 1 ? std::max(node->boundingBox[3 + i], box[3 + i]) : box[3 + i];
  }
}

void dvfAssemblyIterInit(dvfAssemblyIter* iter, dvfAssembly* start) {
  iter->node = start;
  iter->stop = start ? start->parent : nullptr;
}

// Goes to the first child if there is one, otherwise climbs until a node has a next sibling. If A
// has the child B and is followed by C, a walk from A gives A, B, C and null. Definitions behind
// instanceOf aren't entered. The current node must still be linked when the next one is requested.
dvfAssembly* dvfAssemblyIterNext(dvfAssemblyIter* iter) {
  dvfAssembly* node = iter->node;
  if (!node) return nullptr;
  if (node->firstChild) return iter->node = node->firstChild;
  while (node && node != iter->stop && !node->nextSibling) node = node->parent;
  return iter->node = node && node != iter->stop ? node->nextSibling : nullptr;
}
