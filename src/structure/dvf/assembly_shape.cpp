// Operations of nodes on their shapes.
#include "foundation/dpg/error.h"
#include "mesh/dot/octree.h"
#include "structure/dvf/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "structure/dvf/shape.h"
#include "structure/dvf/shape_box.h"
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

void dvfAssemblyMergeChildShapes(dvfFile* file, dvfAssembly* node, int32_t) {
  if (!file || !node) return;
  const dvfAssembly* source = node->firstChild ? node : node->instanceOf;
  if (!source || !source->firstChild || !dvfAssemblyGetMergeFlag(node)) return;

  for (const dvfAssembly* child = source->firstChild; child; child = child->nextSibling) {
    const dvfShape* shape = child->shape;
    if (!shape && child->instanceOf) shape = child->instanceOf->shape;
    node->secondFlags |= DVF_ASSEMBLY_CHILDREN_MERGED;
    if (!shape) continue;
    if (!node->shape) {
      if (node->shapeFileName) {
        dvfNotBuilt("Merging into a shape that was written before");
        return;
      }
      dvfAssemblyCreateShape(node);
    }
    dvfShapeCopy(node->shape, shape, child->transform, nullptr, false);
  }
  node->flags &= ~DVF_ASSEMBLY_SHAPE_WRITTEN;
}
