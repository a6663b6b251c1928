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
  // The faces at the edge, as indices among the model's faces, and their sides there. `curve` runs
  // like the side of the first face, unless the model file lists the edge.
  struct Use {
    int face = -1;  // -1 for none
    const Side* side = nullptr;
  } uses[2];
};

struct Edges {
  std::deque<Edge> all;  // edges that the model file lists come first
};

// Reads "edges", which contours of faces refer to.
void readGivenEdges(JsonObject& json, Model* model);

// Returns the points of `steps` equal steps of the parameter, with both ends.
std::vector<Point> pointsOn(const Edge& edge, int steps);

}  // namespace host
