/*
 * Checks that fillPolygon() covers an outline with holes exactly once, by counting the triangles
 * and adding up their areas. Both tests build figures whose first contour is the outline and whose
 * later ones are holes, and pass them to check(). First come fixed shapes with awkward corners,
 * then 200 stars with random radii, which are the same in each run because the loop counter is the
 * seed.
 */
#include "host/standin/geometry/polygon.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>
#include <string>

using namespace host;  // NOLINT

namespace {

struct Figure {
  std::vector<FlatPoint> points;
  std::vector<std::vector<int>> contours;

  // Appends the points and records their indices as a contour. The outline must be added first and
  // run counter-clockwise, holes clockwise, as fillPolygon() expects.
  void add(const std::vector<FlatPoint>& contour) {
    std::vector<int>& places = contours.emplace_back();
    for (const FlatPoint& point : contour) {
      places.push_back(static_cast<int>(points.size()));
      points.push_back(point);
    }
  }
};

// Adds up signed triangles between the origin and the sides. A clockwise contour gets a negative
// area, so a sum over the contours of a figure subtracts its holes.
double areaOf(const std::vector<FlatPoint>& points, const std::vector<int>& round) {
  double area = 0;
  for (size_t i = 0; i < round.size(); i++) {
    const FlatPoint &a = points[round[i]], &b = points[round[(i + 1) % round.size()]];
    area += (a[0] * b[1] - b[0] * a[1]) / 2;
  }
  return area;
}

std::vector<FlatPoint> circle(double x, double y, double radius, int corners, bool isHole) {
  std::vector<FlatPoint> round;
  for (int i = 0; i < corners; i++) {
    const double angle = (isHole ? -i : i) * 2 * std::numbers::pi / corners;
    round.push_back({x + radius * std::cos(angle), y + radius * std::sin(angle)});
  }
  return round;
}

// The triangles cover the outline exactly once if their areas add up and there are no more of them
// than necessary.
void check(const Figure& figure) {
  const auto triangles = fillPolygon(figure.points, figure.contours);
  // An outline with n corners takes n - 2 triangles, and a hole with m corners adds m + 2. The
  // sieve has 4 + 25 * 12 = 304 points in 26 contours, which makes 304 + 52 - 4 = 352.
  EXPECT_EQ(triangles.size(), figure.points.size() + 2 * figure.contours.size() - 4);
  double wanted = 0, filled = 0;
  for (const auto& contour : figure.contours) wanted += areaOf(figure.points, contour);
  for (const auto& [a, b, c] : triangles) {
    const double area = areaOf(figure.points, {a, b, c});
    EXPECT_GT(area, 0);
    filled += area;
  }
  EXPECT_NEAR(filled, wanted, 1e-9 * wanted);
}

TEST(Polygon, IsFilledOnce) {
  Figure corners;  // some in one line
  corners.add({{0, 0}, {1, 0}, {2, 0}, {4, 0}, {4, 2}, {4, 4}, {0, 4}, {0, 1}});
  Figure comb;
  std::vector<FlatPoint> teeth = {{0, 0}, {20, 0}};
  for (int i = 10; i-- > 0;) {
    teeth.insert(teeth.end(), {{2.0 * i + 2, 5}, {2.0 * i + 1, 5}, {2.0 * i + 1, 1}, {2.0 * i, 1}});
  }
  comb.add(teeth);
  Figure sieve;  // holes in rows, with corners at the same height
  sieve.add({{0, 0}, {50, 0}, {50, 50}, {0, 50}});
  for (int i = 0; i < 25; i++) sieve.add(circle(5 + i % 5 * 10, 5 + i / 5 * 10, 4, 12, true));
  const struct {
    const char* name;
    const Figure& figure;
  } cases[] = {{"corners in line", corners}, {"comb", comb}, {"sieve", sieve}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    check(c.figure);
  }
}

TEST(Polygon, StarsWithHolesAreFilledOnce) {
  for (int seed = 0; seed < 200; seed++) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    std::uniform_real_distribution<> share(0, 1);
    Figure figure;
    std::vector<FlatPoint> star = circle(0, 0, 1, 8 + seed % 50, false);
    for (FlatPoint& point : star) {
      const double radius = 10 + 10 * share(random);
      point = {radius * point[0], radius * point[1]};
    }
    figure.add(star);
    for (int i = 0; i < seed % 9; i++) {  // in a grid, so that they don't touch
      // Neighbouring centres are more than 3 apart and radii stay below 1.5. The holes end within
      // 8 of the origin, while the sides of a star with 8 corners stay at least 10 * cos(22.5°) =
      // 9.2 away from it.
      figure.add(circle((i % 3 - 1) * 4 + share(random), (i / 3 - 1) * 4 + share(random),
                        0.5 + share(random), 3 + i, true));
    }
    check(figure);
  }
}

}  // namespace
