// Writes exact faces, reads them back and compares them with the mathematics of their surfaces.
#include <gtest/gtest.h>

#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/test_surfaces.h"
#include "geometry/dgl/transform.h"
#include "readers/ol/reader.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/test_bare_file.h"
#include "writers/ol/writer.h"

namespace {

// Negates x. The determinant is -1, so this changes handedness, which no rotation can do.
constexpr double kMirror[16] = {-1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

// Holds the written part and the part read back side by side, so that a test can compare them.
// start() and readBack() overwrite these pointers, so a test that loops must delete the old parts
// first.
struct OlReadGeometry : testing::Test, dvfTestBareFile {
  ~OlReadGeometry() override {
    // A failed ASSERT leaves a test early; the parts it still holds are deleted here.
    if (written) dvfAssemblyDelete(written);
    if (read) dvfAssemblyDelete(read);
  }

  // Follows the first child at each step without a test for null, so the part must have a shape, a
  // body, a level of detail and a container. The result is null when the container has no face.
  static dglFace* firstFace(dvfAssembly* node) {
    return node->shape->bodies->lods->containers->faces;
  }

  // Returns the face of a new part. It covers the whole surface.
  dglFace* start(dglSurface* surface) {
    written = dvfAssemblyCreate();
    dvfAssemblySetShapeFileName(written, "exact.ol");
    dvfBody* body = dvfShapeFindBody(dvfAssemblyCreateShape(written), DVF_BODY_SOLID, 0, nullptr);
    dglFace* face = wholeFace(surface);
    dvfContainerAddFace(dvfBodyLodGetContainer(dvfBodyGetLod(body, 0), 0), face);
    return face;
  }

  // Writes the part and reads it again. Returns its face, or null on failure.
  dglFace* readBack() {
    EXPECT_EQ(dvfOlWriteV8(&file, written), 0);
    // Set after writing, so that it affects only the reading. It stays set, so a test that writes
    // again must assign the flags anew.
    file.outputFlags |= DVF_OUTPUT_ANALYTICAL;
    read = dvfAssemblyCreate();
    EXPECT_EQ(dol6ReadShapeFile(&file, read, (folder.path + "exact.ol").c_str(), 8), 0);
    return read->shape ? firstFace(read) : nullptr;
  }

  dvfAssembly* written = nullptr;
  dvfAssembly* read = nullptr;
};

// Twice the area that the loop encloses in the parameter plane; positive for counter-clockwise.
double turnOf(const dglLoop* loop) {
  // Each side counts as the straight line between its ends. The unit square (0, 0), (1, 0), (1,
  // 1), (0, 1) gives 0 + 1 + 1 + 0 = 2.
  double area = 0;
  for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
    const dglCurve* trim = edge->primaryPSCurve;
    const dmdVector a = at(trim, trim->range[0]), b = at(trim, trim->range[1]);
    area += a.x * b.y - b.x * a.y;
  }
  return area;
}

// Tries 2001 evenly spaced parameters, both ends included. Apart from rounding, the result can
// exceed the true distance but not fall below it, so limits need some slack.
double distanceTo(const dglCurve* curve, const dmdVector& point) {
  constexpr int kSteps = 2000;
  double nearest = INFINITY;
  for (int i = 0; i <= kSteps; i++) {
    const double t = curve->range[0] + i * (curve->range[1] - curve->range[0]) / kSteps;
    nearest = std::min(nearest, length(at(curve, t) - point));
  }
  return nearest;
}

// Compares positions, normals and ranges of two surfaces.
void expectSameSurface(const dglSurface* found, const dglSurface* expected, double tolerance) {
  constexpr int kSteps = 7;
  ASSERT_EQ(found->type, expected->type);
  EXPECT_EQ(dglSurfaceIsForward(found), dglSurfaceIsForward(expected));
  const double *u = expected->rangeU, *v = expected->rangeV;
  for (int i = 0; i <= kSteps; i++) {
    for (int j = 0; j <= kSteps; j++) {
      // Both surfaces are evaluated at the same parameters, so the right shape with shifted or
      // reversed parameters fails too. Steps 0 to 7 include both borders.
      const double s = u[0] + i * (u[1] - u[0]) / kSteps, t = v[0] + j * (v[1] - v[0]) / kSteps;
      expectNear(at(found, s, t), at(expected, s, t), tolerance);
      expectNear(normalAt(found, s, t), normalAt(expected, s, t), 10 * tolerance);
    }
  }
  for (int end = 0; end < 2; end++) {
    EXPECT_NEAR(found->rangeU[end], u[end], tolerance);
    EXPECT_NEAR(found->rangeV[end], v[end], tolerance);
  }
}

// Expects each side of the face to follow its edge and to end where the next side starts.
void expectLoopOnEdges(const dglFace* face, double tolerance) {
  // Maps a share of a side, 0 at its start and 1 at its end, through the parameter plane into
  // space. Comparing in space lets sides meet at a seam, where one point has two pairs of
  // parameters.
  const auto onSurface = [&](const dglEdge* edge, double share) {
    const double* range = edge->primaryPSCurve->range;
    const dmdVector uv = at(edge->primaryPSCurve, range[0] + share * (range[1] - range[0]));
    return at(face->surface, uv.x, uv.y);
  };
  for (const dglEdge* edge = face->loops->edges; edge; edge = edge->next) {
    ASSERT_TRUE(edge->primaryPSCurve);
    // The last side is followed by the first, so the loop must close.
    const dglEdge* next = edge->next ? edge->next : face->loops->edges;
    expectNear(onSurface(next, 0), onSurface(edge, 1), tolerance);
    if (!edge->edge) continue;  // a pole has no edge
    const dglCurve* curve = edge->edge->curve;
    ASSERT_TRUE(curve);
    // The sense picks the end of the edge where the side starts: range[0] when it is 1, range[1]
    // when it is 0. The next line takes the opposite end.
    expectNear(at(curve, curve->range[!edge->edgeSense]), onSurface(edge, 0), tolerance);
    expectNear(at(curve, curve->range[edge->edgeSense]), onSurface(edge, 1), tolerance);
    // distanceTo() tries only some points
    EXPECT_LT(distanceTo(curve, onSurface(edge, 0.3)), 0.02);
  }
}

TEST_F(OlReadGeometry, EveryKindOfSurface) {
  Random random(19);
  for (const dglSurfaceType type : kSurfaceTypes) {
    for (int form = 0; form < 8; form++) {
      SCOPED_TRACE("type " + std::to_string(type) + ", form " + std::to_string(form));
      // Bits 0, 1 and 2 choose double precision, mirroring and a flipped sense, so eight forms
      // cover all combinations; form 5 is double and flipped. Text is tried only in form 0, where
      // the other three are off.
      const bool text = form == 0, doubles = form & 1, mirrored = form & 2, backward = form & 4;
      dglSurface* surface = randomSurface(random, type).release();
      if (mirrored) dglSurfaceTransform(surface, kMirror, 0);
      if (backward) dglSurfaceFlipSense(surface);
      file.optionFlags = doubles * DVF_OPTION_DOUBLE_PRECISION;
      file.outputFlags = text * DVF_OUTPUT_ASCII_OL;
      const double tolerance = text ? 1e-4 : doubles ? 1e-9 : 1e-5;

      const dglFace* expected = start(surface);
      const dglFace* found = readBack();
      ASSERT_TRUE(found && found->surface && found->loops);
      expectSameSurface(found->surface, expected->surface, tolerance);
      expectLoopOnEdges(found, tolerance);
      // Only the signs are compared: the border must run the same way round as in the written
      // face.
      EXPECT_EQ(turnOf(found->loops) > 0, turnOf(expected->loops) > 0);
      EXPECT_EQ(found->loops->type, DGL_LOOP_OUTER);
      // The null pointers keep the destructor from deleting these parts again after the last
      // round.
      dvfAssemblyDelete(std::exchange(written, nullptr));
      dvfAssemblyDelete(std::exchange(read, nullptr));
    }
  }
}

// ---- Surfaces whose parameters run another way in the file

std::string pair(const dmdVector& uv) { return std::to_string(uv.x) + ", " + std::to_string(uv.y); }

// Returns a file with one face. `corners` are in the parameters of the file.
std::string faceFile(const std::string& fields, const dmdVector (&corners)[4]) {
  std::string trims, coedges;
  for (int i = 0; i < 4; i++) {
    // Side i runs from corner i to the next, with the last one going back to corner 0, and coedge
    // i refers to it by number. Edge -1 means that the side has no edge in space.
    const dmdVector from = corners[i], along = corners[(i + 1) % 4] - from;
    trims += "pscurve { primary {line} curveFlag {0} point {" + pair(from) + "} direction {" +
             pair(along) + "} secondary {none} }\n";
    coedges += "coedge { edge {-1} edgeSense {0} primaryPSCurve {" + std::to_string(i) +
               "} secondaryPSCurve {-1} }\n";
  }
  return R"ol(KVR-OL07A
header { sectionCount {3} section {0, -1} section {1, -1} section {3, -1} }
section { sectionNumber {0}
  body { bodyType {1} boundingBox {0, 0, 0, 1, 1, 1} matrixSet {0} regionCount {1} region {0} } }
section { sectionNumber {1}
  region { shell { wireframeCount {0}
    face { appearance {-1} surface {0} surfaceSense {1} loopCount {1} loop {0} } } } }
section { sectionNumber {3}
  surface { primary {nurb} )ol" +
         fields + " secondary {none} }\nloop { outerLoop {-2}\n" + coedges + "}\n" + trims + "}\n";
}

TEST_F(OlReadGeometry, ParametersOfOldFiles) {
  // Order 2 with the knots 0, 0, 1, 1 both ways and weights of 1 makes a flat unit square with
  // parameters from 0 to 1.
  const std::string square =
      "rational {0} orderU {2} knotCountU {4} knotU {0} knotU {0} knotU {1} knotU {1} "
      "orderV {2} knotCountV {4} knotV {0} knotV {0} knotV {1} knotV {1} "
      "controlPointCountU {2} controlPointCountV {2} controlPoint {0, 0, 0, 1} "
      "controlPoint {0, 1, 0, 1} controlPoint {1, 0, 0, 1} controlPoint {1, 1, 0, 1} ";
  // Each case says where the file's first side, (0, 0) to (1, 0), must end up. With 0x62 the
  // parameters are exchanged, then both reversed: (0, 0) becomes (1, 1), and (1, 0) becomes (0,
  // 1), then (1, 0). One reversal makes the surface face backward, two cancel out, and an exchange
  // has no effect on this.
  const struct {
    const char* name;
    int flags;
    const char* mappings;
    dmdVector first, second;  // the loop's first two corners in the surface's parameters
    bool forward;
  } cases[] = {
      {"plain", 0, "", {0, 0, 0}, {1, 0, 0}, true},
      {"u reversed", 0x20, "", {1, 0, 0}, {0, 0, 0}, false},
      {"v reversed", 0x40, "", {0, 1, 0}, {1, 1, 0}, false},
      {"exchanged", 0x2, "", {0, 0, 0}, {0, 1, 0}, true},
      {"all of it", 0x62, "", {1, 1, 0}, {1, 0, 0}, true},
      {"u in quarters", 0x200, "mappingU {0, 4}", {0, 0, 0}, {0.25, 0, 0}, true},
  };
  const dmdVector corners[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
  file.outputFlags = DVF_OUTPUT_ANALYTICAL;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const std::string fields =
        "surfaceFlag {" + std::to_string(c.flags) + "} " + square + c.mappings;
    folder.write("exact.ol", faceFile(fields, corners));
    read = dvfAssemblyCreate();
    ASSERT_EQ(dol6ReadShapeFile(&file, read, (folder.path + "exact.ol").c_str(), 7), 0);
    const dglFace* face = firstFace(read);
    ASSERT_TRUE(face->surface && face->loops && face->loops->edges);
    EXPECT_EQ(dglSurfaceIsForward(face->surface), c.forward);
    // The file's corners run counter-clockwise, so in the plain case reading must have turned the
    // loop round.
    EXPECT_EQ(turnOf(face->loops) > 0, !c.forward);  // clockwise, seen from outside

    // Look for the file's first side, in either direction.
    bool found = false;
    for (const dglEdge* edge = face->loops->edges; edge; edge = edge->next) {
      const dglCurve* trim = edge->primaryPSCurve;
      const dmdVector a = at(trim, trim->range[0]), b = at(trim, trim->range[1]);
      // The distances are added, so both ends must match at once.
      found |= length(a - c.first) + length(b - c.second) < 1e-6;
      found |= length(b - c.first) + length(a - c.second) < 1e-6;
    }
    EXPECT_TRUE(found);
    dvfAssemblyDelete(std::exchange(read, nullptr));
  }
}

}  // namespace
