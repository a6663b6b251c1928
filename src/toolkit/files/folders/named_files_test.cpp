/*
 * Checks reading, listing, temporary files and completing names against real files on the local
 * disk. Tests that need prepared files write them into a TestFolder and address them with "C:"
 * before its path. Arrays and names that the functions return are freed by the tests, as any
 * caller must do.
 */
#include "toolkit/files/named_files.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "toolkit/files/folders/local_disk.h"
#include "toolkit/files/folders/test_records.h"
#include "toolkit/files/operations.h"
#include "toolkit/memory/array.h"

namespace {

TEST(pfaWholeFile, HasAnEndWhenItIsText) {
  const TestFolder folder;
  folder.write("empty", "");
  // One byte more than an array may hold, so that reading it must fail.
  folder.write("long", std::string(kXarBytes + 1, 'x'));
  const struct {
    const char *file, *mode;
    int32_t status, length;
  } cases[] = {{"empty", "r", 0, 1}, {"empty", "rb", 0, 0}, {"none", "r", PFA_E_CANT_OPEN, 0}};
  for (const auto& c : cases) {
    char* bytes = nullptr;
    int32_t length = 0;
    const std::string name = "C:" + folder.path + c.file;
    const int32_t status =
        pfa_read_whole_name(name.c_str(), c.mode, PFA_AS_NAMED, &bytes, &length, nullptr);
    // Only success or failure is compared, not the exact status.
    EXPECT_EQ(status == 0, c.status == 0) << c.file;
    EXPECT_EQ(length, c.length) << c.file << c.mode;
    xar_free(&bytes);
  }
  char* bytes = nullptr;
  int32_t length = 0;
  EXPECT_EQ(pfa_read_whole_xar(fileAt(folder.path + "long").get(), "rb", PFA_AS_NAMED, &bytes,
                               &length, nullptr),
            PFA_E_NO_SPACE);
  // The part read before the failure is still handed over and must be freed.
  EXPECT_LE(length, kXarBytes);
  xar_free(&bytes);
}

TEST(pfaNames, AreListed) {
  const TestFolder folder;
  for (const char* name : {"a.prt.1", "a.prt.2", "b.txt", "sub/c.prt"}) folder.write(name, "");
  char16_t** names = nullptr;
  const std::u16string dir = plat::ToUtf16("C:" + folder.path);
  // Only "a.prt.2" remains: "a.prt.1" is an older version, "b.txt" doesn't match, and "c.prt" lies
  // in a folder below.
  EXPECT_EQ(pfa_list_dir_names(dir.c_str(), u"*.prt", PFA_NAME_EXT_VERSION, &names), 1);
  ASSERT_EQ(xar_count(&names), 1);
  EXPECT_EQ(std::u16string(names[0]), u"a.prt.2");
  freemem(names[0]);
  xar_free(&names);
}

TEST(pfaTemporary, FilesAreTheirUsersAlone) {
  pfaOwner file(pfa_create_temp_file(OBJ_TYPE_PART, "wb", false));
  ASSERT_TRUE(file);
  const std::string path = pfafs_path(file.get());
  struct stat info;
  ASSERT_EQ(stat(path.c_str(), &info), 0);
  // The mask 077 covers the permissions of the group and of others; 0700 leaves none of them.
  EXPECT_EQ(info.st_mode & 077, 0U);
  EXPECT_TRUE(path.ends_with(".prt")) << path;
  EXPECT_EQ(pfa_write_file(file.get(), 1, "x"), 0);
  EXPECT_EQ(pfa_close(file.get()), 0);
  // The second creation must fail and leave the file alone, which the size of 1 below confirms.
  EXPECT_EQ(pfa_create_exclusive(file.get(), "wb"), PFA_E_EXIST);
  int64_t size = 0;
  EXPECT_EQ(pfa_get_file_size(file.get(), &size), 0);
  EXPECT_EQ(size, 1);
  EXPECT_EQ(pfa_delete_file(file.get(), PFA_DELETE_NAMED), 0);
}

TEST(pfaNames, AreCompletedAndFolded) {
  pfaText name;
  EXPECT_EQ(pfa_full_wname_of(u"", name), 0);
  const std::string here = plat::ToUtf8(name);
  EXPECT_EQ(pfa_full_wname_of(u"x.txt", name), 0);
  // The current folder's full name already ends with a separator, so the file name follows
  // directly.
  EXPECT_EQ(plat::ToUtf8(name), here + "x.txt");
  EXPECT_EQ(pfa_fold_wname(u"C:\\Work\\Bolt.PRT.3", name), 0);
  EXPECT_EQ(std::u16string(name), u"C:\\Work\\bolt.prt.3");
  EXPECT_TRUE(pfa_name_is_relative(u"sub/x"));
  EXPECT_FALSE(pfa_name_is_relative(u"C:/x"));
}

}  // namespace
