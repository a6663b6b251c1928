// Triangles of faces, and where flat pictures lie on them.

#include <algorithm>
#include <optional>
#include <utility>

#include "host/standin/mesh.h"
#include "host/standin/serve.h"

using namespace host;

namespace {

struct Input {
  Fineness fineness;
  std::optional<Matrix> projection;  // the picture's frame
};

Input& inputOf(ZemTessellationInput handle) { return *reinterpret_cast<Input*>(handle); }

struct Tessellation {
  std::shared_ptr<const Face::Mesh> mesh;
  std::vector<std::array<double, 2>> places;  // on the picture; empty without one
};

const Tessellation& tessellationOf(ZemTessellation handle) {
  return **reinterpret_cast<Tessellation* const*>(handle);
}

}  // namespace

namespace serve {

int ZemSurfacetessellationinputAlloc(ZemTessellationInput* input) {
  *input = reinterpret_cast<ZemTessellationInput>(handOutOne(Input()));
  return ZEM_TK_NO_ERROR;
}

int ZemSurfacetessellationinputAnglecontrolSet(ZemTessellationInput input, double radians) {
  inputOf(input).fineness.angle = radians;
  return ZEM_TK_NO_ERROR;
}

int ZemSurfacetessellationinputChordheightSet(ZemTessellationInput input, double height) {
  inputOf(input).fineness.chordHeight = height;
  return ZEM_TK_NO_ERROR;
}

int ZemSurfacetessellationinputStepsizeSet(ZemTessellationInput, double) { return ZEM_TK_NO_ERROR; }

// Whatever the projection, pictures are laid on flat.
int ZemSurfacetessellationinputUvprojectionSet(ZemTessellationInput input, int,
                                               const double* values) {
  Matrix frame = identity();
  for (int i = 0; values && i < 12; i++) frame[i / 3 * 4 + i % 3] = values[i];
  inputOf(input).projection = frame;
  return ZEM_TK_NO_ERROR;
}

int ZemSurfacetessellationinputFree(ZemTessellationInput input) {
  giveBack(input);
  return ZEM_TK_NO_ERROR;
}

int ZemSurfaceTessellationGet(ZemSurface surface, ZemTessellationInput handle,
                              ZemTessellation* tessellation) {
  const Input& input = inputOf(handle);
  auto* made = new Tessellation{meshOf(*faceOf(surface), input.fineness), {}};
  Matrix inverse;
  if (input.projection && invert(*input.projection, &inverse)) {
    for (const Point& point : made->mesh->points) {
      const Point place = transform(inverse, point);
      made->places.push_back({place[0], place[1]});
    }
  }
  *tessellation = reinterpret_cast<ZemTessellation>(handOutOne(made));
  return ZEM_TK_NO_ERROR;
}

int ZemTessellationVerticesGet(ZemTessellation tessellation, ZemPoint3d** vertices) {
  *vertices = reinterpret_cast<ZemPoint3d*>(handOut(tessellationOf(tessellation).mesh->points));
  return ZEM_TK_NO_ERROR;
}

int ZemTessellationNormalsGet(ZemTessellation tessellation, ZemPoint3d** normals) {
  *normals = reinterpret_cast<ZemPoint3d*>(handOut(tessellationOf(tessellation).mesh->normals));
  return ZEM_TK_NO_ERROR;
}

// Without a picture no array: with one, the plug-in would ask for textures.
int ZemTessellationParamsGet(ZemTessellation tessellation, ZemPoint2d** parameters) {
  const auto& places = tessellationOf(tessellation).places;
  *parameters = places.empty() ? nullptr : reinterpret_cast<ZemPoint2d*>(handOut(places));
  return ZEM_TK_NO_ERROR;
}

// The plug-in wants them clockwise.
int ZemTessellationFacetsGet(ZemTessellation tessellation, ZemTriangle** facets) {
  std::vector<Triangle> triangles = tessellationOf(tessellation).mesh->triangles;
  for (Triangle& triangle : triangles) std::swap(triangle[1], triangle[2]);
  *facets = reinterpret_cast<ZemTriangle*>(handOut(triangles));
  return ZEM_TK_NO_ERROR;
}

int ZemTessellationFree(ZemTessellation tessellation) {
  delete &tessellationOf(tessellation);
  giveBack(tessellation);
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
