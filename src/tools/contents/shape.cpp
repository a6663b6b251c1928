#include "tools/contents/shape.h"

#include "foundation/dpg/message.h"
#include "foundation/drcp/recipe.h"
#include "geometry/dgl/edge_style.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/walk.h"
#include "readers/load/load.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shape.h"
#include "tools/contents/product.h"

int64_t countTriangles(const std::filesystem::path& shape) {
  // The usual files are counted without making anything of them.
  if (const int64_t count = countRecordedTriangles(readFile(shape)); count >= 0) return count;
  dpgMessageSetConsole(DPG_CONSOLE_NONE);
  drcpFile recipe = {};
  dvfFile file = {};
  file.recipe = &recipe;
  file.appearances = dappFileCreate();
  file.edgeStyles = dglEdgeLineStyleListCreate();
  dvfAssembly* node = dvfAssemblyCreate();
  int64_t count = -1;
  if (dvfAssemblyReadShapeFile(&file, node, shape.c_str()) == 1 && node->shape) {
    const dotOctree* octree = node->shape->octree;
    count = dotOctreeCountTriangles(octree, dotOctreeGetFirstLodDistance(octree));
  }
  dvfAssemblyDelete(node);
  dappFileDelete(file.appearances);
  dglEdgeLineStyleListDelete(file.edgeStyles);
  return count;
}
