// Inside the library: what a recipe says about levels of detail. A preparation profile ("prep")
// cleans the meshes, a LOD profile ("lod") makes coarser copies of them.
//
// Lengths are in units of the maximum chord height, angles are kept as cosines.
#pragma once

#include <cstdint>
#include <vector>

struct dvfFile;

enum dvfLodType : int32_t {
  DVF_LOD_UNCHANGED = 0,
  DVF_LOD_COPY = 1,
  DVF_LOD_REDUCE = 2,
  DVF_LOD_BOUNDING_BOX = 3,
  DVF_LOD_NOTHING = 4,
};

struct dvfLodLevel {
  float dist;    // where the level switches in, without the radius of the shape
  int32_t locn;  // 0: meshes are gathered per body, else they stay on each face and curve
  int32_t type;  // DVF_LOD_...
  float perc;    // smallest reduction in percent that is worth a level
  int32_t bnde;  // reduce to the bounding volume
  int32_t dece;  // decimate ...
  float dect;    // ... within this tolerance
  int32_t edge;  // reduce edges ...
  float edgt;    // ... within this tolerance

  // Results
  int32_t keptIndex;  // entry k: the level that was kept as k-th
  int32_t tris;       // of the last shape; -1: the level was thinned away
  int32_t lines;
  int32_t totalTris;  // of all shapes
  int32_t totalLines;
};

// Fields of a profile that the recipe doesn't have stay zero.
struct dvfLodSettings {
  // Preparation
  int32_t prepEnabled;
  int32_t rdup;       // remove duplicates
  int32_t rsmt;       // remove small triangles
  int32_t rtht;       // remove thin triangles
  float rsmtSize;     // below this size
  float rsmtMaxPerc;  // at most so many percent
  int32_t edgeWeld;
  float edgeWeldDist;
  int32_t weld;
  float weldDist;
  float weldJoinDist;  // negative: a tenth of weldDist
  float weldICos;
  float weldCCos;
  int32_t flip;
  int32_t flipConv;
  int32_t normRemove;
  int32_t normGenerate;
  float normCos;  // crease angle
  int32_t nwld;   // weld normals
  float nwldCos;

  // Arrangement for the writers, see dotSetOptimiseParameters
  bool fans;
  bool strips;
  bool polylines;
  int32_t stripSize;
  int32_t fanSize;

  // Levels
  int32_t lodEnabled;
  uint8_t trans;
  int32_t lodNo;   // number of `levels`
  int32_t maxLPF;  // most levels in a file
  int32_t bbox;    // a level that is a bounding box
  float bboxScrn;
  float bboxMaxSz;
  float bboxMinDt;
  float bboxMinRd;
  int32_t noth;  // a distance beyond which nothing is drawn
  float nothScrn;
  float nothMaxSz;
  float nothMinDt;
  int32_t filesGenerated;
  std::vector<dvfLodLevel> levels;

  float chordHeight;  // of the shape at hand: the unit of lengths; 0 without one
};

// What levels are compared by: a line counts for one and a half triangles.
inline float dvfLodWeight(int32_t triangles, int32_t lines) {
  return 2.0f * triangles + 3.0f * lines;
}

// Tells this thread's dotGroupOptimise.
void dvfLodUseArrangement(const dvfLodSettings& settings);

// Sets file->lodSettings.
void dvfFileReadLodSettings(dvfFile* file);
