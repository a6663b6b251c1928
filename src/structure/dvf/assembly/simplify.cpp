#include "structure/dvf/assembly/simplify.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

#include "foundation/dpg/monitor.h"
#include "foundation/drcp/recipe.h"
#include "geometry/dgl/box.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face_check.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/surface.h"
#include "geometry/dmd/vector.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/textures/tex_coords.h"
#include "mesh/dot/vertex.h"
#include "mesh/dot/walk.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/module.h"
#include "structure/dvf/shapes/datum.h"
#include "structure/dvf/shapes/shape_add.h"
#include "structure/dvf/shapes/shape_box.h"
#include "structure/dvf/shapes/shape_walk.h"

// ---- Small holes

namespace {

bool isSmaller(const dglLoop* loop, double limit) {
  double box[6];
  dglBoxClear(box);
  return dglLoopAddBox(loop, DGL_BOX_ENDS, box) == 0 && dvfBoxDiagonal(box) < limit;
}

// Each loop of edges bounds a face. Calls `visit` for the loops on the other side of the edges of
// `loop`, which belong to the neighbour faces.
template <class Visit>
void forEachLoopBeyond(const dglLoop* loop, Visit visit) {
  for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
    if (!edge->edge) continue;
    const dglEdge* partner =
        edge->edge->firstEdge == edge ? edge->edge->secondEdge : edge->edge->firstEdge;
    if (partner && partner->loop && partner->loop->face) visit(partner->loop);
  }
}

void markHole(dglLoop* rim, dvfHoleMarks* marks) {
  marks->loops.insert(rim);
  std::vector<dglFace*> walls;
  forEachLoopBeyond(rim, [&](const dglLoop* loop) { walls.push_back(loop->face); });
  for (dglFace* wall : walls) {
    marks->faces.insert(wall);
    for (const dglLoop* loop = wall->loops; loop; loop = loop->next) {
      forEachLoopBeyond(loop, [=](dglLoop* beyond) {
        if (beyond->type == DGL_LOOP_INNER) {
          marks->loops.insert(beyond);
        } else {
          marks->faces.insert(beyond->face);
        }
      });
    }
  }
}

// Marks all faces inside a hole and its rims, the loops of edges around it. Begins with `rim` or
// with `face`; the other one is null. It uses a list instead of recursion, since a hole can consist
// of very many faces.
void walkHole(dglLoop* rim, dglFace* face, dvfHoleMarks* marks) {
  std::vector<dglFace*> found;
  const auto addFace = [&](dglFace* next) {
    if (marks->faces.insert(next).second) found.push_back(next);
  };
  const auto addRim = [&](dglLoop* next) {
    if (!marks->loops.insert(next).second) return;
    forEachLoopBeyond(next, [&](const dglLoop* loop) { addFace(loop->face); });
  };
  if (rim) addRim(rim);
  if (face) addFace(face);
  while (!found.empty()) {
    const dglFace* at = found.back();
    found.pop_back();
    for (dglLoop* loop = at->loops; loop; loop = loop->next) {
      if (loop->type == DGL_LOOP_INNER) {
        addRim(loop);
        continue;
      }
      forEachLoopBeyond(loop, [&](dglLoop* beyond) {
        if (beyond->type == DGL_LOOP_INNER) {
          addRim(beyond);
        } else {
          addFace(beyond->face);
        }
      });
    }
  }
}

}  // namespace

void dvfLoopWalkHole(dglLoop* rim, dvfHoleMarks* marks) { walkHole(rim, nullptr, marks); }

void dvfFaceWalkHole(dglFace* face, dvfHoleMarks* marks) { walkHole(nullptr, face, marks); }

int dvfAssemblyRemoveSmallFeatures(dvfAssembly* node, double factor, int32_t* faceCount) {
  *faceCount = 0;
  if (!node->shape || !node->shape->bodies) return 0;
  double box[6];
  if (dvfShapeGetBox(node->shape, DVF_BOX_ENDS, box) != 0) return 1;
  const double limit = factor * dvfBoxDiagonal(box);

  dvfHoleMarks marks;
  dvfForEachContainer(node->shape, [&](const dvfContainer* container) {
    for (const dglFace* face = container->faces; face; face = face->next) {
      if (!face->loops || !face->loops->next) continue;
      for (dglLoop* loop = face->loops; loop; loop = loop->next) {
        if (loop->type == DGL_LOOP_INNER && isSmaller(loop, limit)) markHole(loop, &marks);
      }
    }
  });
  *faceCount = static_cast<int32_t>(marks.faces.size());
  const auto loopCount = static_cast<int32_t>(marks.loops.size());
  for (dglLoop* loop : marks.loops) dglLoopDelete(loop);
  for (dglFace* face : marks.faces) dglFaceDelete(face);
  dpgMonitor(dvfModule, DVF_MONITOR_OUTPUT, "Number of faces-loops removed for [%s] - [%d] [%d] \n",
             node->name ? node->name : "", *faceCount, loopCount);
  return 1;
}

// ---- New triangles

namespace {

// Returns the last mesh group with texture coordinates, or null if there is none. Searches only the
// level of detail that is shown from the distance `distance` of the viewer on, or all levels if
// `distance` is kLodEvery.
const dotGroup* texturedGroup(const dotLodSet* set, float distance) {
  const dotGroup* found = nullptr;
  for (const dotLod* lod = set->lods; lod; lod = lod->next) {
    if (distance != kLodEvery && lod->nearDist != distance) continue;
    for (const dotGroup* group = lod->groups; group; group = group->next) {
      if (group->kind & DOT_VERTEX_UV) found = group;
    }
  }
  return found;
}

}  // namespace

int dvfAssemblyRetessellateFaces(dvfFile* file, dvfAssembly* node, uint32_t keep,
                                 int32_t* faceCount) {
  if ((file->toleranceFlags & DVF_TOLERANCE_RELATIVE) && !(file->stateFlags & DVF_STATE_SIZE_SET)) {
    dvfAssemblyComputeModelSize(file, node);
  }
  *faceCount = 0;
  const uint32_t mode = keep ^ DGL_TESSELLATE_FACETS;
  if (!node->shape || !mode) return 0;
  dotOctree* octree = node->shape->octree;
  const float first = dotOctreeGetFirstLodDistance(octree);
  // All faces are checked before the first is tessellated, because a check can split an edge that a
  // neighbour face shares.
  std::vector<dglFace*> faces;
  dvfForEachContainer(node->shape, [&](const dvfContainer* container) {
    for (dglFace* face = container->faces; face; face = face->next) {
      if (face->surface && dglFaceCheck(face, file->limits) >= 0) faces.push_back(face);
    }
  });
  int failures = 0;
  for (dglFace* face : faces) {
    dotLodSet* old = std::exchange(face->tessellation, nullptr);
    const bool hadTriangles = old != nullptr;
    const dotGroup* textured = old ? texturedGroup(old, first) : nullptr;
    if (!textured) dotLodSetDelete(std::exchange(old, nullptr));
    if (dglFaceGetTessellation(octree, face, file->limits, mode)) {
      ++*faceCount;
      if (textured) dotGroupTransferTexCoords(octree, textured, face->tessellation->lods->groups);
    } else {
      failures += hadTriangles;
    }
    dotLodSetDelete(old);
    if (file->outputFlags & DVF_OUTPUT_ANALYTICAL) {
      dglFaceSetSurfacePSRange(face, file->limits.tolerance);
    }
  }
  return failures;
}

// ---- Boxes and points

namespace {

// Returns an appearance with the colour that the recipe sets, such as "255,128,0", or null if it
// sets none.
dappAppearance* boxAppearance(const dvfFile* file) {
  const char* text = drcpFileGetString(file->recipe->adapter, "bBoxColor", "");
  float colour[3];
  for (int i = 0; i < 3; i++) {
    char* end;
    colour[i] = static_cast<float>(strtol(text, &end, 10)) / 255;
    if (end == text || *end != (i < 2 ? ',' : '\0')) return nullptr;
    text = end + 1;
  }
  return dappFileGetColourAppearance(file->appearances, colour);
}

bool getBox(const dvfAssembly* node, double box[6]) {
  if (node->shape && dvfShapeGetBox(node->shape, DVF_BOX_CONICS | DVF_BOX_ANNOTATIONS, box) == 0) {
    return true;
  }
  std::copy_n(node->boundingBox, 6, box);
  return box[0] <= box[3];
}

void replaceShape(dvfAssembly* node) {
  std::vector<dvfCopyright*> notices;
  if (node->shape) {
    for (const dvfCopyright* notice = node->shape->copyrights; notice; notice = notice->next) {
      if (notice->text) notices.push_back(dvfCopyrightCopy(notice));
    }
    dvfAssemblyDeleteShape(node);
  }
  dvfAssemblyCreateShape(node);
  for (auto notice = notices.rbegin(); notice != notices.rend(); notice++) {
    dvfShapeAddCopyright(node->shape, *notice);
  }
}

}  // namespace

int dvfAssemblyAddCentrePoint(dvfFile* file, dvfAssembly* node, const double minimum[3],
                              const double maximum[3], bool annotate, dappAppearance* appearance) {
  double centre[3];
  for (int i = 0; i < 3; i++) centre[i] = (minimum[i] + maximum[i]) / 2;
  dvfPoint* point = dvfPointCreate(centre);
  point->flags |= DGL_PASS_UNITS;
  dvfAssemblyAddPoint(file, node, point);
  if (appearance) point->appearance = appearance;
  if (!annotate) return 1;

  dvfMarkup* label = dvfAnnotationCreate();
  dvfAnnotationSetName(label, node->name);
  std::copy_n(centre, 3, label->point);
  constexpr uint32_t kAnchor = 2;  // left column, middle row: see dvfMarkupText::anchor
  label->kind = DVF_MARKUP_POINT_LABEL | DVF_MARKUP_HAS_POINT | kAnchor << DVF_MARKUP_ANCHOR_SHIFT |
                DGL_PASS_UNITS;
  dvfAssemblyAddAnnotation(file, node, label);
  return 1;
}

int dvfAssemblyAddPlaneFace(dvfFile* file, dvfAssembly* node, const double origin[3],
                            const double first[3], const double second[3]) {
  double u[3], v[3];
  (dmdVector(first) - dmdVector(origin)).store(u);
  (dmdVector(second) - dmdVector(origin)).store(v);
  dglSurface* surface = dglSurfaceCreatePlane(origin, u, v, nullptr);
  surface->flags |= DGL_PASS_UNITS;
  dvfAssemblyAddFaceWithLoops(file, node, surface, nullptr);
  return 1;
}

int dvfAssemblyReplaceByBox(dvfFile* file, dvfAssembly* node, uint32_t mode) {
  double box[6];
  if (!getBox(node, box)) return 0;
  replaceShape(node);
  dappAppearance* appearance = boxAppearance(file);
  if (!(mode & DVF_REPLACE_BY_BOX)) {
    return dvfAssemblyAddCentrePoint(file, node, box, box + 3, mode & DVF_REPLACE_BY_LABEL,
                                     appearance);
  }
  dappAppearance* const current = file->context.appearance;
  if (appearance) file->context.appearance = appearance;
  // Three corners of each side of the box. Bit 0 of a corner number is set for the maximum x, bit 1
  // for y, bit 2 for z. The normals point outwards.
  static constexpr int kFaces[6][3] = {{4, 0, 5}, {6, 7, 2}, {0, 2, 1},
                                       {4, 5, 6}, {5, 1, 7}, {4, 6, 0}};
  for (const auto& face : kFaces) {
    double corners[3][3];
    for (int i = 0; i < 3; i++) {
      for (int axis = 0; axis < 3; axis++) {
        corners[i][axis] = box[face[i] >> axis & 1 ? axis + 3 : axis];
      }
    }
    dvfAssemblyAddPlaneFace(file, node, corners[0], corners[1], corners[2]);
  }
  file->context.appearance = current;
  return 1;
}
