// Measures the quality of a mesh, whichever kernel has made it.
#pragma once

#include <cstddef>

#include "shapes.h"

struct Quality {
  size_t triangles;
  // The largest distance between the triangles and the exact face, both inside the face and along
  // its edges.
  double error;
  double longestEdge;
  double smallestAngle;  // degrees
  double area;           // relative deviation of the area
  size_t unequalSides;   // sides of triangles without an exactly equal counterpart
  size_t openSides;      // sides of triangles without a counterpart within the tolerance
};

double measureError(const TopoDS_Shape& shape, const BenchMesh& mesh);
Quality measure(const TopoDS_Shape& shape, const BenchMesh& mesh, double tolerance);
