// Inside the library: makes the levels of detail of a finished shape, as the recipe's profiles say
// (lod_settings.h):
//
//   preparation    the meshes are cleaned: duplicates, slivers, cracks, winding, normals
//   level 0        full detail, from distance 0
//   level 1, 2 ... each is made from the one before, and kept if it is much smaller
//   records        triangles and lines are joined to strips, fans and polylines
//
// Distances are metres from the viewer. A level is shown from `nearDist` to `farDist`, where the
// next level begins.
#pragma once

#include <cstdint>

#include "structure/dvf/levels/lod_settings.h"

struct dotOctree;
struct dvfAssembly;
struct dvfFile;
struct dvfShape;

// Does all these steps for the shape of a node.
void dvfAssemblyGenerateLods(dvfFile* file, dvfAssembly* node);

// Does the work of dvfAssemblyGenerateLods in two steps. run() touches only the shape, so several
// shapes can be treated at the same time, each in its own thread.
class dvfLodJob {
 public:
  dvfLodJob(const dvfFile* file, dvfShape* shape);
  void run();
  // Adds the results to the statistics of `file`.
  void report(dvfFile* file, const dvfAssembly* node) const;

 private:
  bool makeLevels(float first);

  dvfLodSettings settings_;  // also receives the results
  dvfShape* shape_;
  int32_t levels_ = -1;
};

// Makes the levels, but no strips, fans and polylines. Returns the number of levels.
int32_t dvfShapeGenerateLods(dvfLodSettings* settings, dvfShape* shape);

// Cleans the meshes of the level at `distance` and of all levels that are shown farther away.
void dvfShapeRunPrepStages(const dvfLodSettings& settings, dotOctree* octree, float distance);

// Computes the distances from which a shape of this size is drawn as a box, and from which it isn't
// drawn at all. -1 means never.
void dvfLodCalcSwitchDistances(const dvfLodSettings& settings, float size, float* boxDistance,
                               float* nothingDistance);

// dvfFilePrintLodStatistics prints how many triangles and lines each level has, for the last shape
// or, with `totals`, for all shapes. dvfFilePrintLodTotals prints the totals if the user asked for
// statistics and there was more than one shape.
void dvfFilePrintLodStatistics(const dvfFile* file, bool totals);
void dvfFilePrintLodTotals(const dvfFile* file);
