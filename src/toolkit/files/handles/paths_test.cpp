#include "toolkit/files/handles/paths.h"

#include <gtest/gtest.h>

#include <string>

namespace {

void put(const std::string& text, pfuPath& path) { text.copy(path, text.size() + 1); }

}  // namespace

TEST(HandlePath, IsWrittenWithOneSeparator) {
  const struct {
    const char *path, *rewritten;
    int32_t result;
    int32_t isAbsolute;
  } cases[] = {
      {"C:\\a/b\\", "C:|a|b", 1, 1}, {"/a|b", "|a|b", 1, 1},
      {"a/b", "a|b", 1, 0},          {"C:\\My Files\\x", "C:|My Files\\x", 0, 1},
      {"C:x", "C:x", 1, 1},          {"\\", "|", 1, 1},
      {"C:/", "C:|", 1, 1},          {"a/", "a", 1, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.path);
    pfuPath path;
    strcpy(path, c.path);
    EXPECT_EQ(pfu_normalize_path(path), c.result);
    EXPECT_STREQ(path, c.rewritten);
    EXPECT_EQ(pfu_abs_path(path), c.isAbsolute);
  }
}

TEST(HandlePath, IsJoinedOrRefused) {
  const struct {
    const char *folder, *name, *path;
  } cases[] = {{"C:|a", "b", "C:|a|b"}, {"C:|a\\", "b", "C:|a|b"}, {nullptr, "b", "b"},
               {"C:|a", "", "C:|a"},    {"|", "b", "|b"},          {nullptr, nullptr, ""}};
  pfuPath path;
  for (const auto& c : cases) {
    EXPECT_EQ(pfu_cat_path(c.folder, c.name, path), 1);
    EXPECT_STREQ(path, c.path);
  }
  const std::string folder(200, 'f'), name(55, 'n');
  EXPECT_EQ(pfu_cat_path(folder.c_str(), name.c_str(), path), 0);
  EXPECT_STREQ(path, "");
  EXPECT_EQ(pfu_cat_path(folder.c_str(), name.c_str() + 1, path), 1);
  EXPECT_EQ(strlen(path), 255u);
}

TEST(HandlePath, IsSplit) {
  const struct {
    const char* path;
    int32_t status;
    const char *folder, *name;
  } cases[] = {
      {"C:|a|b.txt", PFU_SUCCESS, "C:|a", "b.txt"},
      {"C:|b", PFU_SUCCESS, "C:|", "b"},
      {"/b", PFU_SUCCESS, "/", "b"},
      {"C:|", PFU_NO_PARENT, "-", ""},
      {"x", PFU_SUCCESS, "", "x"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.path);
    pfuPath folder = "-", name = "-";
    EXPECT_EQ(pfu_split_path(c.path, &folder, &name), c.status);
    EXPECT_STREQ(folder, c.folder);
    EXPECT_STREQ(name, c.name);
  }
  pfuPath parent, current;
  EXPECT_EQ(pfu_get_parent_dir("x", &parent, nullptr), PFU_SUCCESS);
  EXPECT_EQ(pfu_getcwd(current), PFU_SUCCESS);
  EXPECT_STREQ(parent, current);
  EXPECT_EQ(pfu_split_path(std::string(256, 'x').c_str(), &parent, nullptr), PFU_TOO_LONG);
}

TEST(HandlePath, BecomesAbsoluteInTheCurrentFolder) {
  pfuPath path = "a/b", current, absolute;
  ASSERT_EQ(pfu_getcwd(current), PFU_SUCCESS);
  EXPECT_EQ(pfu_make_abs_path(path, absolute), PFU_SUCCESS);
  EXPECT_EQ(absolute, std::string(current) + "|a|b");
  strcpy(path, "/");
  EXPECT_EQ(pfu_make_abs_path(path, absolute), PFU_SUCCESS);
  EXPECT_STREQ(absolute, "|");
  put(std::string(250, 'x'), path);
  EXPECT_EQ(pfu_make_abs_path(path, absolute), PFU_TOO_LONG);
  EXPECT_STREQ(absolute, "");
}

TEST(HandlePath, LiesBelowAnother) {
  const struct {
    const char *child, *parent;
    int32_t result;
    const char* rest;
  } cases[] = {{"C:|a|b", "C:|a", 1, "b"}, {"C:|a", "C:|a", 1, ""},    {"C:|ab", "C:|a", 0, "-"},
               {"x", "", 1, "x"},          {"C:|a", "C:|a|b", 0, "-"}, {"", "C:|a", 0, "-"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.child);
    pfuPath child, parent, rest = "-";
    strcpy(child, c.child);
    strcpy(parent, c.parent);
    EXPECT_EQ(pfu_is_parent_path(child, parent, &rest), c.result);
    EXPECT_STREQ(rest, c.rest);
  }
}

TEST(HandlePath, TheRestMayReplaceTheChild) {
  pfuPath path = "C:|a|long/name", folder = "C:|a";
  EXPECT_EQ(pfu_is_parent_path(path, folder, &path), 1);
  EXPECT_STREQ(path, "long|name");
}

TEST(HandlePath, NamesOfComputerAndUserNeedRoom) {
  char name[16];
  EXPECT_EQ(pfu_get_computer_name(name, 1), 0);
  EXPECT_STREQ(name, "");
  char room[260];
  EXPECT_EQ(pfu_get_computer_name(room, sizeof(room)), 1);
  EXPECT_STRNE(room, "");
}
