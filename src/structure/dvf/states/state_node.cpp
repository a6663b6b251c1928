/*
 * Keeps the tree of entries, the optional index of each sibling list and the links to the owners
 * in step. An entry is either in a state's list or in its parent's, and DVF_STATE_NODE_HAS_PARENT
 * tells which member of the union is valid. Functions that add an entry detach it first, and those
 * that change an id or label take it out of the index meanwhile. Lookups turn a name or number
 * into a dvfStateNodeKey and can append a new entry.
 */
#include "structure/dvf/states/state_node.h"

#include <algorithm>
#include <cassert>
#include <charconv>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "structure/dvf/chain.h"
#include "structure/dvf/states/appearance_state.h"
#include "structure/dvf/states/layer.h"
#include "structure/dvf/states/pmi_state.h"
#include "structure/dvf/states/section.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_node_index.h"
#include "structure/dvf/states/state_object.h"
#include "structure/dvf/states/state_view.h"

namespace {

// Returns the list that contains `node`, the entry of an author state (a saved presentation of the
// model) for one component. Returns null if the entry is in no list.
dvfStateNodeList* listOf(const dvfStateNode* node) {
  if (node->flags & DVF_STATE_NODE_HAS_PARENT) return &node->parent->children;
  return node->state ? &node->state->nodes : nullptr;
}

// Changes the id or label of an entry of an author state by calling `change`. An index finds
// entries by their ids and labels, so the entry is removed from this index before and added again
// afterwards.
template <class Change>
void relist(dvfStateNode* node, Change change) {
  const dvfStateNodeList* list = listOf(node);
  if (list) dvfStateNodeListForget(list, node);
  change();
  if (list) dvfStateNodeListEnter(list, node);
}

void append(dvfStateNodeList* list, dvfStateNode* node) {
  // `previous` of the first node leads to the last one, so the new node gets the last place plus
  // 1: if places 0 and 4 are left, it gets 5. The index compares places, so this one must be set
  // first.
  node->place = list->first ? list->first->previous->place + 1 : 0;
  dvfChainAppend(&list->first, node);
  dvfStateNodeListEnter(list, node);
}

void setText(dvfStateNode* node, char* dvfStateNodeDetails::*field, const char* text) {
  if (text || node->details) dpgReplaceText(&(dvfStateNodeDetailsMake(node)->*field), text);
}

// Doesn't touch the index, so call it through relist or before the entry is in a list. For a
// number or a missing id, `key.text` is null, which clears an earlier text.
void setId(dvfStateNode* node, const dvfStateNodeKey& key) {
  setText(node, &dvfStateNodeDetails::id, key.text);
  node->id = key.number;
  node->idKind = key.kind;
}

template <class Owner>
dvfStateNode* find(Owner* owner, dvfStateNodeList* list, const dvfStateNodeKey& key, bool create,
                   void (*add)(Owner*, dvfStateNode*)) {
  dvfStateNode* node = dvfStateNodeListFind(list, key);
  if (node || !create) return node;
  node = dvfStateNodeCreate();
  setId(node, key);
  add(owner, node);
  return node;
}

// Each delete function takes its record out of the list, so the head moves on until it is null.
// Records find their list through their owner, so the node must still exist and point to
// `details`.
void freeDetails(dvfStateNodeDetails* details) {
  if (!details) return;
  while (details->layers) dvfLayerDelete(details->layers);
  while (details->views) dvfStateViewDelete(details->views);
  while (details->sections) dvfSectionDelete(details->sections);
  while (details->annotations) dvfPmiStateDelete(details->annotations);
  while (details->objects) dvfStateObjectDelete(details->objects);
  while (details->appearances) dvfAppearanceStateDelete(details->appearances);
  free(details->id);
  free(details->label);
  free(details->shapeSource);
  free(details->substitutePath);
  free(details->representationId);
  free(details->alternateShapeSource);
  free(details->secondLabel);
  dpgPoolDelete(details);
}

dvfStatePlacement* makePlacement(dvfStateNode* node) {
  if (!node->placement) node->placement = dpgPoolNew<dvfStatePlacement>();
  return node->placement;
}

// Flags 0x82 (default position, self set) become 0x84 when a position is given: the default bit
// goes, the unrelated bit stays.
void setFlag(dvfStateNode* node, uint32_t given, uint32_t byDefault) {
  node->flags = (node->flags & ~byDefault) | given;
}

}  // namespace

dvfStateNode* dvfStateNodeCreate() { return dpgPoolNew<dvfStateNode>(); }

void dvfStateNodeDelete(dvfStateNode* node) {
  if (!node) return;
  // dvfStateNodeFreeList also frees the siblings that follow, so the node must leave them first.
  dvfStateNodeDetach(node);
  dvfStateNodeFreeList(node);
}

void dvfStateNodeDetach(dvfStateNode* node) {
  if (dvfStateNodeList* list = listOf(node)) {
    dvfStateNodeListForget(list, node);
    dvfChainRemove(&list->first, node);
    // dvfStateNodeFreeList returns at once for an empty list, so the index has to go with the last
    // sibling.
    if (!list->first) dvfStateNodeListDropIndex(list);
  }
  // With the flag clear and `state` null, listOf returns null, so the node counts as being in no
  // list.
  node->flags &= ~DVF_STATE_NODE_HAS_PARENT;
  node->state = nullptr;
}

void dvfStateNodeFreeList(dvfStateNode* first) {
  if (!first) return;
  if (dvfStateNodeList* list = listOf(first)) {
    // The index points to entries that are about to be freed. A later search makes a new one if
    // enough siblings are left.
    dvfStateNodeListDropIndex(list);
    if (first == list->first) {
      list->first = nullptr;
    } else {
      // Cuts the chain before `first`. With a, b, c, d and `first` = c, b becomes the end and a's
      // `previous` leads to b.
      first->previous->next = nullptr;
      list->first->previous = first->previous;
    }
  }
  // The callback returns the first child so that dvfChainFree frees the lower levels too, and this
  // function needn't call itself for each level. The child must be read before its node is freed.
  dvfChainFree(first, [](dvfStateNode* node) {
    dvfStateNode* child = node->children.first;
    dvfStateNodeListDropIndex(&node->children);
    freeDetails(node->details);
    dpgPoolDelete(node->placement);
    dpgPoolDelete(node);
    return child;
  });
}

void dvfStateAddNode(dvfState* state, dvfStateNode* node) {
  dvfStateNodeDetach(node);
  append(&state->nodes, node);
  node->state = state;
}

void dvfStateNodeAddChild(dvfStateNode* parent, dvfStateNode* node) {
  assert(parent != node);
  dvfStateNodeDetach(node);
  append(&parent->children, node);
  node->parent = parent;
  node->flags |= DVF_STATE_NODE_HAS_PARENT;
}

dvfStateNode* dvfStateFindByName(dvfState* state, const char* name, bool create) {
  return find(state, &state->nodes, dvfStateNodeKey(name), create, dvfStateAddNode);
}

dvfStateNode* dvfStateFindChild(dvfStateNode* node, const char* name, bool create) {
  return find(node, &node->children, dvfStateNodeKey(name), create, dvfStateNodeAddChild);
}

dvfStateNode* dvfStateFindChildById(dvfStateNode* node, int32_t id, bool create) {
  return find(node, &node->children, dvfStateNodeKey(id), create, dvfStateNodeAddChild);
}

dvfStateNode* dvfStateNodeFindPath(dvfStateNode* root, const int32_t* ids, int32_t count,
                                   bool create) {
  // With `create`, missing entries on the way are made too: {40, 7} can add both 40 and the 7
  // below it. Without it, the first missing entry ends the loop with null.
  for (int32_t i = 0; i < count && root; i++) root = dvfStateFindChildById(root, ids[i], create);
  return root;
}

const char* dvfStateNodeGetName(const dvfStateNode* node, char (&buffer)[DVF_STATE_ID_SIZE]) {
  // An entry without an id gets null here, even if it has no details. The longest number,
  // "-2147483648", takes 11 characters of the buffer and leaves one for the final 0.
  if (node->idKind != DVF_STATE_ID_NUMBER) return dvfStateNodeDetailsGet(node).id;
  *std::to_chars(buffer, buffer + DVF_STATE_ID_SIZE, node->id).ptr = 0;
  return buffer;
}

void dvfStateNodeSetName(dvfStateNode* node, const char* name) {
  relist(node, [&] { setId(node, dvfStateNodeKey(name)); });
}

// Labelled entries aren't in the index, so setting the first label only removes the entry and
// clearing it only enters it again. Its place among the siblings stays.
void dvfStateNodeSetLabel(dvfStateNode* node, const char* label) {
  relist(node, [&] { setText(node, &dvfStateNodeDetails::label, label); });
}

// Goes to the first child, else to the next sibling of the node or of its nearest ancestor that
// has one. A walk that starts at an inner entry therefore continues past its subtree.
dvfStateNode* dvfStateNodeNext(const dvfStateNode* node) {
  if (node->children.first) return node->children.first;
  while (!node->next && node->flags & DVF_STATE_NODE_HAS_PARENT) node = node->parent;
  return node->next;
}

const dvfStateNodeDetails& dvfStateNodeDetailsGet(const dvfStateNode* node) {
  static const dvfStateNodeDetails none = {};
  return node->details ? *node->details : none;
}

dvfStateNodeDetails* dvfStateNodeDetailsMake(dvfStateNode* node) {
  if (!node->details) node->details = dpgPoolNew<dvfStateNodeDetails>();
  return node->details;
}

void dvfStateNodeSetShapeSource(dvfStateNode* node, const char* fileName) {
  setText(node, &dvfStateNodeDetails::shapeSource, fileName);
}

void dvfStateNodeSetSubstitutePath(dvfStateNode* node, const char* path) {
  setText(node, &dvfStateNodeDetails::substitutePath, path);
}

void dvfStateNodeSetRepresentationId(dvfStateNode* node, const char* id) {
  setText(node, &dvfStateNodeDetails::representationId, id);
}

void dvfStateNodeSetAltShapeSource(dvfStateNode* node, const char* source) {
  setText(node, &dvfStateNodeDetails::alternateShapeSource, source);
}

void dvfStateNodeSetSecondLabel(dvfStateNode* node, const char* label) {
  setText(node, &dvfStateNodeDetails::secondLabel, label);
}

// Without a record all values read as 0, the scale too, so check the flag before using one.
const dvfStatePlacement& dvfStateNodePlacementGet(const dvfStateNode* node) {
  static const dvfStatePlacement none = {};
  return node->placement ? *node->placement : none;
}

void dvfStateNodeSetPosition(dvfStateNode* node, const double position[3]) {
  std::copy_n(position, 3, makePlacement(node)->position);
  setFlag(node, DVF_STATE_NODE_POSITION, DVF_STATE_NODE_DEFAULT_POSITION);
}

void dvfStateNodeSetScale(dvfStateNode* node, const double scale[3]) {
  std::copy_n(scale, 3, makePlacement(node)->scale);
  setFlag(node, DVF_STATE_NODE_SCALE, DVF_STATE_NODE_DEFAULT_SCALE);
}

void dvfStateNodeSetOrientation(dvfStateNode* node, const double quaternion[4]) {
  std::copy_n(quaternion, 4, makePlacement(node)->orientation);
  setFlag(node, DVF_STATE_NODE_ORIENTATION, DVF_STATE_NODE_DEFAULT_ORIENTATION);
}
