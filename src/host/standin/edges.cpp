// Edges, and what the plug-in asks about them.

#include "host/standin/edges.h"

#include <algorithm>
#include <array>
#include <climits>
#include <map>

#include "host/standin/geometry/vector.h"
#include "host/standin/geometry_data.h"
#include "host/standin/serve.h"

using namespace host;

namespace {

// Gives each point a number, and the same number to points that are nearly the same.
class Corners {
 public:
  int find(const Point& point) {
    const auto [known, isNew] = known_.try_emplace(point, 0);
    if (isNew) known->second = findNear(point);
    return known->second;
  }
  const Point& operator[](int place) const { return points_[place]; }

 private:
  using Cell = std::array<double, 3>;

  // Returns the cell of a grid in which a point lies. A cell is wider than the distance up to which
  // points are the same, so all points that are the same as a given one lie in at most eight cells.
  static Cell cellOf(const Point& point) {
    constexpr double kWidth = 4 * kSame;
    return {std::floor(point[0] / kWidth), std::floor(point[1] / kWidth),
            std::floor(point[2] / kWidth)};
  }

  int findNear(const Point& point) {
    for (int i = 0; i < 8; i++) {
      const Point shift = {i & 1 ? kSame : -kSame, i & 2 ? kSame : -kSame, i & 4 ? kSame : -kSame};
      const auto cell = cells_.find(cellOf(point + shift));
      if (cell == cells_.end()) continue;
      for (int place : cell->second) {
        if (distance(points_[place], point) < kSame) return place;
      }
    }
    const int place = static_cast<int>(points_.size());
    points_.push_back(point);
    cells_[cellOf(point)].push_back(place);
    return place;
  }

  std::map<Point, int> known_;
  std::vector<Point> points_;
  std::map<Cell, std::vector<int>> cells_;
};

std::string nameOf(size_t given) { return "edges[" + std::to_string(given) + "]"; }

// Finds the edges of a model: sides of two faces that coincide become one edge. The faces are gone
// through one by one.
class Joiner {
 public:
  Joiner(JsonObject& json, Model* model, Edges* edges) : json_(json), model_(model), edges_(edges) {
    for (Edge& edge : edges->all) neighboursOf(0, snap(&edge)).push_back(&edge);
  }

  void add(int face) {
    ExactFace* exact = model_->faces[face].exact.get();
    if (!exact) return;
    int place = 0;
    for (Contour& contour : exact->contours) {
      for (Side& side : contour) add(face, ++place, &side);
    }
  }

 private:
  using Key = std::array<int, 3>;  // body and the numbers of both ends

  std::array<int, 2> snap(Edge* edge) {
    std::array<int, 2> ends;
    for (int i = 0; i < 2; i++) {
      ends[i] = corners_.find(pointAlong(edge->curve, i));
      edge->ends[i] = corners_[ends[i]];
    }
    return ends;
  }

  std::vector<Edge*>& neighboursOf(int body, const std::array<int, 2>& ends) {
    return neighbours_[{body, std::min(ends[0], ends[1]), std::max(ends[0], ends[1])}];
  }

  void add(int face, int place, Side* side) {
    const int body = model_->faces[face].body;
    if (side->edge) {
      Edge& edge = edges_->all[side->edge->place];
      if (body != 0) neighboursOf(body, snap(&edge)).push_back(&edge);
      return use(&edge, face, side);
    }
    const std::array<int, 2> ends = {corners_.find(pointAlong(side->curve, 0)),
                                     corners_.find(pointAlong(side->curve, 1))};
    std::vector<Edge*>& neighbours = neighboursOf(body, ends);
    for (Edge* edge : neighbours) {
      if (edge->uses[1].side || edge->uses[0].face == face) continue;
      if (coincide(*edge, side)) return use(edge, face, side);
    }
    const int number = static_cast<int>(edges_->all.size());
    Edge& edge = edges_->all.emplace_back();
    edge = {newId(face, place), number, model_, side->curve, {}, {}};
    snap(&edge);
    neighbours.push_back(&edge);
    use(&edge, face, side);
  }

  void use(Edge* edge, int face, Side* side) {
    if (edge->uses[1].side) json_.fail(nameOf(edge->place), "lies between more than two faces");
    edge->uses[edge->uses[0].side ? 1 : 0] = {face, side};
    side->edge = edge;
  }

  // Whether a side of a face lies on the edge along its whole length. If so, sets `side->runsAlong`
  // to whether both have the same direction.
  static bool coincide(const Edge& edge, Side* side) {
    double there[2];
    constexpr double kShares[] = {0.3, 0.6};
    for (int i = 0; i < 2; i++) {
      const Point point = pointAlong(side->curve, kShares[i]);
      there[i] = shareOf(edge.curve, point);
      if (distance(pointAlong(edge.curve, there[i]), point) > kSame) return false;
    }
    side->runsAlong = there[0] < there[1];
    return true;
  }

  // Returns an id for a new edge: 1000 times the face's id plus `place`, the index of the side in
  // the face's contours. When another edge has that id, which happens after 999 sides, returns the
  // lowest free one.
  int newId(int face, int place) {
    const int faceId = model_->faces[face].id;
    const long long id = 1000LL * faceId + place;
    auto& items = model_->items[ZEM_ITEM_EDGE];
    Item item;
    item.feature = model_->findItem(ZEM_ITEM_SURFACE, faceId)->feature;
    item.index = edges_->all.size() - 1;
    if (id <= INT_MAX && items.try_emplace(static_cast<int>(id), item).second) {
      return static_cast<int>(id);
    }
    while (!items.try_emplace(spareId_, item).second) spareId_++;
    return spareId_;
  }

  JsonObject& json_;
  Model* model_;
  Edges* edges_;
  Corners corners_;
  std::map<Key, std::vector<Edge*>> neighbours_;
  int spareId_ = 1;
};

const Edge* edgeOf(ZemEdge handle) { return reinterpret_cast<const Edge*>(handle); }

ZemSurface handleOf(const Edge& edge, int use) {
  const int face = edge.uses[use].face;
  return face < 0 ? nullptr : handleTo<ZemSurface>(edge.model->faces[face]);
}

}  // namespace

std::vector<Point> host::pointsOn(const Edge& edge, int steps) {
  std::vector<Point> points = {edge.ends[0]};
  for (int i = 1; i < steps; i++) points.push_back(pointAlong(edge.curve, double(i) / steps));
  points.push_back(edge.ends[1]);
  return points;
}

void host::readGivenEdges(JsonObject& json, Model* model) {
  std::deque<Edge>& edges = model->record<Edges>().all;
  json.forEach("edges", [&](JsonObject& item) {
    const int place = static_cast<int>(edges.size());
    const int id = addItem(item, ZEM_ITEM_EDGE, place, model);
    edges.push_back({id, place, model, readCurve(item), {}, {}});
  });
}

void host::readEdges(JsonObject& json, Model* model) {
  Edges& edges = model->record<Edges>();
  const size_t given = edges.all.size();
  Joiner joiner(json, model, &edges);
  for (size_t i = 0; i < model->faces.size(); i++) joiner.add(static_cast<int>(i));
  for (size_t i = 0; i < given; i++) {
    const Edge::Use& first = edges.all[i].uses[0];
    const bool isWhole = edges.all[i].uses[1].side || (first.side && model->faces[first.face].body);
    if (!isWhole) json.fail(nameOf(i), "doesn't lie between two faces");
  }
}

namespace serve {

int ZemEdgeInit(ZemMdl model, int id, ZemEdge* edge) {
  const Item* item = modelOf(model)->findItem(ZEM_ITEM_EDGE, id);
  if (!item) return ZEM_TK_E_NOT_FOUND;
  *edge = handleTo<ZemEdge>(modelOf(model)->record<Edges>().all[item->index]);
  return ZEM_TK_NO_ERROR;
}

int ZemEdgeToGeomitem(ZemMdl model, ZemEdge edge, ZemModelitem* item) {
  *item = {ZEM_ITEM_EDGE, edgeOf(edge)->id, model};
  return ZEM_TK_NO_ERROR;
}

int ZemEdgeDirGet(ZemEdge edge, ZemSurface surface, int* direction) {
  for (int i = 0; i < 2; i++) {
    if (::handleOf(*edgeOf(edge), i) != surface) continue;
    return answer(edgeOf(edge)->uses[i].side->runsAlong ? 1 : -1, direction);
  }
  return ZEM_TK_E_NOT_FOUND;
}

int ZemEdgeDataGet(ZemEdge edge, ZemGeomitemdata** data) {
  *data = handOutCurveItem(edgeOf(edge)->curve);
  return ZEM_TK_NO_ERROR;
}

int ZemEdgeToNURBS(ZemEdge edge, ZemCurvedata** data) {
  *data = handOutCurve(asSpline(edgeOf(edge)->curve));
  return ZEM_TK_NO_ERROR;
}

// Gives the two faces that meet at an edge. Also gives points along the edge, as parameters (u, v)
// of each face. An edge can have only one face; the results for the other one are then null.
int ZemEdgeTessellationGet(ZemEdge handle, const void*, ZemSurface* surface1, ZemSurface* surface2,
                           ZemPoint2d** parameters1, ZemPoint2d** parameters2, void*) {
  const Edge& edge = *edgeOf(handle);
  ZemSurface* const surfaces[] = {surface1, surface2};
  ZemPoint2d** const parameters[] = {parameters1, parameters2};
  constexpr int kSteps = 64;
  const std::vector<Point> points = pointsOn(edge, edge.curve.type == ZEM_CURVE_LINE ? 1 : kSteps);
  for (int i = 0; i < 2; i++) {
    *surfaces[i] = ::handleOf(edge, i);
    *parameters[i] = nullptr;
    if (!*surfaces[i]) continue;
    const Edge::Use& use = edge.uses[i];
    const ExactFace& face = *edge.model->faces[use.face].exact;
    std::vector<Parameters> places = parametersAlong(face, *use.side, points);
    for (Parameters& place : places) place = {place[0] - face.shift[0], place[1] - face.shift[1]};
    *parameters[i] = reinterpret_cast<ZemPoint2d*>(handOut(places));
  }
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
