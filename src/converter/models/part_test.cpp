/*
 * Tests the conversion of a part on a prepared job, together with some helpers that parts rely on.
 * The tests fill the job's model by hand or make a host function fail, run one converter function,
 * and then check the state left in the model. What must be gone after a conversion, such as shapes
 * and edge curves, is checked as closely as what must remain.
 */
#include "converter/entry/units.h"
#include "converter/models/face.h"
#include "converter/models/passes.h"
#include "converter/models/test_convert.h"
#include "foundation/dpg/text.h"
#include "geometry/dgl/curve.h"
#include "structure/dvf/output/library.h"
#include "structure/dvf/shapes/shape_add.h"

namespace {

class Part : public ConvertTest {
 protected:
  const PartJob part_;
};

void addTriangle(dtarnFile* job, dvfAssembly* node) {
  // The node is the model's current one only during this call. It's put back at the end because
  // dtarnFileConvertPart writes the tree below the current node.
  dvfAssembly* before = std::exchange(job->model->node, node);
  ZemPoint3d points[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
  const ZemPoint3d normals[] = {{0, 0, 1}, {0, 0, 1}, {0, 0, 1}};
  const ZemTriangle triangle[] = {{0, 1, 2}};
  dglFace* face = dvfAssemblyAddFaceWithLoops(job->file, node, nullptr, nullptr);
  dtarnFileAddTriangleSet(job, face, 3, points, normals, nullptr, 1, triangle, DTARN_WINDING_KEEP);
  job->model->node = before;
}

// Cables, pipelines and quilts have such nodes below the part's node.
TEST_F(Part, IsWrittenWithTheNodesBelowIt) {
  dvfAssembly* bundle = dvfAssemblyFindOrCreatePath(part_->model->node, "bundle");
  dvfAssembly* cable = dvfAssemblyFindOrCreatePath(bundle, "cable");
  addTriangle(part_.job, bundle);
  addTriangle(part_.job, cable);
  EXPECT_EQ(dtarnFileConvertPart(part_.job), 0);
  EXPECT_EQ(shapeCount(), 3);
  for (const dvfAssembly* node : {part_->model->node, bundle, cable}) {
    EXPECT_FALSE(node->shape) << node->name;  // the shape is freed before the end of the job
  }
}

TEST_F(Part, HoldsTheCurvesOfItsEdgesAsLongAsItIsConverted) {
  const double point[3] = {0, 0, 0}, direction[3] = {1, 0, 0};
  for (const int status : {ZEM_TK_NO_ERROR, ZEM_TK_GENERAL_ERROR}) {
    SCOPED_TRACE(status);
    dglMSCurve* curve = dglMSCurveCreate(dglCurveCreateLine(point, direction));
    // This second reference is the test's own, so the curve can still be inspected after the
    // conversion drops the model's. Adding and finding leave the count at 2, and clearing the
    // edges makes it 1.
    curve->refCount++;
    part_->model->edges.add(7, curve);
    EXPECT_EQ(part_->model->edges.find(7), curve);
    EXPECT_EQ(curve->refCount, 2);

    // The general error is -1, which is also what a failed conversion returns, so `status` serves
    // as the expected result. The edges must be cleared on this path too.
    if (status != 0) fail("ZemSolidSurfaceVisit", status);
    EXPECT_EQ(dtarnFileConvertPart(part_.job), status);
    EXPECT_FALSE(part_->model->edges.find(7));
    EXPECT_EQ(curve->refCount, 1);
    dglMSCurveRelease(curve);
  }
}

TEST_F(Part, HasAMassOnHostsThatDontKnowTheKindOfItsUnits) {
  fail("ZemUnitsystemTypeGet", ZEM_TK_GENERAL_ERROR);
  part_->model->massScale = 0;
  dtarnModelMassFactorSet(part_->model);
  EXPECT_EQ(part_->model->massScale, 1);  // kg
  EXPECT_NE(part_->model->massUnitCode, 0);
}

// "model" and "rep" are also extensions of files.
TEST_F(Part, CanBeAMemberWithTheNameOfAFileType) {
  for (const char* member : {"LONG", "MODEL", "rep.prt", "REP"}) {
    std::string file = folder.path + "models/bolt.prt", part = member;
    dtarnRequestNameModel(true, &file, &part);
    EXPECT_EQ(part, dpgLowered(part));
    EXPECT_TRUE(part.ends_with(".prt")) << member;
  }
}

TEST_F(Part, HasOneRecordForEachDimension) {
  dtarnAnnotationRecord* dimension = dtarnFileGetAnnotationRecord(part_.job, 7);
  dimension->gtolText = "0.1";
  // ~7 is -8, a key that can't collide with 7. New records go to the front of the list.
  dtarnAnnotationRecord* reference = dtarnFileGetAnnotationRecord(part_.job, ~7);
  EXPECT_EQ(dtarnFileGetAnnotationRecord(part_.job, 7)->gtolText, "0.1");
  EXPECT_EQ(part_->model->annotationRecords.newest, reference);
  EXPECT_EQ(reference->next, dimension);
  EXPECT_FALSE(dimension->next);
}

}  // namespace
