// Triangles of faces, and the places of their points on flat textures.

#include "host/standin/tessellation.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "host/standin/appearances.h"
#include "host/standin/mesh.h"
#include "host/standin/serve.h"

using namespace host;

namespace {

struct Input {
  Fineness fineness;
  std::optional<Matrix> projection;  // the frame of the texture
};

Input& inputOf(ZemTessellationInput handle) { return *reinterpret_cast<Input*>(handle); }

struct Tessellation {
  std::shared_ptr<const Face::Mesh> mesh;
  // Places of the points on the texture; empty without a texture.
  std::vector<std::array<double, 2>> places;
  bool isClockwise = true;
};

const Tessellation& tessellationOf(ZemTessellation handle) {
  return **reinterpret_cast<Tessellation* const*>(handle);
}

void layPicture(const Matrix& frame, Tessellation* tessellation) {
  Matrix inverse;
  if (!invert(frame, &inverse)) return;
  for (const Point& point : tessellation->mesh->points) {
    const Point place = transform(inverse, point);
    tessellation->places.push_back({place[0], place[1]});
  }
}

ZemTessellation handOutMesh(Tessellation* tessellation) {
  return reinterpret_cast<ZemTessellation>(handOutOne(tessellation));
}

// Whether the first three points run clockwise.
bool beginsClockwise(const Face::Mesh& mesh) {
  if (mesh.points.size() < 3) return false;
  const Point &p = mesh.points[0], &q = mesh.points[1], &r = mesh.points[2], &n = mesh.normals[0];
  double volume = 0;
  for (int i = 0; i < 3; i++) {
    const int j = (i + 1) % 3, k = (i + 2) % 3;
    volume += n[i] * ((q[j] - p[j]) * (r[k] - p[k]) - (q[k] - p[k]) * (r[j] - p[j]));
  }
  return volume < 0;
}

Matrix frameOf(const ZemTexturePlacement& placement) {
  Matrix frame = identity();
  for (int i = 0; i < 3; i++) {
    for (int axis = 0; axis < 3; axis++) frame[4 * axis + i] = placement.values[3 * i + axis];
    frame[12 + i] = placement.values[9 + i];
  }
  return frame;
}

// Returns the model in the current window, or a component of it. Returns null when there is none.
Model* findShown(const int* componentIds) {
  int window;
  ZemMdl model;
  if (serve::ZemWindowCurrentGet(&window) != 0 || serve::ZemWindowMdlGet(window, &model) != 0) {
    return nullptr;
  }
  ZemAsmcomppath path;
  if (componentIds &&
      (serve::ZemAsmcomppathInit(model, componentIds, arraySize(componentIds), &path) != 0 ||
       serve::ZemAsmcomppathMdlGet(&path, &model) != 0)) {
    return nullptr;
  }
  return modelOf(model);
}

}  // namespace

const Fineness& host::finenessOf(ZemTessellationInput input) { return inputOf(input).fineness; }

ZemTessellation host::handOutTriangles(std::shared_ptr<const Face::Mesh> mesh) {
  return handOutMesh(new Tessellation{std::move(mesh), {}});
}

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

// Textures are always projected onto their plane, whatever kind of projection the plug-in asks for.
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
  if (input.projection) layPicture(*input.projection, made);
  *tessellation = handOutMesh(made);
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

// Gives no array for a face without a texture, because the plug-in would ask for textures
// otherwise.
int ZemTessellationParamsGet(ZemTessellation tessellation, ZemPoint2d** parameters) {
  const auto& places = tessellationOf(tessellation).places;
  *parameters = places.empty() ? nullptr : reinterpret_cast<ZemPoint2d*>(handOut(places));
  return ZEM_TK_NO_ERROR;
}

// The plug-in expects clockwise triangles, except in those that ZemSolidTessellationTextureinfoGet
// makes.
int ZemTessellationFacetsGet(ZemTessellation handle, ZemTriangle** facets) {
  const Tessellation& tessellation = tessellationOf(handle);
  std::vector<Triangle> triangles = tessellation.mesh->triangles;
  for (Triangle& triangle : triangles) {
    if (tessellation.isClockwise) std::swap(triangle[1], triangle[2]);
  }
  *facets = reinterpret_cast<ZemTriangle*>(handOut(triangles));
  return ZEM_TK_NO_ERROR;
}

int ZemTessellationFree(ZemTessellation tessellation) {
  delete &tessellationOf(tessellation);
  giveBack(tessellation);
  return ZEM_TK_NO_ERROR;
}

// The triangles of each face have the same direction as the face's first three points.
int ZemSolidTessellationTextureinfoGet(int, const int* componentIds, int** surfaceIds,
                                       ZemTessellation** tessellations, ZemImage** images,
                                       void** unknown, ZemTexturePlacement** placements) {
  Model* model = findShown(componentIds);
  if (!model) return ZEM_TK_E_NOT_FOUND;
  std::vector<int> ids;
  std::vector<ZemTessellation> meshes;
  std::vector<ZemImage> pictures;
  std::vector<ZemTexturePlacement> found;
  for (const Face& face : model->faces) {
    const Texture* texture = textureOf(face);
    if (!texture) continue;
    auto* made = new Tessellation{meshOf(face, {}), {}};
    made->isClockwise = beginsClockwise(*made->mesh);
    layPicture(frameOf(texture->placement), made);
    ids.push_back(face.id);
    meshes.push_back(handOutMesh(made));
    pictures.push_back(handleTo<ZemImage>(texture->properties));
    found.push_back(texture->placement);
  }
  if (ids.empty()) return ZEM_TK_E_NOT_FOUND;
  *surfaceIds = handOut(ids);
  *tessellations = handOut(meshes);
  *placements = handOut(found);
  *images = handOut(pictures);
  *unknown = nullptr;
  return ZEM_TK_NO_ERROR;
}

int ZemTessellationArrayFree(ZemTessellation** tessellations) {
  for (int i = 0; i < arraySize(*tessellations); i++) ZemTessellationFree((*tessellations)[i]);
  giveBack(*tessellations);
  *tessellations = nullptr;
  return ZEM_TK_NO_ERROR;
}

int ZemImageArrayFree(ZemImage** images) {
  giveBack(*images);
  *images = nullptr;
  return ZEM_TK_NO_ERROR;
}

int ZemTextureplacementArrayFree(ZemTexturePlacement** placements) {
  giveBack(*placements);
  *placements = nullptr;
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
