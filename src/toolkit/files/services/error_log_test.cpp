#include "toolkit/files/services/error_log.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <string>

#include "platform/plat/test_folder.h"
#include "toolkit/report/errors.h"
#include "toolkit/report/run_mode.h"
#include "toolkit/test_child.h"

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
