// Inside the library: the recipe's settings for levels of detail. A preparation profile ("prep")
// cleans the meshes, a LOD profile ("lod") makes coarser copies of them.
//
// Lengths are relative to the maximum chord height, the largest allowed distance between a surface
// and its triangles. Angles are stored as cosines.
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

  // The next fields aren't settings. They are filled in when the levels of detail of a shape are
  // made, and tell which levels were kept and how large they are.
  int32_t keptIndex;  // levels[k].keptIndex: index of the level that was kept as number k
  int32_t tris;       // triangles of the last shape; -1: the level was deleted as surplus
  int32_t lines;
  int32_t totalTris;  // of all shapes
  int32_t totalLines;
};

// The settings for levels of detail. Those that the recipe doesn't contain are zero.
struct dvfLodSettings {
  // The next fields say how meshes are cleaned before levels of detail are made from them.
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

  // How triangles and lines are joined in the output. `fans`, `strips` and `polylines` say whether
  // there are any. A strip gets about `stripSize` - 2 triangles, and a fan usually at least
  // `fanSize`.
  bool fans;
  bool strips;
  bool polylines;
  int32_t stripSize;
  int32_t fanSize;

  // The next fields say which levels of detail are made, and from which distances they are shown.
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

// Returns a measure for the size of a level, by which levels are compared. A line counts as much as
// one and a half triangles.
inline float dvfLodWeight(int32_t triangles, int32_t lines) {
  return 2.0f * triangles + 3.0f * lines;
}

// Sets how dotGroupOptimise joins triangles and lines to strips, fans and polylines from now on.
// Applies to the calling thread only.
void dvfLodUseArrangement(const dvfLodSettings& settings);

// Reads the settings for levels of detail from the recipe into file->lodSettings.
void dvfFileReadLodSettings(dvfFile* file);
