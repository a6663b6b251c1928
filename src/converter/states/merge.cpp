// One state's entries merged into those of another. The time goes with what the source says, not
// with the size of the product.
#include <algorithm>

#include "converter/states/combined.h"
#include "structure/dvf/states/appearance_state.h"
#include "structure/dvf/states/layer.h"
#include "structure/dvf/states/section.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_node.h"

namespace {

void mergeVisibility(dvfStateNode* target, const dvfStateNode* source, uint32_t set,
                     uint32_t visible) {
  if (!(source->flags & set)) return;
  const bool isHidden = !(source->flags & visible);
  if (!(target->flags & set)) target->flags |= set | visible;
  if (isHidden) target->flags &= ~visible;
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
  if (flipsSections(target)) {
    for (double& value : section->xAxis) value = 0 - value;  // no -0
  }
  dvfStateNodeAddSection(target, section);
}

void copyAppearance(dvfStateNode* target, const dvfAppearanceState* source) {
  dvfAppearanceState* appearance = dvfAppearanceStateCreate();
  appearance->appearance = source->appearance;
  dvfAppearanceStateSetFaces(appearance, source->faces);
  dvfStateNodeAddAppearance(target, appearance);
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
}

}  // namespace

void dtarnStateNodeMerge(dvfStateNode* target, const dvfStateNode* source) {
  mergeVisibility(target, source, DVF_STATE_NODE_SELF_SET, DVF_STATE_NODE_SELF_VISIBLE);
  mergeVisibility(target, source, DVF_STATE_NODE_CHILDREN_SET, DVF_STATE_NODE_CHILDREN_VISIBLE);
  if (source->flags & DVF_STATE_NODE_SECTION_SET) {
    replaceBits(
        target, source,
        DVF_STATE_NODE_SECTION_SET | DVF_STATE_NODE_SECTION_SELF | DVF_STATE_NODE_SECTION_CHILDREN);
  }
  replaceBits(target, source, DVF_STATE_NODE_SELF_MODE);
  replaceBits(target, source, DVF_STATE_NODE_CHILD_MODE);
  mergePlacement(target, source);
  if (source->details) mergeDetails(target, source);
  for (const dvfStateNode* child = source->children.first; child; child = child->next) {
    char buffer[DVF_STATE_ID_SIZE];
    dtarnStateNodeMerge(dvfStateFindChild(target, dvfStateNodeGetName(child, buffer), true), child);
  }
}
