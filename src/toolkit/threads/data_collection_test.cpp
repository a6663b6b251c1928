/*
 * Puts dsXArray through the same additions and removals for several steps, with and without
 * shrinking, and reads it back through the base class's iterator. A second test shows that the
 * functions with keys refuse.
 */
#include "toolkit/threads/data_collection.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Reads the array through its iterator, like code that doesn't know the type of the array.
std::string textOf(const dsArray<char>& array) {
  std::string text;
  const auto i = array.CreateIter();
  for (; !i->AtEnd(); i->Next()) text += i->Current();
  i->Reset();
  EXPECT_EQ(i->AtEnd(), array.IsEmpty());
  return text;
}

std::string lastAbort;

}  // namespace

TEST(DataCollection, ElementsComeAndGo) {
  for (const bool shrinks : {false, true}) {
    for (const uint32_t step : {0, 1, 4}) {
      SCOPED_TRACE(std::to_string(step) + (shrinks ? " shrinks" : ""));
      dsXArray<char> array(step, shrinks);
      EXPECT_EQ(textOf(array), "");
      for (const char c : {'a', 'b', 'e'}) EXPECT_TRUE(array.Append(c));
      // With step 4, growing from 3 to 5 elements takes the memory from room for 4 to room for 8.
      EXPECT_TRUE(array.Insert(2, 2, "cd"));
      EXPECT_TRUE(array.Insert(0, 1, "_"));
      EXPECT_EQ(textOf(array), "_abcde");
      // The fourth char stays zero and ends the string for EXPECT_STREQ.
      char removed[4] = {};
      EXPECT_TRUE(array.Remove(1, 3, removed));
      EXPECT_STREQ(removed, "abc");
      EXPECT_EQ(textOf(array), "_de");
      EXPECT_FALSE(array.IsValidIndex(3));
      EXPECT_TRUE(array.Remove(0, 3));
      // Emptying a shrinking array asks for room 0, which frees the block and leaves a null
      // pointer.
      EXPECT_EQ(array.Data() == nullptr, shrinks);
      EXPECT_TRUE(array.Append('x'));
      EXPECT_EQ(textOf(array), "x");
    }
  }
}

TEST(DataCollection, HasNoKeys) {
  const btkAbortHook before = btk_get_abort_hook();
  // Since the hook returns 0, btk_abort comes back and Add can return false.
  btk_set_abort_hook([](const char* message, const char*, int, const char*) {
    lastAbort = message;
    return 0;
  });
  dsXArray<char> array;
  dsDataMap<char, uint32_t>& map = array;
  EXPECT_FALSE(map.Add(0, 'a'));
  EXPECT_EQ(lastAbort, "dsDataMap::Add ()");
  EXPECT_TRUE(map.IsEmpty());
  btk_set_abort_hook(before);
}
