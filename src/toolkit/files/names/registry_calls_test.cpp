#include "toolkit/files/names/registry_calls.h"

#include <gtest/gtest.h>

#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/test_reports.h"
#include "toolkit/memory/array.h"
#include "toolkit/text/copies.h"

namespace {

constexpr int32_t kConcepts = 12;
constexpr int32_t kVaultline = PFA_VAULTLINE;

int32_t addFolder(pfa*** folders, void*) {
  xar_append(folders, pfa_alloc_parsed_raw("C:/concepts/"));
  return 0;
}
int32_t addVault(pfa*** folders, void*) {
  xar_append(folders, pfa_alloc_parsed_raw("C:/vault/"));
  return 0;
}
int32_t addShortcuts(void*, char16_t*** names, char16_t*** labels, char16_t*** paths, pfa***) {
  for (const char16_t* const path : {u"C:/one/", u"C:/two/"}) {
    xar_append(names, wstr_dup(path + 3));
    xar_append(labels, wstr_dup(u"label"));
    xar_append(paths, wstr_dup(path));
  }
  return 0;
}
int32_t zero(pfa*) { return 0; }
int32_t two(pfa*) { return 2; }
int32_t fill(pfa*, pfa*, char* a, void*, void*, int32_t* d) {
  *a = 'x';
  *d = 4;
  return 0;
}

struct LocationCalls : testing::Test {
  static void SetUpTestSuite() {
    pfa_loc_register_setup(kConcepts);
    pfaRegister<PfaGetBrowserShortcuts, addShortcuts>(kConcepts);
    pfaRegister<PfaCaseSensitiveLoc, zero>(kConcepts);
    pfaRegister<PfaLocGetVersioning, two>(kConcepts);
    pfaRegister<PfaLocIsLogicalOffline, zero>(kConcepts);
    pfaRegister<PfaGetUIInfo, fill>(kConcepts);
    pfa_loc_register_setup(0);
    pfa_loc_register_setup(kVaultline);
    pfa_loc_register_setup(0);
  }
  static void addMethod(int32_t type, int32_t (*function)(pfa***, void*)) {
    pfa_loc_register_append(type);
    if (function == addFolder) pfaRegister<PfaTopLevelFolders, addFolder>(type);
    if (function == addVault) pfaRegister<PfaTopLevelFolders, addVault>(type);
    if (!function) pfa_loc_method_unregister(type, PfaTopLevelFolders);
    pfa_loc_register_setup(0);
  }
  LocationCalls() {
    has.location = kConcepts;
    lacks.location = kVaultline;
  }
  pfaScratch has, lacks;
};

TEST_F(LocationCalls, AMissingMethodHasItsOwnMeaning) {
  EXPECT_FALSE(pfa_loc_case_sensitive(&has));
  EXPECT_TRUE(pfa_loc_case_sensitive(&lacks));
  EXPECT_FALSE(pfa_loc_versioning_on(&has));
  EXPECT_TRUE(pfa_loc_versioning_on(&lacks));
  EXPECT_FALSE(pfa_loc_versioning_on(nullptr));
  EXPECT_TRUE(pfa_loc_is_logical_offline(&has));
  EXPECT_FALSE(pfa_loc_is_logical_offline(&lacks));
  EXPECT_FALSE(pfa_loc_is_transient(&lacks));
  EXPECT_EQ(pfa_get_transaction_owner(&lacks, &has), PFA_E_NOT_FOUND);
  EXPECT_EQ(pfa_get_icon_paths(&lacks, &has, &has), PFA_E_NOT_VALID);
  int32_t count = 7;
  EXPECT_FALSE(pfa_get_2nd_content_msg(&lacks, &has, &has, &count, nullptr, nullptr));
  EXPECT_EQ(count, 0);
  void* messages = &count;
  count = 7;
  EXPECT_EQ(pfa_close_transaction(&lacks, 1, &count, &messages), 0);
  EXPECT_EQ(count, 0);
  EXPECT_EQ(messages, nullptr);
}

TEST_F(LocationCalls, TopFoldersComeFromAllLocations) {
  pfa** folders = nullptr;
  EXPECT_EQ(pfaloc_top_level_folders(&folders, nullptr), PFA_E_NOT_FOUND);
  EXPECT_EQ(folders, nullptr);
  addMethod(kConcepts, addFolder);
  addMethod(kVaultline, addVault);
  EXPECT_EQ(pfaloc_top_level_folders(&folders, nullptr), 0);
  EXPECT_EQ(xar_count(&folders), 2);
  pfa_free_array(&folders);
  EXPECT_EQ(pfaloc_top_level_folders_basic(&folders, nullptr), 0);
  EXPECT_EQ(xar_count(&folders), 1);
  pfa_free_array(&folders);
  addMethod(kConcepts, nullptr);
  addMethod(kVaultline, nullptr);
}

TEST_F(LocationCalls, EachShortcutGetsItsFolder) {
  char16_t **names, **labels;
  pfa** folders;
  EXPECT_EQ(pfaloc_get_browser_shortcuts(nullptr, &names, &labels, &folders, nullptr), 0);
  ASSERT_EQ(xar_count(&names), 2);
  ASSERT_EQ(xar_count(&folders), 2);
  pfaNarrow name;
  EXPECT_EQ(pfa_get_full_name(folders[1], name), 0);
  EXPECT_STREQ(name, "C:\\two\\");
  pfa_free_array(&folders);
  xar_destroy_with(&names, [](void* text) { freemem(text); });
  xar_destroy_with(&labels, [](void* text) { freemem(text); });
}

int calls = 0;
int32_t countInfo(pfa*, pfa*, void*, void*, void*, void*) { return ++calls; }

TEST_F(LocationCalls, TheUserInterfaceHearsOfInformation) {
  calls = 0;
  pfaInterface functions = {};
  functions.info = countInfo;
  pfa_register_ui_mgr(functions);
  EXPECT_EQ(reportsOf([&] { pfa_register_ui_mgr(functions); }),
            "pfa_register_ui_mgr:  tried to register multiple ui mgrs\n");
  char letter = 0;
  EXPECT_EQ(pfa_get_ui_info(&has, &has, &letter, nullptr, nullptr, nullptr), 0);
  EXPECT_EQ(letter, 'x');
  EXPECT_EQ(calls, 1);
  pfa_get_ui_info(&has, &lacks, nullptr, nullptr, nullptr, nullptr);
  EXPECT_EQ(calls, 1);
  EXPECT_FALSE(pfa_set_ui_info_always(true));
  pfa_get_ui_info(&has, &lacks, nullptr, nullptr, nullptr, nullptr);
  EXPECT_EQ(calls, 2);
  pfa_set_ui_info_always(false);
  pfa_register_ui_mgr({});
}

TEST_F(LocationCalls, ExchangeFormatsAreKnownInOneRunMode) {
  char16_t** names = nullptr;
  int32_t flag = -1;
  EXPECT_EQ(pfa_dir_get_categories_for_type(&has, 0, 134, 0, &names, &flag), PFA_NO_METHOD);
  add_run_mode(58467);
  EXPECT_EQ(pfa_dir_get_categories_for_type(&has, 0, 134, 0, &names, &flag), 0);
  remove_run_mode(58467);
  ASSERT_EQ(xar_count(&names), 2);
  EXPECT_EQ(std::u16string(names[1]), u"IGES Output");
  EXPECT_EQ(flag, 1);
  xar_destroy_with(&names, [](void* text) { freemem(text); });
}

}  // namespace
