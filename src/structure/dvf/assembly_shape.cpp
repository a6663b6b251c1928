// Operations of nodes on their shapes.
#include <algorithm>

#include "foundation/dpg/error.h"
#include "mesh/dot/octree.h"
#include "structure/dvf/assembly.h"
#include "structure/dvf/assembly_details.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "structure/dvf/shape.h"
#include "structure/dvf/shape_box.h"
#include "structure/dvf/shape_optimise.h"
#include "structure/dvf/tolerance.h"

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

void dvfAssemblyMergeChildShapes(dvfFile* file, dvfAssembly* node, int32_t) {
  if (!file || !node) return;
  const dvfAssembly* source = node->firstChild ? node : node->instanceOf;
  if (!source || !source->firstChild || !dvfAssemblyGetMergeFlag(node)) return;

  bool isReadable = !wasWritten(node);
  bool hasShapes = false;
  for (dvfAssembly* child = source->firstChild; child; child = child->nextSibling) {
    if (!isItsShape(child)) return;
    isReadable &= !wasWritten(shapeOwner(child));
    hasShapes |= shapeOwner(child)->shape != nullptr;
  }
  if (!isReadable) {
    dvfNotBuilt("Merges of shapes that were written before");
    return;
  }
  if (!hasShapes) return;

  if (!node->shape) dvfAssemblyCreateShape(node);
  for (dvfAssembly* child = source->firstChild; child; child = child->nextSibling) {
    dvfAssembly* owner = shapeOwner(child);
    if (!owner->shape) continue;
    dvfAssemblyRestoreOrder(owner);  // the copy reverses it
    dvfShapeCopy(node->shape, owner->shape, child->transform, nullptr, false);
    hideLayersToo(file, node, owner);
    if (owner->parent == node) dvfAssemblyDeleteShape(owner);  // no one else shows it
  }
  node->secondFlags |= DVF_ASSEMBLY_CHILDREN_MERGED;
  node->flags &= ~DVF_ASSEMBLY_SHAPE_WRITTEN;
}
