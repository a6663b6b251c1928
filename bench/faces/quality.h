// How good a mesh is, whoever made it.
#pragma once

#include <cstddef>

#include "shapes.h"

struct Quality {
  size_t triangles;
  double error;  // largest distance between mesh and face: inside, and along the face's edges
  double longestEdge;
  double smallestAngle;  // degrees
  double area;           // relative deviation
  size_t unequalSides;   // sides of triangles without a counterpart that is exactly the same
  size_t openSides;      // ... without one within the tolerance
};

double measureError(const TopoDS_Shape& shape, const BenchMesh& mesh);
Quality measure(const TopoDS_Shape& shape, const BenchMesh& mesh, double tolerance);
