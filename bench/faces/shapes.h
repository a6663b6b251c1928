// The shapes of the face benchmark, which both kernels use.
#pragma once

#include <TopoDS_Shape.hxx>
#include <vector>

#include "geometry/dgl/test_triangles.h"

struct BenchShape {
  const char* name;
  TopoDS_Shape shape;
  bool isSolid;
  std::vector<double> chords = {0.1, 0.01};
};

std::vector<BenchShape> makeShapes();

TopoDS_Shape makeStar(int corners);  // a plane face whose outline has this number of corners
TopoDS_Shape makeSieve(int holes);   // a plane face with round holes
TopoDS_Shape makeWave();             // a bicubic patch with three holes

struct BenchMesh {
  std::vector<std::vector<Corners>> faces;  // for each face of the shape its triangles
  double seconds = 0;                       // processor time of the tessellation alone
  double checkSeconds = 0;  // processor time of the check if edges are given only in space
};

// The limits for triangles that are the same for both geometry kernels, this system's and the one
// with which it is compared. A further limit, the chord height (the allowed distance between
// triangles and surface), is chosen for each measurement. The angle is in radians.
constexpr double kEdgeAngle = 0.35;
constexpr double kTolerance = 1e-3;  // relative to the chord height, as in makeLimits

double processorTime();

BenchMesh meshWithKernel(const TopoDS_Shape& shape, double chord);
BenchMesh meshWithComparator(const TopoDS_Shape& shape, double chord);
