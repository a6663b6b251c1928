#include "structure/dvf/levels/lod_generate.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <optional>
#include <utility>
#include <vector>

#include "foundation/dpg/message.h"
#include "foundation/dpg/monitor.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/stages/decimate.h"
#include "mesh/dot/stages/edge_reduce.h"
#include "mesh/dot/stages/hull.h"
#include "mesh/dot/stages/shelf.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/stages/strip.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/walk.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/levels/lod_location.h"
#include "structure/dvf/levels/lod_settings.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/module.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_box.h"
#include "structure/dvf/shapes/shape_walk.h"

namespace {

// Changes how far the viewer can be away before meshes disappear. This applies to the meshes that
// are shown between the distances `distance` and `end`: they are now shown until `newEnd`. Meshes
// with another end, such as those of annotations, aren't changed.
void moveEnd(const dotOctree* octree, float distance, float end, float newEnd) {
  for (const dotLodSet* set = octree->lodSets; set; set = set->next) {
    for (dotLod* lod = set->lods; lod; lod = lod->next) {
      if (lod->nearDist == distance && lod->farDist == end) lod->farDist = newEnd;
    }
  }
}

// Returns how far a level of detail may move the surface: `factor` times the maximum chord height,
// but no further than can hardly be seen where the level takes over. The first level is always
// shown from near, so only the recipe limits it.
float toleranceOf(const dvfLodLevel& level, float factor, float chordHeight) {
  // Relative to the distance of the viewer. A screen shows this as about two pixels. Both ways of
  // reducing a mesh may move it so far, and so may the levels before.
  constexpr float kHardlySeen = 1 / 600.0f;
  const float tolerance = chordHeight * factor;
  return level.dist > 0 ? std::min(tolerance, kHardlySeen * level.dist) : tolerance;
}

void reduce(const dvfLodLevel& level, float chordHeight, dotOctree* octree, float distance) {
  if (level.bnde) dotOctreeBoundingVolume(octree, distance);
  if (level.edge) {
    dotGroupSetEdgeReduceTolerance(toleranceOf(level, level.edgt, chordHeight));
    dotGroupEdgeReduceTriangles(octree, distance);
    dotGroupEdgeReduceLines(octree, distance);
  }
  if (level.dece) {
    constexpr float kCreaseCosine = 0.9962f;  // cosine of 5 degrees
    const float tolerance = toleranceOf(level, level.dect, chordHeight);
    dotGroupSetDecimateParameters(0, 0, tolerance, tolerance, kCreaseCosine);
    dotGroupDecimateTriangles(octree, distance);
    dotGroupDecimateLines(octree, distance);
  }
}

void replaceByBox(dotOctree* octree, dotGroup* group) {
  // The triangles of a box, by the numbers of their corners. Bit 0 of a number is set for the
  // corner's maximum x, bit 1 for y, bit 2 for z.
  static constexpr int kTriangles[12][3] = {{0, 3, 1}, {0, 2, 3}, {0, 1, 5}, {0, 5, 4},
                                            {0, 4, 6}, {0, 6, 2}, {7, 6, 4}, {7, 4, 5},
                                            {7, 5, 1}, {7, 1, 3}, {7, 3, 2}, {7, 2, 6}};
  float box[6];
  dotGroupGetBBox(group, box);
  dotGroupEmpty(group);
  group->kind = DOT_VERTEX_PLAIN;
  if (box[0] > box[3]) return;

  dotVertex* corners[8];
  for (int k = 0; k < 8; k++) {
    const float point[3] = {box[k & 1 ? 3 : 0], box[k & 2 ? 4 : 1], box[k & 4 ? 5 : 2]};
    corners[k] = dotOctreeAddVertex(octree, DOT_VERTEX_PLAIN, point, nullptr, nullptr, nullptr);
  }
  for (const auto& [a, b, c] : kTriangles) {
    dotGroupAddTriangle(octree, group, corners[a], corners[b], corners[c]);
  }
}

// Makes the levels of detail of a shape one after the other. `current_` is the near distance of the
// meshes that are being reduced. When they are good enough for a level, they are kept, and the next
// level starts from a copy of them.
class LevelMaker {
 public:
  LevelMaker(dvfLodSettings* settings, dvfShape* shape)
      : settings_(settings), shape_(shape), octree_(shape->octree) {
    float box[6];
    dvfShapeGetMeshBox(shape, box);
    const float size = box[0] <= box[3] ? dvfBoxDiagonal(box) : 0;
    radius_ = size * 0.5f;
    dvfLodCalcSwitchDistances(*settings, size, &boxDistance_, &nothingDistance_);
    current_ = dotOctreeGetFirstLodDistance(octree_);
    assert(current_ != kLodNone);
  }

  int32_t run() {
    addBox();
    int32_t i = 0;
    while (i < settings_->lodNo && make(i)) i++;
    if (i < settings_->lodNo) {
      for (; i < settings_->lodNo; i++) setCounts(i, 0, 0);
    } else {
      if (current_ != kLodNone) dotOctreeDeleteLods(octree_, current_);
      dotOctreeSetLodSecondDistance(
          octree_, last(), nothingDistance_ > 0 ? nothingDistance_ + radius_ : kLodNoFarLimit);
    }
    shelf_.reset();
    thinOut();
    return static_cast<int32_t>(kept_.size());
  }

 private:
  struct Kept {
    int32_t level;
    float distance;
  };

  // If the shape becomes a box only behind the last level of the recipe, adds a level for it.
  void addBox() {
    dvfLodLevel box = settings_->levels.back();
    if (boxDistance_ <= box.dist) return;  // also when the shape is never shown as a box
    box.dist = boxDistance_;
    box.type = DVF_LOD_BOUNDING_BOX;
    settings_->levels.push_back(box);
    settings_->lodNo++;
  }

  float last() const { return kept_.empty() ? kLodNone : kept_.back().distance; }

  void setCounts(int32_t level, int32_t triangles, int32_t lines) {
    settings_->levels[level].tris = triangles;
    settings_->levels[level].lines = lines;
  }

  // Makes the level of detail `i`, where 0 is the finest. Returns true if coarser levels can
  // follow, false if nothing is left to show from this level on.
  bool make(int32_t i) {
    const dvfLodLevel& level = settings_->levels[i];
    int32_t type = level.type;
    float distance = level.dist;
    dpgMonitor(dvfModule, DVF_MONITOR_LODS, "Generating lod %d: %d %g %g %g\n", i, type, distance,
               last(), current_);
    if (nothingDistance_ > 0 && distance >= nothingDistance_) {
      distance = nothingDistance_;
      type = DVF_LOD_NOTHING;
    } else if (type != DVF_LOD_NOTHING && boxDistance_ >= 0 && distance >= boxDistance_) {
      distance = boxDistance_;
      type = DVF_LOD_BOUNDING_BOX;
    }
    distance = distance > 0 ? distance + radius_ : 0;

    const bool isSeen = kept_.empty() || distance > last();
    if (!isSeen || (type == DVF_LOD_UNCHANGED && i > 0)) {  // the level before is shown instead
      setCounts(i, triangles_, lines_);
      return true;
    }
    if (type != DVF_LOD_UNCHANGED) {
      place(i, type, distance);
      change(level, type);
    }
    return judge(i, type);
  }

  // Each level of detail is made from the meshes of the level before, by reducing them further.
  // This function makes the current meshes begin at `distance`, from which level `i` is shown. If
  // they were kept as the level before, a copy of them is used. `type` is the kind of the level
  // (dvfLodType).
  void place(int32_t i, int32_t type, float distance) {
    if (current_ != kLodNone) {
      if (current_ == distance) return;
      if (!kept_.empty()) moveEnd(octree_, last(), current_, distance);
      dotOctreeSetLodDistance(octree_, current_, distance);
      current_ = distance;
    } else if (type == DVF_LOD_NOTHING) {
      dotOctreeSetLodSecondDistance(octree_, last(), distance);
    } else {
      dotOctreeForgetNeighbours(octree_, kLodNone);
      // From now on, the triangles of earlier levels don't change any more. Each vertex has a list
      // of the triangles that use it, and work on the next level would search through the earlier
      // ones again and again. So they are taken out of these lists for a time
      // (mesh/dot/stages/shelf.h). For a small level that isn't worth the effort.
      if (prepared_ && 2 * static_cast<uint32_t>(triangles_) > octree_->coordCount) {
        if (!shelf_) shelf_.emplace(octree_);
        shelf_->put();
      }
      current_ = dvfShapeCopyLodLevel(*settings_, shape_, last(), settings_->levels[i - 1].locn,
                                      settings_->levels[i].locn, distance);
    }
  }

  void change(const dvfLodLevel& level, int32_t type) {
    if (!prepared_ && settings_->prepEnabled) {
      dvfShapeRunPrepStages(*settings_, octree_, current_);
    } else if (!prepared_) {
      dotOctreeDiscardStrips(octree_, current_, DOT_RECORDS_TRIANGLES | DOT_RECORDS_LINES);
    }
    prepared_ = true;
    if (type == DVF_LOD_REDUCE) {
      reduce(level, settings_->chordHeight, octree_, current_);
    } else if (type == DVF_LOD_BOUNDING_BOX) {
      // Edges lie on the surface, so they get no boxes of their own in the colour of lines.
      const bool hasSurface = dotOctreeCountTriangles(octree_, current_) > 0;
      dotForEachGroup(octree_, current_, [&](dotGroup* group) {
        if (hasSurface && !group->triangles) {
          dotGroupEmpty(group);
        } else {
          replaceByBox(octree_, group);
        }
      });
    }
  }

  // Keeps the reduced meshes as level of detail `i` if they have much fewer triangles and lines
  // than the level before. `type` is the kind of the level (dvfLodType). Returns true if coarser
  // levels can follow, false if nothing is left to show from here on.
  bool judge(int32_t i, int32_t type) {
    int32_t triangles = 0, lines = 0;
    if (type != DVF_LOD_NOTHING) {
      triangles = static_cast<int32_t>(dotOctreeCountTriangles(octree_, current_));
      lines = static_cast<int32_t>(dotOctreeCountLines(octree_, current_));
    }
    const bool isEmpty = triangles == 0 && lines == 0;
    const float before = dvfLodWeight(triangles_, lines_);
    const float gone = dvfLodWeight(triangles_ - triangles, lines_ - lines);
    const bool keep = i == 0 || isEmpty || gone * 100 / before >= settings_->levels[i].perc;
    dpgMonitor(dvfModule, DVF_MONITOR_LODS, "%18s%d to %d tris - %g%% %s\n", "", triangles_,
               triangles, triangles_ ? (triangles_ - triangles) * 100.0 / triangles_ : 0.0,
               keep ? "keeping" : "Dropping");
    if (keep) {
      triangles_ = triangles;
      lines_ = lines;
    }
    setCounts(i, triangles_, lines_);
    if (!keep) return true;

    // A shape that has only points keeps its first level but gets no coarser ones.
    if (isEmpty && (i > 0 || type == DVF_LOD_NOTHING)) {
      if (current_ != kLodNone) dotOctreeDeleteLods(octree_, current_);
      return false;
    }
    assert(kept_.empty() || current_ > last());
    settings_->levels[kept_.size()].keptIndex = i;
    kept_.push_back({i, current_});
    current_ = kLodNone;
    return !isEmpty;
  }

  // Deletes levels of detail if there are more than the recipe allows, beginning with the finest
  // but never the first. If deleting every other level is enough, does that.
  void thinOut() {
    auto surplus = static_cast<int32_t>(kept_.size()) - settings_->maxLPF;
    int32_t countdown = static_cast<int32_t>(kept_.size()) - 2;
    std::vector<Kept> rest;
    for (const Kept& kept : kept_) {
      if (rest.empty() || surplus <= 0 || countdown-- / 2 / surplus != 0) {
        rest.push_back(kept);
        continue;
      }
      moveEnd(octree_, rest.back().distance, kept.distance,
              dotOctreeFindLod(octree_, kept.distance)->farDist);
      dotOctreeDeleteLods(octree_, kept.distance);
      setCounts(kept.level, -1, -1);
      surplus--;
    }
    kept_ = rest;
  }

  dvfLodSettings* settings_;
  dvfShape* shape_;
  dotOctree* octree_;
  float radius_;
  float boxDistance_;
  float nothingDistance_;
  float current_;  // kLodNone after a level was kept, until the next one starts
  std::vector<Kept> kept_;
  int32_t triangles_ = 0;  // in the last level that was kept
  int32_t lines_ = 0;
  bool prepared_ = false;
  std::optional<dotReferenceShelf> shelf_;
};

// Keeps the meshes of annotations out of all stages as long as it exists. The stages work with
// tolerances for surfaces, with which letters and arrow heads would lose their form.
class AnnotationsAside {
 public:
  explicit AnnotationsAside(const dvfShape* shape) {
    constexpr float kAside = -5;  // a distance that nobody uses: lod.h has -1 to -3, Doubles has -4
    dvfShapeVisitAnnotations(shape, [&](const dvfMarkup* markup) {
      const bool hasMeshes = dvfMarkupDrawType(markup) != DVF_MARKUP_FLOATING && markup->lodSet;
      for (dotLod* lod = hasMeshes ? markup->lodSet->lods : nullptr; lod; lod = lod->next) {
        distances_.emplace_back(lod, lod->nearDist);
        lod->nearDist = kAside;
      }
      return false;
    });
    // Triangles of annotations can be neighbours of others, through which a stage would find them.
    if (!distances_.empty()) dotOctreeForgetNeighbours(shape->octree, kLodEvery);
  }
  ~AnnotationsAside() {
    for (const auto& [lod, distance] : distances_) lod->nearDist = distance;
  }
  AnnotationsAside(const AnnotationsAside&) = delete;

 private:
  std::vector<std::pair<dotLod*, float>> distances_;  // from which the meshes are shown
};

void printStatistics(dvfFile* file, const dvfAssembly* node, int32_t levels) {
  dvfLodSettings* settings = &file->lodSettings;
  for (int32_t i = 0; i < settings->lodNo; i++) {
    dvfLodLevel* level = &settings->levels[i];
    if (level->tris == -1) level->tris = level[-1].tris;
    if (level->lines == -1) level->lines = level[-1].lines;
    level->totalTris += level->tris;
    level->totalLines += level->lines;
  }
  dpgPrint("File [%s] optimised to %d lod%s\n", node->name ? node->name : "<drawing>", levels,
           levels == 1 ? "" : "s");
  dvfFilePrintLodStatistics(file, false);
}

}  // namespace

dvfLodJob::dvfLodJob(const dvfFile* file, dvfShape* shape)
    : settings_(file->lodSettings), shape_(shape) {
  // All tolerances are multiples of the maximum chord height, the largest allowed distance between
  // a surface and its triangles. If that has no limit, they become 0.
  const double chordHeight = file->limits.maxChordHeight;
  settings_.chordHeight = chordHeight < kNoLimit ? static_cast<float>(chordHeight) : 0;
}

void dvfLodJob::run() {
  dotOctree* octree = shape_->octree;
  if (settings_.lodEnabled || settings_.prepEnabled) {
    const AnnotationsAside annotations(shape_);
    const float first = dotOctreeGetFirstLodDistance(octree);
    if (first != kLodNone && settings_.lodEnabled) {
      if (!makeLevels(first)) return;
    } else if (first != kLodNone) {
      dvfShapeRunPrepStages(settings_, octree, first);
    }
  }
  // Where the recipe removes even the finest level, annotations go with it.
  if (settings_.lodEnabled && settings_.levels[0].type == DVF_LOD_NOTHING) {
    dotOctreeDeleteLods(octree, kLodEvery);
  }
  if (dotOctreeGetFirstLodDistance(octree) == kLodNone) return;
  dvfLodUseArrangement(settings_);
  dotGroupOptimise(octree, kLodEvery);
}

// Makes the levels of detail from the finest meshes, those whose near distance is `first`. Deletes
// all coarser ones before. Returns true on success, false if the recipe wants the meshes unchanged.
bool dvfLodJob::makeLevels(float first) {
  dotOctree* octree = shape_->octree;
  float distance;
  while ((distance = dotOctreeGetNextLodDistance(octree, first)) != kLodNone) {
    dotOctreeDeleteLods(octree, distance);
  }
  dotOctreeSetLodSecondDistance(octree, first, kLodNoFarLimit);
  if (settings_.levels[0].locn == 0) dvfShapeGatherLods(settings_, shape_, first);
  if (settings_.levels[0].type == DVF_LOD_UNCHANGED &&
      (settings_.lodNo == 1 || settings_.maxLPF == 1)) {
    return false;
  }
  levels_ = dvfShapeGenerateLods(&settings_, shape_);
  return true;
}

void dvfLodJob::report(dvfFile* file, const dvfAssembly* node) const {
  if (levels_ < 0) return;
  dvfLodSettings* settings = &file->lodSettings;
  settings->filesGenerated++;
  for (int32_t i = 0; i < settings->lodNo; i++) {
    settings->levels[i].keptIndex = settings_.levels[i].keptIndex;
    settings->levels[i].tris = settings_.levels[i].tris;
    settings->levels[i].lines = settings_.levels[i].lines;
  }
  if (dpgProcessVerbosity & DPG_VERBOSITY_LOD_STATISTICS) printStatistics(file, node, levels_);
}

void dvfAssemblyGenerateLods(dvfFile* file, dvfAssembly* node) {
  dvfLodJob job(file, node->shape);
  job.run();
  job.report(file, node);
}

int32_t dvfShapeGenerateLods(dvfLodSettings* settings, dvfShape* shape) {
  return LevelMaker(settings, shape).run();
}

void dvfLodCalcSwitchDistances(const dvfLodSettings& settings, float size, float* boxDistance,
                               float* nothingDistance) {
  constexpr double kHalfView = 0.39269909262657166;  // half of 45 degrees
  constexpr float kScreenPixels = 1024;
  const float pixels = size * kScreenPixels / (4 * static_cast<float>(std::tan(kHalfView)));
  dpgMonitor(dvfModule, DVF_MONITOR_LODS, "Calc size in pixels: Size %g -> %g\n", size, pixels);

  const auto calculate = [&](const char* name, int32_t isOn, float screen, float maxSize,
                             float minDistance) {
    if (!isOn || !(screen > 0) || maxSize < size) return -1.0f;
    const float distance = std::max(pixels / screen, minDistance);
    dpgMonitor(dvfModule, DVF_MONITOR_LODS, "Calc %s Dist: Size %g -> dist %g -> %g\n", name,
               screen, pixels / screen, distance);
    return distance;
  };
  *boxDistance =
      calculate("BBox", settings.bbox, settings.bboxScrn, settings.bboxMaxSz, settings.bboxMinDt);
  *nothingDistance = calculate("Nothing", settings.noth, settings.nothScrn, settings.nothMaxSz,
                               settings.nothMinDt);
}
