/*
 * Checks computed mass properties against bodies with known area, volume and centre. Each test
 * puts a mesh into a fresh file through addMesh, lets the library compute, and reads the result
 * from the shape of the top node. Values that are already valid are kept between calls, so tests
 * that compute again for a changed model must set the switch massPropCalcForce.
 */
#include "structure/dvf/shapes/mass_properties.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "geometry/dgl/face.h"
#include "mesh/dot/test_surface.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_add.h"
#include "structure/dvf/shapes/shape_optimise.h"
#include "structure/dvf/test_file.h"

namespace {

constexpr double kPi = std::numbers::pi;

void addMesh(dvfTestFile& file, dvfBodyKind kind, const TestMesh& mesh) {
  file->context.bodyKind = kind;
  dglFace* face = dvfAssemblyAddFaceWithLoops(file.get(), file->top, nullptr, nullptr);
  // The face gets its own copy in the shape's octree, so a test can add the same mesh more than
  // once.
  face->tessellation = dotLodSetCopy(file->top->shape->octree, mesh.set, nullptr);
}

}  // namespace

TEST(dvfMassProps, OfABlockAreExact) {
  TestMesh mesh;
  addCube(&mesh, 2, true);
  dvfTestFile file;
  addMesh(file, DVF_BODY_SOLID, mesh);
  const dvfMassProperties& mass = file->top->shape->massProperties;
  dvfAssemblyCalcMassProps(file.get(), file->top);
  EXPECT_NEAR(mass.area, 6, 1e-9);
  EXPECT_NEAR(mass.volume, 1, 1e-9);
  EXPECT_THAT(mass.centre, testing::Each(testing::DoubleNear(0.5, 1e-9)));

  // A second block beside the first. The placement of its body turns x to y and y to -x, and moves
  // it up by 10.
  file->context.bodyId = 1;
  // The new body id, set above, keeps this mesh out of the first block's body, so that it can have
  // its own placement.
  addMesh(file, DVF_BODY_SOLID, mesh);
  const float matrix[16] = {0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 10, 1};
  // New bodies are put at the front of the list, so `bodies` is the second block here.
  std::copy_n(matrix, 16, file->top->shape->bodies->transform);
  file.set("adapter/massPropCalcForce", "1");
  dvfAssemblyCalcMassProps(file.get(), file->top);
  EXPECT_NEAR(mass.volume, 2, 1e-9);
  // The centre (0.5, 0.5, 0.5) of the second block moves to (-0.5, 0.5, 10.5). Both blocks have
  // volume 1, so the common centre is the mean of the two: (0, 0.5, 5.5).
  EXPECT_THAT(mass.centre, testing::Pointwise(testing::DoubleNear(1e-9), {0.0, 0.5, 5.5}));
}

TEST(dvfMassProps, NormalsMakeUpForTheChords) {
  TestMesh mesh;
  addSurface(&mesh, torus, 48, 24, true);
  // These are the exact values for a torus with radii 2 and 1: 4 pi^2 * 2 * 1 and 2 pi^2 * 2 *
  // 1^2.
  const double area = 8 * kPi * kPi, volume = 4 * kPi * kPi;
  double areaErrors[2], volumeErrors[2];
  for (const bool useNormals : {false, true}) {
    dvfTestFile file;
    file.set("adapter/massPropCalcUseNormals", useNormals ? "1" : "0");
    addMesh(file, DVF_BODY_SOLID, mesh);
    dvfAssemblyCalcMassProps(file.get(), file->top);
    const dvfMassProperties& mass = file->top->shape->massProperties;
    areaErrors[useNormals] = std::fabs(mass.area - area);
    volumeErrors[useNormals] = std::fabs(mass.volume - volume);
    EXPECT_THAT(mass.centre, testing::Each(testing::DoubleNear(0, 1e-9)));
  }
  // Index 0 holds the error of the flat triangles, index 1 the error with normals. The limits are
  // relative, so they don't depend on the size of the chord error itself.
  EXPECT_LT(areaErrors[1], areaErrors[0] / 3);
  EXPECT_LT(volumeErrors[1], volumeErrors[0] / 100);
}

TEST(dvfMassProps, KnownOnesStayAndOpenSurfacesHaveNoVolume) {
  TestMesh mesh;
  addSurface(&mesh, saddle, 8, 8, false);
  dvfTestFile file;
  addMesh(file, DVF_BODY_OTHER, mesh);
  dvfMassProperties* mass = &file->top->shape->massProperties;
  dvfAssemblyCalcMassProps(file.get(), file->top);
  // Without solids the flat area is 0 after the first pass, so volume and centre are given up
  // before the open surfaces are added.
  EXPECT_EQ(mass->valid, DVF_MASS_AREA);
  EXPECT_GT(mass->area, 4);

  // 7 is deliberately larger than the real area. It must survive a normal call, and a forced call
  // must replace it by the smaller measured value.
  mass->area = 7;
  dvfAssemblyCalcMassProps(file.get(), file->top);
  EXPECT_EQ(mass->area, 7);
  file.set("adapter/massPropCalcForce", "1");
  dvfAssemblyCalcMassProps(file.get(), file->top);
  EXPECT_LT(mass->area, 7);
}

// The recipe can show solids from both sides, or open surfaces from outside only.
TEST(dvfMassProps, DontDependOnTheSidesThatAreShown) {
  const struct {
    const char* name;
    dvfBodyKind kind;
    uint32_t sides;
    uint8_t valid;
  } cases[] = {
      {"solid from both sides", DVF_BODY_SOLID, DVF_OUTPUT_SIDED_2,
       DVF_MASS_AREA | DVF_MASS_VOLUME | DVF_MASS_CENTRE},
      {"surfaces from outside", DVF_BODY_OTHER, DVF_OUTPUT_SIDED_1, DVF_MASS_AREA},
  };
  TestMesh mesh;
  addCube(&mesh, 2, true);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    dvfTestFile file;
    file->outputFlags |= DVF_OUTPUT_MASS_PROPS | c.sides;
    addMesh(file, c.kind, mesh);
    // Nothing here calls dvfAssemblyCalcMassProps directly, so the valid flags come from the
    // optimiser.
    dvfShapeOptimise(file.get(), file->top);
    // Makes sure that the optimiser did change the kind of the body. The expected flags belong to
    // the kind it had before.
    EXPECT_NE(file->top->shape->bodies->kind, c.kind);
    EXPECT_EQ(file->top->shape->massProperties.valid, c.valid);
  }
}
