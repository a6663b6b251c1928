// Tests the tessellation of exact faces for output, and simplified forms of a shape.
#include "structure/dvf/assembly/simplify.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "foundation/dreg/registry.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/surface.h"
#include "mesh/dot/test_surface.h"
#include "mesh/dot/walk.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/file.h"
#include "structure/dvf/limits.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/datum.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_add.h"
#include "structure/dvf/shapes/shape_optimise.h"
#include "structure/dvf/shapes/texture_projection.h"
#include "structure/dvf/test_file.h"

namespace {

// Builds a plate with a hole from exact faces and checks what tessellation, hole removal,
// retessellation and replacement by a box or point make of it. Each test sets up its own `Plate`,
// because the calls change the shape in place. Results are mostly checked by geometry: areas,
// volumes and triangle sides that can be worked out by hand from the plate's measures. The faces
// start without triangles, so a test that needs some must first call dvfShapeOptimise or
// dvfAssemblyRetessellateFaces.
constexpr double kX[3] = {1, 0, 0}, kY[3] = {0, 1, 0}, kZ[3] = {0, 0, 1};

// The top and bottom of a plate of 4 x 4 x 1, and the wall of its hole with a radius of 0.5.
class Plate : public dvfTestFile {
 public:
  // The circle of the upper rim starts `turn` radians later than that of the lower rim.
  explicit Plate(double turn = 0) {
    // With the relative flag clear, dvfAssemblyRetessellateFaces computes no model size first.
    file->toleranceFlags = 0;
    dvfSetTolerance(&file->limits, 0.01);
    dvfSetMaxChordHeight(&file->limits, 0.01);
    dglMSCurve* rims[2];
    dglLoop* ways[2];  // rims of the hole, as loops of the wall
    for (int end = 0; end < 2; end++) {
      const double centre[3] = {0, 0, double(end)};
      const double c = std::cos(end * turn), s = std::sin(end * turn);
      const double start[3] = {c, s, 0}, quarter[3] = {-s, c, 0};
      // Wall and plane must use this same curve object. The walk through a hole crosses from one
      // face to the next by the two edges of a shared curve.
      rims[end] = dglMSCurveCreate(dglCurveCreateCircle(centre, start, quarter, kZ, 0.5));
      ways[end] = dglLoopCreate();
      dglLoopAddEdge(ways[end], dglEdgeCreate(rims[end], end, nullptr));
    }
    ways[0]->next = ways[1];
    const double origin[3] = {0, 0, 0};
    wall = dvfAssemblyAddFaceWithLoops(
        file, file->top, dglSurfaceCreateCylinder(origin, kX, kY, kZ, 0.5, 1), ways[0]);

    for (int end = 0; end < 2; end++) {
      // The first corner is repeated at the end, so that side `i` can run from corner `i` to `i +
      // 1` without wrapping round.
      const double corners[5][3] = {{-2, -2, double(end)},
                                    {2, -2, double(end)},
                                    {2, 2, double(end)},
                                    {-2, 2, double(end)},
                                    {-2, -2, double(end)}};
      dglLoop* outer = dglLoopCreate();
      outer->type = DGL_LOOP_OUTER;
      for (int i = 0; i < 4; i++) {
        double direction[3];
        (dmdVector(corners[i + 1]) - dmdVector(corners[i])).store(direction);
        dglMSCurve* edge = dglMSCurveCreate(dglCurveCreateLine(corners[i], direction));
        dglLoopAddEdge(outer, dglEdgeCreate(edge, 1, nullptr));
      }
      outer->next = dglLoopCreate();
      // The walk stops at loops of this type, so it marks the rim but not the plane around it.
      outer->next->type = DGL_LOOP_INNER;
      dglLoopAddEdge(outer->next, dglEdgeCreate(rims[end], 0, nullptr));
      ends[end] = dvfAssemblyAddFaceWithLoops(
          file, file->top, dglSurfaceCreatePlane(corners[0], kX, kY, nullptr), outer);
    }
  }

  // The shape owns these faces. Once the hole has been removed, `wall` points to a deleted face,
  // while `ends` stay valid.
  dglFace* wall;
  dglFace* ends[2];
};

}  // namespace

TEST(dvfShapeOptimise, DividesExactFaces) {
  for (const bool keepExact : {false, true}) {
    Plate file;
    if (keepExact) file->outputFlags |= DVF_OUTPUT_ANALYTICAL;
    // This plane has an empty loop, so no triangles can be made for it. It is the one failure in
    // the message expected below.
    dglFace* lost = dvfAssemblyAddFaceWithLoops(
        file.get(), file->top, dglSurfaceCreatePlane(nullptr, kX, kY, nullptr), dglLoopCreate());
    ASSERT_TRUE(lost->surface);
    testing::internal::CaptureStderr();
    dvfShapeOptimise(file.get(), file->top);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("into triangles: 1\n"));

    double area = 0;
    for (const auto& [a, b, c] : patchOf(file->top->shape->octree)) {
      area += length(cross(b - a, c - a)) / 2;
    }
    // Each plane has 4 * 4 minus the hole's pi * 0.5², and the wall has 2 * pi * 0.5 * 1 = pi,
    // about 33.57 in all. Flat triangles cut the curves short, hence the wide tolerance.
    EXPECT_NEAR(area, 2 * (16 - std::numbers::pi / 4) + std::numbers::pi, 0.05);
    EXPECT_EQ(file.wall->surface != nullptr, keepExact);
    EXPECT_EQ(file.wall->loops != nullptr, keepExact);
  }
}

TEST(dvfSimplify, RemovesSmallHolesWithTheirWalls) {
  for (const bool isSmall : {false, true}) {
    Plate file;
    int32_t count;
    // The plate's box has a diagonal of sqrt(16 + 16 + 1) = 5.74, so the limits are 1.44 and 0.57.
    // The full box round a rim is 1 x 1 with a diagonal of 1.41, which is between them.
    EXPECT_EQ(dvfAssemblyRemoveSmallFeatures(file->top, isSmall ? 0.25 : 0.1, &count), 1);
    // Only the wall counts as a removed face. The planes just lose their inner loops.
    EXPECT_EQ(count, isSmall);
    for (const dglFace* end : file.ends) EXPECT_EQ(!end->loops->next, isSmall);
    const dvfContainer* container = dvfAssemblyGetCurrentContainer(file.get(), file->top);
    EXPECT_EQ(!container->faces->next->next, isSmall);
  }
  Plate file;
  dvfHoleMarks marks;
  // Starting at the wall, the walk reaches both rims and then finds only the wall again beyond
  // them.
  dvfFaceWalkHole(file.wall, &marks);
  EXPECT_THAT(marks.faces, testing::ElementsAre(file.wall));
  EXPECT_EQ(marks.loops.size(), 2u);
}

TEST(dvfSimplify, NewTrianglesKeepTheTexture) {
  Plate file;
  int32_t count;
  EXPECT_EQ(dvfAssemblyRetessellateFaces(file.get(), file->top, 0, &count), 0);
  EXPECT_EQ(count, 3);
  dotOctree* octree = file->top->shape->octree;
  const uint32_t coarse = dotOctreeCountTriangles(octree, 0);

  file.set("texture/type", "4");
  file.set("texture/axes", "Y,X");
  file.set("texture/origin", "1");
  file.set("texture/transx", "0.5");
  file.set("texture/size", "2");
  file.set("texture/unitu", "2");
  const dregNode* settings = dregNodeGetCreateChildFromName(file->recipe->root, "texture", false);
  // Only the coarse triangles of the upper plane get coordinates here. Those of the finer
  // triangles must come from the transfer during retessellation.
  dvfTextureProjectionRead(settings, octree, file.ends[1]->tessellation->lods->groups);

  // The number of segments round a circle grows with the square root of the precision: for a
  // radius of 0.5, from about 16 to about 50.
  dvfSetMaxChordHeight(&file->limits, 0.001);
  // A `keep` of 1 cancels the facet bit, so the call returns before it touches a face.
  EXPECT_EQ(dvfAssemblyRetessellateFaces(file.get(), file->top, 1, &count), 0);
  EXPECT_EQ(count, 0);
  EXPECT_EQ(dvfAssemblyRetessellateFaces(file.get(), file->top, 0, &count), 0);
  EXPECT_GT(dotOctreeCountTriangles(octree, 0), 2 * coarse);
  for (const dotTriangle* t = file.ends[1]->tessellation->lods->groups->triangles; t; t = t->next) {
    for (const dotVertex* corner : t->corners) {
      ASSERT_TRUE(corner->format & DOT_VERTEX_UV);
      // The projection is linear, so the formula holds at new vertices too: x = 2, y = -2 gives
      // (-1, 1.5).
      EXPECT_NEAR(corner->uv[0], corner->coord->pos[1] / 2, 1e-3);
      EXPECT_NEAR(corner->uv[1], corner->coord->pos[0] - 0.5, 1e-3);
    }
  }
}

// The wall is cut open from the start of one rim to a point of the other rim. That point splits the
// rim's edge, so the neighbouring plane must have it too before it is tessellated.
TEST(dvfSimplify, NewTrianglesOfNeighboursMeet) {
  Plate file(1);
  int32_t count;
  EXPECT_EQ(dvfAssemblyRetessellateFaces(file.get(), file->top, 0, &count), 0);
  std::vector<std::array<dmdVector, 2>> sides;  // edges round the hole and in its wall
  for (const auto& corners : patchOf(file->top->shape->octree)) {
    for (int i = 0; i < 3; i++) {
      const dmdVector from = corners[i], to = corners[(i + 1) % 3];
      // The hole's radius is 0.5 and the plate's corners are 2.83 from the axis, so this keeps the
      // sides on the rims and in the wall.
      if (std::hypot(from.x, from.y) < 0.6 && std::hypot(to.x, to.y) < 0.6) {
        sides.push_back({from, to});
      }
    }
  }
  // Guards against a loop below that passes because it has nothing to check.
  ASSERT_GT(sides.size(), 60u);
  for (const auto& [from, to] : sides) {
    int shared = 0;
    for (const auto& [a, b] : sides) {
      // Neighbouring triangles may run along their common side in opposite directions, so both are
      // compared.
      shared +=
          length(a - from) + length(b - to) < 1e-6 || length(a - to) + length(b - from) < 1e-6;
    }
    // A side matches itself and the same side of one neighbour. A gap or an unmatched rim point
    // would give 1.
    EXPECT_EQ(shared, 2);
  }
}

TEST(dvfSimplify, ABoxTakesThePlaceOfAShape) {
  Plate file;
  file->unitFlags |= DVF_UNIT_SCALED;  // the shape is already in the units of the file
  file->scale = 0.001;
  file.set("adapter/bBoxColor", "0,51,255");
  dvfCopyright* notice = dvfCopyrightCreate();
  dvfCopyrightSetText(notice, "ours");
  dvfShapeAddCopyright(file->top->shape, notice);
  EXPECT_EQ(dvfAssemblyReplaceByBox(file.get(), file->top, DVF_REPLACE_BY_BOX), 1);
  // The notice is a copy made before the old shape was deleted, so it is read from the new shape
  // and not through `notice`.
  EXPECT_STREQ(file->top->shape->copyrights->text, "ours");
  // The box colour is set in the context only while the sides are added.
  EXPECT_FALSE(file->context.appearance);

  dvfShapeOptimise(file.get(), file->top);
  // 4 * 4 * 1: scaling the box again by 0.001 would give 1.6e-8.
  EXPECT_NEAR(volumeOf(file->top->shape->octree), 16, 1e-6);
  const dglFace* face = file->top->shape->bodies->lods->containers->faces;
  // Green is 51 / 255 = 0.2.
  EXPECT_FLOAT_EQ(face->appearance->material->ambient[1], 0.2f);
}

TEST(dvfSimplify, APointTakesThePlaceOfAShape) {
  for (const uint32_t mode : {DVF_REPLACE_BY_POINT, DVF_REPLACE_BY_LABEL}) {
    Plate file;
    dvfAssemblySetName(file->top, "plate");
    EXPECT_EQ(dvfAssemblyReplaceByBox(file.get(), file->top, mode), 1);
    const dvfContainer* container = file->top->shape->bodies->lods->containers;
    EXPECT_FALSE(container->faces);
    // The middle of the box from (-2, -2, 0) to (2, 2, 1). The label mode adds this point as well.
    EXPECT_THAT(container->points->point, testing::ElementsAre(0, 0, 0.5));
    ASSERT_EQ(container->annotations != nullptr, mode == DVF_REPLACE_BY_LABEL);
    if (container->annotations) { EXPECT_STREQ(container->annotations->name, "plate"); }
  }
  dvfTestFile empty;
  // Without a shape or a valid bounding box, the call fails before it would create a new shape.
  EXPECT_EQ(dvfAssemblyReplaceByBox(empty.get(), empty->top, DVF_REPLACE_BY_POINT), 0);
  EXPECT_FALSE(empty->top->shape);
}
