/*
 * Checks the table of object types from both ends: from an extension, class code or description to
 * a type number, and from a number to the properties of its type. One extension can belong to
 * several types, so many cases pin down which type owns it, and the author cases show how the
 * others are reached. The long-name mode and the registered types outlive a single call. That is
 * why one test switches the mode back at its end, and the registration test runs in a child
 * process.
 */
#include "toolkit/files/object_type.h"

#include <gtest/gtest.h>

#include <map>
#include <string>

#include "toolkit/files/names/type_queries.h"
#include "toolkit/files/names/type_table.h"
#include "toolkit/memory/array.h"
#include "toolkit/names/rules.h"
#include "toolkit/test_child.h"

namespace {

TEST(ObjectTypes, AreFoundByExtension) {
  const struct {
    const char* name;
    const char* ext;
    int32_t type;
  } cases[] = {
      {"the owner, not one that shares it", "prt", OBJ_TYPE_PART},
      {"any case", "DrW", OBJ_TYPE_DRAWING},
      {"a foreign one", "CATPart", 1013},
      {"empty", "", OBJ_TYPE_ALL},
      {"unknown", "nosuchext", OBJ_TYPE_NO_SUCH_EXT},
      {"a part of one", "pr", OBJ_TYPE_NO_SUCH_EXT},
      {"null", nullptr, OBJ_TYPE_NO_SUCH_EXT},
  };
  // The lookup ignores case and compares whole extensions: "DrW" finds the drawing, but "pr" finds
  // nothing although "prt" exists. An empty extension is a type of its own, OBJ_TYPE_ALL, while
  // null counts as unknown.
  for (const auto& c : cases) EXPECT_EQ(obj_type_from_narrow_ext(c.ext), c.type) << c.name;
  EXPECT_EQ(obj_type_from_ext(u"asm"), OBJ_TYPE_ASSEMBLY);
  // An extension of 300 letters has to be answered as unknown, like any other that isn't in the
  // table.
  EXPECT_EQ(obj_type_from_ext(std::u16string(300, 'a').c_str()), OBJ_TYPE_NO_SUCH_EXT);
  EXPECT_TRUE(obj_type_ext_known(u"PRT"));
  EXPECT_FALSE(obj_type_ext_known(u""));
}

// Compares the lookup by extension with a plain walk through the list, where the first type listed
// with an extension owns it. A change in the order of the table can therefore change owners.
TEST(ObjectTypes, AgreeWithAWalkThroughAll) {
  int32_t* types = nullptr;
  const int32_t count = list_obj_types(&types);
  std::map<std::string, int32_t> owners;
  for (int32_t i = 0; i < count; i++) {
    const obj_type* type = search_by_type(types[i]);
    // An unknown number gives the last row instead of null, so comparing the numbers is what
    // reveals a listed type without a row.
    EXPECT_EQ(type->type, types[i]);
    owners.emplace(type->ext, types[i]);  // keeps the first type of each extension
  }
  for (const auto& [ext, type] : owners) {
    EXPECT_EQ(obj_type_from_narrow_ext(ext.c_str()), type) << ext;
  }
  // These types are refined by author, which needs them to own their extensions.
  for (const int32_t type : {122, 747, 819, 1051, 20005}) {
    EXPECT_EQ(obj_type_from_narrow_ext(obj_type_ext(type)), type);
  }
  // The caller owns this list and frees it with freemem. The lists of obj_type_foreign_list below
  // are released with xar_free instead.
  freemem(types);
}

TEST(ObjectTypes, AnUnknownNumberReadsTheLastRow) {
  // The row that answers for an unknown number is that of OBJ_TYPE_ALL, so the limit of 32 and the
  // permission for instance names below come from it. Only obj_type_exists tells such a number
  // from a real one.
  EXPECT_EQ(search_by_type(123456)->type, OBJ_TYPE_ALL);
  EXPECT_FALSE(obj_type_exists(123456));
  EXPECT_EQ(obj_type_name_len_limit(123456), 32);
  EXPECT_TRUE(obj_type_allows_instance_names(123456));
  EXPECT_EQ(obj_type_from_class_code(9), OBJ_TYPE_MANUFACTURING);
  EXPECT_EQ(obj_type_from_desc("DIRECTORY"), OBJ_TYPE_DIR);
  EXPECT_EQ(obj_type_primary(OBJ_TYPE_FOREIGN_PART), OBJ_TYPE_FOREIGN_PART);
  // Type 319 shares its extension with the drawing, which owns it, so the primary type is the
  // drawing.
  EXPECT_EQ(obj_type_primary(319), OBJ_TYPE_DRAWING);
}

TEST(ObjectTypes, DISABLED_registration) {
  int32_t* before = nullptr;
  const int32_t foreign = obj_type_foreign_list(&before);
  EXPECT_EQ(before[0], 826);
  // Both refused calls must leave no trace: "Prt" is taken by the part in any case, and an empty
  // extension can't be registered. The first success after them still gets 750001.
  EXPECT_EQ(add_obj_type(u"Prt", u"x", false), -1);
  EXPECT_EQ(add_obj_type(u"", u"x", false), -1);
  EXPECT_EQ(add_obj_type(u"gr\u00FCn", u"Green", true), 750001);
  // Case is ignored beyond ASCII too: the capital U with two dots matches the small one that was
  // registered above.
  EXPECT_EQ(add_obj_type(u"GR\u00DCN", u"Green", true), -1);
  EXPECT_EQ(obj_type_from_ext(u"Gr\u00FCn"), 750001);
  EXPECT_TRUE(obj_type_is_registered(750001) && !obj_type_is_registered(750002));
  EXPECT_TRUE(obj_type_free_names(750001) && obj_type_keeps_case(750001));
  int32_t* after = nullptr;
  EXPECT_EQ(obj_type_foreign_list(&after), foreign + 1);
  EXPECT_TRUE(obj_type_set_foreign(750001, false));
  EXPECT_FALSE(obj_type_set_foreign(750001, false));
  xar_free(&before), xar_free(&after);

  // Gives the type an extension that a type before it in the table owns, and then restores the old
  // one.
  set_obj_type_ext(750001, "asm", nullptr, false);
  // Sharing "asm" doesn't take it away from the assembly, which comes earlier in the table. The
  // lookup still gives the assembly, and 750001 now has it as its primary type.
  EXPECT_EQ(obj_type_from_narrow_ext("asm"), OBJ_TYPE_ASSEMBLY);
  EXPECT_EQ(obj_type_primary(750001), OBJ_TYPE_ASSEMBLY);
  set_obj_type_ext(750001, "blue", "Blue", true);
  // Changing the extension must also update the lookups: both the new extension and the new
  // description lead to 750001, the latter in any case.
  EXPECT_EQ(obj_type_from_narrow_ext("blue"), 750001);
  EXPECT_EQ(obj_type_from_desc("blue"), 750001);
  obj_types_relax_names();
  EXPECT_TRUE(obj_type_free_names(OBJ_TYPE_ALL) && !obj_type_free_names(OBJ_TYPE_PART));
}
TEST(ObjectTypes, AreRegistered) {
  // Registered types and relaxed names would stay in the process and disturb the other tests, so
  // these steps run in a child. Its empty output and status 0 mean that no expectation failed
  // there.
  const ChildResult result = runChild("ObjectTypes.DISABLED_registration");
  EXPECT_EQ(result.output, "");
  EXPECT_EQ(result.status, 0);
}

TEST(TypeQueries, LongModelNames) {
  // The limit counts one more than the longest name: with a limit of 32, a length of 31 fits and
  // 32 doesn't. In long mode the part takes 80, while manufacturing keeps its 32.
  EXPECT_TRUE(obj_type_takes_length(OBJ_TYPE_PART, 31) &&
              !obj_type_takes_length(OBJ_TYPE_PART, 32));
  set_long_model_name_mode(1);
  EXPECT_TRUE(obj_type_takes_length(OBJ_TYPE_PART, 80) &&
              !obj_type_takes_length(OBJ_TYPE_PART, 81));
  EXPECT_TRUE(obj_type_free_names(OBJ_TYPE_PART));
  EXPECT_EQ(obj_type_name_len_limit(OBJ_TYPE_MANUFACTURING), 32);
  // The mode applies to the whole process. EXPECT doesn't leave the test when it fails, so this
  // line is reached in that case too.
  set_long_model_name_mode(0);
}

TEST(TypeQueries, Patterns) {
  char narrow[40];
  char16_t wide[260] = u"?";
  EXPECT_EQ(obj_type_pattern(OBJ_TYPE_PART, narrow, true), 1);
  EXPECT_STREQ(narrow, "*.prt*");
  obj_type_pattern(OBJ_TYPE_FOREIGN_PART, narrow, true);
  EXPECT_STREQ(narrow, "*.pr*");
  EXPECT_EQ(obj_type_pattern(OBJ_TYPE_ALL, narrow, false), 0);
  EXPECT_STREQ(narrow, "");
  obj_type_filter_pattern(OBJ_TYPE_MANUFACTURING, narrow, false);
  EXPECT_STREQ(narrow, "*.asm*,*.mfg*");
  // The size must be from 1 to 260. The "?" put into the buffer beforehand shows that a refused
  // call writes nothing, not even a terminator.
  for (const int32_t size : {0, 261}) EXPECT_EQ(obj_type_wpattern(OBJ_TYPE_PART, wide, size), 0);
  EXPECT_EQ(std::u16string(wide), u"?");
  EXPECT_EQ(obj_type_wpattern(1005, wide, 260), 1);
  EXPECT_EQ(std::u16string(wide), u"/|/");
  // Room for 9 holds 8 characters and the terminator, so "*.asm*,*.mfg*" is cut to "*.asm*,*", and
  // the result is still 1.
  EXPECT_EQ(obj_type_filter_wpattern(OBJ_TYPE_MANUFACTURING, wide, 9), 1);
  EXPECT_EQ(std::u16string(wide), u"*.asm*,*");

  const int32_t types[] = {OBJ_TYPE_PART, OBJ_TYPE_ASSEMBLY};
  EXPECT_STREQ(obj_types_glob(types, 2), "*{.PRT,.ASM}*");
  EXPECT_STREQ(obj_types_glob(types, 1), "*.PRT*");
  EXPECT_STREQ(obj_types_glob(types, 0), "*{}*");
  // Braces appear unless there is exactly one type. A hundred types would need 503 characters;
  // such a list gives an empty text rather than a cut one, which would match the wrong files.
  EXPECT_STREQ(obj_types_glob(std::vector<int32_t>(100, OBJ_TYPE_PART).data(), 100), "");
}

TEST(TypeQueries, ModelsOfOtherSystems) {
  const std::pair<int32_t, int32_t> cases[] = {
      {872, -10}, {886, OBJ_TYPE_PART}, {819, OBJ_TYPE_ASSEMBLY}, {2, -10}};
  // Types without a counterpart among the native models give -10.
  for (const auto& [type, host] : cases) EXPECT_EQ(foreign_model_host_type(type), host) << type;
  const int32_t* types = nullptr;
  const int32_t count = foreign_model_types(&types);
  EXPECT_EQ(count, 12);
  for (int32_t i = 0; i < count; i++) EXPECT_TRUE(obj_type_exists(types[i])) << types[i];
  EXPECT_EQ(foreign_part_types(nullptr), -1);
}

TEST(TypeQueries, AuthorsTellSharedExtensionsApart) {
  const struct {
    int32_t author;
    const char *ext, *word, *subtype;
    int32_t type;
  } cases[] = {
      {1, "prt", nullptr, nullptr, OBJ_TYPE_PART},
      {7, "prt", nullptr, nullptr, 887},
      {8, "prt", nullptr, nullptr, 872},
      {8, "prt", "Drawing", nullptr, 927},
      {8, "prt", "Other", nullptr, 925},
      {13, "asm", nullptr, nullptr, 20255},
      {5, "model", "", "", 1030},
      {9, "", "caddrawing", nullptr, 1005},
      {9, "", "drw", "adraw", 1024},
      {9, "", "drw", "x", 1023},
      {10, "dft", nullptr, nullptr, 747},
      {10, "dft", "frm", nullptr, 758},
      {11, "dft", "drw", nullptr, 748},
      {15, "3dxml", "3DSHAPE", nullptr, 1054},
      {12, "", nullptr, nullptr, OBJ_TYPE_NO_SUCH_EXT},
      {0, "asm", nullptr, nullptr, OBJ_TYPE_ASSEMBLY},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::to_string(c.author) + " " + c.ext);
    // The author goes first, then the word, then the subtype. For author 8, "prt" alone is 872,
    // with "Drawing" it is 927, and with another word 925. Author 9 needs no extension, and author
    // 0 falls back to the plain owner of the extension.
    EXPECT_EQ(author_and_ext_to_type(author_to_string(c.author), c.ext, c.word, c.subtype), c.type);
  }
  EXPECT_EQ(string_to_author("Tarn"), 1);
  EXPECT_EQ(string_to_author("tarn"), 0);
  EXPECT_EQ(author_to_string(16), nullptr);
  // Room for nine digits and the terminator. A type without a stamp gets an empty text, but its
  // author is still returned.
  char stamp[10];
  EXPECT_EQ(obj_type_author_stamp(886, stamp), 7);
  EXPECT_STREQ(stamp, "900000001");
  EXPECT_EQ(obj_type_author_stamp(OBJ_TYPE_PART, stamp), 1);
  EXPECT_STREQ(stamp, "");
}

}  // namespace
