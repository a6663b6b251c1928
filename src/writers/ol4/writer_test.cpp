/*
 * Runs the writer on a small product and compares the file it leaves with expected text or bytes.
 * The fixture supplies one red triangle on a layer, and a test adds materials, surfaces or curves
 * before writing. Most tests use the text form and cut out the part between two keywords, so they
 * also depend on the order of the records.
 */
#include "writers/ol4/writer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>

#include "foundation/dpg/string_table.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/surface.h"
#include "writers/test_bytes.h"
#include "writers/test_product.h"

namespace {

constexpr double kOrigin[3] = {0, 0, 0}, kX[3] = {1, 0, 0}, kY[3] = {0, 1, 0}, kZ[3] = {0, 0, 1};

// A red triangle in a quilt, on the layer "top view".
struct Ol4 : testing::Test, TestShape {
  // The space in the name lets the tests see that it is written as an underscore.
  Ol4() { dpgAttrListAddValue(&face->attributes, dpgLayerKey, dpgStringShare("top view")); }

  // Leaves the flag for text set, so a test that wants the binary form afterwards must clear it.
  std::string writeText() {
    file->outputFlags |= DVF_OUTPUT_ASCII_OL;
    EXPECT_EQ(dvfOlWriteV4(file.get(), node), 0);
    return file.read("out/frame.ol");
  }

  dglFace* face = addRedTriangle();
};

// Materials whose light isn't that of a plain colour, as the host gives them to parts.
TEST_F(Ol4, FacesHaveTheColourThatTheHostShows) {
  // Each ambient value is half the diffuse one, so the written colour reveals which of the two was
  // chosen.
  dappMaterial* material = face->appearance->material;
  const float ambient[3] = {0.4f, 0.3f, 0.2f}, diffuse[3] = {0.8f, 0.6f, 0.4f};
  std::copy_n(ambient, 3, material->ambient);
  std::copy_n(diffuse, 3, material->diffuse);
  EXPECT_THAT(writeText(), testing::HasSubstr("color 0.800000 0.600000 0.400000"));
}

TEST_F(Ol4, Triangles) {
  EXPECT_EQ(writeText(), R"(Measure_Unit M
LAYERDEF top_view
Quilt
color 1.000000 0.000000 0.000000
FaceSet
LAYERINDEX 0
Vertex_Array
 Size 3
 0.000000 0.000000 0.000000
 1.000000 0.000000 0.000000
 0.000000 2.000000 0.000000
Normal_Array
 Size 3
 0.000000 0.000000 1.000000
 0.000000 0.000000 1.000000
 0.000000 0.000000 1.000000
Polygon_Array
 Size 1
 0 2 1
EndFaceSet
EndQuilt
)");
  file->outputFlags &= ~DVF_OUTPUT_ASCII_OL;
  ASSERT_EQ(dvfOlWriteV4(file.get(), node), 0);
  const std::string bytes = inflated(file.read("out/frame.ol"));
  // The bytes are the mark 0xFF, Measure_Unit (0x13 is 19) with 4, and LAYERDEF (0x3C is 60) with
  // 9, the length of "top_view" and its final zero: 1 + 1 + 4 + 1 + 4 = 11. The explicit length is
  // needed because the literal contains zero bytes.
  EXPECT_EQ(bytes.substr(0, 11), std::string("\xFF\x13\4\0\0\0\x3C\x09\0\0\0", 11));
}

// A cone and an arc whose lengths were converted from millimetres to metres.
TEST_F(Ol4, ExactGeometry) {
  // The range of v ends at 4 here but at 2 in the expected text, so a range isn't simply copied.
  // The expected half angle, 0.785398, is 45 degrees in radians.
  dglSurface* cone = dglSurfaceCreateCone(kOrigin, kX, nullptr, kZ, 0.5, 0.5, 2, 3);
  double u[] = {0, 1}, v[] = {0, 4};
  dglSurfaceSetRange(cone, u, v);
  dglFaceSetSurface(face, cone);
  dglFaceAddLoop(face, dglLoopCreate());
  face->defaultLoop = 1;
  dglCurve* arc = dglCurveCreateCircle(kOrigin, kX, kY, nullptr, 2);
  const double range[] = {0, 3};
  dglCurveCalculateInfo(arc, range);
  dglCurveFlipSense(arc);
  dvfAssemblyAddCurve(file.get(), node, dglMSCurveCreate(arc));
  const std::string text = writeText();
  // The part reaches up to the triangles, so this also checks that no Nurb_Surface follows the
  // cone.
  EXPECT_EQ(text.substr(text.find("Cone"), text.find("FaceSet") - text.find("Cone")), R"(Cone
 0.000000 0.000000 1.000000
 1.000000 0.000000 0.000000
 0.000000 0.000000 0.000000
 1.000000 0.785398
 Direction 1
 UVmin 0.000000 0.000000
 UVmax 1.000000 2.000000
EndCone
)");
  // The arc has radius 2 and runs from 0 to 3, so it ends at 2 cos 3 = -1.979985 and 2 sin 3 =
  // 0.282240. Although its sense was flipped, direction 1 and the original order of the ends are
  // expected.
  EXPECT_EQ(text.substr(text.find("Arc")), R"(Arc
 1.000000 0.000000 0.000000
 0.000000 1.000000 0.000000
 0.000000 0.000000 0.000000
 0.000000 3.000000 2.000000
 Direction 1
 End1 2.000000 0.000000 0.000000
 End2 -1.979985 0.282240 0.000000
EndArc
EndQuilt
)");
}

// Readers expect as many curves as the size of the loop says, so each member of a composite counts.
TEST_F(Ol4, CompositeBordersStandPartByPart) {
  dglFaceSetSurface(face, dglSurfaceCreatePlane(kOrigin, kX, kY, kZ));
  dglCurve* sides[3];
  // The first corner is repeated at the end, so that side i always leads from corner i to corner i
  // + 1. The last side goes from (0, 2) by (0, -2) back to the start.
  const double corners[][3] = {{0, 0, 0}, {1, 0, 0}, {0, 2, 0}, {0, 0, 0}};
  for (int i = 0; i < 3; i++) {
    const double side[] = {corners[i + 1][0] - corners[i][0], corners[i + 1][1] - corners[i][1], 0};
    sides[i] = dglCurveCreateLine(corners[i], side);
  }
  dglLoop* loop = dglLoopCreate();
  dglLoopAddEdge(loop, dglEdgeCreate(nullptr, 1, dglCurveCreateComposite(3, sides)));
  dglFaceAddLoop(face, loop);
  const std::string text = writeText();
  // The loop has a single edge, but its composite has three members, so the size must be 3. The
  // search also finds the end of "OuterLoop2D".
  const size_t start = text.find("Loop2D\n Size 3\n");
  ASSERT_NE(start, std::string::npos) << text;
  size_t count = 0;
  // The line break in the pattern keeps "EndPS_Nurbc" from being counted.
  for (size_t at = start; (at = text.find("\nPS_Nurbc", at)) != std::string::npos; at++) count++;
  EXPECT_EQ(count, 3u) << text;
}

TEST_F(Ol4, AnEdgeWithoutACurveIsWrittenAsItsLines) {
  const double points[][3] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}};
  dglMSCurve* edge = dglMSCurveCreate(dglCurveCreatePolyline(3, points));
  // The lines must be built while the curve still exists. Afterwards the exchange leaves a null
  // pointer in the edge, which makes the writer fall back to them.
  dglMSCurveBuildTessellation(node->shape->octree, nullptr, edge, file->limits);
  dglCurveRelease(std::exchange(edge->curve, nullptr));
  dvfAssemblyAddCurve(file.get(), node, edge);
  EXPECT_NE(writeText().find("Polyline\n Size 3\n"), std::string::npos) << writeText();
}

TEST_F(Ol4, AFullDiskFailsTheJob) { expectFailureOnAFullDisk(dvfOlWriteV4, "frame.ol"); }

}  // namespace
