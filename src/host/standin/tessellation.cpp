// Triangles of faces. All faces have theirs already, so the wanted fineness changes nothing.

#include <utility>

#include "host/standin/serve.h"

using namespace host;

namespace {

const Face::Mesh& meshOf(ZemTessellation tessellation) {
  return *(*reinterpret_cast<const Face* const*>(tessellation))->mesh;
}

}  // namespace

namespace serve {

int ZemSurfacetessellationinputAlloc(ZemTessellationInput* input) {
  *input = reinterpret_cast<ZemTessellationInput>(handOutOne(0));
  return ZEM_TK_NO_ERROR;
}
int ZemSurfacetessellationinputAnglecontrolSet(ZemTessellationInput, double) {
  return ZEM_TK_NO_ERROR;
}
int ZemSurfacetessellationinputChordheightSet(ZemTessellationInput, double) {
  return ZEM_TK_NO_ERROR;
}
int ZemSurfacetessellationinputStepsizeSet(ZemTessellationInput, double) { return ZEM_TK_NO_ERROR; }
int ZemSurfacetessellationinputUvprojectionSet(ZemTessellationInput, int, const double*) {
  return ZEM_TK_NO_ERROR;
}
int ZemSurfacetessellationinputFree(ZemTessellationInput input) {
  giveBack(input);
  return ZEM_TK_NO_ERROR;
}

int ZemSurfaceTessellationGet(ZemSurface surface, ZemTessellationInput,
                              ZemTessellation* tessellation) {
  *tessellation = reinterpret_cast<ZemTessellation>(handOutOne(faceOf(surface)));
  return ZEM_TK_NO_ERROR;
}

int ZemTessellationVerticesGet(ZemTessellation tessellation, ZemPoint3d** vertices) {
  *vertices = reinterpret_cast<ZemPoint3d*>(handOut(meshOf(tessellation).points));
  return ZEM_TK_NO_ERROR;
}

int ZemTessellationNormalsGet(ZemTessellation tessellation, ZemPoint3d** normals) {
  *normals = reinterpret_cast<ZemPoint3d*>(handOut(meshOf(tessellation).normals));
  return ZEM_TK_NO_ERROR;
}

// No array: with one, the plug-in would ask for textures.
int ZemTessellationParamsGet(ZemTessellation, ZemPoint2d** parameters) {
  *parameters = nullptr;
  return ZEM_TK_NO_ERROR;
}

// The plug-in wants them clockwise.
int ZemTessellationFacetsGet(ZemTessellation tessellation, ZemTriangle** facets) {
  std::vector<Triangle> triangles = meshOf(tessellation).triangles;
  for (Triangle& triangle : triangles) std::swap(triangle[1], triangle[2]);
  *facets = reinterpret_cast<ZemTriangle*>(handOut(triangles));
  return ZEM_TK_NO_ERROR;
}

int ZemTessellationFree(ZemTessellation tessellation) {
  giveBack(tessellation);
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
