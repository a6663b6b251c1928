// The edges of a model. Where sides of two faces coincide, they are one edge.
#pragma once

#include <deque>

#include "host/standin/geometry/exact_face.h"
#include "host/standin/model.h"

namespace host {

struct Edge {
  int id;
  int place;  // index among all edges of the model
  Model* model;
  Curve curve;
  Point ends[2];  // the same for all edges that meet there, so triangles meet, too
  // The one or two faces that meet at the edge. `face` is the index of the face in the model, and
  // `side` is the part of its boundary that lies on the edge. The edge's `curve` has the direction
  // that the model file gives. For an edge that the file doesn't list, it has the direction of the
  // first face's side.
  struct Use {
    int face = -1;  // -1 for none
    const Side* side = nullptr;
  } uses[2];
};

struct Edges {
  std::deque<Edge> all;  // edges that the model file lists come first
};

// Reads the list "edges" of a model file. The contours of faces can refer to these edges by their
// ids.
void readGivenEdges(JsonObject& json, Model* model);

// Divides the edge into `steps` equal parts and returns their ends, including both ends of the
// edge.
std::vector<Point> pointsOn(const Edge& edge, int steps);

}  // namespace host
