// Triangles of faces, and the places of their points on flat textures.

#include "host/standin/tessellation.h"

#include <algorithm>
#include <optional>
#include <span>
#include <utility>

#include "host/standin/appearances.h"
#include "host/standin/faces.h"
#include "host/standin/geometry/vector.h"
#include "host/standin/mesh.h"
#include "host/standin/serve.h"
#include "host/standin/states.h"
#include "host/standin/units.h"

using namespace host;

namespace {

struct Input {
  Fineness fineness;
  std::optional<Matrix> projection;  // the frame of the texture
};

Input& inputOf(ZemTessellationInput handle) { return *reinterpret_cast<Input*>(handle); }

struct Tessellation {
  std::shared_ptr<const Face::Mesh> mesh;
  // Where each point lies in the picture of the texture. Empty when there is no texture.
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

// Whether the first three points of a mesh run clockwise, seen from outside.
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

// Returns the model in the current window or, with `componentIds`, the model of the component to
// which this path of feature ids leads. Returns null when there is no such model. If an assembly
// gives the component a texture, sets `texture`, whose place is then in the model's unit.
Model* findShown(const int* componentIds, std::optional<Texture>* texture) {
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
  for (int i = 0; componentIds && i < path.count && !*texture; i++) {
    Model* assembly = modelAt(modelOf(path.owner), {path.ids, path.ids + i});
    const Appearance* look = appearanceOfComponent(assembly, path.ids[i]);
    if (!look || !look->texture) continue;
    *texture = look->texture;
    for (double& place : std::span((*texture)->placement.values).last(3)) {
      place *= unitIn(modelOf(model), assembly);
    }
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

// Sets how textures are mapped to triangles. They are always projected onto a plane, whatever kind
// of projection the plug-in asks for.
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

// Gives the texture coordinates of the triangles' points. Gives no array for a face without a
// texture, because the plug-in would ask for textures otherwise.
int ZemTessellationParamsGet(ZemTessellation tessellation, ZemPoint2d** parameters) {
  const auto& places = tessellationOf(tessellation).places;
  *parameters = places.empty() ? nullptr : reinterpret_cast<ZemPoint2d*>(handOut(places));
  return ZEM_TK_NO_ERROR;
}

// Gives the triangles of a face. Seen from outside, they run clockwise, as the plug-in expects.
// Only those that ZemSolidTessellationTextureinfoGet has made may run counter-clockwise.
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

// Gives the triangles and textures of all faces that have a texture. The triangles are those that
// the host draws, so the plug-in can't choose how fine they are. They run clockwise, seen from
// outside, when the first three points of the face do so, otherwise counter-clockwise.
int ZemSolidTessellationTextureinfoGet(int, const int* componentIds, int** surfaceIds,
                                       ZemTessellation** tessellations, ZemImage** images,
                                       void** unknown, ZemTexturePlacement** placements) {
  constexpr Fineness kOnScreen = {.angle = kPi / 18};  // 10 degrees: circles look round
  std::optional<Texture> ofComponent;
  Model* model = findShown(componentIds, &ofComponent);
  if (!model) return ZEM_TK_E_NOT_FOUND;
  std::vector<int> ids;
  std::vector<ZemTessellation> meshes;
  std::vector<ZemImage> pictures;
  std::vector<ZemTexturePlacement> found;
  for (const Face& face : model->faces) {
    const Texture* texture = ofComponent ? &*ofComponent : textureOf(face);
    if (!texture || !isPresent(*model, ZEM_ITEM_SURFACE, face.id)) continue;
    auto* made = new Tessellation{meshOf(face, kOnScreen), {}};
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
