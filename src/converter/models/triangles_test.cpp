#include <climits>
#include <cmath>

#include "converter/models/face.h"
#include "converter/models/test_convert.h"
#include "foundation/dpg/error.h"
#include "structure/dvf/shapes/shape_add.h"

using testing::ElementsAre;

namespace {

class Triangles : public ConvertTest {
 protected:
  Triangles()
      : face_(dvfAssemblyAddFaceWithLoops(part_->file, part_->model->node, nullptr, nullptr)) {}

  const dotTriangle* added() const {
    return dvfAssemblyGetFaceGroup(part_->file, part_->model->node, face_)->triangles;
  }

  const PartJob part_;
  dglFace* face_;
};

TEST_F(Triangles, AreLeftOutWhenTheirCornersDontExist) {
  ZemPoint3d points[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {NAN, 0, 0}};
  const ZemPoint3d normals[] = {{0, 0, 1}, {0, 0, 1}, {0, 0, 1}, {0, 0, 1}};
  const ZemTriangle triangles[] = {{0, 1, 2}, {0, 1, 4}, {-1, 1, 2}, {0, 1, 3}, {INT32_MAX, 1, 2}};
  EXPECT_EQ(dtarnFileAddTriangleSet(part_.job, face_, 4, points, normals, nullptr, 5, triangles,
                                    DTARN_WINDING_REVERSE),
            4);
  const dotTriangle* kept = added();
  ASSERT_TRUE(kept);
  EXPECT_FALSE(kept->next);
  EXPECT_EQ(kept->corners[1]->coord->pos[1], 1);  // reversed: the third corner comes second
}

TEST_F(Triangles, MakeNormalsThatAreNoNumbers) {
  ZemPoint3d points[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
  const ZemPoint3d normals[] = {{0, 0, 1}, {NAN, 0, 0}, {0, 0, 1e39}};
  const ZemTriangle triangles[] = {{0, 2, 1}};
  EXPECT_EQ(dtarnFileAddTriangleSet(part_.job, face_, 3, points, normals, nullptr, 1, triangles,
                                    DTARN_WINDING_REVERSE),
            0);
  for (const dotVertex* corner : added()->corners) {
    EXPECT_THAT(corner->normal, ElementsAre(0, 0, 1));
  }
  EXPECT_THAT(dpgErrorGetLastText(), testing::HasSubstr("2 normals of a face of PART.PRT"));
}

TEST_F(Triangles, TurnWithTheirNormalsWhereTheModelIsPlaced) {
  ZemPoint3d points[] = {{1, 0, 0}, {2, 0, 0}, {1, 0, 1}};
  const ZemPoint3d normals[] = {{0, 1, 0}, {0, 1, 0}, {0, 1, 0}};
  const ZemTriangle triangles[] = {{0, 1, 2}};
  const double turn[16] = {0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 5, 1};
  std::copy(turn, turn + 16, part_->model->placement);
  part_->model->placed = true;
  EXPECT_EQ(dtarnFileAddTriangleSet(part_.job, face_, 3, points, normals, nullptr, 1, triangles,
                                    DTARN_WINDING_KEEP),
            0);
  const dotVertex* corner = added()->corners[0];
  EXPECT_THAT(corner->coord->pos, ElementsAre(0, 1, 5));
  EXPECT_THAT(corner->normal, ElementsAre(-1, 0, 0));
}

class TriangleReports : public ConvertTest {};

// Faces without triangles are reported, but not if their edges show that they are narrower than the
// allowed distance of triangles from the surface.
TEST_F(TriangleReports, NameAFaceWithoutAny) {
  recipe("adapter/dglTolPerc=0\nadapter/dglTolMax=0.5\n");
  model("bare.prt", R"({"units": "mm", "features": [{"id": 5, "type": 917}],
      "edges": [{"id": 1, "arc": [[0, 0], 10, 75, 105]},
                {"id": 2, "line": [[-2.5881904510, 9.6592582629, 0], [2.5881904510, 9.6592582629, 0]]},
                {"id": 3, "line": [[-2.5881904510, 9.6592582629, 0], [0, 0, 0]]},
                {"id": 4, "line": [[0, 0, 0], [2.5881904510, 9.6592582629, 0]]}],
      "faces": [{"id": 14, "feature": 5, "mesh": {"points": [], "normals": [], "triangles": []}},
                {"id": 15, "feature": 5, "surface": {"plane": true}, "contours": [[4, -2, 3]],
                 "mesh": {"points": [], "normals": [], "triangles": []}},
                {"id": 16, "feature": 5, "surface": {"plane": true}, "contours": [[1, 2]],
                 "mesh": {"points": [], "normals": [], "triangles": []}},
                {"id": 17, "feature": 5, "surface": {"plane": true}, "reversed": true,
                 "contours": [[-3, -1, -4]]}]})");
  EXPECT_EQ(convert("bare.prt"), 0) << messages_;
  EXPECT_THAT(messages_, testing::HasSubstr("face 14 of BARE.PRT"));
  EXPECT_THAT(messages_, testing::HasSubstr("face 15 of BARE.PRT"));
  EXPECT_THAT(messages_, testing::Not(testing::HasSubstr("face 16 of BARE.PRT")));
}

TEST_F(TriangleReports, SayWhatIsWrongWithCorners) {
  model("far.prt",
        R"({"features": [{"id": 5, "type": 917}], "faces": [{"id": 14, "feature": 5, "mesh": {
      "points": [[0, 0, 0], [1, 0, 0], [0, 1, 0], [1e300, 0, 0]],
      "normals": [[0, 0, 1], [0, 0, 1], [0, 0, 1], [0, 0, 1]],
      "triangles": [[0, 1, 2], [0, 3, 2]]}}]})");
  convert("far.prt");
  EXPECT_THAT(messages_,
              testing::HasSubstr("14 of FAR.PRT has 1 triangles with corners that are no "
                                 "numbers, or too far away for a shape file"));
  EXPECT_THAT(messages_, testing::Not(testing::HasSubstr("don't exist")));
}

}  // namespace
