// Cuts a face into triangles. A lattice of lines along u and v divides the surface into squares,
// which are cut along the trim polygons, the boundaries of the face.
//
// The part of a face that lies in one square is bounded by pieces of the square's border and of the
// polygons. Its outline is followed with the inside on the left: along the border to the next
// polygon, along the polygon until it leaves the square, and on along the border.

#include "geometry/dgl/tessellation/facets.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "foundation/dpg/error.h"
#include "geometry/dgl/init.h"
#include "geometry/dgl/tessellation/facet_mesh.h"
#include "geometry/dgl/tessellation/trim.h"
#include "geometry/dmd/vector.h"
#include "platform/plat/env.h"

namespace {

// A place on the border of one of the squares into which the surface is divided, where the face's
// outline may begin or end to follow the border: a point of the lattice, or a place where a polygon
// crosses the border. Stops are listed counter-clockwise.
struct Stop {
  int32_t vertex;
  const dglGridCrossing* crossing;  // null for a point of the lattice
  bool insideBehind;                // the border after this stop is inside the face
  int32_t partner = -1;             // stop at which the crossing's polygon meets the border next
  bool used = false;
};

class SquareCutter {
 public:
  SquareCutter(dglTrimContext* context, dglFacetMesh* mesh) : context_(context), mesh_(mesh) {}

  // The surface is divided into squares. Cuts the part of the face that lies in this square into
  // triangles and adds them to the mesh. False when a piece of that part is missing.
  bool cut(const dglGridSquare* square);

 private:
  void addPoint(dglGridPoint* point, bool inside);
  void addCrossing(const dglGridCrossing& crossing, bool insideBehind);
  void listStops(const dglGridSquare* square);
  bool findPartners();
  bool saveInside(size_t start);
  void followPolygon(const Stop& from, const Stop& to);
  void addToSection(int32_t vertex) {
    std::vector<int32_t>& section = sections_.back();
    if (section.empty() || section.back() != vertex) section.push_back(vertex);
  }

  dglTrimContext* context_;
  dglFacetMesh* mesh_;
  std::vector<Stop> stops_;
  std::vector<int32_t> crossings_;  // indices of the stops that are crossings, by polygon
  std::vector<std::vector<int32_t>> sections_;  // the outlines of the face's parts
};

// The coordinates of places are whole numbers, which count very small steps of u and v. Returns how
// many times as long in space one step of v is in this square as one step of u.
double stretchOf(const dglGridSquare* square) {
  dglGridPoint* const* p = square->corners;
  const auto perQuantum = [&](int a, int b, int c, int d, int direction) {
    const double size = std::max(length(dmdVector(p[b]->position) - dmdVector(p[a]->position)),
                                 length(dmdVector(p[d]->position) - dmdVector(p[c]->position)));
    return size / (p[b]->place[direction] - p[a]->place[direction]);
  };
  const double u = perQuantum(0, 1, 3, 2, 0), v = perQuantum(0, 3, 1, 2, 1);
  return u > 0 && v > 0 ? v / u : 1;
}

void SquareCutter::addPoint(dglGridPoint* point, bool inside) {
  stops_.push_back({inside ? mesh_->vertexAt(point) : -1, nullptr, inside});
}

void SquareCutter::addCrossing(const dglGridCrossing& crossing, bool insideBehind) {
  crossings_.push_back(static_cast<int32_t>(stops_.size()));
  stops_.push_back({crossing.vertex, &crossing, insideBehind});
}

void SquareCutter::listStops(const dglGridSquare* square) {
  stops_.clear();
  crossings_.clear();
  for (int side = 0; side < 4; side++) {
    const int direction = side % 2, above = side == 0 || side == 3;
    const std::vector<dglGridCrossing>& crossings = context_->grid.crossings[direction][above];
    dglGridPoint *point = square->corners[side], *const end = square->corners[(side + 1) % 4];
    if (side < 2) {
      int32_t next = point->links[side]->first[above];
      while (point != end) {
        const dglGridEdge* edge = point->links[side];
        addPoint(point, next % 2);
        for (; next < edge->last[above]; next++) addCrossing(crossings[next], next % 2 == 0);
        point = edge->end;
      }
    } else {
      int32_t next = point->links[side]->last[above];
      while (point != end) {
        const dglGridEdge* edge = point->links[side];
        addPoint(point, next % 2);
        for (; next > edge->first[above]; next--) {
          addCrossing(crossings[next - 1], (next - 1) % 2);
        }
        point = edge->start;
      }
    }
  }
}

// Finds for each place where a polygon crosses the square's border the place where it does so next.
// False unless each polygon enters and leaves the square by turns.
bool SquareCutter::findPartners() {
  std::sort(crossings_.begin(), crossings_.end(), [this](int32_t a, int32_t b) {
    const dglGridCrossing &x = *stops_[a].crossing, &y = *stops_[b].crossing;
    if (x.polygon != y.polygon) return x.polygon < y.polygon;
    if (x.segment != y.segment) return x.segment < y.segment;
    return x.enters && !y.enters;
  });
  for (size_t first = 0, next; first < crossings_.size(); first = next) {
    const int32_t polygon = stops_[crossings_[first]].crossing->polygon;
    for (next = first + 1; next < crossings_.size(); next++) {
      if (stops_[crossings_[next]].crossing->polygon != polygon) break;
    }
    for (size_t i = first; i < next; i++) {
      Stop& stop = stops_[crossings_[i]];
      if (!stop.crossing->enters) continue;
      const int32_t partner = crossings_[i + 1 < next ? i + 1 : first];
      if (stops_[partner].crossing->enters) return false;
      stop.partner = partner;
      stops_[partner].partner = crossings_[i];
    }
  }
  return std::all_of(crossings_.begin(), crossings_.end(),
                     [this](int32_t stop) { return stops_[stop].partner >= 0; });
}

// Adds the corners that a polygon (a boundary of the face) has inside the square, from the place
// where it enters to the place where it leaves.
void SquareCutter::followPolygon(const Stop& from, const Stop& to) {
  const std::vector<dglPlace>& points = context_->polygons[from.crossing->polygon].points;
  const auto count = static_cast<int32_t>(points.size());
  const int32_t start = from.crossing->segment, end = to.crossing->segment;
  const auto add = [&](int32_t i) {
    addToSection(mesh_->vertexAt(points[i], dglFacetRole::CORNER));
  };
  if (from.crossing->enters) {
    for (int32_t i = start; i != end;) add(i = i + 1 < count ? i + 1 : 0);
  } else {
    for (int32_t i = start; i != end; i = i > 0 ? i - 1 : count - 1) add(i);
  }
}

// Collects the outline of one part of the face inside the square. It begins at a place on the
// square's border, stops_[start], after which the border (counter-clockwise) is inside the face.
// False when the places where polygons cross the border contradict each other.
bool SquareCutter::saveInside(size_t start) {
  sections_.emplace_back();
  size_t i = start;
  do {
    Stop& entry = stops_[i];
    if (entry.used || !entry.insideBehind) return false;
    entry.used = true;
    addToSection(entry.vertex);
    for (i = (i + 1) % stops_.size(); !stops_[i].crossing; i = (i + 1) % stops_.size()) {
      addToSection(stops_[i].vertex);
    }
    const Stop& exit = stops_[i];
    addToSection(exit.vertex);
    context_->polygons[exit.crossing->polygon].side =
        exit.crossing->enters ? dglTrimSide::OUTER : dglTrimSide::INNER;
    followPolygon(exit, stops_[exit.partner]);
    i = exit.partner;
  } while (i != start);
  if (sections_.back().back() == sections_.back().front()) sections_.back().pop_back();
  return true;
}

bool SquareCutter::cut(const dglGridSquare* square) {
  listStops(square);
  sections_.clear();
  if (crossings_.empty()) {
    if (!stops_[0].insideBehind) return true;
    if (stops_.size() == 4) {
      mesh_->addTriangle({stops_[0].vertex, stops_[1].vertex, stops_[2].vertex});
      mesh_->addTriangle({stops_[0].vertex, stops_[2].vertex, stops_[3].vertex});
      return true;
    }
    sections_.emplace_back();
    for (const Stop& stop : stops_) addToSection(stop.vertex);
    return mesh_->addPolygons(sections_, stretchOf(square));
  }
  if (!findPartners()) return false;
  for (size_t i = 0; i < stops_.size(); i++) {
    const Stop& stop = stops_[i];
    if (stop.crossing && stop.insideBehind && !stop.used && !saveInside(i)) return false;
  }
  return mesh_->addPolygons(sections_, stretchOf(square));
}

// Fills a polygon with triangles if it lies alone within one of the squares into which the surface
// is divided. False when a part of it stayed empty.
bool fillPolygon(dglTrimContext* context, dglFacetMesh* mesh, const dglGridSquare* square) {
  dglTrimPolygon& polygon = context->polygons[square->polygon];
  polygon.side = dglTrimSide::OUTER;
  std::vector<int32_t> outline;
  for (const dglPlace& point : polygon.points) {
    outline.push_back(mesh->vertexAt(point, dglFacetRole::CORNER));
  }
  return mesh->addPolygons({outline}, stretchOf(square));
}

// Makes the vertices at all places where polygons (the boundaries of the face) cross the lattice of
// lines along u and v. This has to come first, so that points of the lattice on an edge of the face
// count as crossings in all squares around them. A crossing next to a corner of its polygon takes
// that corner's position in space; so does a crossing on a side that is a single point.
void makeCrossingVertices(dglTrimContext* context, dglFacetMesh* mesh) {
  for (auto& ofDirection : context->grid.crossings) {
    for (std::vector<dglGridCrossing>& crossings : ofDirection) {
      for (dglGridCrossing& crossing : crossings) {
        crossing.vertex = mesh->vertexAt(
            crossing.place, crossing.isAtCorner ? dglFacetRole::CORNER : dglFacetRole::CROSSING);
        if (crossing.isAtCorner) continue;
        const std::vector<dglPlace>& points = context->polygons[crossing.polygon].points;
        const dglPlace ends[2] = {points[crossing.segment],
                                  points[(crossing.segment + 1) % points.size()]};
        const auto& positions = context->positions;
        const auto from = positions.find(ends[0]);
        const auto to = positions.find(ends[1]);
        if (from != positions.end() && to != positions.end() && from->second == to->second) {
          mesh->share(crossing.vertex, from->second);
        }
        for (const dglPlace& corner : ends) {
          const dglPlace apart = corner - crossing.place;
          if (std::abs(apart[0]) >= kTrimNarrow || std::abs(apart[1]) >= kTrimNarrow) continue;
          mesh->setTwin(crossing.vertex, mesh->vertexAt(corner, dglFacetRole::CORNER));
        }
      }
    }
  }
}

// The surface is cut into squares, and edges of the face get vertices where they cross the cuts.
// Returns true when these are kept: when the environment variable "dgl_RMV_BOGUSVERT", which is
// read once, is a number other than 0.
bool keepsCrossings() {
  static const bool keeps = [] {
    const char* text = plat::GetEnv("dgl_RMV_BOGUSVERT");
    return text && strtol(text, nullptr, 10) != 0;
  }();
  return keeps;
}

}  // namespace

int dglTrimFacets(dglTrimContext* context) {
  if (!dglGridSplitLong(context)) return -1;
  if (dglGridSquareClassify(context)) {
    return dpgError(DGL_ERROR_GEOMETRY, 2, "A face can't be cut along its loops\n");
  }
  for (int direction = 0; direction < 2; direction++) {
    if (dglGridLineIntersect(context, direction)) return -1;
  }

  dglFacetMesh mesh(context);
  makeCrossingVertices(context, &mesh);
  SquareCutter cutter(context, &mesh);
  int32_t dropped = 0;
  for (const dglGridSquare* square = context->grid.squares; square; square = square->next) {
    if (square->done) continue;
    const bool isWhole =
        square->polygon >= 0 ? fillPolygon(context, &mesh, square) : cutter.cut(square);
    if (!isWhole) dropped++;
  }
  if (dropped) {
    return dpgError(DGL_ERROR_GEOMETRY, 2, "%d Surface facets dropped - Resolution?\n", dropped);
  }
  const double stretch = stretchOf(context->grid.squares);
  const size_t first = mesh.countTriangles();
  if (!keepsCrossings()) mesh.removeCrossings(stretch);
  mesh.removeSlivers(stretch);
  mesh.refine(first);
  mesh.removeBends();
  mesh.shortenSides();
  return mesh.emit() ? 0 : -1;
}
