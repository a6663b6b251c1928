/*
 * Checks the pauses, random numbers, timing report and replaceable clock. Recorded steps and the
 * report's state outlast a test, so the DISABLED_ tests do that work in a child process, and the
 * test after each of them starts it with runChild and judges its output.
 */
#include "toolkit/time/clocks.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>

#include "platform/win/time.h"
#include "toolkit/test_child.h"

TEST(Clocks, PauseForMillisecondsAtLeast) {
  EXPECT_EQ(sleep_interval({}), 0);
  EXPECT_EQ(sleep_interval({-1, 0}), 0);
  const uint64_t start = win::GetTickCount64();
  EXPECT_EQ(sleep_interval({0, 20000}), 1);
  EXPECT_EQ(spg_delay(1), 0);
  // 20000 microseconds and one tenth of a second make 120 ms; one less is accepted because the
  // counter gives whole milliseconds.
  EXPECT_GE(win::GetTickCount64() - start, 119u);
  EXPECT_EQ(spg_delay(-1), -1);
}

TEST(Clocks, GiveRandomNumbersOfTwoHalves) {
  uint32_t any = 0;
  for (int i = 0; i < 1000; i++) any |= random32();
  // The top bit of each 16-bit half stays 0; 1000 numbers are enough to set the other 30.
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
  // 0.02 seconds per frame gives 1 / 0.02 = 50.
  EXPECT_EQ(runChild("Clocks.DISABLED_report").output, "frames per second for view was 50.000");
  const std::string output = runChild("Clocks.DISABLED_report", {"ZEM_DISPLAY_TIMING=1"}).output;
  EXPECT_NE(output.find("\nRunning Application, time is "), output.npos) << output;
  EXPECT_NE(output.find("\n                      Start:   0.0"), output.npos) << output;
  EXPECT_TRUE(output.ends_with(" seconds: fonts")) << output;
}

TEST(Clocks, CanBeReplaced) {
  btkTimeVal now;
  btk_gettimeofday(&now);
  EXPECT_LE(btkTimeVal::Now().seconds - now.seconds, 1);
  // The large number is 1970 counted from 1601. The 10000015 steps after it are 1.0000015 seconds,
  // cut to 1 second and 1 microsecond.
  btk_clock_filetime = [] { return uint64_t{116444736000000000 + 10000015}; };
  btk_gettimeofday(&now);
  btk_gettimeofday(nullptr);
  // Later tests in this process need the real clock back.
  btk_clock_filetime = btk_clock_system;
  EXPECT_EQ(now.seconds, 1);
  EXPECT_EQ(now.microseconds, 1);
}
