// Inside the library: levels of detail of a finished shape, as the recipe's profiles say
// (lod_settings.h):
//
//   preparation    the meshes are cleaned: duplicates, slivers, cracks, winding, normals
//   level 0        full detail, from distance 0
//   level 1, 2 ... each made from the one before, and kept when it is worth it
//   records        strips, fans and polylines
//
// Distances are metres from the viewer. A level is shown from `nearDist` to `farDist`, where the
// next one begins.
#pragma once

#include <cstdint>

#include "structure/dvf/levels/lod_settings.h"

struct dotOctree;
struct dvfAssembly;
struct dvfFile;
struct dvfShape;

// All of it for the node's shape.
void dvfAssemblyGenerateLods(dvfFile* file, dvfAssembly* node);

// The same in two steps. The first one touches the shape alone, so several shapes can be at it at
// once, each in a thread.
class dvfLodJob {
 public:
  dvfLodJob(const dvfFile* file, dvfShape* shape);
  void run();
  void report(dvfFile* file, const dvfAssembly* node) const;  // adds to the statistics

 private:
  bool makeLevels(float first);

  dvfLodSettings settings_;  // with the results
  dvfShape* shape_;
  int32_t levels_ = -1;
};

// The levels, without the records. Returns how many there are.
int32_t dvfShapeGenerateLods(dvfLodSettings* settings, dvfShape* shape);

// Cleans the meshes at a distance and at all following ones.
void dvfShapeRunPrepStages(const dvfLodSettings& settings, dotOctree* octree, float distance);

// From where a shape of this size is drawn as a box, and from where not at all. -1 for never.
void dvfLodCalcSwitchDistances(const dvfLodSettings& settings, float size, float* boxDistance,
                               float* nothingDistance);

// Tables of how many triangles and lines each level has: of the last shape, or of all (`totals`).
// The second prints the totals when they were asked for and there was more than one shape.
void dvfFilePrintLodStatistics(const dvfFile* file, bool totals);
void dvfFilePrintLodTotals(const dvfFile* file);
