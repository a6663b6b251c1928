/*
 * Tests how a group stores triangles and lines, when it keeps records of strips, fans, single
 * triangles and polylines beside them, and how chains are read back as vertices. The fixture turns
 * digits into vertices and vertices into digits, so chains can be compared as short texts. The
 * tests fill a group through these helpers and then look at its lists, counts and flags; the last
 * one copies a group with and without a matrix.
 */
#include "mesh/dot/group.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "mesh/dot/test_mesh.h"

namespace {

// Eight vertices in a zigzag, named by digits.
struct Zigzag : TestMesh {
  std::vector<dotVertex*> v;
  Zigzag() {
    // Integer division puts two vertices at each x: 0 at (0, 0), 1 at (0, 1), 2 at (1, 0), up to 7
    // at (3, 1).
    for (int i = 0; i < 8; i++) v.push_back(plain(i / 2, i % 2, 0));
  }
  std::vector<dotVertex*> named(const char* digits) const {
    std::vector<dotVertex*> result;
    for (; *digits; digits++) result.push_back(v[*digits - '0']);
    return result;
  }
  // A vertex that isn't in `v` shows as 8, so a wrong pointer fails the comparison. With a count
  // of -1 the loop doesn't run and `vertices` isn't read.
  std::string name(const dotVertex* const* vertices, int count) const {
    std::string result;
    for (int i = 0; i < count; i++) {
      result += static_cast<char>('0' + (std::find(v.begin(), v.end(), vertices[i]) - v.begin()));
    }
    return result;
  }
  // Also reads the list of single triangles, which are linked by `stripNext` too.
  std::string chain(const dotTriangle* first) const {
    std::string result;
    for (; first; first = first->stripNext) result += name(first->corners, 3) + " ";
    return result;
  }
  dotStrip* strip(const char* digits) {
    const auto w = named(digits);
    return dotGroupAddTristrip(octree, group, static_cast<int>(w.size()), w.data());
  }
  dotStrip* fan(const char* digits) {
    const auto w = named(digits);
    return dotGroupAddTrifan(octree, group, static_cast<int>(w.size()), w.data());
  }
  dotPolyline* polyline(const char* digits) {
    const auto w = named(digits);
    return dotGroupAddPolyline(octree, group, static_cast<int>(w.size()), w.data());
  }
  dotTriangle* triangle(const char* digits) {
    const auto w = named(digits);
    return dotGroupAddTriangle(octree, group, w[0], w[1], w[2]);
  }
};

}  // namespace

TEST(dotGroup, StripsAndFansBecomeChainsOfTriangles) {
  Zigzag mesh;
  // The second triangle has its last two corners swapped, 123 becoming 132, so that it faces the
  // same way as its neighbours.
  EXPECT_EQ(mesh.chain(mesh.strip("01234")->first), "012 132 234 ");
  EXPECT_EQ(mesh.chain(mesh.fan("0123")->first), "012 023 ");
  mesh.triangle("456");
  mesh.triangle("567");
  // Single triangles are listed newest first. The total below is 3 from the strip, 2 from the fan
  // and these 2.
  EXPECT_EQ(mesh.chain(mesh.group->singleTriangles), "567 456 ");
  EXPECT_EQ(mesh.group->triangleCount, 7u);
  EXPECT_EQ(mesh.group->flags, DOT_GROUP_TRIANGLES_RECORDED);
  EXPECT_EQ(mesh.strip("01"), nullptr);
  EXPECT_EQ(mesh.fan("01"), nullptr);
}

// The records contain all triangles of a group or none.
TEST(dotGroup, OneRefusedTriangleEndsTheRecords) {
  Zigzag mesh;
  // The vertices give 012, 122 and 223. The last two use a vertex twice and are dropped, but 012
  // stays in the group although no strip is returned.
  EXPECT_EQ(mesh.strip("01223"), nullptr);  // into an empty group
  EXPECT_EQ(mesh.group->triangleCount, 1u);
  EXPECT_EQ(mesh.octree->droppedTriangles, 2u);
  // The group already holds 012 without a record, so 456 gets none either.
  mesh.triangle("456");
  EXPECT_EQ(mesh.group->singleTriangles, nullptr);

  dotGroupEmpty(mesh.group);
  mesh.strip("0123");
  mesh.triangle("456");
  // Of 001, 012 and 023 the first is dropped. The other two join the strip's two triangles and
  // 456, so five remain while the earlier records are gone.
  EXPECT_EQ(mesh.fan("00123"), nullptr);  // into a group with records
  EXPECT_EQ(mesh.group->strips, nullptr);
  EXPECT_EQ(mesh.group->singleTriangles, nullptr);
  EXPECT_EQ(mesh.group->flags, 0);
  EXPECT_EQ(mesh.group->triangleCount, 5u);
}

TEST(dotGroup, LinesAreRecordedInTheSameWay) {
  Zigzag mesh;
  const dotPolyline* polyline = mesh.polyline("0123");
  ASSERT_NE(polyline, nullptr);
  EXPECT_EQ(mesh.name(polyline->first->ends, 2), "01");
  EXPECT_EQ(mesh.name(polyline->first->chainNext->ends, 2), "12");
  EXPECT_EQ(mesh.polyline("4"), nullptr);
  // 55 is dropped, 45 and 56 stay. With the three lines of the first polyline that makes five, and
  // the first polyline's record is given up as well.
  EXPECT_EQ(mesh.polyline("4556"), nullptr);
  EXPECT_EQ(mesh.octree->droppedLines, 1u);
  EXPECT_EQ(mesh.group->polylines, nullptr);
  EXPECT_EQ(dotGroupCountLines(mesh.group), 5u);
}

TEST(dotGroup, ArrayModeKeepsVerticesOnly) {
  Zigzag mesh;
  mesh.group->flags = DOT_GROUP_ARRAY_MODE;
  EXPECT_EQ(mesh.strip("")->count, 0u);
  // Outside array mode these vertices would give two triangles; here the group's triangle list
  // stays null.
  const dotStrip* strip = mesh.strip("0123");
  EXPECT_EQ(mesh.group->triangles, nullptr);
  EXPECT_EQ(mesh.fan("01"), nullptr);

  dotVertex** vertices;
  const int count = dotStripGetVertices(strip, &vertices);
  dpgOwned<dotVertex*> owned(vertices);
  EXPECT_EQ(mesh.name(vertices, count), "0123");
}

// Chains built triangle by triangle are read back as sequences of vertices.
TEST(dotGroup, ChainsReadAsSequencesOfVertices) {
  // The turned corners are rotations, such as 120 for 012, so the triangles face as before. After
  // 012 and 132 a strip has to go on across the edge 23. 153 goes on across 13 instead, 126 uses
  // the edge 12 that the first two already share, and 456 touches neither triangle. 012 and 021
  // have the same three vertices, so the second brings no new one.
  const struct {
    const char* name;
    bool isFan;
    std::vector<const char*> triangles;
    const char* vertices;
    const char* warning;
  } cases[] = {
      {"strip", false, {"012", "132", "234"}, "01234", ""},
      {"strip with turned corners", false, {"120", "213", "342"}, "01234", ""},
      {"two triangles", false, {"012", "132"}, "0123", ""},
      {"one triangle", false, {"012"}, "012", ""},
      {"fan", true, {"012", "023", "034"}, "01234", ""},
      {"turns the wrong way", false, {"012", "132", "153"}, nullptr, "Found lefthanded tristrip\n"},
      {"is a fan",
       false,
       {"012", "132", "126"},
       nullptr,
       "Found duplicate turning vertex in tristrip\n"},
      {"breaks off",
       false,
       {"012", "132", "456"},
       nullptr,
       "Failed to find turning vertex in tristrip\n"},
      {"one triangle twice",
       false,
       {"012", "021", "123"},
       nullptr,
       "Found three triangle shareing two vertices in tristrip/fan\n"},
  };
  dpgMessage.warningLevel = 3;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Zigzag mesh;
    dotTriangle* first = nullptr;
    dotTriangle** tail = &first;
    for (const char* digits : c.triangles) {
      *tail = mesh.triangle(digits);
      // `triangle` has already used `stripNext` to link the new triangle to the older single ones.
      // The link is cleared, since otherwise the second triangle would point back to the first and
      // the chain would run in a circle.
      tail = &(*tail)->stripNext;
      *tail = nullptr;
    }
    dotVertex** vertices;
    // Capturing starts only after the chain is built, so that just the output of reading it is
    // compared.
    testing::internal::CaptureStderr();
    const int count = dotTriangleChainGetVertices(first, c.isFan, &vertices);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr(c.warning));
    dpgOwned<dotVertex*> owned(vertices);
    if (c.vertices) {
      EXPECT_EQ(mesh.name(vertices, count), c.vertices);
    } else {
      EXPECT_EQ(count, -1);
    }
  }
}

TEST(dotGroup, PolylinesReadAsSequencesWhateverTheLinesDirections) {
  const struct {
    const char* name;
    std::vector<const char*> lines;
    const char* vertices;
  } cases[] = {
      {"head to tail", {"01", "12", "23"}, "0123"},
      {"first line turned", {"10", "12", "23"}, "0123"},
      {"middle line turned", {"01", "21", "23"}, "0123"},
      {"one line", {"10"}, "10"},
      {"first line twice", {"01", "10", "12"}, "012"},
      {"first line three times", {"01", "10", "01", "02"}, "102"},
      {"one line twice", {"01", "10"}, "10"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Zigzag mesh;
    dotPolyline polyline = {};
    dotLine** tail = &polyline.first;
    for (const char* digits : c.lines) {
      const auto ends = mesh.named(digits);
      *tail = dotLineCreate(mesh.octree, mesh.group, ends[0], ends[1]);
      // The loop doesn't end the chain itself; it needs `chainNext` to be null in a new line.
      tail = &(*tail)->chainNext;
    }
    dotVertex** vertices;
    const int count = dotLineChainPolyline(&polyline, &vertices);
    dpgOwned<dotVertex*> owned(vertices);
    EXPECT_EQ(mesh.name(vertices, count), c.vertices);
  }
}

TEST(dotGroup, CopiesShareOrMoveTheVertices) {
  Zigzag mesh;
  dotVertex* n[3] = {mesh.normal(0, 0, 0, 1), mesh.normal(1, 0, 0, 1), mesh.normal(0, 1, 0, 1)};
  dotGroupAddTriangle(mesh.octree, mesh.group, n[0], n[1], n[2]);
  const float up[3] = {0, 0, 2};
  dotGroupAddText(mesh.octree, mesh.group, n[0], up, up, "text")->style = 5;

  const float stress = 7;
  dotVertexSetAttribute(n[1], "stress", 1, 1, 0, &stress);
  Zigzag other;
  dotGroup* elsewhere = dotGroupCopy(other.octree, mesh.group, nullptr);
  EXPECT_TRUE(dotVertexGetAttribute(elsewhere->triangles->corners[1], "stress"));
  dotGroupDelete(elsewhere);

  // Without a matrix and within one octree, the copy uses the vertices of the original. It doesn't
  // take over the records, hence the flags of 0.
  dotGroup* shared = dotGroupCopy(mesh.octree, mesh.group, nullptr);
  EXPECT_EQ(mesh.group->copy, shared);
  EXPECT_EQ(shared->triangles->corners[1], n[1]);
  EXPECT_EQ(shared->flags, 0);

  // Turns z into x, then moves by 10 along z.
  const float matrix[16] = {0, 1, 0, 0, 0, 0, 1, 0, 1, 0, 0, 0, 0, 0, 10, 1};
  // The corner at (1, 0, 0) turns to (0, 1, 0) and moves to (0, 1, 10). Normals and text axes are
  // turned but not moved, and the axis keeps its length of 2.
  dotGroup* moved = dotGroupCopy(mesh.octree, mesh.group, matrix);
  const dotVertex* b = moved->triangles->corners[1];
  EXPECT_EQ(b->coord->pos[1], 1);
  EXPECT_EQ(b->coord->pos[2], 10);
  EXPECT_EQ(b->normal[0], 1);
  EXPECT_EQ(moved->texts->axis1[0], 2);
  EXPECT_STREQ(moved->texts->text, "text");
  EXPECT_EQ(moved->texts->style, 5u);  // the height of tolerance frames
  float box[6];
  dotGroupGetBBox(moved, box);
  EXPECT_EQ(std::vector<float>(box, box + 6), (std::vector<float>{0, 0, 10, 0, 1, 11}));

  // The triangle still faces the same way as its normals.
  const float mirror[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, -1, 0, 0, 0, 0, 1};
  dotGroup* mirrored = dotGroupCopy(mesh.octree, mesh.group, mirror);
  // The corners lie at z = 0, so the mirror changes only their normals. To face along these, the
  // triangle swaps two corners: corner 1 is now the copy of `n[2]`, at y = 1.
  EXPECT_EQ(mirrored->triangles->corners[1]->coord->pos[1], 1);
  EXPECT_EQ(mirrored->triangles->corners[1]->normal[2], -1);
  dotGroupDelete(mirrored);
  dotGroupDelete(shared);
  dotGroupDelete(moved);
  EXPECT_EQ(meshFault(mesh.octree), "");
}
