#include <gtest/gtest.h>
#include <unistd.h>

#include <string>

#include "platform/plat/test_folder.h"
#include "platform/plat/text.h"
#include "platform/win/files.h"
#include "platform/win/handle.h"
#include "platform/win/time.h"
#include "toolkit/memory/array.h"
#include "toolkit/report/errors.h"
#include "toolkit/services/libraries.h"
#include "toolkit/services/missing.h"
#include "toolkit/services/network_check.h"
#include "toolkit/services/pipes.h"
#include "toolkit/services/program_identity.h"
#include "toolkit/services/version.h"
#include "toolkit/test_child.h"

// ---- Pipes

TEST(Pipes, CountItemsOrBytes) {
  win::Handle ends[2];
  ASSERT_EQ(nt_pipe_create(ends), 0);
  EXPECT_EQ(nt_pipe_has_data(ends[0]), 0);

  char buffer[20] = {};
  uint64_t bytes = 1;
  EXPECT_EQ(nt_pipe_write("0123456789", 1, 10, ends[1]), 10);
  EXPECT_EQ(nt_pipe_has_data(ends[0]), 1);
  EXPECT_EQ(nt_pipe_read(buffer, 4, 3, ends[0]), 2);
  EXPECT_STREQ(buffer, "0123456789");
  EXPECT_EQ(nt_pipe_write("0123456789", 5, 2, ends[1]), 2);
  EXPECT_EQ(nt_pipe_read_1(buffer, 4, 3, ends[0], &bytes), 10);
  EXPECT_EQ(bytes, 10u);

  EXPECT_EQ(nt_pipe_read(buffer, 4, 0, ends[0]), 0);
  EXPECT_EQ(nt_pipe_write(buffer, 4, 0, ends[1]), -1);
  // The number of bytes has more than 32 bits.
  EXPECT_EQ(nt_pipe_write(buffer, 0x10000, 0x10001, ends[1]), -1);
  EXPECT_EQ(nt_pipe_read(buffer, 1, 1, win::INVALID_HANDLE), -1);
  win::CloseHandle(ends[1]);
  EXPECT_EQ(nt_pipe_read(buffer, 1, 1, ends[0]), -1);
  win::CloseHandle(ends[0]);
}

TEST(Pipes, ReadFilesFromAnyPosition) {
  const TestFolder folder;
  const win::Handle file = win::CreateFileA(folder.write("f", "0123456789").c_str(), win::FILE_READ,
                                            win::FILE_SHARE_READ, win::FILE_OPEN_EXISTING, 0);
  EXPECT_EQ(nt_pipe_seek(file, -3, 2), 0);
  EXPECT_EQ(nt_pipe_seek(file, 1, 1), 0);
  EXPECT_EQ(nt_pipe_seek(file, 0, 7), 0);
  EXPECT_EQ(nt_pipe_tell(file), 8);
  win::CloseHandle(file);
}

// ---- Libraries

TEST(Libraries, AreLoadedWithTheirFunctions) {
  win::Module module;
  void* function;
  EXPECT_EQ(dll_load("no such library", &module, 0), 0);
  EXPECT_EQ(module, win::NO_MODULE);
  ASSERT_EQ(dll_load("libz.so.1", &module, 0), 1);
  EXPECT_EQ(dll_get_func_ptr(module, u"zlib", "crc32", &function), 1);
  EXPECT_NE(function, nullptr);
  EXPECT_EQ(dll_get_func_ptr_quiet(module, nullptr, "no such function", &function), 0);
  EXPECT_EQ(function, nullptr);
  EXPECT_EQ(dll_unload(module, u"zlib"), 1);
}

TEST(Libraries, TellTheirPaths) {
  char16_t program[260] = u"", caller[260] = u"", none[260] = u"as it was";
  EXPECT_EQ(process_exe_path(program, 260), 1);
  EXPECT_EQ(module_path_of_caller(caller, 260), 1);
  EXPECT_EQ(std::u16string(caller), program);
  EXPECT_TRUE(plat::ToUtf8(program).ends_with("toolkit_services_test"));
  // An address on the stack belongs to no module.
  EXPECT_EQ(module_path_of_address(none, none, 260), 0);
  EXPECT_EQ(module_path_of_caller(none, 3), 0);
  EXPECT_EQ(std::u16string(none), u"as it was");
}

// ---- Versions

TEST(Version, WritesDateCodesInOneForm) {
  const struct {
    const char *code, *normal;
  } cases[] = {
      {"2019010", "2019010"},  {"19010", "2019010"},  {"8552", "1985520"},   {"201753", "2017530"},
      {"0401", "2004010"},     {"201754", "INVALID"}, {"8452", "2084520"},   {"208552", "INVALID"},
      {"12345678", "INVALID"}, {"123", "INVALID"},    {"-19010", "INVALID"}, {"", "INVALID"},
  };
  for (const auto& c : cases) EXPECT_STREQ(btk_normal_datecode(c.code), c.normal) << c.code;
  EXPECT_STREQ(version_datecode_text(), "3702019010");
}

TEST(Version, NamesBuildsAndReleases) {
  const struct {
    int32_t dateCode;
    const char* name;
  } cases[] = {
      {2019001, "U450"},    {2019000, "6.0.0.0"}, {2018999, "6.0.0.0"}, {2018101, "6.0.0.0"},
      {2018100, "5.0.1.0"}, {2018040, "5.0.0.0"}, {2018030, "U440"},    {-200000, "Unreleased"},
  };
  for (const auto& c : cases) EXPECT_STREQ(datecode_release_name(c.dateCode), c.name) << c.dateCode;
  EXPECT_STREQ(datecode_release_text(""), "6.0.0.0");
  EXPECT_EQ(release_name_of_number(37), nullptr);
  EXPECT_EQ(release_name_of_number(-1), nullptr);
  EXPECT_EQ(release_number_of_name("illegal external version"), 22);
  EXPECT_EQ(release_number_of_name(release_name_of_number(36)), 36);
  EXPECT_EQ(release_number_of_name("none"), 0);
  EXPECT_STREQ(machine_type_name(36), "x64_windows");
  EXPECT_STREQ(machine_type_name(6), "");
}

TEST(Version, DescribesThisBuild) {
  btkVersionInfo info;
  EXPECT_EQ(get_version_info(nullptr), 1);
  ASSERT_EQ(get_version_info(&info), 1);
  EXPECT_EQ(info.parts[0], 6);
  EXPECT_EQ(info.parts[3], 0);
  EXPECT_STREQ(info.tag, "");
  EXPECT_STREQ(info.text, "P-60-31");
}

// ---- The network, and what is missing

TEST(NetworkCheck, FindsALocalConnection) {
  network_check();
  EXPECT_FALSE(network_check_has(NETWORK_NO_CONNECTION));
  EXPECT_FALSE(network_check_has(NETWORK_NO_NAME));

  EXPECT_EQ(network_check_note(0), 0);
  EXPECT_EQ(network_check_note(0x10), 1);
  EXPECT_EQ(network_check_has(0x10), 1);
  EXPECT_EQ(network_check_has(0x11), 0);
}

TEST(Missing, AnswersAsWithoutPrintersAndServices) {
  char name[255] = "x";
  btkPrinter* printer;
  uint32_t state = 1;
  EXPECT_EQ(default_printer_name(name), 0);
  EXPECT_STREQ(name, "");
  EXPECT_EQ(printer_open("any", "text", &printer), 0);
  EXPECT_EQ(printer_write(&printer, "text", 4), -1);
  EXPECT_EQ(printer_close(&printer), 1);
  EXPECT_EQ(service_stop("any"), 0);
  EXPECT_EQ(service_query_state("any", &state), 0);
  EXPECT_EQ(state, 0u);
}

TEST(ProgramIdentity, IsThatOfTheProduct) {
  EXPECT_STREQ(get_windows7_appid_narrow(99), "ZOK.Unknown");
  set_app_name(3, "Viewer");
  set_window7_appid(3);
  EXPECT_STREQ(current_app_name(), "Viewer");
  EXPECT_EQ(std::u16string(get_windows7_appid(3)), u"ZOK.Viewer");
}
