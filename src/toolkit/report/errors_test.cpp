/*
 * Checks what error reports print and whether they end the process. Scenarios run in child
 * processes, because a report may end its process, and because switches, hooks and the first
 * decision about ending stay in force. The parent passes an index in TEST_CASE, a disabled test
 * runs that table entry, and the parent compares output and exit status.
 */
#include "toolkit/report/errors.h"

#include <gtest/gtest.h>

#include <csignal>
#include <string>
#include <thread>
#include <vector>

#include "platform/plat/text.h"
#include "platform/win/except.h"
#include "toolkit/report/exit_sequence.h"
#include "toolkit/report/run_mode.h"
#include "toolkit/report/serious_error.h"
#include "toolkit/report/switches.h"
#include "toolkit/test_child.h"

namespace {

constexpr char kContinues[] = "dbg_err_crash() -- continuing from serious error (ORDER_DEBUG).";
constexpr char kEnds[] =
    "dbg_err_crash() -- crashing out in ORDER_DEBUG ONLY.\n"
    "Serious internal error; cannot continue.";

// The run mode must come first, since enabling fixes at once whether errors may end the process:
// not with 0, but with 1 or 9029.
void enable(int32_t runMode) {
  set_run_mode(runMode);
  dbg_err_set_enabled(1);
}

void reportNothing() {
  set_run_mode(1);
  EXPECT_EQ(dbg_err_crash("routine", "%s", "text"), 0);
  EXPECT_EQ(dbg_err_order_debug("routine", "%s", "text"), 0);
  dbg_err_set_enabled(1);
  EXPECT_EQ(dbg_err_suppress(1), 0);
  EXPECT_EQ(dbg_err_crash("routine", "%s", "text"), 0);
}

void reportInNormalWork() {
  enable(0);
  dbg_err_set_notice_hook(
      [](const char* title, const char* text) { printf("%s: %s\n", title, text); });
  EXPECT_EQ(dbg_err_crash("routine", "text"), 1);
  EXPECT_EQ(dbg_err_info("routine", "text"), 0);
}

// Enabling in run mode 0 has settled that errors continue, so the switch to 9029 only makes their
// texts visible. Final newlines are cut.
void decideOnce() {
  enable(0);
  set_run_mode(9029);
  dbg_err_crash("routine", "%s", "100%s\n\n");
  dbg_err_crash("routine", nullptr);
  error_break("100%s");
  EXPECT_EQ(dbg_err_unimplemented_case("routine"), 13);
}

void crashOut() {
  enable(9029);
  dbg_err_set_text_hook([](const char16_t* text, int32_t code) {
    printf("hook: %s %d\n", plat::ToUtf8(text).c_str(), code);
  });
  // Not asked here, since run mode 9029 counts as unattended. So the process ends despite the 0.
  dbg_err_set_dialog_hook([](const char*, const char*) { return 0; });  // continue without asking
  dbg_err_crash("routine", "text %d\n\n", 7);
  puts("too far");
}

// The hook runs while the decision lock is held. A nested report on the same thread is dropped and
// returns 0. One on another thread prints its text and returns 1 without waiting, otherwise the
// join would never end. "aa" lets the process continue, "ba" ends it.
void askFirst() {
  enable(1);
  dbg_err_set_dialog_hook([](const char* routine, const char* text) {
    EXPECT_EQ(dbg_err_crash("within", "a report"), 0);
    std::thread([] { EXPECT_EQ(dbg_err_crash("beside", "a report"), 1); }).join();
    return static_cast<int>(std::string(routine) + text == "ba");
  });
  dbg_err_crash("a", "a");
  dbg_err_crash("b", "a");
  puts("too far");
}

// All callbacks must run, even if the first one reports an error.
void reportAtTheEnd() {
  enable(9029);
  add_exit_callback([](int32_t reason) { printf("last callback: %d\n", reason); });
  // Added last, so it runs first. Its report counts only because the outer one cleared its
  // reporting mark before ending the process. The older callback still runs, with reason 4.
  add_exit_callback([](int32_t) { dbg_err_crash("callback", "text"); });
  dbg_err_crash("routine", "text");
}

// The error arrives as a failure that the guard catches, so the process goes on. The second report
// would be dropped if the first had left its thread marked as reporting.
void catchIt() {
  enable(9029);
  for (int i = 0; i < 2; i++) {
    win::runGuarded(
        [](const win::Failure& failure) {
          printf("%x\n", failure.code);
          return true;
        },
        [] { dbg_err_crash("routine", "text"); });
  }
}

void raiseSignal() {
  enable(9029);
  btk_set_serious_error_signal(1);
  signal(SIGSEGV, [](int) {
    constexpr char kText[] = "the host's handler\n";
    // Status 5 shows that the handler ran and could write. Unlike printf, write and _exit may be
    // called in a signal handler.
    _exit(write(STDOUT_FILENO, kText, strlen(kText)) > 0 ? 5 : 6);
  });
  dbg_err_crash("routine", "text");
}

// Builds the va_list for dbg_err_report, which takes the format from it as the first argument.
int reportAs(int32_t kind, const char* routine, ...) {
  va_list arguments;
  va_start(arguments, routine);
  const int result = dbg_err_report(kind, routine, arguments);
  va_end(arguments);
  return result;
}

void takeNotes() {
  EXPECT_EQ(reportAs(BTK_REPORT_INFO, "routine", "in normal work"), 0);
  enable(1);
  EXPECT_EQ(reportAs(5, "routine", "of no kind"), 0);
  EXPECT_EQ(reportAs(BTK_REPORT_INFO, "routine", "%d", 7), 1);
  // Each of the two functions remembers its own last text, so "same" appears once from each,
  // although the loop runs twice.
  for (int i = 0; i < 2; i++) {
    EXPECT_EQ(dbg_err_info("routine", "same\n"), 1);
    dbg_err_order_debug("routine", "same");
  }
  dbg_err_info(nullptr, "alone");
  dbg_err_info("routine", nullptr);
  dbg_err_order_debug("routine", nullptr);
  // Only 259 of the 300 bytes are remembered, so the comparison never matches and both rounds
  // print.
  for (int i = 0; i < 2; i++) dbg_err_info(nullptr, "%s", std::string(300, 'x').c_str());
}

// An entry's index is its TEST_CASE. The outputs lack the last newline, as does the result of
// runChild.
const struct {
  const char* name;
  void (*run)();
  std::string output;
  int status;
} cases[] = {
    {"off", reportNothing, "", 0},
    {"in normal work", reportInNormalWork,
     std::string(kContinues) +
         "\ndummy message: dbg_err_crash() - continuing from serious error (ORDER_DEBUG).",
     0},
    {"decided in normal work", decideOnce,
     std::string("routine:  100%s\n") + kContinues + "\nroutine:  \n" + kContinues +
         "\nerror_break:  100%s\n" + kContinues + "\nroutine:  unimplemented case\n" + kContinues,
     0},
    {"in a test", crashOut,
     std::string("routine:  text 7\nhook: routine  :text 7 69\n") +
         "hook: dbg_err_crash() -- crashing out in ORDER_DEBUG ONLY. 69\n" + kEnds,
     2},
    {"with a dialog", askFirst,
     std::string("a:  a\nbeside:  a report\n") + kContinues + "\nb:  a\nbeside:  a report\n" +
         kEnds,
     2},
    {"while the process ends", reportAtTheEnd,
     std::string("routine:  text\n") + kEnds +
         "\ncallback:  text\ndbg_err_crash() -- crashing out in ORDER_DEBUG ONLY.\nlast callback: "
         "4",
     2},
    {"in guarded work", catchIt,
     "routine:  text\ndbg_err_crash() -- crashing out in ORDER_DEBUG ONLY.\nc0000025\n"
     "routine:  text\ndbg_err_crash() -- crashing out in ORDER_DEBUG ONLY.\nc0000025",
     0},
    {"by a signal", raiseSignal,
     "routine:  text\ndbg_err_crash() -- crashing out in ORDER_DEBUG ONLY.\nthe host's handler", 5},
    {"notes", takeNotes,
     "routine:  7 (INFO MESSAGE)\nroutine:  same (INFO MESSAGE)\nroutine:  same "
     "(ORDER_DEBUG)\nalone\nroutine:  (INFO "
     "MESSAGE)\n"
     "routine:   (ORDER_DEBUG)\n" +
         std::string(300, 'x') + "\n" + std::string(300, 'x'),
     0},
};

}  // namespace

TEST(Errors, DISABLED_reported) { cases[atoi(getenv("TEST_CASE"))].run(); }

TEST(Errors, AreReportedOnce) {
  for (size_t i = 0; i < std::size(cases); i++) {
    SCOPED_TRACE(cases[i].name);
    const ChildResult child = runChild("Errors.DISABLED_reported",
                                       {"TEST_CASE=" + std::to_string(i), "DBG_ERR_SHOW_DIALOG="});
    EXPECT_EQ(child.output, cases[i].output);
    EXPECT_EQ(child.status, cases[i].status);
  }
}

TEST(Errors, DISABLED_inThreads) {
  // Run mode 0 settles that errors continue, otherwise the first of the 200 reports could end the
  // process. Run mode 1 then lets the texts appear.
  enable(0);
  set_run_mode(1);
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; i++) {
    threads.emplace_back([i] {
      for (int j = 0; j < 50; j++) dbg_err_crash("routine", "%d.%d", i, j);
    });
  }
  for (std::thread& thread : threads) thread.join();
}

TEST(Errors, NoneIsLostBesideAnother) {
  const std::string output = runChild("Errors.DISABLED_inThreads").output + "\n";
  for (int i = 0; i < 4; i++) {
    for (int j = 0; j < 50; j++) {
      // With the newline in the search text, 1.4 isn't also found in 1.40.
      const std::string line = "routine:  " + std::to_string(i) + "." + std::to_string(j) + "\n";
      const size_t first = output.find(line);
      EXPECT_NE(first, output.npos) << line;
      EXPECT_EQ(output.find(line, first + 1), output.npos) << line;
    }
  }
}

TEST(Errors, DISABLED_allowCrash) {
  printf("%d", btk_get_allow_crash());
  // The answer stays 2 although the unlocked setter then asks for 3. The later call of this
  // function does change it.
  btk_set_allow_crash(2, 1);
  btk_set_allow_crash_unlocked(3);
  printf(" %d", btk_get_allow_crash());
  btk_set_allow_crash(3, 1);
  printf(" %d\n", btk_get_allow_crash());
}

TEST(Errors, TheEnvironmentMayForbidCrashes) {
  const auto answers = [](const std::string& value) {
    return runChild("Errors.DISABLED_allowCrash", {"ALLOW_CRASH=" + value}).output;
  };
  // Only the first number depends on the variable: "never" gives 2, the other values 3.
  EXPECT_EQ(answers(""), "3 2 3");
  EXPECT_EQ(answers("always"), "3 2 3");
  EXPECT_EQ(answers("never"), "2 2 3");
}
