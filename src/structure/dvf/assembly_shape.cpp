// Operations of nodes on their shapes.
#include <algorithm>

#include "foundation/dpg/error.h"
#include "mesh/dot/octree.h"
#include "structure/dvf/assembly.h"
#include "structure/dvf/assembly_details.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "structure/dvf/output.h"
#include "structure/dvf/readers.h"
#include "structure/dvf/shape.h"
#include "structure/dvf/shape_box.h"
#include "structure/dvf/shape_optimise.h"
#include "structure/dvf/tolerance.h"

dvfReaderTable dvfReaders = {};

void dvfAssemblyComputeModelSize(dvfFile* file, dvfAssembly* node) {
  double size = 0;
  if (node->shape && node->shape->octree->bbox[0] != DVF_BOX_LIMIT) {
    size = dvfBoxDiagonal(node->shape->octree->bbox);
  } else if (node->shape) {
    double box[6];
    if (dvfShapeGetBox(node->shape, DVF_BOX_CONICS, box) == 0) size = dvfBoxDiagonal(box);
  }
  if (!(size > 0)) {
    dpgWarning(1, "Failed to get assembly size\n");
    return;
  }
  const uint32_t stateFlags = file->stateFlags;
  dvfFileSetSourceSize(file, size / file->scale);
  file->stateFlags = stateFlags;
}

namespace {

// The node whose shape the child shows.
dvfAssembly* shapeOwner(dvfAssembly* child) {
  return child->shape || !child->instanceOf ? child : child->instanceOf;
}

bool wasWritten(const dvfAssembly* node) { return !node->shape && node->shapeFileName; }

// Whether the child shows nothing but a shape that is here. A merged child is no component any more:
// what is below it or in another structure file would be gone.
bool isItsShape(const dvfAssembly* child) {
  for (const dvfAssembly* node : {child, static_cast<const dvfAssembly*>(child->instanceOf)}) {
    if (!node) continue;
    if (node->flags & DVF_ASSEMBLY_LIBRARY) return false;
    if (node->firstChild && !(node->secondFlags & DVF_ASSEMBLY_CHILDREN_MERGED)) return false;
  }
  return true;
}

void forget(const std::vector<dvfAssembly*>& written) {
  std::for_each(written.begin(), written.end(), dvfAssemblyDeleteShape);
}

// Brings shapes back that were written, with all that is in their files and the layers that are
// hidden there. False, and none is back, when one fails, which has been reported.
bool recall(dvfFile* file, const std::vector<dvfAssembly*>& written, uint32_t options) {
  if (written.empty()) return true;
  if (!dvfReaders.loadShape) return dvfNotBuilt("Merges of shapes that were written before");
  const uint32_t optionFlags = file->optionFlags, stateFlags = file->stateFlags;
  file->optionFlags |= DVF_OPTION_NODE_LAYERS;
  file->stateFlags |= DVF_STATE_KEEP_DATUMS;
  const bool good = std::all_of(written.begin(), written.end(), [=](dvfAssembly* node) {
    return node->shape || dvfReaders.loadShape(file, node, options) == 1;
  });
  file->optionFlags = optionFlags;
  file->stateFlags = stateFlags;
  if (!good) forget(written);
  return good;
}

void hideLayersToo(const dvfFile* file, dvfAssembly* node, const dvfAssembly* merged) {
  const auto& layers = dvfAssemblyDetailsGet(merged).hiddenLayers;
  if (!layers) return;
  auto& all = dvfAssemblyDetailsMake(node)->hiddenLayers;
  if (!all) all = file->hiddenNames;
  for (const char* layer : *layers) {
    if (std::find(all->begin(), all->end(), layer) == all->end()) all->push_back(layer);
  }
}

}  // namespace

void dvfAssemblyKeepForMerge(const dvfAssembly* node) {
  if (!node->parent || !dvfAssemblyGetMergeFlag(node->parent)) return;
  node->instanceOf->flags |= DVF_ASSEMBLY_MERGE_SOURCE;
}

void dvfAssemblyMergeChildShapes(dvfFile* file, dvfAssembly* node, int32_t mode) {
  if (!file || !node) return;
  const dvfAssembly* source = node->firstChild ? node : node->instanceOf;
  if (!source || !source->firstChild || !dvfAssemblyGetMergeFlag(node)) return;
  if (!dvfFileFinishShapes(file)) return;

  std::vector<dvfAssembly*> written;
  if (wasWritten(node)) written.push_back(node);
  bool hasShapes = false;
  for (dvfAssembly* child = source->firstChild; child; child = child->nextSibling) {
    if (!isItsShape(child)) return;
    dvfAssembly* owner = shapeOwner(child);
    if (wasWritten(owner)) written.push_back(owner);
    hasShapes |= owner->shape || wasWritten(owner);
  }
  if (!hasShapes || !recall(file, written, mode)) return;

  if (!node->shape) dvfAssemblyCreateShape(node);
  std::erase(written, node);
  for (dvfAssembly* child = source->firstChild; child; child = child->nextSibling) {
    dvfAssembly* owner = shapeOwner(child);
    if (!owner->shape) continue;
    dvfAssemblyRestoreOrder(owner);  // the copy reverses it
    dvfShapeCopy(node->shape, owner->shape, child->transform, nullptr, false);
    hideLayersToo(file, node, owner);
    if (owner->parent == node) dvfAssemblyDeleteShape(owner);  // no one else shows it
  }
  forget(written);
  node->shape->massProperties.valid &= DVF_MASS_DENSITY;  // there is more of it now
  node->secondFlags |= DVF_ASSEMBLY_CHILDREN_MERGED;
  node->flags &= ~DVF_ASSEMBLY_SHAPE_WRITTEN;
}
