/*
 * Draws marks at the ends of a straight leader of two points and checks the number of lines and
 * triangles, the bounding box and the moved end point. `Head` builds a small octree with one
 * group; `stroke` draws into that group and may change `points`. Both results stay in the object,
 * so each case needs a `Head` of its own.
 */
#include "mesh/dot/text/leader_arrow.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>
#include <tuple>

#include "foundation/dpg/error.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"

using testing::ElementsAre;

namespace {

// The sizes differ so that the box shows which one a mark follows: a single arrow head reaches
// from 0 to 2, a mark centred on the end point from -0.5 to 0.5.
constexpr double kWidth = 1, kLength = 2;

// A leader from the origin to (10, 0, 0) in the plane z = 0, with an arrow head at one end.
struct Head {
  Head() {
    dotOctreeAddLodSet(octree, set);
    dotLodSetAddLod(set, lod);
    group = dotLodGetGroup(lod, nullptr, 0);
    // The leader lies in z = 0, so the normal is the z axis. It is passed in `centre` and needs
    // `hasCentre` to be set.
    lod->hasCentre = 1;
    lod->centre[2] = 1;
  }
  ~Head() { dotOctreeDelete(octree); }

  bool stroke(int32_t type, int32_t end = 0, double width = kWidth) {
    return dotLeaderStrokeArrow(lod, octree, group, end, type, width, kLength, 2, points);
  }

  dotOctree* octree = dotOctreeCreate();
  dotLodSet* set = dotLodSetCreate();
  dotLod* lod = dotLodCreate();
  dotGroup* group;
  double points[2][3] = {{0, 0, 0}, {10, 0, 0}};
};

template <class Record>
int count(const Record* record) {
  int n = 0;
  for (; record; record = record->next) n++;
  return n;
}

}  // namespace

TEST(dotLeaderArrow, EveryTypeHasItsShape) {
  const struct {
    int32_t type;
    int lines;
    int triangles;
    double moved;  // how far the end point is moved
    float left;    // start of the head on the leader
    float right;   // end of the head on the leader
  } cases[] = {
      {0, 0, 0, 0, 0, 0},         {1, 3, 0, 0, 0, 2},
      {2, 2, 0, 0, 0, 2},         {3, 3, 0, 2, 0, 2},
      {4, 0, 1, 0, 0, 2},         {5, 6, 0, 0, 0, 4},
      {6, 4, 0, 0, 0, 4},         {7, 6, 0, 4, 0, 4},
      {8, 0, 2, 0, 0, 4},         {9, 3, 0, 0, 0, 1},
      {10, 3, 0, 1, 0, 1},        {11, 0, 1, 0, 0, 1},
      {12, 8, 0, 0, -0.5, 0.5},   {13, 8, 0, 0.5, -0.5, 0.5},
      {14, 0, 6, 0, -0.5, 0.5},   {15, 10, 0, 0, -0.5, 0.5},
      {16, 10, 0, 0, -0.5, 0.5},  {17, 8, 4, 0, -0.5, 0.5},
      {18, 8, 0, 0, -0.5, 0.5},   {19, 8, 0, 0.5, -0.5, 0.5},
      {20, 0, 6, 0, -0.5, 0.5},   {21, 10, 0, 0, -0.5, 0.5},
      {22, 10, 0, 0, -0.5, 0.5},  {23, 8, 4, 0, -0.5, 0.5},
      {24, 4, 0, 0, 0, 1},        {25, 4, 0, 1, 0, 1},
      {26, 0, 2, 0, 0, 1},        {27, 4, 0, 0, -0.5, 0.5},
      {28, 4, 0, 0.5, -0.5, 0.5}, {29, 0, 2, 0, -0.5, 0.5},
      {30, 2, 0, 0, -0.5, 0.5},   {31, 2, 0, 0, -0.35355f, 0.35355f},
      {32, 1, 0, 0, -0.5, 0.5},   {33, 3, 0, 0, -0.25, 0.25},
      {34, 3, 0, 0, 0, 2},        {35, 2, 0, 0, 0, 2},
      {36, 0, 1, 0, 0, 2},        {37, 3, 0, 0, 0, 2},
      {38, 2, 0, 0, 0, 2},        {39, 0, 1, 0, 0, 2},
      {40, 5, 0, 0, -0.7071f, 2}, {41, 4, 0, 0, -0.7071f, 2},
      {42, 2, 1, 0, -0.7071f, 2}, {43, 0, 0, 0, 0, 0},
      {44, 0, 0, 0, 0, 0},        {255, 0, 0, 0, 0, 0},
  };
  // Types that draw nothing, even unknown ones such as 44 and 255, must not cause a warning
  // either.
  const int32_t warnings = dpgWarningGetCount();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.type);
    Head head;
    // The result is true just for the types that move the end point, such as 7, whose two heads of
    // length 2 move it from 0 to 4.
    EXPECT_EQ(head.stroke(c.type), c.moved != 0);
    EXPECT_EQ(count(head.group->lines), c.lines);
    EXPECT_EQ(count(head.group->triangles), c.triangles);
    EXPECT_THAT(head.points[0], ElementsAre(c.moved, 0, 0));
    if (!c.lines && !c.triangles) continue;
    float box[6];
    dotGroupGetBBox(head.group, box);
    // The box holds three minima, then three maxima. Type 31 reaches 0.35355 to each side: half
    // the width times the cosine of 45 degrees.
    EXPECT_NEAR(box[0], c.left, 1e-4);
    EXPECT_NEAR(box[3], c.right, 1e-4);
    EXPECT_LE(box[4] - box[1], kWidth + 1e-6);
    EXPECT_EQ(box[2], 0);
    EXPECT_EQ(box[5], 0);
  }
  EXPECT_EQ(dpgWarningGetCount(), warnings);
}

TEST(dotLeaderArrow, TwoHeadsStandInARowAtTheLastPoint) {
  Head head;
  EXPECT_TRUE(head.stroke(7, 1));
  EXPECT_THAT(head.points[1], ElementsAre(6, 0, 0));
  EXPECT_THAT(head.points[0], ElementsAre(0, 0, 0));

  // Type 7 draws six lines with twelve ends, but the lines share corners, so the set keeps three
  // for each head. It is sorted by x, then y, which gives the order expected below.
  std::set<std::tuple<float, float>> corners;
  for (const dotLine* line = head.group->lines; line; line = line->next) {
    for (const dotVertex* end : line->ends) {
      corners.emplace(end->coord->pos[0], end->coord->pos[1]);
    }
  }
  EXPECT_THAT(corners, ElementsAre(std::tuple(6, -0.5), std::tuple(6, 0.5), std::tuple(8, -0.5),
                                   std::tuple(8, 0), std::tuple(8, 0.5), std::tuple(10, 0)));
}

TEST(dotLeaderArrow, SaysWhyAHeadCantBeDrawn) {
  const struct {
    const char* reason;
    void (*spoil)(Head* head);
    double width;
  } cases[] = {
      {"normal has not been set", [](Head* head) { head->lod->hasCentre = 0; }, kWidth},
      {"size has not been set", [](Head*) {}, 0},
      {"end points are the same", [](Head* head) { head->points[1][0] = 0; }, kWidth},
      {"are parallel",
       [](Head* head) {
         // The normal now points along the leader, so the leader can't lie in the plane.
         head->lod->centre[0] = 1;
         head->lod->centre[2] = 0;
       },
       kWidth},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.reason);
    Head head;
    c.spoil(&head);
    testing::internal::CaptureStderr();
    // Type 3 normally draws lines, moves the end point and returns true, so these checks show that
    // the call has left everything as it was.
    EXPECT_FALSE(head.stroke(3, 0, c.width));
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr(c.reason));
    EXPECT_FALSE(head.group->lines);
    EXPECT_THAT(head.points[0], ElementsAre(0, 0, 0));
  }
}
