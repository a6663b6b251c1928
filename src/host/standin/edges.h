// The edges of a model: sides of faces that coincide are one.
#pragma once

#include <deque>

#include "host/standin/geometry/exact_face.h"
#include "host/standin/model.h"

namespace host {

struct Edge {
  int id;
  int place;  // among all edges
  Model* model;
  Curve curve;
  Point ends[2];  // those of all edges that meet there, so that triangles meet too
  // Its faces by their places in the model; it runs as in the first one, unless the file lists it.
  struct Use {
    int face = -1;  // -1: none
    const Side* side = nullptr;
  } uses[2];
};

struct Edges {
  std::deque<Edge> all;  // those that the file lists come first
};

// "edges", which the contours of faces name.
void readGivenEdges(JsonObject& json, Model* model);

// At even parameters from end to end.
std::vector<Point> pointsOn(const Edge& edge, int steps);

}  // namespace host
