/*
 * Checks dglTrimPolygonsMeet against a slow answer on many small random polygons. meetAnywhere
 * tries all pairs of sides with exact turns but without any sweep order, so a mistake in that
 * order shows as a disagreement. The seed is fixed, so a failing round can be repeated.
 */
#include "geometry/dgl/tessellation/trim_contacts.h"

#include <gtest/gtest.h>

#include <random>

#include "geometry/dgl/tessellation/trim.h"

namespace {

// Whether p lies on the way from a to b, ends included.
bool isBetween(const dglPlace& a, const dglPlace& b, const dglPlace& p) {
  // The dot product is negative between the ends and zero at them: from 0 to 4, p = 1 gives -1 * 3
  // = -3.
  return dglTurn(a, b, p) == 0 && dglDot(a - p, b - p) <= 0;
}

// Strict: mere touching gives a zero product and is left to isBetween.
bool cross(const dglPlace& a, const dglPlace& b, const dglPlace& c, const dglPlace& d) {
  return dglSign(dglTurn(a, b, c)) * dglSign(dglTurn(a, b, d)) < 0 &&
         dglSign(dglTurn(c, d, a)) * dglSign(dglTurn(c, d, b)) < 0;
}

// Every corner against every side, and every side against every other one.
bool meetAnywhere(const std::vector<dglTrimPolygon>& polygons) {
  struct Side {
    dglPlace from, to;
    size_t polygon, number, next;
  };
  std::vector<Side> sides;
  for (size_t k = 0; k < polygons.size(); k++) {
    const std::vector<dglPlace>& points = polygons[k].points;
    for (size_t i = 0; i < points.size(); i++) {
      const size_t next = (i + 1) % points.size();
      sides.push_back({points[i], points[next], k, i, next});
    }
  }
  for (const Side& a : sides) {
    for (const Side& b : sides) {
      if (cross(a.from, a.to, b.from, b.to)) return true;
      // Compares indices, not places, so two corners of one polygon at the same place count as
      // contact.
      const bool isCornerOfB =
          a.polygon == b.polygon && (a.number == b.number || a.number == b.next);
      if (!isCornerOfB && isBetween(b.from, b.to, a.from)) return true;
    }
  }
  return false;
}

}  // namespace

TEST(dglTrimPolygonsMeet, AgreesWithTestingAllPairs) {
  std::mt19937 random(5);
  int counts[2] = {};
  for (size_t round = 0; round < 20000; round++) {
    SCOPED_TRACE(round);
    std::vector<dglTrimPolygon> polygons;
    while (polygons.size() < 1 + round % 3) {
      const int64_t u = random() % 8, v = random() % 8;
      dglTrimPolygon polygon = {};
      for (size_t i = 3 + random() % 3; i > 0; i--) {
        // Coordinates stay within 0 to 11, which makes touching and collinear sides frequent.
        polygon.points.push_back({{u + int64_t(random() % 5), v + int64_t(random() % 5)}});
      }
      if (dglTrimRemoveSpikes(&polygon)) polygons.push_back(polygon);
    }
    const bool expected = meetAnywhere(polygons);
    ASSERT_EQ(dglTrimPolygonsMeet(polygons), expected);
    counts[expected]++;
  }
  // Agreement means little unless both outcomes occur often.
  EXPECT_GT(counts[0], 1000);
  EXPECT_GT(counts[1], 1000);
}
