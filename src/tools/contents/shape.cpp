#include "tools/contents/shape.h"

#include "foundation/dpg/message.h"
#include "foundation/drcp/recipe.h"
#include "geometry/dgl/edge_style.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/walk.h"
#include "readers/load/load.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "structure/dvf/shapes/shape.h"

ShapeFacts readShape(const std::filesystem::path& shape) {
  ShapeFacts facts = readRecordedShape(readFile(shape));
  if (facts.triangles >= 0) return facts;
  dvfInit();
  dpgMessageSetConsole(DPG_CONSOLE_NONE);
  drcpFile recipe = {};
  dvfFile file = {};
  file.recipe = &recipe;
  file.outputFlags = DVF_OUTPUT_TESSELLATION;  // and no annotations
  file.appearances = dappFileCreate();
  file.edgeStyles = dglEdgeLineStyleListCreate();
  dvfAssembly* node = dvfAssemblyCreate();
  if (dvfAssemblyReadShapeFile(&file, node, shape.c_str()) == 1 && node->shape) {
    const dotOctree* octree = node->shape->octree;
    facts.triangles = dotOctreeCountTriangles(octree, dotOctreeGetFirstLodDistance(octree));
  }
  dvfAssemblyDelete(node);
  dappFileDelete(file.appearances);
  dglEdgeLineStyleListDelete(file.edgeStyles);
  return facts;
}
