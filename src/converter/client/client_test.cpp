/*
 * Runs user_initialize_plus against a host made of small local functions, which `table` offers by
 * name. A test sets their results in `answers` and reads from `calls`, which keeps the order,
 * which steps ran and where the start ended. user_initialize and user_terminate are defined here
 * in place of the converter's. The plug-in's state and these variables outlast a test, so a test
 * that needs the host sets its answers and calls start first.
 */
#include "converter/client/client.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <map>
#include <string>

#include "converter/client/host.h"
#include "converter/client/older_interface.h"
#include "driver/dvcon/protocol.h"
#include "platform/plat/test_folder.h"
#include "platform/plat/text.h"
#include "toolkit/files/dir_cache.h"
#include "toolkit/files/services/dir_scan.h"
#include "toolkit/runtime/table.h"

extern "C" int user_initialize_plus(int argument1, void* argument2, const char* hostRelease,
                                    const char* hostBuild, int reserved1, char16_t* message,
                                    const char* textRoot, const char16_t* wideLibraryPath,
                                    const char* libraryPath, int applicationId, int reserved2,
                                    const HostFunctionEntry* functions, int functionCount,
                                    int language);

// Replaces the converter's initialisation and the host. Each function records its call and returns
// what the test has chosen.
namespace {

// A name without an entry answers 0. That means success, except for passVersion, where 0 means
// that the host refuses the library.
std::map<std::string, int> answers;
std::string calls;

int answer(const std::string& name) {
  calls += name + " ";
  return answers[name];
}

int arraySize(int, const void* array, int* count) {
  if (!array) return ZEM_TK_BAD_INPUTS;
  *count = 3;
  return 0;
}
int runMode(int, int* mode) {
  *mode = 0;
  return answer("mode");
}
int encoding(int application, int* isUnicode) {
  EXPECT_EQ(application, 77);
  *isUnicode = 1;
  return answer("encoding");
}
int resourcePath(int, const char16_t*) { return answer("resources"); }
int passVersion(int, int buildCode) {
  EXPECT_EQ(buildCode, 362019010);
  return answer("version");
}

int displayVersion(int, char** version) {
  // Static, because the caller reads the text after the return. freeString therefore only records
  // that it was called.
  static char text[] = "6.0";
  *version = text;
  return answer("display");
}
int freeString(int, char*) { return answer("free"); }

int createMenu(int application, const char* name, const char* directory, void* data) {
  EXPECT_EQ(application, 77);
  EXPECT_STREQ(directory, get_menu_dir());
  // The sum shows that both the name and the data arrived: an answer of 1 and a value of 10 give
  // 11.
  return answer(name) + *static_cast<int*>(data);
}
int printMessage(int, const char* directory, const char* file, const char* key, const int* value) {
  EXPECT_STREQ(directory, get_message_dir());
  return answer(std::string(file) + key) + *value;
}

template <class F>
HostFunctionEntry entry(F* function, const char* name) {
  return {reinterpret_cast<void (*)()>(function), name};
}
// Sorted as strcmp sorts, with capitals before small letters, because the search halves the table.
// Any leading part of it is sorted too, so tests can pass a smaller count.
const HostFunctionEntry table[] = {
    entry(arraySize, "ZemArraySizeGet_v"),
    entry(displayVersion, "ZemHostDisplayversionGet_v"),
    entry(runMode, "ZemRunmodeGet_v"),
    entry(freeString, "ZemStringFree_v"),
    entry(encoding, "ZemToolkitUnicodeencodingIsEnabled_v"),
    entry(resourcePath, "ZemUIResourcepathStore_v"),
    entry(passVersion, "zemdev_pass_version_info_v"),
    // The host has these functions only if a test adds them.
    entry(createMenu, "zemmenu_create_plus"),
    entry(printMessage, "zemmsg_print_plus"),
};

// The default count of 7 hides the last two entries. The message starts as "old" so that
// user_initialize can check that it was cleared.
int start(const char* release, const char* textRoot, int language, int functionCount = 7) {
  char16_t message[ZEM_MESSAGE_SIZE] = u"old";
  return user_initialize_plus(0, nullptr, release, "2019010", 0, message, textRoot, u"lib", "lib",
                              77, 0, table, functionCount, language);
}

}  // namespace

int user_initialize(int, void*, const char* version, const char*, char16_t* message) {
  EXPECT_EQ(message[0], 0);
  // Records the version as the name of the call, so `calls` shows whether the display version
  // "6.0" or the release was passed.
  return answer(version);
}
void user_terminate() {}

// A refused version (0) and a failed run mode (-4) both end as -1, while the failures of the
// encoding, the resources and the adapter are returned unchanged. If the display version fails,
// the adapter gets the release "36" and nothing is freed.
TEST(Client, TheFirstStepThatFailsEndsTheStart) {
  const struct {
    const char* name;
    const char* release;
    std::map<std::string, int> answers;
    int status;
    const char* calls;
  } cases[] = {
      {"encoding", "36", {{"encoding", -8}}, -8, "encoding "},
      {"older host", "35", {}, ZEM_TK_APP_NEW_VERSION, "encoding "},
      {"resources", "36", {{"resources", -15}}, -15, "encoding resources "},
      {"version refused", "36", {{"version", 0}}, -1, "encoding resources version "},
      {"run mode", "36", {{"version", 1}, {"mode", -4}}, -1, "encoding resources version mode "},
      {"adapter",
       "36",
       {{"version", 1}, {"6.0", -95}},
       -95,
       "encoding resources version mode display 6.0 free "},
      {"no display version",
       "36",
       {{"version", 1}, {"display", -4}},
       0,
       "encoding resources version mode display 36 "},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    answers = c.answers;
    calls.clear();
    EXPECT_EQ(start(c.release, "/none", 6), c.status);
    EXPECT_EQ(calls, c.calls);
  }
}

TEST(Client, FindsExactNamesInTablesOfAnySize) {
  // The table is stored before the encoding is asked for, so a start that ends there is enough for
  // find_host_function.
  answers = {{"encoding", -8}};
  for (int count = 0; count <= 7; count++) {
    SCOPED_TRACE(count);
    start("36", "/none", 6, count);
    for (int i = 0; i < 7; i++) {
      void* expected = i < count ? reinterpret_cast<void*>(table[i].function) : nullptr;
      EXPECT_EQ(find_host_function(table[i].name), expected);
    }
    // This name lacks only the "_v" of an entry. Below, "a" sorts between the capital and the
    // small names, and "zz" after all of them.
    EXPECT_EQ(find_host_function("ZemRunmodeGet"), nullptr);
    EXPECT_EQ(find_host_function("a"), nullptr);
    EXPECT_EQ(find_host_function("zz"), nullptr);
  }
}

TEST(Client, TextDirectoriesFallBackToEnglishAndToNone) {
  const TestFolder folder;
  const std::string root = folder.path.substr(0, folder.path.size() - 1);
  // The refusal comes after setup_text_dirs, so the folders are already set when start returns -1.
  answers = {{"version", 0}};
  EXPECT_EQ(start("36", root.c_str(), 1), -1);
  EXPECT_EQ(get_message_dir(), root + "/text");
  EXPECT_EQ(get_menu_dir(), root + "/text/menus");

  std::filesystem::create_directories(root + "/text/usascii");
  EXPECT_EQ(setup_text_dirs(1), 0);
  EXPECT_EQ(get_message_dir(), root + "/text/usascii");

  std::filesystem::create_directories(root + "/text/japanese");
  EXPECT_EQ(setup_text_dirs(1), 0);
  EXPECT_EQ(get_resource_dir(), root + "/text/japanese/resource");
  EXPECT_EQ(reset_resource_dir(), 0);
  EXPECT_EQ(get_resource_dir(), root + "/text/resource");
}

TEST(Client, TheOlderFunctionsGetTheirFolders) {
  answers = {{"encoding", -8}, {"menu", 1}, {"file.txtkey", 2}};
  int value = 10;
  start("36", "/none", 6, 9);
  EXPECT_EQ(zemmenu_create("menu", &value), 11);
  EXPECT_EQ(zemmsg_print({"file.txt", "key", &value}), 12);
  EXPECT_EQ(zemmenu_expand("menu", &value), ZEM_TK_GENERAL_ERROR) << "unknown to the host";
  testing::internal::CaptureStdout();
  EXPECT_EQ(ZemHostStart(), ZEM_TK_BAD_CONTEXT);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "function ZemHostStart is not supported\n");
}

TEST(Client, AParentReadsNothingThatTheToolkitPrints) {
  testing::internal::CaptureStdout();
  testing::internal::CaptureStderr();
  // From here on, standard output belongs to the pipe, and the toolkit's message goes to standard
  // error.
  dvconCommsPipeSet();
  ZemHostStart();  // prints a message, which must not get into the pipe
  dvconChildWrite("$DONE$", 6);
  dvconCommsClose();
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "$DONE$");
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "function ZemHostStart is not supported\n");
}

TEST(Client, ListingsThatTheToolkitKeepsFollowItsOwnFileOperations) {
  // Refusing the version is late enough: dtarnUseFileOperations has run by then.
  answers = {{"version", 0}};
  start("36", "/none", 6);
  const TestFolder folder;
  const std::u16string name = plat::ToUtf16(folder.path);
  const auto count = [&] {
    zem_dirent** entries;
    return zem_scandir(name.c_str(), &entries, nullptr, nullptr, nullptr, nullptr);
  };
  pfa_set_autocache(true);
  const int before = count();
  // This write doesn't go through the toolkit's functions, so the kept listing stays as it was.
  // btk_fopen then invalidates it, and the new listing shows both files, hence before + 2.
  folder.write("a", "");
  EXPECT_EQ(count(), before) << "somebody else's";
  fclose(btk_fopen((folder.path + "b").c_str(), "w"));
  EXPECT_EQ(count(), before + 2);
  pfa_set_autocache(false);
}

TEST(Client, VisitsOfRepresentationItemsEndWithTheFirstAnswer) {
  answers = {{"encoding", -8}};
  start("36", "/none", 6);
  ZemSimprepdataItem items[3] = {};
  ZemSimprepdata data = {};
  data.items = items;
  int visited = 0;
  // This filter skips each item, so the visitor never runs and the result is 0. Without a filter,
  // the visitor returns 0 for the first item and -5 for the second, which ends the visit before
  // the third.
  auto skip = [](const ZemSimprepdataItem*, void*) -> int { return ZEM_TK_CONTINUE; };
  auto stopAtTwo = [](const ZemSimprepdataItem*, int, void* count) {
    return ++*static_cast<int*>(count) == 2 ? -5 : 0;
  };
  EXPECT_EQ(ZemSimprepdataitemsVisit(&data, skip, stopAtTwo, &visited), 0);
  EXPECT_EQ(visited, 0);
  EXPECT_EQ(ZemSimprepdataitemsVisit(&data, nullptr, stopAtTwo, &visited), -5);
  EXPECT_EQ(visited, 2);
}
