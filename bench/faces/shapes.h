// The shapes of the face benchmark, described once for both kernels.
#pragma once

#include <TopoDS_Shape.hxx>
#include <array>
#include <vector>

#include "geometry/dmd/vector.h"

struct BenchShape {
  const char* name;
  TopoDS_Shape shape;
  bool isSolid;
};

std::vector<BenchShape> makeShapes();

// For the growth with the size: a plane with so many corners, one with so many round holes.
TopoDS_Shape makeStar(int corners);
TopoDS_Shape makeSieve(int rows);

using Corners = std::array<dmdVector, 3>;

struct BenchMesh {
  std::vector<std::vector<Corners>> faces;  // triangles, by face, in the order of the shape
  double seconds = 0;                       // of processor time, for the mesher alone
  double checkSeconds = 0;                  // for what comes before
};

// The limits of both kernels, apart from the chord height.
constexpr double kEdgeAngle = 0.35;
constexpr double kTolerance = 1e-3;  // of the chord height

double processorTime();

BenchMesh meshWithKernel(const TopoDS_Shape& shape, double chord);
BenchMesh meshWithComparator(const TopoDS_Shape& shape, double chord);
