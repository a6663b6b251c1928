/*
 * Tests the interval search, the check for clamped knots, rescaling and the creation of knots by
 * type. Most vectors are written out as lists, so that a test can also use unclamped or falling
 * knots. The tables name each case, and the name appears in the message when it fails.
 */
#include "geometry/dnrb/knot_vector.h"

#include <gtest/gtest.h>

#include <vector>

#include "geometry/dnrb/knot_vector_create.h"
#include "geometry/dnrb/test_shapes.h"

namespace {

using List = std::vector<double>;

// Takes the knots unchecked, but dnrbKnotVectorCreate asserts at least 2 * `order` of them, so
// shorter lists can't be used.
Knots create(uint32_t order, const List& values) {
  Knots vector(dnrbKnotVectorCreate(order, static_cast<int32_t>(values.size())));
  std::copy(values.begin(), values.end(), vector->knots);
  return vector;
}

TEST(dnrbKnotVector, FindsTheIntervalOfAParameter) {
  // NaN fails both range comparisons and then each `>` in the search, which therefore moves up to
  // the last interval. In the last case the range from knots[2] to knots[3] is empty, and the walk
  // back must still stop at index 2.
  const struct {
    const char* name;
    uint32_t order;
    List knots;
    double u;
    int32_t span;
  } cases[] = {
      {"inside", 3, {0, 0, 0, 0.5, 1, 1, 1}, 0.25, 2},
      {"on a knot: the interval behind it", 3, {0, 0, 0, 0.5, 1, 1, 1}, 0.5, 3},
      {"start", 3, {0, 0, 0, 0.5, 1, 1, 1}, 0, 2},
      {"end: the last interval", 3, {0, 0, 0, 0.5, 1, 1, 1}, 1, 3},
      {"beyond both ends", 3, {0, 0, 0, 0.5, 1, 1, 1}, 7, 3},
      {"empty intervals are passed over", 3, {0, 0, 0, 1, 1, 2, 2, 2}, 1, 4},
      {"no number", 3, {0, 0, 0, 0.5, 1, 1, 1}, std::nan(""), 3},
      {"unclamped", 3, {0, 1, 2, 3, 4, 5}, 2.5, 2},
      {"without a domain nothing before the first control point", 3, {0, 1, 1, 1, 1, 2}, 1.5, 2},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(dnrbKnotVectorFindSpan(create(c.order, c.knots).get(), c.u), c.span) << c.name;
  }
}

TEST(dnrbKnotVector, ChecksOrderAndEnds) {
  EXPECT_EQ(dnrbKnotVectorCheck(create(3, {0, 0, 0, 0.5, 1, 1, 1}).get()), 0);
  // Each vector from here on breaks one rule: a falling inner knot, then unequal knots at the
  // start, then at the end.
  EXPECT_EQ(dnrbKnotVectorCheck(create(3, {0, 0, 0, 0.6, 0.5, 1, 1, 1}).get()), -1);
  EXPECT_EQ(dnrbKnotVectorCheck(create(3, {0, 0, 0.1, 0.5, 1, 1, 1}).get()), -1);
  EXPECT_EQ(dnrbKnotVectorCheck(create(3, {0, 0, 0, 0.5, 0.9, 1, 1}).get()), -1);
  EXPECT_EQ(dnrbKnotVectorCheck(nullptr), -1);
}

TEST(dnrbKnotVector, NormalisesWithExactEnds) {
  // The repeated 2 and 5 must become exactly 0 and 1, while 3 becomes (3 - 2) / (5 - 2).
  const Knots vector = create(2, {2, 2, 3, 5, 5});
  dnrbKnotVectorNormalise(vector.get(), 0, 1);
  EXPECT_EQ(list(vector.get()), (List{0, 0, 1.0 / 3, 1, 1}));
}

TEST(dnrbKnotVector, FollowsADefinitionByType) {
  // Three points of degree 2 need six knots. {3, 3} supplies them and {3, 2} only five. {7, -1}
  // adds up to six but is refused, as 7 is already too many.
  const std::vector<int32_t> three = {3, 3}, shortOne = {3, 2}, negative = {7, -1};
  // The seven knots in `given` fit 4 points of degree 2, but not 5 points, which need eight.
  const List ends = {0, 1}, given = {0, 0, 0, 0.5, 1, 1, 1};
  const struct {
    const char* name;
    int32_t points, degree, type;
    const std::vector<int32_t>* multiplicities;
    const List* values;
    List expected;  // empty: refused
  } cases[] = {
      {"uniform, one segment", 4, 3, 2, nullptr, nullptr, {0, 0, 0, 0, 1, 1, 1, 1}},
      {"uniform", 5, 3, 3, nullptr, nullptr, {0, 0, 0, 0, 1, 2, 2, 2, 2}},
      {"nothing given: uniform", 5, 3, -1, nullptr, nullptr, {0, 0, 0, 0, 1, 2, 2, 2, 2}},
      {"values given: explicit", 4, 2, -1, nullptr, &given, given},
      {"Bezier", 7, 3, 4, nullptr, nullptr, {0, 0, 0, 0, 1, 1, 1, 2, 2, 2, 2}},
      {"Bezier with a point too few", 6, 3, 4, nullptr, nullptr, {}},
      {"multiplicities", 3, 2, 1, &three, &ends, {0, 0, 0, 1, 1, 1}},
      {"one knot short", 3, 2, 1, &shortOne, &ends, {}},
      {"a negative multiplicity", 3, 2, 1, &negative, &ends, {}},
      {"wrong number of values", 5, 2, 1, nullptr, &given, {}},
      {"explicit without values", 4, 2, 1, nullptr, nullptr, {}},
      {"unknown type", 4, 2, 9, nullptr, nullptr, {}},
      {"degree 0", 4, 0, 2, nullptr, nullptr, {}},
      {"degree 50", 60, 50, 2, nullptr, nullptr, {}},
      {"more degrees than points", 3, 3, 2, nullptr, nullptr, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const Knots vector(dnrbKnotVectorCreateFromDNM(
        c.points, c.degree, c.type, c.values ? static_cast<int32_t>(c.values->size()) : 0,
        c.multiplicities ? c.multiplicities->data() : nullptr,
        c.values ? c.values->data() : nullptr));
    // Null is compared as an empty list, which is how the table marks a refusal.
    EXPECT_EQ(vector ? list(vector.get()) : List(), c.expected);
  }
}

}  // namespace
