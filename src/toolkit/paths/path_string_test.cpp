/*
 * Checks path texts without touching the file system: how a text is normalised and split into
 * parts, which texts are refused, and how paths are joined and compared.
 */
#include "toolkit/paths/path_string.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// The numbers are server, drive, root, first, name and length, counted in the result and not in
// the given text. In "C:\dir\sub\file.txt" the last name begins at 11.
TEST(PathString, IsNormalised) {
  // With "C:\" in front this makes 253 units, which reaches the limit of 247, so the prefix is
  // added and the length becomes 257.
  const std::string deep(250, 'n');
  const struct {
    std::string given, path;
    btkFSParts parts;
    uint32_t flags = 0;
  } cases[] = {
      {"C:/dir//sub/./x/../file.txt", "C:\\dir\\sub\\file.txt", {-1, 0, 2, 3, 11, 19}},
      {"C:\\dir\\", "C:\\dir", {-1, 0, 2, 3, 3, 6}},
      {"C:\\", "C:\\", {-1, 0, 2, 3, -1, 3}},
      {"C:dir", "C:dir", {-1, 0, -1, 2, 2, 5}},
      {"/home/*.x", "\\home\\*.x", {-1, -1, 0, 1, 6, 9}, FSF_WILDCARD},
      {"\\\\server\\share\\a", "\\\\server\\share\\a", {2, 9, 14, 15, 15, 16}},
      {"\\\\server\\share", "\\\\server\\share\\", {2, 9, 14, 15, -1, 15}},
      {"\\\\server", "\\\\server", {2, -1, -1, -1, -1, 8}},
      {"C:\\" + deep, "\\\\?\\C:\\" + deep, {-1, 4, 6, 7, 7, 257}, FSF_LONG_BY_LENGTH},
      {"//s/t/" + deep, "\\\\?\\UNC\\s\\t\\" + deep, {8, 10, 11, 12, 12, 262}, FSF_LONG_BY_LENGTH},
      {"C:\\dir\\name.", "\\\\?\\C:\\dir\\name.", {-1, 4, 6, 7, 11, 16}, FSF_TRAILING_DOT},
      {"C:\\n.\\..\\m", "C:\\m", {-1, 0, 2, 3, 3, 4}},
      {"..\\..\\x", "..\\..\\x", {-1, -1, -1, 0, 6, 7}, FSF_ABOVE_ROOT},
      {"\\\\?\\C:\\a\\..\\b", "\\\\?\\C:\\a\\..\\b", {-1, 4, 6, 7, 12, 13}},
      {"file:///C:/x", "C:\\x", {-1, 0, 2, 3, 3, 4}},
      {"file://host/share/x", "\\\\host\\share\\x", {2, 7, 12, 13, 13, 14}},
      {"file:x", "x", {-1, -1, -1, 0, 0, 1}},
      {"a\xFF\xE4z", "a\xFF\xE4z", {-1, -1, -1, 0, 0, 4}},
      {"a/..", ".", {-1, -1, -1, 0, 0, 1}},
      {"./", ".", {-1, -1, -1, 0, 0, 1}},
      {"sub/../C:/x", ".\\C:\\x", {-1, -1, -1, 2, 5, 6}},
      {"", "", {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.given);
    const btkFSString path(c.given.c_str());
    EXPECT_EQ(path.MB(), c.path);
    EXPECT_TRUE(path.Parts() == c.parts) << path.Parts().name << " " << path.Parts().length;
    EXPECT_EQ(path.Flags(), c.flags);
    // A result that is read again must stay the same, even where the leading ".\" is dropped and
    // put back.
    EXPECT_TRUE(btkFSString(path.WC()) == path);
  }
}

TEST(PathString, RefusesWhatIsNoPath) {
  // Each is just over a limit: 64 names where 63 are allowed, and 32770 units where 32767 are.
  std::string tooDeep = "C:", tooLong = "C:\\" + std::string(32767, 'n');
  for (int i = 0; i < 64; i++) tooDeep += "\\d";
  for (const std::string& text :
       {std::string("\\\\.\\pipe\\x"), std::string("\\\\?\\x"), std::string("file:/x"),
        std::string("\\\\"), std::string("///./pipe/x"), tooDeep, tooLong}) {
    SCOPED_TRACE(text.substr(0, 20));
    btkFSString path("C:\\old");
    EXPECT_FALSE(path.Set(text.c_str()));
    EXPECT_STREQ(path.MB(), "C:\\old");
    // This has to come after the check of Set, because a failed assignment empties the path.
    EXPECT_FALSE(path = text.c_str());
    EXPECT_TRUE(path.IsEmpty());
  }
}

TEST(PathString, IsJoined) {
  EXPECT_STREQ((btkFSString("C:\\a") + "\\b").MB(), "C:\\a\\b");
  EXPECT_STREQ((btkFSString("C:\\a") / "b").MB(), "C:\\a\\b");
  EXPECT_STREQ((btkFSString("C:\\a") / "..\\b").MB(), "C:\\b");
  // "C:\a." is stored with the prefix "\\?\", which makes ".." an ordinary name. Joining takes the
  // prefix off first, so ".." can remove "a.".
  EXPECT_STREQ((btkFSString("C:\\a.") / "..\\b").MB(), "C:\\b");
  EXPECT_STREQ((btkFSString("\\\\s\\t\\a.") / "b").MB(), "\\\\?\\UNC\\s\\t\\a.\\b");
  EXPECT_STREQ((btkFSString() / "b").MB(), "b");
  EXPECT_STREQ((btkFSString("\\") / "b").MB(), "\\b");
  EXPECT_STREQ((btkFSString(".") / "b").MB(), "b");
  EXPECT_STREQ((btkFSString("b") / "..").MB(), ".");
  btkFSString folder("C:\\a");
  EXPECT_TRUE(folder.AppendName("file:x"));
  EXPECT_STREQ(folder.MB(), "C:\\a\\file:x");
  // An empty path gets ".\" from AppendName itself, "." gets it back from the parser.
  for (const char* here : {".", ""}) {
    btkFSString current(here);
    EXPECT_TRUE(current.AppendName("file:x"));
    EXPECT_STREQ(current.MB(), ".\\file:x");
  }
  EXPECT_EQ(btkFSString("C:\\A").Compare("C:\\a"), -1);
  EXPECT_EQ(btkFSString().Compare("x"), -1);
}

}  // namespace
