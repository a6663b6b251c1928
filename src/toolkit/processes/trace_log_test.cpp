/*
 * Checks the header's text, the name and content of the trace file, and the faults that are caused
 * on purpose. The header is written to memory and compared as a whole. Whatever depends on the
 * environment or ends the process runs in a child: a test marked DISABLED_ is the child's part,
 * and an ordinary test starts it with runChild and judges its output, its status or the file it
 * leaves.
 */
#include "toolkit/processes/trace_log.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstring>
#include <fstream>
#include <sstream>

#include "platform/plat/test_folder.h"
#include "toolkit/core/hooks.h"
#include "toolkit/test_child.h"
#include "toolkit/threads/library.h"

namespace {

std::string header(const char* buildTime = nullptr, const char* kind = nullptr,
                   const char* trail = nullptr) {
  char* text = nullptr;
  size_t size = 0;
  FILE* const stream = open_memstream(&text, &size);
  WriteTraceHeader(stream, buildTime, kind, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                   trail);
  // The buffer and its size are only up to date after a flush or close, so the stream is closed
  // before they are read.
  fclose(stream);
  std::string result(text, size);
  free(text);
  const size_t time = result.find("creation timestamp is: ");
  // The time differs between runs, so the rest of that line is replaced, which leaves "The trace
  // TIME".
  return result.replace(time, result.find('\n', time) - time, "TIME");
}

const std::string kLine = "-------------------------------------------------\n";

TEST(TraceHeader, HasDefaults) {
  EXPECT_EQ(header(), kLine +
                          "The trace TIME\nThe datecode is: NA\nThe zem machine type is: NA\n"
                          "The process ID is: NA\nThe traceback type is : CRASH\n" +
                          kLine);
  // 40 letters go in and 31 come out, since the buffer of 32 bytes keeps one for the terminating
  // zero.
  SetTraceHeaderDefaults(std::string(40, 'd').c_str(), "m", "7");
  SetLoggerExitStatus("2");
  EXPECT_EQ(header("then", "HANG", "t"),
            kLine + "The trace TIME\nThe executable build timestamp is: then\nThe datecode is: " +
                std::string(31, 'd') +
                "\nThe zem machine type is: m\nThe process ID is: 7\nThe traceback type is : HANG\n"
                "The logger exit status is: 2\nThe Trail is: t\n" +
                kLine);
  // These texts belong to the whole process, so they are put back for tests that run later.
  SetTraceHeaderDefaults("NA", "NA", "NA");
  SetLoggerExitStatus("");
}

TEST(TraceLog, DISABLED_names) {
  printf("%s\n", TracePath().c_str());
  SetTraceName("run7", 0);
  // The first call has already fixed a path, so this one also shows that a new name discards it.
  printf("%s\n", TracePath().c_str());
}

TEST(TraceLog, IsNamed) {
  // Each "?" stands for one character: five pairs of digits for year, month, day, hour and minute.
  const std::string time = "_??_??_??_??_??";
  const auto names = [](const char* option) {
    return btkString(runChild("TraceLog.DISABLED_names", {option}).output.c_str());
  };
  EXPECT_TRUE(
      names("ZOK_TRACELOG_OPT=").MatchPattern("*\\\\traceback.log\n*\\\\traceback_run7.log"));
  EXPECT_TRUE(
      names("ZOK_TRACELOG_OPT=1")
          .MatchPattern(
              ("*\\\\traceback" + time + ".log\n*\\\\traceback_run7" + time + ".log").c_str()));
}

TEST(TraceLog, DISABLED_isWritten) {
  ASSERT_EQ(chdir(getenv("FOLDER")), 0);
  InstallTraceHook();
  // Leaves the folder after the hook is installed. The file must still appear in FOLDER, because
  // the path was determined before.
  ASSERT_EQ(chdir("/"), 0);
  btk_call_traceback_hook(nullptr);
}

TEST(TraceLog, HasTheHeaderAndTheThread) {
  const TestFolder folder;
  runChild("TraceLog.DISABLED_isWritten", {"FOLDER=" + folder.path, "ZOK_TRACELOG_OPT="});
  std::ostringstream text;
  text << std::ifstream(folder.path + "traceback.log").rdbuf();
  EXPECT_TRUE(text.str().starts_with(kLine + "The trace creation")) << text.str();
  // Finding the header's last line directly before the reason proves their order, too.
  EXPECT_NE(text.str().find(kLine + "Exception information not proper...\n\nThread "),
            std::string::npos);
}

TEST(TestFault, ThrowsAndAborts) {
  btkDbgTestExceptions(2, BTK_FAULT_NULL);  // no such place for a fault
  btkDbgTestExceptions(BTK_FAULT_HERE, 7);  // no such kind of fault
  try {
    btkDbgTestExceptions(BTK_FAULT_HERE, BTK_FAULT_EXCEPTION);
    ADD_FAILURE();
  } catch (const char* text) { EXPECT_STREQ(text, "dbg test exception"); }
  // Static, because a lambda without captures can still reach it, and only such a lambda converts
  // to a plain function pointer.
  static std::string reported;
  btk_set_abort_hook([](const char* message, const char*, int, const char*) {
    reported = message;
    return 0;
  });
  thrEnableThreading();
  btkDbgTestExceptions(BTK_FAULT_IN_A_THREAD, BTK_FAULT_ABORT);
  thrDisableThreading();
  btk_set_abort_hook(nullptr);
  EXPECT_EQ(reported, "dbg test BTK_ABORT");
}

TEST(TestFault, DISABLED_happens) {
  btkDbgTestExceptions(BTK_FAULT_HERE, atoi(getenv("FAULT")));
  // Only reached if the fault lets the program go on, so the parent takes this word as a sign of
  // failure.
  printf("survived");
}

TEST(TestFault, EndsTheProcess) {
  for (const int fault : {BTK_FAULT_NULL, BTK_FAULT_MEMORY, BTK_FAULT_C_ABORT, BTK_FAULT_STACK}) {
    const ChildResult child =
        runChild("TestFault.DISABLED_happens", {"FAULT=" + std::to_string(fault)});
    EXPECT_NE(child.status, 0) << fault;
    EXPECT_EQ(child.output.find("survived"), child.output.npos) << fault;
  }
}

}  // namespace
