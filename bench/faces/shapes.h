// The shapes of the face benchmark, described once for both kernels.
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

TopoDS_Shape makeStar(int corners);  // a plane with this outline
TopoDS_Shape makeSieve(int holes);   // a plane with round holes
TopoDS_Shape makeWave();             // a bicubic patch with three holes

struct BenchMesh {
  std::vector<std::vector<Corners>> faces;  // triangles, by face, in the order of the shape
  double seconds = 0;                       // of processor time, for the mesher alone
  double checkSeconds = 0;                  // for faces that have nothing but edges in space
};

// The limits of both kernels, apart from the chord height.
constexpr double kEdgeAngle = 0.35;
constexpr double kTolerance = 1e-3;  // of the chord height, as makeLimits has it

double processorTime();

BenchMesh meshWithKernel(const TopoDS_Shape& shape, double chord);
BenchMesh meshWithComparator(const TopoDS_Shape& shape, double chord);
