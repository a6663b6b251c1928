// Tests of exact geometry in shape files.
#include <gtest/gtest.h>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/test_surfaces.h"
#include "geometry/dgl/transform.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/test_bare_file.h"
#include "writers/ol/context.h"
#include "writers/ol/writer.h"

namespace {

constexpr double kOrigin[3] = {0, 0, 0}, kX[3] = {1, 0, 0}, kY[3] = {0, 1, 0}, kZ[3] = {0, 0, 1};

// A node with two faces, each of them bounded by all sides of its surface: a cylinder, and a
// straight wall above a line.
struct OlGeometry : testing::Test, dvfTestBareFile {
  OlGeometry() {
    file.outputFlags = DVF_OUTPUT_ANALYTICAL;
    file.optionFlags = DVF_OPTION_HOST_EDGES;
    node = dvfAssemblyCreate();
    dvfAssemblySetShapeFileName(node, "exact.???");
    dvfBody* body = dvfShapeFindBody(dvfAssemblyCreateShape(node), DVF_BODY_SOLID, 0, nullptr);
    container = dvfBodyLodGetContainer(dvfBodyGetLod(body, 0), 0);
    wall = addFace(dglSurfaceCreateExtrusion(dglCurveCreateLine(kOrigin, kX), kZ, 1));
    cylinder = addFace(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 1, 1));
  }
  ~OlGeometry() override { dvfAssemblyDelete(node); }

  dglFace* addFace(dglSurface* surface) {
    dglFace* face = wholeFace(surface);
    dvfContainerAddFace(container, face);
    return face;
  }
  std::string written() {
    EXPECT_EQ(dvfOlWriteV8(&file, node), 0);
    return folder.read("exact.ol");
  }

  dvfAssembly* node;
  dvfContainer* container;
  dglFace* cylinder;
  dglFace* wall;
};

int countOf(const std::string& text, const std::string& part) {
  int count = 0;
  for (size_t at = text.find(part); at != std::string::npos; at = text.find(part, at + 1)) count++;
  return count;
}

TEST_F(OlGeometry, TheModelStaysAsItWas) {
  const dglEdge* first = wall->loops->edges;
  const std::string once = written();
  EXPECT_EQ(written(), once);
  EXPECT_EQ(wall->surface->type, DGL_SURFACE_EXTRUSION);
  EXPECT_EQ(cylinder->secondarySurface, nullptr);
  EXPECT_EQ(wall->loops->edges, first);
  EXPECT_EQ(first->secondaryPSCurve, nullptr);
  EXPECT_TRUE(dglCurveIsForward(first->primaryPSCurve));
}

// Swept surfaces are replaced by NURB surfaces; other surfaces get an additional one.
TEST_F(OlGeometry, SurfacesInTheFormsThatTheRecipeWants) {
  file.outputFlags |= DVF_OUTPUT_ASCII_OL;
  const std::string text = written();
  EXPECT_EQ(countOf(text, "primary { nurb }\n    surfaceFlag"), 1);
  EXPECT_EQ(countOf(text, "primary { extrude }"), 0);
  EXPECT_EQ(countOf(text, "primary { cylinder }"), 1);
  EXPECT_EQ(countOf(text, "secondary { nurb }"), 1);
  EXPECT_EQ(countOf(text, "outerLoop { -2 }"), 2);
  // Both sides of a seam share one edge.
  EXPECT_EQ(countOf(text, " edge ("), 4 + 3);
  EXPECT_EQ(countOf(text, " coedge {"), 8);
}

// Readers let the normal of a sphere point away from its centre, whatever its axes are.
TEST_F(OlGeometry, AMirroredSphereIsMarked) {
  const double centre[3] = {1, 2, 3}, x[3] = {1, 0, 0}, y[3] = {0, 1, 0}, z[3] = {0, 0, 1};
  const double mirror[16] = {-1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
  dglSurface* sphere = dglSurfaceCreateSphere(centre, x, y, z, 2);
  EXPECT_FALSE(ol::surfaceForm(nullptr, sphere).flags & ol::SurfaceForm::TURNED);
  dglSurfaceTransform(sphere, mirror, 0);
  EXPECT_TRUE(ol::surfaceForm(nullptr, sphere).flags & ol::SurfaceForm::TURNED);
  dglSurfaceRelease(sphere);
}

// Edges that belong to the wireframe are numbered there, before the edges of the loops.
TEST_F(OlGeometry, WireframesShareTheEdgesOfFaces) {
  file.outputFlags |= DVF_OUTPUT_ASCII_OL;
  file.optionFlags |= DVF_OPTION_DOUBLE_PRECISION;
  dglEdgeListAddFaceEdges(dvfContainerGetEdgeList(container), wall);
  const std::string text = written();
  const size_t wireframes = text.find("sectionNumber { 2 }"),
               exact = text.find("sectionNumber { 4 }");
  ASSERT_LT(wireframes, exact);
  ASSERT_NE(exact, std::string::npos);
  EXPECT_EQ(countOf(text.substr(wireframes, exact - wireframes), "curveRange {"), 4);
  EXPECT_EQ(countOf(text.substr(exact), "curveRangeDouble {"), 3);
}

}  // namespace
