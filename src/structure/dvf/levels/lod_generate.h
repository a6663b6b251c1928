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

// Cleans the meshes of the node's shape, makes the levels of detail, and joins triangles and lines
// to strips, fans and polylines.
void dvfAssemblyGenerateLods(dvfFile* file, dvfAssembly* node);

// Makes the levels of detail of a shape in two steps: run() makes them, report() adds their sizes
// to the statistics. run() changes only the shape, so several threads can each treat a shape at the
// same time.
class dvfLodJob {
 public:
  dvfLodJob(const dvfFile* file, dvfShape* shape);
  void run();
  // Adds the numbers of triangles and lines in each level to the statistics of `file`.
  void report(dvfFile* file, const dvfAssembly* node) const;

 private:
  bool makeLevels(float first);

  dvfLodSettings settings_;  // also receives the results
  dvfShape* shape_;
  int32_t levels_ = -1;
};

// Makes the levels of detail, but doesn't join triangles and lines to strips, fans and polylines.
// Returns the number of levels. A box that is shown only from beyond the recipe's last level is
// added to `settings` as a further level.
int32_t dvfShapeGenerateLods(dvfLodSettings* settings, dvfShape* shape);

// Cleans meshes as `settings` says: for example, removes thin triangles and corrects normals.
// Changes the meshes that are shown when the viewer is `distance` away from the shape, and those of
// all levels of detail that are shown from farther away.
void dvfShapeRunPrepStages(const dvfLodSettings& settings, dotOctree* octree, float distance);

// Computes the distances from which a shape is drawn as a box, and from which it isn't drawn at
// all. -1 means never. `size`, the size of the shape, and the distances are in metres.
void dvfLodCalcSwitchDistances(const dvfLodSettings& settings, float size, float* boxDistance,
                               float* nothingDistance);

// dvfFilePrintLodStatistics prints how many triangles and lines each level has, for the last shape
// or, with `totals`, for all shapes. dvfFilePrintLodTotals prints the totals if the user asked for
// statistics and there was more than one shape.
void dvfFilePrintLodStatistics(const dvfFile* file, bool totals);
void dvfFilePrintLodTotals(const dvfFile* file);
