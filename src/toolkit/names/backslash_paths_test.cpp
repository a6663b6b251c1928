/*
 * Runs the path functions on tables of inputs and compares the text, the returned length and the
 * position of the last component. One loop serves both normalising functions through a pointer,
 * since their signatures are the same. Joining is checked separately, with null for `last`.
 */
#include "toolkit/names/backslash_paths.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Only the two backslashes of "\\srv\x" are its root, so "srv" is an ordinary component. A drive
// needs both a letter and a backslash, which "1:\" and "c:x" lack.
TEST(BackslashPaths, Roots) {
  const std::pair<const char*, int32_t> cases[] = {
      {"\\\\srv\\x", 2}, {"\\x", 1}, {"c:\\x", 3}, {"c:x", 0}, {"x\\y", 0}, {"1:\\", 0}, {"", 0}};
  for (const auto& [path, length] : cases) EXPECT_EQ(btk_path_root_length(path), length) << path;
}

TEST(BackslashPaths, AreNormalized) {
  const struct {
    int32_t (*normalize)(char*, const char*, int32_t*);
    const char *path, *expected;  // null: the path leads above its root
    int32_t last;
  } cases[] = {
      {btk_path_normalize_separators, "a/b/", "a\\b", 2},
      {btk_path_normalize_separators, "c:\\", "c:\\", -1},
      {btk_path_normalize_separators, "a//b", "a\\\\b", 3},
      {btk_path_normalize_separators, "\u00E4\\", "\u00E4", 0},
      {btk_path_normalize, "c:\\a\\.\\b\\..\\c\\", "c:\\a\\c", 5},
      {btk_path_normalize, "c:\\..\\a", nullptr, 0},
      {btk_path_normalize, "a\\..\\..\\b", nullptr, 0},
      {btk_path_normalize, "a\\..\\b", "b", 0},
      {btk_path_normalize, "\\\\srv\\x\\..\\y", "\\\\srv\\y", 6},
      {btk_path_normalize, "c:\\a\\..", "c:\\a\\..", 5},
      {btk_path_normalize, "c:\\a/../b", "c:\\a/../b", 3},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.path);
    char result[40];
    int32_t last;
    const int32_t length = c.normalize(result, c.path, &last);
    EXPECT_EQ(length, c.expected ? static_cast<int32_t>(strlen(c.expected)) : -1);
    // With -1 the function returns before it writes to `result` or `last`, so there is nothing
    // more to compare.
    if (!c.expected || length < 0) continue;
    EXPECT_STREQ(result, c.expected);
    EXPECT_EQ(last, c.last);
  }
}

TEST(BackslashPaths, AreJoined) {
  const struct {
    const char *base, *relative, *expected;
  } cases[] = {
      {"c:\\a", "b\\c", "c:\\a\\b\\c"},  {"c:\\a\\", "b", "c:\\a\\b"}, {"c:\\", "b", "c:\\b"},
      {"c:\\a\\b", "..\\c", "c:\\a\\c"}, {"c:\\a\\..", "b", "c:\\b"},  {"", "b", "b"},
  };
  // In "c:\a\.." the final ".." is resolved only by the separator that joining adds, which leads
  // to "c:\b".
  for (const auto& c : cases) {
    char result[40];
    EXPECT_EQ(btk_path_join_normalize(result, c.base, c.relative, nullptr),
              static_cast<int32_t>(strlen(c.expected)));
    EXPECT_STREQ(result, c.expected);
  }
  char deep[500], result[500];
  strcpy(deep, "c:\\");
  for (int i = 0; i < 100; i++) strcat(deep, "ab\\");
  // The root has 3 bytes and each round adds 3, which makes 303; the separator at the end is
  // dropped.
  EXPECT_EQ(btk_path_normalize(result, deep, nullptr), 302);
}

TEST(BackslashPaths, DelimitersFollowTheMode) {
  for (const auto& [mode, expected] :
       {std::pair(BTK_DELIMITER_SLASH, "a/b/c/d"), std::pair(BTK_DELIMITER_BACKSLASH, "a\\b\\c\\d"),
        std::pair(btkDelimiterMode(0), "a|b\\c/d")}) {
    char path[] = "a|b\\c/d";
    convert_path_delimiters(path, mode, 0);
    EXPECT_STREQ(path, expected);
  }
}

}  // namespace
