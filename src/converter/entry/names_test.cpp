/*
 * Checks the helpers for names and file types, and the comparison of component paths, with small
 * tables of input and expected result. Only the spelling test touches the disk: it needs real
 * files, because the result depends on what lies beside the model.
 */
#include "converter/entry/names.h"

#include <gtest/gtest.h>

#include "converter/entry/annotation.h"
#include "platform/plat/test_folder.h"

namespace {

TEST(dtarnNames, FindsAVersionOnlyAtTheEnd) {
  const struct {
    const char* text;
    // The expected text starts at the dot. Null means that no version is found, as for "12", which
    // has no dot, and "m6.7x", where a letter follows the digits.
    const char* version;
  } cases[] = {{"bracket.prt.12", ".12"},
               {"bracket.prt", nullptr},
               {"m6.7x", nullptr},
               {"12", nullptr},
               {"", nullptr},
               {"plate7", nullptr}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    EXPECT_STREQ(dtarnStringGetTrailingNumber(c.text), c.version);
  }
}

TEST(dtarnNames, KeepTheirSpellingBesideAnotherFileOfThatName) {
  const TestFolder folder;
  // deck.prt and DECK.PRT can only exist side by side where file names are case-sensitive. The two
  // roofs differ in version as well, which must not hide that they clash.
  for (const char* name : {"deck.prt", "DECK.PRT", "Post.prt", "roof.prt.1", "ROOF.prt.2"}) {
    folder.write(name, "");
  }
  const struct {
    const char* name;
    const char* lowered;
  } cases[] = {
      {"DECK.prt", "DECK.prt"},  // the host returns extensions in lower case
      {"deck.prt", "deck.prt"},
      {"Post.prt", "post.prt"},
      {"ROOF.prt", "ROOF.prt"},
  };
  for (const auto& c : cases) { EXPECT_EQ(dtarnFileNameLowered(folder.path, c.name), c.lowered); }
}

TEST(dtarnNames, KnowsFileTypesByExtension) {
  const struct {
    const char* extension;
    int32_t type;
    const char* name;
  } cases[] = {{"PRT", 2, "prt"},
               {"CATPART", 1013, "CATPart"},
               {"yqac", 737, "yqac"},
               {"2DSECTION", -1, "TYPE_UNUSED"},
               {nullptr, -1, "TYPE_UNUSED"}};
  for (const auto& c : cases) {
    EXPECT_EQ(dtarnFileTypeFromExt(c.extension), c.type);
    EXPECT_STREQ(dtarnFileTypeName(c.type), c.name);
  }
  // 3 is a number that the table lacks, in contrast to -1.
  EXPECT_STREQ(dtarnFileTypeName(3), "UNKNOWN");
}

TEST(dtarnCompPathCompare, TellsWhichPathLeadsFurther) {
  // Made-up addresses that only serve as two distinct owners; the test works only as long as the
  // comparison doesn't look into the models.
  const auto one = reinterpret_cast<ZemMdl>(uintptr_t{8});
  const auto other = reinterpret_cast<ZemMdl>(uintptr_t{16});
  const struct {
    // Each path is an owner, its component numbers and their count. {3, 7} continues {3} and is
    // therefore below it, whereas {3, 7} and {4} part at the first number.
    ZemAsmcomppath a, b;
    dtarnPathOrder order;
  } cases[] = {
      {{one, {3, 7}, 2}, {one, {3}, 1}, DTARN_PATH_BELOW},
      {{one, {3}, 1}, {one, {3, 7}, 2}, DTARN_PATH_ABOVE},
      {{one, {3, 7}, 2}, {one, {4}, 1}, DTARN_PATH_DIFFERENT},
      {{one, {}, 0}, {one, {}, 0}, DTARN_PATH_EQUAL},
      {{one, {3}, 1}, {other, {3}, 1}, DTARN_PATH_DIFFERENT},
  };
  for (const auto& c : cases) EXPECT_EQ(dtarnCompPathCompare(&c.a, &c.b), c.order);
}

}  // namespace
