// Reads faces. A flat face is given by its corners, any other by a surface, by triangles or by
// both.

#include <cmath>
#include <span>

#include "host/standin/edges.h"
#include "host/standin/faces.h"
#include "host/standin/geometry/measure.h"
#include "host/standin/geometry/placement.h"
#include "host/standin/geometry/vector.h"
#include "host/standin/geometry_data.h"
#include "host/standin/serve.h"

using namespace host;

namespace {

// Checks indices of points. Fails when one of `places` isn't an index in a list of `count` points.
void checkPlaces(const JsonObject& json, const char* key, std::span<const int> places,
                 size_t count) {
  for (int place : places) {
    // A negative index fails as well as one past the end. With 4 points, 0 to 3 pass.
    if (place >= 0 && place < static_cast<int>(count)) continue;
    json.fail(key, "name a point that isn't there");
  }
}

// Reads the triangles that stand for a face. The points come first, because their number bounds
// the indices that readTriangles accepts. There must be as many normals as points, so that one
// index serves both lists.
Face::Mesh readMesh(JsonObject json) {
  Face::Mesh mesh;
  mesh.points = json.get<std::vector<Point>>("points");
  mesh.normals = json.get<std::vector<Point>>("normals");
  mesh.triangles = readTriangles(json, mesh.points.size());
  if (mesh.normals.size() != mesh.points.size()) json.fail("normals", "aren't one for a point");
  return mesh;
}

// Returns the normal of a polygon. It is computed from the areas of the polygon's projections, so
// corners on a straight line don't matter.
Point normalOf(const std::vector<Point>& corners) {
  Point normal = {0, 0, 0};
  for (size_t i = 0; i < corners.size(); i++) {
    const Point& a = corners[i];
    const Point& b = corners[(i + 1) % corners.size()];
    // The square (0,0,0), (1,0,0), (1,1,0), (0,1,0) gets 2 in normal[2], all of it from the third
    // side as (1 - 0) * (1 + 1), and 0 in the other two. The sum is twice the area, and it points
    // to where the corners are seen to run counter-clockwise.
    normal[0] += (a[1] - b[1]) * (a[2] + b[2]);
    normal[1] += (a[2] - b[2]) * (a[0] + b[0]);
    normal[2] += (a[0] - b[0]) * (a[1] + b[1]);
  }
  return unit(normal);
}

// Reads a flat face with straight sides. It is divided into triangles that all have the first
// corner of the face in common.
void readCorners(JsonObject& json, const std::vector<Point>& points, Face* face) {
  const auto corners = json.get<std::vector<int>>("corners");
  if (corners.size() < 3) json.fail("corners", "are fewer than 3");
  checkPlaces(json, "corners", corners, points.size());
  Face::Mesh mesh;
  for (int corner : corners) mesh.points.push_back(points[corner]);
  const Point normal = normalOf(mesh.points);
  if (normal == Point{0, 0, 0}) json.fail("corners", "lie in one line");
  mesh.normals.assign(corners.size(), normal);
  // Five corners give the triangles 0 1 2, 0 2 3 and 0 3 4. The indices count the corners in
  // `mesh`, not those in `points`.
  for (int i = 2; i < static_cast<int>(corners.size()); i++)
    mesh.triangles.push_back({0, i - 1, i});

  std::vector<std::vector<Curve>> contours(1);
  std::vector<Curve>& sides = contours[0];
  sides.reserve(corners.size());
  for (size_t i = 0; i < corners.size(); i++) {
    const Point &from = mesh.points[i], &to = mesh.points[(i + 1) % corners.size()];
    // A corner that repeats its neighbour gives no side, because a side without length has no
    // direction, and the first side sets the x axis below. The modulo leads from the last corner
    // back to the first, which closes the contour.
    if (from != to) sides.push_back(lineBetween(from, to));
  }
  const Point x = unit(sides[0].ends[1] - sides[0].ends[0]);
  face->exact = std::make_shared<ExactFace>(
      cutPlane(frameOf(mesh.points[0], x, cross(normal, x)), false, std::move(contours)));
  face->mesh = std::make_shared<Face::Mesh>(std::move(mesh));
}

// ---- Faces on exact surfaces

struct Range {
  Parameters low, high;
};

// Reads "range", the part of the surface's parameters that a face covers. Angles in the file are in
// degrees.
Range readRange(JsonObject& json, const Surface& surface) {
  const auto range = json.get<std::array<double, 4>>("range");
  // The file lists low and high of the first parameter, then those of the second. For [0, 90, -1,
  // 1], low becomes {0, -1} and high {90, 1}.
  Range read = {{range[0], range[2]}, {range[1], range[3]}};
  for (int i = 0; i < 2; i++) {
    if (!(read.low[i] < read.high[i])) json.fail("range", "is empty");
    // Angles are converted before they are compared with limitsOf, which therefore has to give
    // radians for them.
    if (isAngle(surface, i)) {
      read.low[i] *= kPi / 180;
      read.high[i] *= kPi / 180;
    }
    const auto [low, high] = limitsOf(surface, i);
    if (read.low[i] < low || read.high[i] > high) json.fail("range", "leaves the surface");
  }
  return read;
}

// Reads lists of edge ids as contours. A negative id means that the face's side runs against the
// edge.
std::vector<Contour> readContours(JsonObject& json, Model* model) {
  const std::deque<Edge>& edges = model->record<Edges>().all;
  std::vector<Contour> contours;
  for (const auto& ids : json.get<std::vector<std::vector<int>>>("contours")) {
    Contour& contour = contours.emplace_back();
    for (int id : ids) {
      const Item* item = model->findItem(ZEM_ITEM_EDGE, std::abs(id));
      if (!item) json.fail("contours", "name edge " + std::to_string(id) + ", which isn't there");
      Side side;
      // The side keeps the address of the edge, so the edges have to be read before the faces, as
      // readFaces does. In a deque they stay in place when more are added at its end.
      side.edge = &edges[item->index];
      side.runsAlong = id > 0;
      // A side's curve runs in the direction of the side, whichever way the edge runs. The check
      // for gaps relies on this when it compares the end of one side, at 1, with the start of the
      // next, at 0.
      side.curve = side.runsAlong ? side.edge->curve : reversed(side.edge->curve);
      contour.push_back(std::move(side));
    }
    for (size_t i = 0; i < contour.size(); i++) {
      // The first side follows the last one, so this also checks that the contour is closed. A
      // single edge is compared with itself and passes when it ends where it starts, as a circle
      // does.
      const Side& next = contour[(i + 1) % contour.size()];
      if (distance(pointAlong(contour[i].curve, 1), pointAlong(next.curve, 0)) < kSame) continue;
      json.fail("contours", "have a gap after edge " + std::to_string(ids[i]));
    }
    if (contour.empty()) json.fail("contours", "have one without edges");
  }
  if (contours.empty()) json.fail("contours", "are missing");
  return contours;
}

// Returns whether two sides of the first contour lie on each other, as on a full cylinder, where
// the sides at 0 and 360 degrees are one line. It takes the middle of a side, looks for its place
// on the earlier sides and measures how far the two points are apart. The tolerance grows with the
// distance from the origin: for a point 999 away it is 1e-6.
bool closesOnItself(const ExactFace& face) {
  const Contour& contour = face.contours[0];
  for (size_t i = 0; i < contour.size(); i++) {
    for (size_t k = 0; k < i; k++) {
      const Point point = pointAlong(contour[i].curve, 0.5);
      const double there = shareOf(contour[k].curve, point);
      if (distance(pointAlong(contour[k].curve, there), point) < 1e-9 * (1 + length(point))) {
        return true;
      }
    }
  }
  return false;
}

// Checks the directions of a plane's contours. Fails when one runs the wrong way, which would
// exchange the inside and the outside of the face.
void checkSides(const JsonObject& json, const ExactFace& plane) {
  for (const Contour& contour : plane.contours) {
    // The contour is measured alone in a copy of the plane, since the area of the whole would mix
    // the outline with its holes.
    ExactFace one = plane;
    one.contours = {contour};
    double area = 0;
    forEachPiece(one, [&](const Piece& piece) { area += piece.area; });
    // The first contour is the outline and needs a positive area. The others are holes, for which
    // a positive area is wrong.
    if ((area > 0) == (&contour == &plane.contours[0])) continue;
    json.fail("contours", "don't run counter-clockwise, or in holes clockwise, seen from outside");
  }
}

// Reads the exact surface of a face from the key "surface". The keys "at" and "axes", which place
// the surface in the model, may stand within "surface" or beside it.
void readExactForm(JsonObject& json, Model* model, Face* face) {
  JsonObject item = json.object("surface");
  if (!hasSurface(item)) json.fail("surface", "is of no known form");
  auto exact = std::make_shared<ExactFace>();
  Surface surface = readSurface(item);
  if (json.has("at") || json.has("axes")) move(&surface, readFrame(json));
  const bool isReversed = item.get("reversed", json.get("reversed", false));
  const bool isCut = json.has("contours"), isPlane = surface.form == ZEM_SURFACE_PLANE;
  // A plane that is cut by contours needs no "range", as fitRange does that work below. A cut face
  // on another surface covers its range first, then has its contours replaced.
  if (!isCut || !isPlane) {
    const Range range = readRange(item.has("range") ? item : json, surface);
    *exact = coverRange(surface, range.low, range.high, isReversed);
    if (!isCut && closesOnItself(*exact)) json.fail("surface", "closes on itself: make two faces");
  }
  if (isCut) {
    exact->surface = surface;
    exact->isReversed = isReversed;
    exact->isWhole = false;
    exact->contours = readContours(json, model);
    if (isPlane) {
      fitRange(exact.get());
      checkSides(json, *exact);
    } else if (!face->mesh) {
      // The triangles of such a face come from the file, so readFacesOf has to read "mesh" before
      // it calls this function.
      json.fail("mesh", "is missing");
    }
  }
  // ZemSurfaceUvReparameterize adds this to the plug-in's parameters. It is zero without the key,
  // and its angles are in degrees in the file, like those of the range.
  exact->shift = json.get("shift", Parameters{});
  for (int i = 0; i < 2; i++) {
    if (isAngle(surface, i)) exact->shift[i] *= kPi / 180;
  }
  face->exact = std::move(exact);
}

struct Points {
  std::vector<Point> all;
};

}  // namespace

std::vector<Triangle> host::readTriangles(JsonObject& json, size_t pointCount) {
  const auto triangles = json.get<std::vector<Triangle>>("triangles");
  for (const Triangle& triangle : triangles) checkPlaces(json, "triangles", triangle, pointCount);
  return triangles;
}

// Returns whether an item takes part in the model. One that belongs to no feature (0) does as soon
// as it is found. Otherwise its feature has to exist and must not be suppressed.
bool host::isPresent(const Model& model, int itemType, int id) {
  const Item* item = model.findItem(itemType, id);
  if (!item || item->feature == 0) return item;
  const Feature* feature = model.findFeature(item->feature);
  return feature && feature->status != ZEM_FEAT_SUPPRESSED;
}

void host::readFacesOf(JsonObject& json, int body, Model* model) {
  std::vector<Point> points = model->record<Points>().all;
  // A list given here replaces the model's points for these faces and isn't joined to them, so
  // corners count from 0 in whichever list is used.
  points = json.get("points", points);
  json.forEach("faces", [&](JsonObject& item) {
    // The item records the place that the face is about to get in the list. The face must
    // therefore be the next one that is appended, as happens at the end of this function.
    Face face = {model, addItem(item, ZEM_ITEM_SURFACE, model->faces.size(), model), nullptr};
    face.body = body;
    if (item.has("mesh")) face.mesh = std::make_shared<Face::Mesh>(readMesh(item.object("mesh")));
    if (item.has("surface")) {
      readExactForm(item, model, &face);
    } else if (!face.mesh) {
      readCorners(item, points, &face);
    }
    model->faces.push_back(std::move(face));
  });
}

// The order matters: contours name edges by id, and readFacesOf falls back on the points stored
// here. The body number 0 marks the faces that ZemSolidSurfaceVisit shows.
void host::readFaces(JsonObject& json, Model* model) {
  readGivenEdges(json, model);
  model->record<Points>().all = json.get<std::vector<Point>>("points", {});
  readFacesOf(json, 0, model);
}

namespace serve {

int ZemSolidSurfaceVisit(ZemMdl model, ZemSurfaceAction action, ZemSurfaceFilter filter,
                         void* data) {
  for (const Face& face : modelOf(model)->faces) {
    if (face.body != 0 || !isPresent(*face.model, ZEM_ITEM_SURFACE, face.id)) continue;
    if (int result = show(handleTo<ZemSurface>(face), action, filter, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemSurfaceInit(ZemMdl model, int id, ZemSurface* surface) {
  const Face* face = modelOf(model)->findFace(id);
  if (!face) return ZEM_TK_E_NOT_FOUND;
  *surface = handleTo<ZemSurface>(*face);
  return ZEM_TK_NO_ERROR;
}

int ZemSurfaceToGeomitem(ZemMdl model, ZemSurface surface, ZemModelitem* item) {
  *item = {ZEM_ITEM_SURFACE, faceOf(surface)->id, model};
  return ZEM_TK_NO_ERROR;
}

int ZemSurfaceDataGet(ZemSurface surface, ZemGeomitemdata** data) {
  const ExactFace* exact = faceOf(surface)->exact.get();
  // A face that is given by triangles alone has no exact form.
  if (!exact) return ZEM_TK_E_NOT_FOUND;
  *data = handOutFace(*exact);
  return ZEM_TK_NO_ERROR;
}

int ZemGeomitemdataFree(ZemGeomitemdata** data) {
  giveBackItem(*data);
  *data = nullptr;
  return ZEM_TK_NO_ERROR;
}

int ZemSurfaceToNURBS(ZemSurface surface, ZemSurfacedata** data) {
  const ExactFace* exact = faceOf(surface)->exact.get();
  if (!exact) return ZEM_TK_E_NOT_FOUND;
  *data = handOutNurbs(*exact);
  return ZEM_TK_NO_ERROR;
}

int ZemSurfacedataFree(ZemSurfacedata* data) {
  giveBackSurface(data);
  return ZEM_TK_NO_ERROR;
}

int ZemSurfaceNeedsreparamGet(ZemSurface surface, int* flag) {
  const ExactFace* exact = faceOf(surface)->exact.get();
  return answer(exact && exact->shift != Parameters{}, flag);
}

int ZemSurfaceUvReparameterize(ZemSurface surface, const double* uv, double* better) {
  const ExactFace* exact = faceOf(surface)->exact.get();
  if (!exact) return ZEM_TK_E_NOT_FOUND;
  // With a shift of {0.25, 0}, the parameters {0.5, 1} become {0.75, 1}.
  for (int i = 0; i < 2; i++) better[i] = uv[i] + exact->shift[i];
  return ZEM_TK_NO_ERROR;
}

int ZemSurfaceXyzdataEval(ZemSurface surface, const double* uv, double* point) {
  double own[2];
  // Besides shifting the parameters, this call returns early for a face without an exact form,
  // which the last line needs.
  if (int status = ZemSurfaceUvReparameterize(surface, uv, own)) return status;
  return answer(pointAt(faceOf(surface)->exact->surface, {own[0], own[1]}), point);
}

}  // namespace serve
