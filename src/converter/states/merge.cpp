// Merges one state into another. A state has entries for those components about which it says
// something. The time for merging depends on the number of these entries, not on the size of the
// product.
#include <algorithm>
#include <unordered_set>

#include "converter/states/combined.h"
#include "structure/dvf/states/appearance_state.h"
#include "structure/dvf/states/layer.h"
#include "structure/dvf/states/section.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_node.h"
#include "structure/dvf/states/state_object.h"

namespace {

// Whether a state shows a component (`self`), and whether it shows the components below it that
// have no entries of their own (`children`).
struct Shown {
  bool self, children;
};

// Returns whether a state shows a component. `entry` is the state's entry for it. If `entry` is
// null or says nothing about that, the component inherits `above` from the assembly around it.
Shown shownBy(const dvfStateNode* entry, bool above) {
  Shown shown = {above, above};
  const uint32_t flags = entry ? entry->flags : 0;
  if (flags & DVF_STATE_NODE_SELF_SET) shown.self = flags & DVF_STATE_NODE_SELF_VISIBLE;
  if (flags & DVF_STATE_NODE_CHILDREN_SET) shown.children = flags & DVF_STATE_NODE_CHILDREN_VISIBLE;
  return shown;
}

void mergeVisibility(dvfStateNode* target, const dvfStateNode* source, const Shown& shown) {
  const uint32_t said = target->flags | (source ? source->flags : 0);
  const auto merge = [&](uint32_t set, uint32_t visible, bool isVisible) {
    if (said & set) target->flags = (target->flags & ~visible) | set | (isVisible ? visible : 0);
  };
  merge(DVF_STATE_NODE_SELF_SET, DVF_STATE_NODE_SELF_VISIBLE, shown.self);
  merge(DVF_STATE_NODE_CHILDREN_SET, DVF_STATE_NODE_CHILDREN_VISIBLE, shown.children);
  target->flags |= said & DVF_STATE_NODE_HAS_RULE;
}

void replaceBits(dvfStateNode* target, const dvfStateNode* source, uint32_t mask) {
  if (source->flags & mask) target->flags = (target->flags & ~mask) | (source->flags & mask);
}

void mergePlacement(dvfStateNode* target, const dvfStateNode* source) {
  const dvfStatePlacement& placement = dvfStateNodePlacementGet(source);
  if (source->flags & DVF_STATE_NODE_POSITION) dvfStateNodeSetPosition(target, placement.position);
  if (source->flags & DVF_STATE_NODE_SCALE) dvfStateNodeSetScale(target, placement.scale);
  if (source->flags & DVF_STATE_NODE_ORIENTATION) {
    dvfStateNodeSetOrientation(target, placement.orientation);
  }
}

void copyLayer(dvfStateNode* target, const dvfLayer* source) {
  dvfLayer* layer = dvfLayerCreate();
  dvfLayerSetName(layer, source->name);
  layer->self = source->self;
  layer->selfForce = source->selfForce;
  layer->child = source->child;
  layer->childForce = source->childForce;
  dvfAssemblyAddLayer(target, layer);
}

bool flipsSections(const dvfStateNode* node) {
  return !(node->flags & DVF_STATE_NODE_HAS_PARENT) &&
         (node->state->flags & DVF_AUTHOR_STATE_SECTION_FLIPPED);
}

void copySection(dvfStateNode* target, const dvfSection* source) {
  dvfSection* section = dvfSectionCreate();
  dvfSectionCopy(source, section);
  if (flipsSections(target) && section->type == DVF_SECTION_OFFSET) {
    section->flags ^= DVF_SECTION_FLIPPED;  // with another x axis, the sketch would be mirrored
  } else if (flipsSections(target)) {
    for (double& value : section->xAxis) value = 0 - value;  // avoids -0
  }
  dvfStateNodeAddSection(target, section);
}

void copyAppearance(dvfStateNode* target, const dvfAppearanceState* source) {
  dvfAppearanceState* appearance = dvfAppearanceStateCreate();
  appearance->appearance = source->appearance;
  dvfAppearanceStateSetFaces(appearance, source->faces);
  dvfStateNodeAddAppearance(target, appearance);
}

void copyObject(dvfStateNode* target, const dvfStateObject* source) {
  dvfStateObject* object = dvfStateObjectCreate();
  dvfStateObjectSetName(object, source->name);
  dvfStateObjectSetValue(object, source->value);
  object->flags = source->flags;
  dvfStateNodeAddObject(target, object);
}

void mergeDetails(dvfStateNode* target, const dvfStateNode* source) {
  const dvfStateNodeDetails& details = dvfStateNodeDetailsGet(source);
  if (details.substituteType != DVF_SUBSTITUTE_UNSET) {
    dvfStateNodeSetSubstitutePath(target, details.substitutePath);
    dvfStateNodeSetRepresentationId(target, details.representationId);
    dvfStateNodeSetAltShapeSource(target, details.alternateShapeSource);
    dvfStateNodeDetailsMake(target)->substituteType = details.substituteType;
  }
  if (details.shapeSource) dvfStateNodeSetShapeSource(target, details.shapeSource);
  for (const dvfLayer* layer = details.layers; layer; layer = layer->next) copyLayer(target, layer);
  for (const dvfSection* s = details.sections; s; s = s->next) copySection(target, s);
  for (const dvfAppearanceState* a = details.appearances; a; a = a->next) copyAppearance(target, a);
  for (const dvfStateObject* o = details.objects; o; o = o->next) copyObject(target, o);
}

void mergeSettings(dvfStateNode* target, const dvfStateNode* source) {
  if (source->flags & DVF_STATE_NODE_SECTION_SET) {
    replaceBits(
        target, source,
        DVF_STATE_NODE_SECTION_SET | DVF_STATE_NODE_SECTION_SELF | DVF_STATE_NODE_SECTION_CHILDREN);
  }
  replaceBits(target, source, DVF_STATE_NODE_SELF_MODE);
  replaceBits(target, source, DVF_STATE_NODE_CHILD_MODE);
  mergePlacement(target, source);
  if (source->details) mergeDetails(target, source);
}

// Merges what two states say about a component, and about everything below it, into `target`.
// `source` may be null. `targetAbove` and `sourceAbove` tell whether the assembly around the
// component is visible in each of the states. If a state says nothing about the component itself,
// it is visible when this assembly is.
void merge(dvfStateNode* target, const dvfStateNode* source, bool targetAbove, bool sourceAbove) {
  const Shown before = shownBy(target, targetAbove), added = shownBy(source, sourceAbove);
  mergeVisibility(target, source, {before.self && added.self, before.children && added.children});
  std::unordered_set<const dvfStateNode*> merged;
  if (source) mergeSettings(target, source);
  for (const dvfStateNode* child = source ? source->children.first : nullptr; child;
       child = child->next) {
    char buffer[DVF_STATE_ID_SIZE];
    dvfStateNode* entry = dvfStateFindChild(target, dvfStateNodeGetName(child, buffer), true);
    merge(entry, child, before.children, added.children);
    if (!added.children) merged.insert(entry);
  }
  if (added.children) return;
  for (dvfStateNode* entry = target->children.first; entry; entry = entry->next) {
    if (!merged.contains(entry)) merge(entry, nullptr, before.children, false);
  }
}

}  // namespace

void dtarnStateNodeMerge(dvfStateNode* target, const dvfStateNode* source) {
  merge(target, source, true, true);
}
