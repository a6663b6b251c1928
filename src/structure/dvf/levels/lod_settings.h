// Inside the library: the recipe's settings for levels of detail. A preparation profile ("prep")
// cleans the meshes, a LOD profile ("lod") makes coarser copies of them.
//
// Lengths are relative to the maximum chord height. Angles are stored as cosines.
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
  float dist;    // distance where the level begins, without the shape's radius
  int32_t locn;  // 0: meshes are gathered in the bodies, else each face and curve keeps its own
  int32_t type;  // DVF_LOD_...
  float perc;    // smallest reduction, in percent, for which the level is kept
  int32_t bnde;  // reduce to the bounding volume
  int32_t dece;  // decimate ...
  float dect;    // ... within this tolerance
  int32_t edge;  // reduce edges ...
  float edgt;    // ... within this tolerance

  // Results
  int32_t keptIndex;  // levels[k].keptIndex: index of the level that was kept as number k
  int32_t tris;       // triangles of the last shape; -1: the level was deleted as surplus
  int32_t lines;
  int32_t totalTris;  // of all shapes
  int32_t totalLines;
};

// Settings that the recipe doesn't have are zero.
struct dvfLodSettings {
  // Preparation
  int32_t prepEnabled;
  int32_t rdup;       // remove duplicates
  int32_t rsmt;       // remove small triangles
  int32_t rtht;       // remove thin triangles
  float rsmtSize;     // a triangle below this size is small
  float rsmtMaxPerc;  // most triangles to remove, in percent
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

  // Strips, fans and polylines for the writers: see dotSetOptimiseParameters
  bool fans;
  bool strips;
  bool polylines;
  int32_t stripSize;
  int32_t fanSize;

  // Levels
  int32_t lodEnabled;
  uint8_t trans;
  int32_t lodNo;   // number of `levels`
  int32_t maxLPF;  // largest number of levels in a file
  int32_t bbox;    // 1: from some distance on, the shape is drawn as a box
  float bboxScrn;
  float bboxMaxSz;
  float bboxMinDt;
  float bboxMinRd;
  int32_t noth;  // 1: from some distance on, nothing is drawn
  float nothScrn;
  float nothMaxSz;
  float nothMinDt;
  int32_t filesGenerated;
  std::vector<dvfLodLevel> levels;

  float chordHeight;  // unit of lengths for the current shape; 0 if unknown
};

// Returns the weight by which levels are compared. A line counts as much as one and a half
// triangles.
inline float dvfLodWeight(int32_t triangles, int32_t lines) {
  return 2.0f * triangles + 3.0f * lines;
}

// dotGroupOptimise uses these settings from now on, in this thread only.
void dvfLodUseArrangement(const dvfLodSettings& settings);

// Reads the recipe's profiles into file->lodSettings.
void dvfFileReadLodSettings(dvfFile* file);
