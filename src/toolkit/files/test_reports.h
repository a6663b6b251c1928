// For tests: returns the errors that `work` reports, one line "routine:  message" for each.
//
//   EXPECT_EQ(reportsOf([&] { pfa_dispose(&file); }), "pfa_dispose:  Error closing file 1\n");
#pragma once

#include <gtest/gtest.h>

#include <sstream>
#include <string>

#include "toolkit/report/errors.h"
#include "toolkit/report/run_mode.h"

template <class Work>
std::string reportsOf(Work work, int32_t runMode = 1) {
  const int32_t modeBefore = get_run_mode();
  const int32_t wasEnabled = dbg_err_is_enabled();
  set_run_mode(runMode);
  dbg_err_set_enabled(1);
  dbg_err_set_crash_out(0);
  testing::internal::CaptureStdout();
  // A report that is equal to the last one isn't printed, so begin with a report that no test
  // makes.
  dbg_err_info("reportsOf", "begins");
  dbg_err_order_debug("reportsOf", "begins");
  work();
  std::istringstream lines(testing::internal::GetCapturedStdout());
  std::string text;
  for (std::string line; std::getline(lines, line);) {
    const bool isOwn = line.starts_with("reportsOf:");
    if (!isOwn && !line.starts_with("dbg_err_crash() -- ")) text += line + '\n';
  }
  dbg_err_set_enabled(wasEnabled);
  set_run_mode(modeBefore);
  return text;
}
