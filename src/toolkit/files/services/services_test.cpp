#include <gtest/gtest.h>

#include "platform/plat/env.h"
#include "platform/win/volume.h"
#include "toolkit/files/folders/test_records.h"
#include "toolkit/files/listing.h"
#include "toolkit/files/names/current_dir.h"
#include "toolkit/files/services/display.h"
#include "toolkit/files/services/drives.h"
#include "toolkit/files/services/indirect_names.h"
#include "toolkit/files/services/input_mode.h"
#include "toolkit/files/services/listeners.h"
#include "toolkit/files/services/session.h"
#include "toolkit/files/services/temp_names.h"
#include "toolkit/files/test_reports.h"
#include "toolkit/memory/array.h"
#include "toolkit/report/switches.h"
#include "toolkit/services/file_types.h"
#include "toolkit/services/named_functions.h"
#include "toolkit/test_child.h"

namespace {

// ---- Temporary files

TEST(TempNames, AreFreeAndFit) {
  const TestFolder folder;
  const std::string dir = "C:" + folder.path;
  char name[280];
  EXPECT_EQ(temp_file_name_a(dir.c_str(), "part", ".txt", name), 1);
  const std::string first = name;
  EXPECT_TRUE(first.starts_with(dir + "part") && first.ends_with(".txt")) << first;
  EXPECT_EQ(temp_file_name_a(dir.c_str(), "part", ".txt", name), 1);
  EXPECT_NE(name, first);

  const struct {
    const char* what;
    std::string dir, prefix, ending;
  } refused[] = {{"no such folder", dir + "none", "", ""},
                 {"a prefix that leads elsewhere", dir, "..\\x", ""},
                 {"a long prefix", dir, std::string(32, 'p'), ""},
                 {"a long name", dir, "", std::string(280, 'e')}};
  for (const auto& c : refused) {
    EXPECT_EQ(temp_file_name_a(c.dir.c_str(), c.prefix.c_str(), c.ending.c_str(), name), 0)
        << c.what;
    EXPECT_STREQ(name, "") << c.what;
  }

  pfaText wide;
  EXPECT_EQ(temp_file_name_w(plat::ToUtf16(dir).c_str(), nullptr, nullptr, wide), 1);
  EXPECT_TRUE(plat::ToUtf8(wide).starts_with(dir) && plat::ToUtf8(wide).ends_with(".tmp"));
  pfaNarrow temporary;
  EXPECT_EQ(zem_temp_path(&temporary), 1);
  EXPECT_EQ(temp_name_reordered(wide, nullptr, u".x"), 1);
  EXPECT_TRUE(plat::ToUtf8(wide).starts_with(temporary) && plat::ToUtf8(wide).ends_with(".x"));
}

// ---- Drives

TEST(Drives, ThereIsOne) {
  win32_drive_info info;
  EXPECT_EQ(get_drive_info('C', &info, false), 0);
  EXPECT_EQ(info.letter, 'C');
  EXPECT_EQ(info.driveType, win::DRIVE_FIXED);
  EXPECT_STREQ(info.fileSystem, "NTFS");
  EXPECT_EQ(get_drive_info('D', &info, false), 4);
  EXPECT_EQ(get_removable_media_type('C'), 0);
  const int32_t media[] = {0, 1, 2, 6, 11, 12, 16, 18, 19, 20, 22, 23};
  const int32_t factors[] = {-1, 5, 3, 5, -1, -1, 5, 3, 5, 3, 8, -1};
  for (size_t i = 0; i < std::size(media); i++) EXPECT_EQ(media_form_factor(media[i]), factors[i]);
}

TEST(Drives, DISABLED_hidden) {
  const auto count = [] {
    win32_drive_info* drives = nullptr;
    printf("%d", list_visible_drives(&drives));
    xar_free(&drives);
    const pfaOwner all(pfa_alloc_dir("pfafs:drives"));
    int32_t listed = 0;
    pfa** entries = nullptr;
    pfa_scandir(all.get(), PFA_LIST_DIRS, nullptr, &listed, &entries);
    printf("%d ", listed);
  };
  const auto hide = [](const char* value) {
    reg_write_dword(win::CURRENT_USER,
                    "Software\\Microsoft\\Windows\\CurrentVersion\\Policies\\Explorer", value, 4);
  };
  count();
  hide("NoDrives");
  hide("NoViewOnDrive");
  count();
  const pfaOwner file(pfa_alloc_parsed("C:/a")), other(pfa_alloc_parsed("stdio://out"));
  printf("%d%d", pfafs_drive_viewable(file.get()), pfafs_drive_viewable(other.get()));
}

TEST(Drives, PoliciesHideThem) {
  const TestFolder folder;
  EXPECT_EQ(runChild("Drives.DISABLED_hidden", {"BTK_REGISTRY=" + folder.path + "registry"}).output,
            "11 00 01");
}

// ---- The session

TEST(Session, TheLevelHasLimits) {
  const struct {
    const char16_t* text;
    int32_t level;
  } cases[] = {{u"15", 9}, {u"-7", -1}, {u"5", 5}, {nullptr, 5}, {u"x", 0}};
  for (const auto& c : cases) {
    set_level_setting_from_text(0, c.text);
    EXPECT_EQ(level_setting(), c.level);
  }
}

TEST(Session, TheHostKeepsItsRules) {
  EXPECT_EQ(tarn_host_flag(1, 1), 0);
  int32_t answer = -1;
  EXPECT_EQ(reportsOf([&] { answer = relax_non_tarn_filename_restrictions(); }),
            "relax_non_tarn_filename_restrictions:  not for tarn!\n");
  EXPECT_EQ(answer, 0);
  EXPECT_EQ(tarn_host_flag(1, 0), 1);
}

// ---- Indirect names

int32_t resolveToOther(pfa*, pfa** real) {
  *real = pfa_alloc_parsed("C:\\other");
  return *real ? 0 : 5;
}

// The host's function is looked up only once in a process.
TEST(IndirectNames, DISABLED_byTheHost) {
  EXPECT_TRUE(is_pfainame(u"pfainame://abc"));
  EXPECT_FALSE(is_pfainame(u"PFAINAME://abc"));
  EXPECT_FALSE(is_pfainame(nullptr));
  const pfaOwner file(pfa_alloc_parsed("a"));
  pfa* real = nullptr;
  EXPECT_EQ(pfainame_get_real_pfa(file.get(), &real), 1);
  zem_bind("pfainame_get_real_pfa", reinterpret_cast<btkFunction*>(resolveToOther));
  EXPECT_EQ(pfainame_get_real_pfa(file.get(), &real), 1);  // not looked up again yet
  EXPECT_EQ(pfainame_get_real_pfa(nullptr, &real), 9);
  EXPECT_EQ(pfainame_get_real_pfa(file.get(), &real), 0);
  EXPECT_EQ(pfa_dispose(&real), 0);
}
TEST(IndirectNames, AreResolvedByTheHost) {
  EXPECT_EQ(runChild("IndirectNames.DISABLED_byTheHost").output, "");
}

TEST(IndirectNames, AreKeptWithTheRecord) {
  const pfaOwner file(pfa_alloc_parsed("a"));
  pfaText name = u"before";
  int32_t value = 7;
  EXPECT_EQ(pfa_get_iname_data(file.get(), &name, &value), 0);
  EXPECT_EQ(value, 7);
  EXPECT_EQ(pfa_set_iname_data(file.get(), std::u16string(260, u'a').c_str(), 1), 0);
  EXPECT_EQ(pfa_set_iname_data(file.get(), u"first", 1), 1);
  EXPECT_EQ(pfa_set_iname_data(file.get(), u"second", 2), 1);
  const pfaOwner copy(pfa_duplicate(file.get()));
  EXPECT_EQ(pfa_set_iname_data(file.get(), u"third", 3), 1);
  EXPECT_EQ(pfa_get_iname_data(copy.get(), &name, &value), 1);
  EXPECT_EQ(plat::ToUtf8(name), "second");
  EXPECT_EQ(value, 2);
}

// ---- Listeners

int32_t giveOther(int32_t, void* other, pfa*, pfa** instead) {
  *instead = static_cast<pfa*>(other);
  return 1;
}

TEST(Listeners, MayGiveAnotherCurrentFolder) {
  const pfaOwner other = dirAt("/");
  pfa* const own = pfa_get_cur_dir();
  auto* const function = reinterpret_cast<btkFunction*>(giveOther);
  const int32_t silent = pfa_notify_add(PFA_ASKS_CUR_DIR, function, nullptr, nullptr);
  EXPECT_EQ(pfa_get_cur_dir(), own);
  pfa_notify_add(PFA_ASKS_CUR_DIR, function, other.get(), nullptr);
  EXPECT_EQ(pfa_get_cur_dir(), other.get());
  EXPECT_EQ(pfa_get_start_dir(), other.get());
  pfa_notify_remove_func(PFA_ASKS_CUR_DIR, function);
  EXPECT_EQ(pfa_get_cur_dir(), own);
  pfa_notify_remove(PFA_ASKS_CUR_DIR, silent);
}

int32_t noteMode(int32_t id, void*, int32_t mode, void* data) {
  static_cast<std::vector<int32_t>*>(data)->assign({id, mode});
  return 0;
}

TEST(InputMode, ChangesAreTold) {
  std::vector<int32_t> heard;
  const int32_t id = input_mode_listen(noteMode, &heard);
  set_input_mode(get_input_mode());
  EXPECT_EQ(heard, std::vector<int32_t>());
  set_input_mode(3);
  EXPECT_EQ(heard, (std::vector<int32_t>{id, 3}));
  input_mode_unlisten_id(id);
  input_mode_listen(noteMode, &heard);
  input_mode_listen(noteMode, &heard);
  input_mode_unlisten(noteMode);
  set_input_mode(0);
  EXPECT_EQ(heard, (std::vector<int32_t>{id, 3}));
}

// ---- What is shown

TEST(Display, LongPathsAreShortened) {
  const std::u16string path = u"C:\\Users\\me\\Documents\\Projects\\file.txt";
  const struct {
    std::u16string path;
    int32_t longest;
    const char* label;
  } cases[] = {
      {path, 30, "C:\\Users\\me\\...\\file.txt"},
      {path, static_cast<int32_t>(path.size()), "C:\\Users\\me\\Documents\\Projects\\file.txt"},
      {path, 36, "C:\\Users\\me\\Documents\\...\\file.txt"},
      {u"/very-long-first-name/b/c/file", 20, "/.../b/c/file"},
      {std::u16string(20, u'a'), 10, "aaaaaaa..."},
      {std::u16string(20, u'a'), 2, ".."},
      {path, 8, "C...\\..."},
      {std::u16string(6, u'a') + u"\U0001F600" + std::u16string(20, u'b'), 10, "aaaaaa..."},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.longest);
    char16_t label[300];
    const bool isShortened = c.path.size() > static_cast<size_t>(c.longest);
    EXPECT_EQ(mru_short_label(c.path.c_str(), label, c.longest), isShortened);
    EXPECT_EQ(plat::ToUtf8(label), c.label);
  }
}

TEST(Display, PicturesHaveGroups) {
  const int32_t counts[] = {15, 13, 12, 12, 3, 14};
  for (int32_t group = 0; group < 6; group++) {
    const int32_t* types;
    int32_t count = 0;
    EXPECT_EQ(obj_type_group(group, &types, &count), 0);
    EXPECT_EQ(count, counts[group]);
    EXPECT_EQ(obj_type_in_group(group, 588), group < 2 || group == 5);
    EXPECT_EQ(obj_type_in_group(group, 795), group == 5);
  }
  EXPECT_FALSE(obj_type_in_group(6, 588));
}

}  // namespace
