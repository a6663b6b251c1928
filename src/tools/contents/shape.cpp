#include "tools/contents/shape.h"

#include "foundation/dpg/message.h"
#include "foundation/drcp/recipe.h"
#include "geometry/dgl/edge_style.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/walk.h"
#include "readers/load/load.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_box.h"
#include "structure/dvf/shapes/shape_walk.h"

namespace {

// Returns the box around the meshes of a shape. The box in the file can't be used, because it also
// contains the annotations.
std::optional<Box> boxOf(const dvfShape* shape) {
  Box box;
  dotBoxClear(box.data());
  for (const dvfBody* body = shape->bodies; body; body = body->next) {
    const auto add = [&](const dotLodSet* set) {
      float own[6];
      if (dotLodSetGetBox(set, own) == 0) dvfBodyExtendBox(body, own, box.data());
    };
    if (body->lodSet) add(body->lodSet);
    dvfForEachElementMesh(body, add);
  }
  return box[0] <= box[3] ? std::optional(box) : std::nullopt;
}

ShapeFacts factsOf(const dvfShape* shape) {
  const dotOctree* octree = shape->octree;
  return {dotOctreeCountTriangles(octree, dotOctreeGetFirstLodDistance(octree)), boxOf(shape)};
}

ShapeContents contentsOf(const dvfShape* shape) {
  ShapeContents contents;
  const dotOctree* octree = shape->octree;
  for (float distance = dotOctreeGetFirstLodDistance(octree); distance != kLodNone;
       distance = dotOctreeGetNextLodDistance(octree, distance)) {
    if (dotOctreeCountTriangles(octree, distance) > 0) contents.levels++;
  }
  dvfForEachContainer(shape, [&](const dvfContainer* container) {
    for (const dglFace* face = container->faces; face; face = face->next) {
      if (face->surface) contents.surfaces++;
    }
  });
  dvfShapeVisitAnnotations(shape, [&](const dvfMarkup*) {
    contents.annotations++;
    return false;
  });
  return contents;
}

// Reads a shape file with the reader of its format, and returns what `examine` says of the shape.
// `outputs` are flags DVF_OUTPUT_... that say what is read. Returns nothing if the file can't be
// read.
template <class Examine>
auto readWith(const std::filesystem::path& shape, uint32_t outputs, Examine examine) {
  dvfInit();
  drcpFile recipe = {};
  dvfFile file = {};
  file.recipe = &recipe;
  file.outputFlags = outputs;
  file.appearances = dappFileCreate();
  file.edgeStyles = dglEdgeLineStyleListCreate();
  dvfAssembly* node = dvfAssemblyCreate();
  std::optional<decltype(examine(node->shape))> found;
  if (dvfAssemblyReadShapeFile(&file, node, shape.c_str()) == 1 && node->shape) {
    found = examine(node->shape);
  }
  dvfAssemblyDelete(node);
  dappFileDelete(file.appearances);
  dglEdgeLineStyleListDelete(file.edgeStyles);
  return found;
}

}  // namespace

ShapeFacts readShape(const std::filesystem::path& shape) {
  const ShapeFacts facts = readRecordedShape(readFile(shape));
  if (facts.triangles >= 0) return facts;
  dpgMessageSetConsole(DPG_CONSOLE_NONE);
  return readWith(shape, DVF_OUTPUT_TESSELLATION, factsOf).value_or(ShapeFacts());
}

std::optional<ShapeContents> checkShape(const std::filesystem::path& shape) {
  dpgProgramNameSet("contents");            // begins each message
  dpgMessageSetConsole(DPG_CONSOLE_ERROR);  // readShape switches it off
  return readWith(shape, ~0u, contentsOf);
}
