#include "neutral/schema/lumo_ids.h"

#include <gtest/gtest.h>

namespace {

ndLumoId number(const char* space, int id) { return xnew<ND_LumoIdInt_L05_i>(space, id); }
ndLumoId text(const char* space, const char* id) { return xnew<ND_LumoIdStr_L05_i>(space, id); }

TEST(lumoId, AreOrderedByValue) {
  const ndLumoId inOrder[] = {nullptr,           number("", 9),      number("TARN", xintNil),
                              number("tarn", 7), number("TARN", 12), number("TARN", 2147483647),
                              text("TARN", "1"), text("TARN", "b"),  text("TARN", "C"),
                              number("ZONE", 1)};
  for (size_t a = 0; a < std::size(inOrder); a++) {
    for (size_t b = 0; b < std::size(inOrder); b++) {
      const int order = lumoIdCompare(inOrder[a], inOrder[b]);
      EXPECT_EQ((order > 0) - (order < 0), (a > b) - (a < b)) << a << ' ' << b;
    }
  }
  EXPECT_EQ(lumoIdCompare(number("TARN", 7), number("tarn", 7)), 0);
}

TEST(lumoId, HaveATextAndAHostId) {
  const auto map = xnew<ND_LumoIdSpaceMap_L05_i>();
  map->addEntry(text("PDM", "a"), number("TARN", 42));
  const struct {
    ndLumoId id;
    const char* text;
    int hostId;
  } cases[] = {
      {nullptr, "", -1},
      {xuninit<ND_LumoId_L05>(), "", -1},
      {xnew<ND_LumoId_L05_i>("TARN"), "", -1},
      {xnew<ND_LumoIdMX_L05_i>("TARN", 42), "TARN:42", 42},
      {number("TARN", 7), "TARN:7", 7},
      {number("tarn", 7), "tarn:7", -1},
      {text("PDM", "a"), "PDM:a", 42},
      {text("PDM", "b"), "PDM:b", -1},
      {xnew<ND_LumoIdStr_L05_i>(), ":", -1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    EXPECT_EQ(lumoIdToString(c.id), c.text);
    EXPECT_EQ(lumoIdToHostInt(c.id, map), c.hostId);
  }
}

TEST(lumoIdSpaceMap, JoinsWhatNamesOneObject) {
  const auto map = xnew<ND_LumoIdSpaceMap_L05_i>();
  const ndLumoId a = number("A", 1), b = number("B", 1), b2 = number("B", 2), c = text("C", "x");
  EXPECT_TRUE(map->addEntry(a, b));
  EXPECT_FALSE(map->addEntry(number("B", 1), number("A", 1)));  // known, the other way round
  EXPECT_FALSE(map->addEntry(a, number("A", 1)));               // the same id
  EXPECT_FALSE(map->addEntry(a, nullptr));
  EXPECT_FALSE(map->addEntry(xuninit<ND_LumoId_L05>(), a));
  EXPECT_TRUE(map->mapToSpace(xuninit<ND_LumoId_L05>(), "A").isNull());
  EXPECT_TRUE(map->addEntry(c, b2));
  EXPECT_TRUE(map->mapToSpace(a, "C").isNull());
  EXPECT_TRUE(map->addEntry(b, c));  // joins both groups; the first one comes last
  EXPECT_EQ(map->mapToSpace(a, "C"), c);
  EXPECT_EQ(map->mapToSpace(a, "B"), b2);
  EXPECT_TRUE(map->mapToSpace(a, "b").isNull());
  EXPECT_EQ(map->getEntries()->getarraysize(), 3);

  // Another map of the same entries sees what is added through this one.
  const auto other = xnew<ND_LumoIdSpaceMap_L05_i>(map->getEntries());
  EXPECT_EQ(other->mapToSpace(c, "A"), a);
  const ndLumoId d = number("D", 1);
  map->addEntry(c, d);
  EXPECT_EQ(other->mapToSpace(a, "D"), d);
}

// Spaces are looked up by their exact names, so such a pair is news.
TEST(lumoIdSpaceMap, LearnsIdsWhoseSpacesDifferInLetterCase) {
  const auto map = xnew<ND_LumoIdSpaceMap_L05_i>();
  const ndLumoId lower = number("tarn", 7), upper = number("TARN", 7), other = text("PDM", "x");
  EXPECT_TRUE(map->addEntry(lower, upper));
  EXPECT_FALSE(map->addEntry(upper, lower));
  EXPECT_TRUE(map->addEntry(other, upper));
  EXPECT_EQ(lumoIdToHostInt(lower, map), 7);
  EXPECT_EQ(map->mapToSpace(other, "tarn"), lower);
  const auto copy = xnew<ND_LumoIdSpaceMap_L05_i>(map->getEntries());
  EXPECT_EQ(copy->mapToSpace(upper, "tarn"), lower);
}

}  // namespace
