// Faces: flat ones are given by their corners, all others by a mesh.

#include <cmath>
#include <span>

#include "host/standin/serve.h"

using namespace host;

namespace {

// Complains about places in the list `points` that it doesn't have.
void checkPlaces(const JsonObject& json, const char* key, std::span<const int> places,
                 const std::vector<Point>& points) {
  for (int place : places) {
    if (place >= 0 && place < static_cast<int>(points.size())) continue;
    json.fail(key, "name a point that isn't there");
  }
}

Face::Mesh readMesh(JsonObject json) {
  Face::Mesh mesh;
  mesh.points = json.get<std::vector<Point>>("points");
  mesh.normals = json.get<std::vector<Point>>("normals");
  mesh.triangles = json.get<std::vector<Triangle>>("triangles");
  if (mesh.normals.size() != mesh.points.size()) json.fail("normals", "aren't one for a point");
  for (const Triangle& triangle : mesh.triangles) {
    checkPlaces(json, "triangles", triangle, mesh.points);
  }
  return mesh;
}

// By the areas of the face's shadows, so that corners in one line don't matter.
Point normalOf(const std::vector<Point>& corners) {
  Point normal = {0, 0, 0};
  for (size_t i = 0; i < corners.size(); i++) {
    const Point& a = corners[i];
    const Point& b = corners[(i + 1) % corners.size()];
    normal[0] += (a[1] - b[1]) * (a[2] + b[2]);
    normal[1] += (a[2] - b[2]) * (a[0] + b[0]);
    normal[2] += (a[0] - b[0]) * (a[1] + b[1]);
  }
  double length = std::hypot(normal[0], normal[1], normal[2]);
  if (length > 0) {
    for (double& value : normal) value /= length;
  }
  return normal;
}

Face::Mesh readCorners(JsonObject& json, const std::vector<Point>& points) {
  const auto corners = json.get<std::vector<int>>("corners");
  if (corners.size() < 3) json.fail("corners", "are fewer than 3");
  checkPlaces(json, "corners", corners, points);
  Face::Mesh mesh;
  for (int corner : corners) mesh.points.push_back(points[corner]);
  const Point normal = normalOf(mesh.points);
  if (normal == Point{0, 0, 0}) json.fail("corners", "lie in one line");
  mesh.normals.assign(corners.size(), normal);
  for (int i = 2; i < static_cast<int>(corners.size()); i++)
    mesh.triangles.push_back({0, i - 1, i});
  return mesh;
}

}  // namespace

void host::readFaces(JsonObject& json, Model* model) {
  const auto points = json.get<std::vector<Point>>("points", {});
  json.forEach("faces", [&](JsonObject& item) {
    const int id = addItem(item, ZEM_ITEM_SURFACE, model->faces.size(), model);
    Face::Mesh mesh = item.has("mesh") ? readMesh(item.object("mesh")) : readCorners(item, points);
    model->faces.push_back({model, id, std::make_shared<Face::Mesh>(std::move(mesh))});
  });
}

namespace serve {

int ZemSolidSurfaceVisit(ZemMdl model, ZemSurfaceAction action, ZemSurfaceFilter filter,
                         void* data) {
  for (Face& face : modelOf(model)->faces) {
    if (int result = show(reinterpret_cast<ZemSurface>(&face), action, filter, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemSurfaceToGeomitem(ZemMdl model, ZemSurface surface, ZemModelitem* item) {
  *item = {ZEM_ITEM_SURFACE, faceOf(surface)->id, model};
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
