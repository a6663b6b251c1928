/*
 * Checks parsing, writing, copying and freeing of atom trees against exact texts. Parsed texts and
 * lists made by hand go through sexp_write or sexp_write_atom, so that a difference in the tree
 * shows up in the text. Trees made with a null zone are freed by the test that made them, while a
 * tree in a zone goes away with its zone.
 */
#include "toolkit/documents/list_text.h"

#include <gtest/gtest.h>

#include <string>

#include "toolkit/memory/memmgr.h"

namespace {

// A null result of sexp_write becomes the word "null", so tests can compare it like any other
// text. The array is copied into the string before it is freed.
std::string written(const sexp_atom* atom) {
  char* text = sexp_write(atom);
  const std::string result = text ? text : "null";
  sexp_write_free(&text);
  return result;
}

std::string rewritten(const std::string& text) {
  sexp_atom* root = sexp_parse(nullptr, text);
  const std::string result = written(root);
  sexp_tree_free(&root);
  return result;
}

TEST(ListText, IsWrittenInOneWay) {
  const struct {
    const char* name;
    std::string text, written;
  } cases[] = {
      {"nothing", "", ""},
      {"a list on one line", " ( n\n a  b )", "(n a b)\n"},
      {"a list inside", "(a (b c) d)", "(a\n    (b c)\n    d\n)\n"},
      {"two at the top", "(a)(b)", "(a)\n\n(b)\n"},
      {"a comment", "(a !c\n b)", "(a\n!c\n    b\n)\n"},
      {"a comment without an end", "!c", "!c\n"},
      {"quotes", R"("a \"b\" \\")", R"("a \"b\" \\")"},
      {"a string without an end", "\"ab", "\"ab\""},
      {"directives keep their line", "#if a (b c)\nd", "#if a (b c)\nd"},
      {"a string before the first word", "(\"s\" a)", "\"s\"\n(a)\n"},
      {"a bracket too many", "a) b", "a"},
      {"an empty list", "(a () b) c", "(a\n    ()\n    b\n)\n c"},
      {"a list that begins with one", "((a 1) (b 2)) (c)", "(\n    (a 1)\n    (b 2)\n)\n\n(c)\n"},
      {"a bracket too few", "(a (b", "(a\n    (b)\n)\n"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(rewritten(c.text), c.written);
    // The expected text is itself parsed and written, and must come out unchanged.
    EXPECT_EQ(rewritten(c.written), c.written);
  }
}

TEST(ListText, StringsComeBack) {
  for (const char* text : {"C:\\work\\", "\\\\srv\\share\\\\", "\"", "\\\"", "a\\\\\"b\\\"", ""}) {
    SCOPED_TRACE(text);
    sexp_atom* list = sexp_atom_create(nullptr, 0);
    sexp_atom_add(list, 0, SEXP_STRING, text);
    sexp_atom* again = sexp_parse(nullptr, written(list));
    // Must stop the test on failure, since the next line reads children[0].
    ASSERT_EQ(again->childCount, 1);
    EXPECT_STREQ(again->children[0]->text, text);
    sexp_tree_free(&list);
    sexp_tree_free(&again);
  }
}

TEST(ListText, KnowsItsLines) {
  btkZone* zone = zone_create(nullptr, 0, 0);
  const sexp_atom* root =
      sexp_parse_wide(zone, u"!one\n\"two\nthree\" (three\nfour)\n#five six\nsix");
  ASSERT_EQ(root->childCount, 5);
  const int32_t lines[] = {1, 2, 3, 5, 6};
  for (int32_t i = 0; i < 5; i++) EXPECT_EQ(root->children[i]->line, lines[i]) << i;
  // The first word of a list is the text of the list itself, so child 0 is "four", not "three".
  EXPECT_EQ(root->children[2]->children[0]->line, 4);
  EXPECT_EQ(root->children[3]->type, SEXP_DIRECTIVE);
  EXPECT_STREQ(root->children[3]->children[0]->text, "six");
  zone_destroy(zone);
}

TEST(ListText, IsMadeByHand) {
  sexp_atom* list = sexp_atom_set(sexp_atom_create(nullptr, 0), SEXP_LIST, "point");
  sexp_atom_add(list, 0, -12);
  sexp_atom* real = sexp_atom_add(list, 0, 1.5);
  sexp_atom_add(list, 0, SEXP_STRING, "a \"b\"");
  sexp_atom* copy = sexp_tree_copy(nullptr, list);
  sexp_atom_set(real, SEXP_WORD, "x");
  // The new text is the one the atom already holds, so it must stay readable until it has been
  // copied.
  sexp_atom_set(real, SEXP_WORD, real->text);
  EXPECT_EQ(written(list), "(point -12 x \"a \\\"b\\\"\")\n");
  EXPECT_EQ(written(copy), "(point -12 1.500000 \"a \\\"b\\\"\")\n");
  sexp_tree_free(&list);
  sexp_tree_free(&copy);
  EXPECT_EQ(copy, nullptr);
}

TEST(ListText, AtomsAloneAreCopiedAndWritten) {
  sexp_atom* root = sexp_parse(nullptr, "(a (b \"c\"))");
  // Takes the list and its first word, but not its child (b "c").
  sexp_atom* copy = sexp_atom_copy_value(nullptr, root->children[0]);
  EXPECT_EQ(written(copy), "(a)\n");
  sexp_atom_free(&copy);
  EXPECT_EQ(copy, nullptr);
  EXPECT_EQ(sexp_atom_copy_value(nullptr, root), nullptr);
  std::string text = "x\n";
  EXPECT_TRUE(sexp_write_atom(&text, root->children[0]->children[0], 1));
  EXPECT_EQ(text, "x\n    (b \"c\")\n");
  sexp_tree_free(&root);
}

TEST(ListText, MayBeDeeperThanTheStack) {
  constexpr int kDepth = 200000;
  std::string text;
  for (int i = 0; i < kDepth; i++) text += "(a";
  sexp_atom* root = sexp_parse(nullptr, text);
  sexp_atom* copy = sexp_tree_copy(nullptr, root);
  int depth = 0;
  // The first step leads from the root to the outermost list and the other 199,999 lead from list
  // to list, which makes kDepth steps.
  for (const sexp_atom* atom = copy; atom->childCount > 0; atom = atom->children[0]) depth++;
  EXPECT_EQ(depth, kDepth);
  EXPECT_EQ(written(copy), "null");  // the indentation alone would take 160 GB
  sexp_tree_free(&copy);
  sexp_tree_free(&root);
}

}  // namespace
