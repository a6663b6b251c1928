#include "converter/client/value_records.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <functional>
#include <string>
#include <utility>

#include "converter/client/file_operations.h"
#include "converter/client/text_functions.h"
#include "platform/plat/file.h"
#include "platform/plat/test_folder.h"
#include "toolkit/files/dir_cache.h"
#include "toolkit/runtime/table.h"

namespace {

std::string invalidated;  // paths that were reported to the folder cache, each followed by a blank
std::function<void()> whileInvalidating;

constexpr char kText[] = "Mä😀";
constexpr char16_t kWide[] = u"Mä😀";

TEST(TextFunctions, ConversionsCheckAndCutTheirText) {
  const struct {
    const char* name;
    const char* source;
    int length, capacity, status;
    const char16_t* result;
  } cases[] = {
      {"whole", kText, -1, 5, ZEM_TK_NO_ERROR, kWide},
      {"a pair isn't cut", kText, -1, 4, ZEM_TK_LINE_TOO_LONG, u"Mä"},
      {"counted", kText, 1, 5, ZEM_TK_NO_ERROR, u"M"},
      {"illegal", "a\xC0z", -1, 5, ZEM_TK_BAD_INPUTS, u"a"},
      {"no source", nullptr, -1, 5, ZEM_TK_BAD_INPUTS, u"#"},
      {"no length", kText, -2, 5, ZEM_TK_BAD_INPUTS, u"#"},
      {"no room", kText, -1, 0, ZEM_TK_BAD_INPUTS, u"#"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    char16_t text[8] = u"#";
    EXPECT_EQ(ZemNativeToUtf16(text, c.capacity, c.source, c.length), c.status);
    EXPECT_EQ(std::u16string(text), c.result);
  }
  EXPECT_EQ(ZemNativeToUtf16(nullptr, 0, kText, -1), ZEM_TK_NO_ERROR);

  char narrow[16];
  int isSubstituted = 1;
  EXPECT_EQ(ZemUtf16ToNative(narrow, 16, kWide, -1, '?', &isSubstituted), ZEM_TK_NO_ERROR);
  EXPECT_STREQ(narrow, kText);
  EXPECT_EQ(isSubstituted, 0);
  EXPECT_EQ(ZemUtf16ToNative(narrow, 16, u"a\xD800z", -1, '?', nullptr), ZEM_TK_BAD_INPUTS);
  EXPECT_EQ(zemConvertStatus(112), ZEM_TK_GENERAL_ERROR);
}

TEST(TextFunctions, FormatsAreWrittenAndRead) {
  char text[16] = "#";
  EXPECT_EQ(ZemSnprintf(text, size_t{4}, "%s-%03d", "ab", 7), 6);
  EXPECT_STREQ(text, "ab-");
  char16_t wide[16];
  EXPECT_EQ(ZemSwprintf(wide, u"ä%5.1f%%", 2.5), 7);
  EXPECT_EQ(std::u16string(wide), u"ä  2.5%");
  int number = 0;
  EXPECT_EQ(ZemSwscanf(u"ä 12 x", u"ä%d %d", &number, &number), 1);
  EXPECT_EQ(number, 12);
  EXPECT_EQ(ZemSprintf(text, "%S|%I64d", u"ä", int64_t{1} << 33), 13);
  EXPECT_STREQ(text, "ä|8589934592");
}

TEST(ValueRecords, TakeOnlyWhatFits) {
  ZemTaggedvalue value = {};
  const std::u16string longest(ZEM_NAME_SIZE - 1, u'x');
  EXPECT_EQ(ZemTaggedvalueTextInit(longest.c_str(), &value), ZEM_TK_NO_ERROR);
  EXPECT_EQ(value.text, longest);
  EXPECT_EQ(ZemTaggedvalueTextInit((longest + u'x').c_str(), &value), ZEM_TK_BAD_INPUTS);
  EXPECT_EQ(ZemTaggedvalueVectorInit(nullptr, &value), ZEM_TK_BAD_INPUTS);
  EXPECT_EQ(ZemTaggedvalueSet(ZEM_TAGGED_BLOCK, longest.data(), 0, &value), ZEM_TK_BAD_INPUTS);

  const double number = 3;
  const uint8_t details[48] = {4, 5};
  ZemMeasure measure = {};
  EXPECT_EQ(ZemMeasureInit(&number, nullptr, &measure), ZEM_TK_BAD_INPUTS);
  EXPECT_EQ(ZemMeasureInit(&number, &details, &measure), ZEM_TK_NO_ERROR);
  double read = 0;
  EXPECT_EQ(ZemMeasureGet(&measure, &read, nullptr), ZEM_TK_NO_ERROR);
  EXPECT_EQ(read, 3);
  EXPECT_EQ(measure.details[1], 5);

  ZemCurvedata curve = {};
  curve.type = ZEM_CURVE_LINE;
  ZemNamedcurve named = {};
  EXPECT_EQ(ZemNamedcurveInit(1, ZEM_ITEM_AXIS, u"A", &curve, &named), ZEM_TK_BAD_INPUTS);
  EXPECT_EQ(named.curve.type, ZEM_CURVE_LINE) << "copied in any case";
  EXPECT_EQ(ZemNamedcurveInit(1, ZEM_ITEM_DATUM, u"A", &curve, &named), ZEM_TK_NO_ERROR);
}

TEST(ValueRecords, OnlyExtendedItemsAnswerTheSecondId) {
  const uint64_t pair[2] = {1, 2};
  for (const bool isExtended : {false, true}) {
    ZemItemrecord item;
    ZemExtendedidsSet(isExtended);
    EXPECT_EQ(ZemItemrecordInit(1, pair, pair, 3, nullptr, 7, &item), ZEM_TK_NO_ERROR);
    ZemExtendedidsSet(0);
    item.extension.value = 8;
    int id = 0;
    EXPECT_EQ(ZemItemrecordGet(&item, nullptr, nullptr, nullptr, nullptr, nullptr, &id), 0);
    EXPECT_EQ(id, isExtended ? 8 : 7);
  }
}

TEST(FileOperations, TellTheFolderCacheOfChangesOnly) {
  const TestFolder folder;
  const std::string before = plat::GetCwd();
  ASSERT_EQ(chdir(folder.path.c_str()), 0);
  const auto open = [](const char* path, const char* mode) {
    FILE* file = fopen_update_dir_cache(path, mode);
    if (file) fclose(file);
    return file != nullptr;
  };
  // Opens a file and returns its contents, or "-1" if it can't be opened.
  const auto openAs = [&](const char* path, uint32_t creation) {
    const win::Handle file = CreateFileA_update_dir_cache(path, win::FILE_READ | win::FILE_WRITE,
                                                          win::FILE_ALONE, creation, 0);
    if (file == win::INVALID_HANDLE) return std::string("-1");
    win::CloseHandle(file);
    return folder.read(path);
  };
  const struct {
    const char* name;
    std::function<bool()> change;
    const char* invalidated;
  } cases[] = {
      {"write", [&] { return open("a", "w"); }, "a "},
      {"read", [&] { return open("a", "r"); }, ""},
      {"open", [] { return close(open_update_dir_cache("a", win::OPEN_READ, 0)) == 0; }, ""},
      {"create", [] { return close(open_update_dir_cache("b", win::OPEN_CREATE, 0600)) == 0; },
       "b "},
      {"rename", [] { return rename_update_dir_cache("a", "c") == 0; }, "a c "},
      {"own output", [&] { return open("std.out", "w"); }, "std.out "},
      {"a file of the cache's own",
       [&] {
         whileInvalidating = [&] { open("std.out", "w"), open("d", "w"); };
         return open("b", "w");
       },
       "b d "},
      {"folder", [] { return mkdir_update_dir_cache("f") == 0; }, "f "},
      {"no folder", [] { return rmdir_update_dir_cache("f") == 0; }, "f "},
      {"missing", [] { return unlink_update_dir_cache("f") == -1; }, "f "},
      {"open by another name", [&] { return openAs("c", win::FILE_OPEN_EXISTING).empty(); }, ""},
      {"create what is there", [&] { return openAs("c", win::FILE_CREATE_NEW) == "-1"; }, "c "},
      {"empty",
       [&] {
         folder.write("c", "text");
         return openAs("c", win::FILE_TRUNCATE_EXISTING).empty();
       },
       "c "},
      {"copy", [] { return CopyFileA_update_dir_cache("b", "g", 1) == 1; }, "g "},
      {"copy again", [] { return CopyFileA_update_dir_cache("b", "g", 1) == 0; }, "g "},
      {"copy onto itself", [] { return CopyFileA_update_dir_cache("b", "b", 0) == 0; }, "b "},
      {"a copy that is given up",
       [] {
         const auto stop = [](int64_t size, int64_t copied, void*) { return int{size == copied}; };
         return CopyFileExA_update_dir_cache("b", "h", stop, nullptr, nullptr, 0) == 0 &&
                !plat::Exists("h");
       },
       "h "},
      {"move onto another", [] { return MoveFileA_update_dir_cache("b", "g") == 0; }, "b g "},
      {"replace", [] { return MoveFileExA_update_dir_cache("b", "g", 1) == 1; }, "b g "},
      {"move to nowhere", [] { return MoveFileExA_update_dir_cache("g", nullptr, 4) == 0; }, "g "},
      {"delete", [] { return DeleteFileA_update_dir_cache("g") == 1; }, "g "},
      {"like another folder", [] { return CreateDirectoryExA_update_dir_cache(".", "f") == 1; },
       "f "},
      {"remove it", [] { return RemoveDirectoryA_update_dir_cache("f") == 1; }, "f "},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    invalidated.clear();
    EXPECT_TRUE(c.change());
    EXPECT_EQ(invalidated, c.invalidated);
  }

  invalidated.clear();
  dtarnUseFileOperations();  // from now on the toolkit's own calls report changes, too
  EXPECT_EQ(btk_fclose(btk_fopen("i", "w")), 0);
  EXPECT_TRUE(btk_CopyFileExA("i", "j", 1));
  EXPECT_FALSE(btk_CopyFileExA("i", "j", 1));
  btk_rtl_restore_builtin();
  EXPECT_EQ(btk_unlink("i"), 0);
  EXPECT_EQ(invalidated, "i j j ");
  EXPECT_EQ(chdir(before.c_str()), 0);
}

}  // namespace

// Replaces the toolkit's function.
void dir_cache_invalidate_path(const char* path) {
  invalidated += std::string(path) + ' ';
  if (const auto inside = std::exchange(whileInvalidating, nullptr)) inside();
}
