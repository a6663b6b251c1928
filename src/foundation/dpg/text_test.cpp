/*
 * Checks comparisons, case changes, masking and random texts. The comparison table runs each pair
 * through three functions, so one row shows how exact, case-insensitive and limited comparison
 * differ.
 */
#include "foundation/dpg/text.h"

#include <gtest/gtest.h>

#include "foundation/dpg/memory.h"

namespace {

TEST(dpgText, Comparisons) {
  // In "letters", 'a' (97) is above 'A' (65), so the exact result is 1. Without case, x is below
  // y, which gives -1, and the first three letters are equal, which gives 0.
  const struct {
    const char* name;
    const char* a;
    const char* b;
    int exact;
    int ignoringCase;
    int firstThree;
  } cases[] = {
      {"only ASCII letters fold", "ÄB", "äb", -1, -1, -1},
      {"letters", "abcX", "ABCY", 1, -1, 0},
      {"bytes are unsigned", "\xC3", "z", 1, 1, 1},
      {"shorter first", "ab", "abc", -1, -1, -1},
      {"equal", "ab", "ab", 0, 0, 0},
      {"two nulls", nullptr, nullptr, 0, 0, 0},
      {"null and empty", nullptr, "", 1, 1, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(dpgStrcmp(c.a, c.b), c.exact);
    EXPECT_EQ(dpgStricmp(c.a, c.b), c.ignoringCase);
    EXPECT_EQ(dpgStrnicmp(c.a, c.b, 3), c.firstThree);
    EXPECT_EQ(dpgStrnicmp(c.a, c.b, 0), 0);
  }
}

TEST(dpgText, CaseChangesLeaveMultiByteCharactersAlone) {
  char text[] = "Größe É";
  EXPECT_EQ(dpgStrupr(text), 1);
  EXPECT_STREQ(text, "GRößE É");
  // No ASCII letter is left to raise, so the second call reports no change.
  EXPECT_EQ(dpgStrupr(text), 0);
  EXPECT_EQ(dpgStrlwr(text), 1);
  EXPECT_STREQ(text, "größe É");
}

TEST(dpgText, PasswordsAreMasked) {
  char shown[20];
  dpgPasswordMask("ws:user:passwd:secret", shown, sizeof shown);
  EXPECT_STREQ(shown, "ws:user:passwd:***");
  dpgPasswordMask("a text that is longer than the buffer", shown, sizeof shown);
  // The buffer of 20 bytes holds 19 characters and the terminating null.
  EXPECT_STREQ(shown, "a text that is long");
}

TEST(dpgText, RandomTextsDiffer) {
  const dpgOwned<char> a(dpgStringRandom(12));
  const dpgOwned<char> b(dpgStringRandom(12));
  EXPECT_EQ(strlen(a.get()), 12u);
  EXPECT_STRNE(a.get(), b.get());
}

}  // namespace
