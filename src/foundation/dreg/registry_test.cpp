/*
 * Tests registries mostly by round trips: a text is written to the file "in" of a test folder,
 * read with dregOpen, written to "out" with dregExport and compared. The expected texts therefore
 * show both the parsing and the form of the export, which puts a node's values before its children
 * and escapes some characters. Other tests edit trees through the node and value functions and
 * check the exported result or the returned pointers.
 */
#include "foundation/dreg/registry.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

#include "platform/plat/test_folder.h"

namespace {

class dregTest : public testing::Test {
 protected:
  // Joins without a separator, so folder.path has to end with one.
  std::string path(const char* name) const { return folder.path + name; }

  // Reads a file and returns its tree as dregExport writes it.
  std::string read(const std::string& text) const {
    dregNode* root = dregOpen(nullptr, folder.write("in", text).c_str());
    std::string result = exported(root);
    dregClose(root);
    return result;
  }
  std::string exported(const dregNode* node) const {
    EXPECT_EQ(dregExport(node, path("out").c_str()), 0);
    return folder.read("out");
  }

  const TestFolder folder;
};

TEST_F(dregTest, LinesOfAFile) {
  // The backslashes show that a variable is taken as a file name: they become slashes, which the
  // export then writes as "\\/". Otherwise they would vanish as escapes.
  setenv("DREG_PATH", "C:\\models\\new", 1);
  unsetenv("DREG_UNSET");
  const struct {
    const char* name;
    // A std::string because one text contains a NUL character.
    std::string text;
    // What the export writes, which can differ from the input. For "a\\=b=v" the key ends at the
    // first '=', leaving the name "a\\" and the value "b=v", and the export puts a backslash
    // before each special character. In the long line, "k=" uses 2 of the 4096 characters kept, so
    // 4094 remain.
    std::string tree;
  } cases[] = {
      {"values and nodes", "a/b/c=1\nx=\nempty/node", "x=\na/b/c=1\nempty/node\n"},
      {"later lines win, in any case", "a/b/c=1\nA/B/C=2\n", "a/b/c=2\n"},
      {"brackets hold a name together", "x/[p/q]/y\n", "x/[p/q]/y\n"},
      {"children are sorted", "b/v=1\nA/v=2\nc/v=3\na/w=4\n", "A/v=2\nA/w=4\nb/v=1\nc/v=3\n"},
      {"comments and directives", ";a=1\n#other\n   ;=2\n", "   ;=2\n"},
      {"line ends", "a=1\r\n\r\n\nb=2\r\nc\r=3", "a=1\nb=2\nc=3\n"},
      {"a byte order mark",
       "\xEF\xBB\xBF"
       "a=1\n\xEF\xBB\xBF"
       "b=2",
       "a=1\n\xEF\xBB\xBF"
       "b=2\n"},
      {"the end of the text", "a=1\x1a\nb=2", "a=1\n"},
      {"a NUL ends it too", std::string("a=1\0b=2", 7), "a=1\n"},
      {"blanks belong to names and values", " a = 1 \n", " a = 1 \n"},
      {"backslashes", "k=C:\\dir\\file\\\nl=a\\\\b", "k=C:dirfile\nl=a\\\\b\n"},
      {"the environment, once", "k=${DREG_PATH}/x${DREG_PATH}",
       "k=C:\\/models\\/new\\/x${DREG_PATH}\n"},
      {"not in the environment", "k=${DREG_UNSET}/x\nl=${open", "k=${DREG_UNSET}\\/x\nl=${open\n"},
      {"names aren't unescaped", "a\\=b=v", "a\\\\=b\\=v\n"},
      {"a long line is cut", "k=" + std::string(5000, 'x'), "k=" + std::string(4094, 'x') + "\n"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(read(c.text), c.tree);
  }
}

TEST_F(dregTest, IncludesStandInPlace) {
  folder.write("inner.ksr", "a=inner\nb=inner\n");
  setenv("DREG_FOLDER", folder.path.c_str(), 1);
  unsetenv("DREG_UNSET");
  // The included `a` replaces the earlier one and the later `b` replaces the included one, so the
  // position of the line matters.
  EXPECT_EQ(read("a=1\n#include=${DREG_FOLDER}inner.ksr\nb=2\n"), "a=inner\nb=2\n");
  // A missing file, a name that becomes empty and an unclosed "${" each skip their own line only.
  EXPECT_EQ(read("#include=" + path("absent") + "\n#include=${DREG_UNSET}\n#include=${x\nb=2\n"),
            "b=2\n");
  const std::string self = path("self");
  // With two includes of itself per file, the depth limit of 32 alone would allow about 2^32
  // reads; the limit on the number of includes ends this much earlier.
  folder.write("self", "#include=" + self + "\n#include=" + self + "\na=1\n");
  EXPECT_EQ(read("#include=" + self), "a=1\n");
}

TEST_F(dregTest, WhatIsNoFileFails) {
  dregNode* root = dregOpen(nullptr, nullptr);
  EXPECT_EQ(dregOpen(nullptr, folder.path.c_str()), nullptr);
  EXPECT_EQ(dregOpen(root, path("absent").c_str()), nullptr);
  // Opening a pipe for reading normally waits for a writer, so a plain open would hang the test
  // here.
  ASSERT_EQ(mkfifo(path("pipe").c_str(), 0600), 0);
  EXPECT_EQ(dregOpen(root, path("pipe").c_str()), nullptr) << "nobody writes into it";
  EXPECT_EQ(dregExport(root, folder.path.c_str()), -1);
  // Without a value the export would write nothing, and /dev/full, which opens normally and fails
  // on writing, would report no error.
  dregNodeSetCreateValue(root, "a", "1");
  EXPECT_EQ(dregExport(root, "/dev/full"), -1);

  dregNode* child = dregNodeGetCreateChildFromName(root, "child", true);
  EXPECT_EQ(dregOpen(child, folder.write("in", "a=1").c_str()), nullptr) << "not a root";
  EXPECT_EQ(dregClose(child), -1);
  EXPECT_EQ(dregNodeGetCreateChildFromName(root, "child/other", false), nullptr);
  EXPECT_EQ(dregNodeGetCreateChildFromName(root, "", true), nullptr);
  EXPECT_EQ(dregClose(root), 0);
}

// 200 values take a node through the creation of its index at the 9th value and its growth at the
// 33rd and 129th. Deleting every third one, starting with the first in the list, then tests the
// repair of the list and the hash chains.
TEST_F(dregTest, ManyValuesAreFoundAndDeleted) {
  dregNode* root = dregOpen(nullptr, nullptr);
  auto name = [](int i) { return "Value" + std::to_string(i); };
  for (int i = 0; i < 200; i++) {
    dregNodeSetCreateValue(root, name(i).c_str(), std::to_string(i).c_str());
  }
  for (int i = 0; i < 200; i += 3) {
    dregValueDelete(dregNodeGetValue(root, name(i).c_str(), nullptr));
  }
  dregNodeSetCreateValue(root, "last", "x");
  std::string expected;
  for (int i = 0; i < 200; i++) {
    const char* string = nullptr;
    // The different case checks that hash and comparison both ignore it.
    bool found = dregNodeGetValue(root, ("vALUE" + std::to_string(i)).c_str(), &string);
    ASSERT_EQ(found, i % 3 != 0) << i;
    if (found) {
      ASSERT_EQ(string, std::to_string(i));
      expected += name(i) + "=" + std::to_string(i) + "\n";
    }
  }
  EXPECT_EQ(exported(root), expected + "last=x\n");
  EXPECT_EQ(dregNodeSetValue(root, "Value0", "y"), nullptr) << "only dregNodeSetCreateValue adds";
  dregClose(root);
}

TEST_F(dregTest, CopyMergeMoveAndChanges) {
  // The line "c" has no '=', so it makes an empty node, which dregExport writes but
  // dregExportChanges leaves out.
  dregNode* root = dregOpen(nullptr, folder.write("in", "v=1\na/x=1\na/y=2\nb/z=3\nc\n").c_str());
  dregNode* copy = dregCopy(root);
  EXPECT_EQ(exported(copy), exported(root));

  dregNodeSetValue(dregNodeGetCreateChildFromName(copy, "A", false), "x", "changed");
  dregNodeSetCreateValue(dregNodeGetCreateChildFromName(copy, "new/node", true), "n", "4");
  EXPECT_EQ(dregExportChanges(copy, path("out").c_str(), root), 0);
  EXPECT_EQ(folder.read("out"), "a/x=changed\nnew/node/n=4\n");

  idregNodeMerge(root, copy);
  EXPECT_EQ(exported(root), exported(copy));

  dregNode* a = dregNodeGetCreateChildFromName(root, "a", false);
  dregNodeLinkChild(dregNodeGetCreateChildFromName(root, "new", false), a);
  // The export starts with the path from the root, so the prefix "new/a/" proves that the parent
  // was changed.
  EXPECT_EQ(exported(a), "new/a/x=changed\nnew/a/y=2\n");
  dregNodeDelete(a);
  EXPECT_EQ(exported(root), "v=1\nb/z=3\nc\nnew/node/n=4\n");
  dregClose(copy);
  dregClose(root);
}

TEST_F(dregTest, AddedValuesAreAppendedAsLinesOfTheirOwn) {
  const std::string file = folder.write("in", "filter/old=1");  // the last line has no line feed
  dregNode* root = dregOpen(nullptr, file.c_str());
  dregNode* filter = dregNodeGetCreateChildFromName(root, "filter", false);
  dregNodeSetCreateValue(filter, "bolt", "1")->added = 1;
  // Written as it is, this name would produce a second line that reads as a setting of its own.
  // The value is left out with a warning, and the call still returns 0.
  dregNodeSetCreateValue(filter, "x\nadapter/program=rm", "1")->added = 1;
  dregNodeSetCreateValue(filter, "unmarked", "1");
  EXPECT_EQ(dregAppendAddedValues(root, file.c_str()), 0);
  EXPECT_EQ(folder.read("in"), "filter/old=1\nfilter/bolt=1\n");
  dregClose(root);
}

}  // namespace
