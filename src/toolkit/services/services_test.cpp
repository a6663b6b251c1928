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
#include "toolkit/report/run_mode.h"
#include "toolkit/services/clocks.h"
#include "toolkit/services/error_log.h"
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

TEST(Libraries, ReadTheHeadersOfFiles) {
  const TestFolder folder;
  char* header;
  uint32_t size;
  EXPECT_EQ(zemdevtest_get_header((folder.path + "none").c_str(), &header, &size), 0);
  EXPECT_EQ(zemdevtest_get_header(folder.write("e", "").c_str(), &header, &size), 1);
  EXPECT_EQ(size, 0u);
  const std::string text(100, 'x');
  EXPECT_EQ(zemdevtest_get_header(folder.write("f", text).c_str(), &header, &size), 1);
  EXPECT_EQ(std::string(header, size), text.substr(0, 80));
}

TEST(Libraries, CopyFiles) {
  const TestFolder folder;
  const std::u16string from = plat::ToUtf16(folder.write("a", "text"));
  const std::u16string to = plat::ToUtf16(folder.path + "b");
  EXPECT_EQ(os_copy_file_w(from.c_str(), to.c_str(), 1), 0);
  EXPECT_EQ(folder.read("b"), "text");
  EXPECT_EQ(os_copy_file_w(from.c_str(), to.c_str(), 1), 1);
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

// ---- Clocks

TEST(Clocks, PauseForMillisecondsAtLeast) {
  EXPECT_EQ(sleep_interval({}), 0);
  EXPECT_EQ(sleep_interval({-1, 0}), 0);
  const uint64_t start = win::GetTickCount64();
  EXPECT_EQ(sleep_interval({0, 20000}), 1);
  EXPECT_EQ(spg_delay(1), 0);
  EXPECT_GE(win::GetTickCount64() - start, 119u);
  EXPECT_EQ(spg_delay(-1), -1);
}

TEST(Clocks, GiveRandomNumbersOfTwoHalves) {
  uint32_t any = 0;
  for (int i = 0; i < 1000; i++) any |= random32();
  EXPECT_EQ(any, 0x7FFF7FFFu);
}

// Timing steps remain until the process ends.
TEST(Clocks, DISABLED_steps) {
  for (const auto& [text, seconds] : {std::pair("a:one\n", 1.0),
                                      {"b:two\n", 2},
                                      {"c:three\n", 4},
                                      {"d:two\n", 8},
                                      {"e:five\n", 16}}) {
    timing_record(text, seconds);
  }
  EXPECT_EQ(zem_get_startup_timing("two"), 2);
  EXPECT_EQ(zem_get_startup_timing("none"), 0);
  EXPECT_EQ(zem_get_startup_timing_between("two", "five"), 2 + 4 + 8 + 16);
  EXPECT_EQ(zem_get_startup_timing_between("three", "one"), 1);  // the time before the first step
  EXPECT_EQ(zem_get_startup_timing_between("three", "none"), 4 + 8 + 16);
}
TEST(Clocks, AddTheStepsOfTheStart) { EXPECT_EQ(runChild("Clocks.DISABLED_steps").output, ""); }

TEST(Clocks, DISABLED_report) {
  time_report_fps({0, 20000}, "view");
  timing_init();
  timing_report("Start", "fonts");
}
TEST(Clocks, PrintStepsWhenTheyAreAsked) {
  EXPECT_EQ(runChild("Clocks.DISABLED_report").output, "frames per second for view was 50.000");
  const std::string output = runChild("Clocks.DISABLED_report", {"ZEM_DISPLAY_TIMING=1"}).output;
  EXPECT_NE(output.find("\nRunning Application, time is "), output.npos) << output;
  EXPECT_NE(output.find("\n                      Start:   0.0"), output.npos) << output;
  EXPECT_TRUE(output.ends_with(" seconds: fonts")) << output;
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

// ---- The error log

TEST(ErrorLog, DISABLED_log) {
  const TestFolder folder;
  ASSERT_EQ(chdir(folder.path.c_str()), 0);
  EXPECT_EQ(errors_were_logged(), 0);
  EXPECT_EQ(msg_append_error(u"bolt \u00E9\n"), 1);
  close_error_log();
  EXPECT_EQ(msg_append_error(u"nut\n"), 1);
  EXPECT_EQ(folder.read("msgerror.txt"), "\uFEFFbolt \u00E9\nnut\n");
  EXPECT_EQ(errors_were_logged(), 1);
  clear_error_logged();
  EXPECT_EQ(errors_were_logged(), 0);
  close_error_log();

  std::filesystem::remove("msgerror.txt");
  std::filesystem::create_directory("msgerror.txt");
  set_run_mode(2);
  dbg_err_set_crash_out(0);
  dbg_err_set_enabled(1);
  EXPECT_EQ(msg_append_error(u"screw\n"), 0);
  EXPECT_EQ(msg_append_error(u"screw\n"), 0);
}
TEST(ErrorLog, GathersMessagesAndReportsOnceThatItCannot) {
  const std::string output = runChild("ErrorLog.DISABLED_log").output;
  const std::string report = "Cannot open file to log errors!";
  EXPECT_NE(output.find(report), output.npos) << output;
  EXPECT_EQ(output.find(report), output.rfind(report)) << output;
  EXPECT_EQ(output.find("Failure"), output.npos) << output;
}
