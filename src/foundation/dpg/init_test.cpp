/*
 * Runs dpgInit under various environments and compares the settings that it arrives at. Because
 * dpgInit does its work only once in a process, each case gets a child process of its own, which
 * prints its settings and exits. The other tests run in the test process: one feeds dpgPromptKey
 * through a pipe in place of standard input, the other measures a short sleep.
 */
#include "foundation/dpg/init.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <vector>

#include "foundation/dpg/charset.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/timer.h"
#include "platform/plat/file.h"
#include "platform/plat/test_folder.h"
#include "platform/plat/time.h"

namespace {

// Starts the library in a process with this environment, and prints the resulting settings.
[[noreturn]] void reportStart(const std::vector<std::string>& environment) {
  // Values inherited from whoever runs the test would change the report.
  for (const char* name : {"KSTEL_UTF8_ENCODING", "LANG", "LC_ALL", "LC_CTYPE", "TEMP", "TMP"})
    unsetenv(name);
  // putenv() keeps the pointer instead of copying the text, so the duplicate must never be freed.
  for (const std::string& assignment : environment) putenv(strdup(assignment.c_str()));
  dpgInit();
  const dpgOwned<char> temporary(dpgTempDirectoryGet());
  // EXPECT_EXIT matches its pattern against standard error only.
  fprintf(stderr, "unit %s %g %g, sets %d %d, language %d, folder %s, temporary %s\n",
          dpgUnit.abbreviation, double{dpgUnit.metresPerUnit}, double{dpgUnit.unitsPerMetre},
          dpgCharSetGetSystem(), dpgCharSetGetDapi(), dpgLanguageGetSystem(),
          dpgCurrentDirectoryGet(), temporary.get());
  // Unlike _exit(), this runs the static destructor in dpgInit, which calls dpgExitHandler.
  exit(0);
}

TEST(dpgInitDeathTest, Environment) {
  const TestFolder folder, shared;
  // In a folder that everyone may write to, other users could rename or replace `own`, whatever
  // its own permissions are.
  std::filesystem::permissions(shared.path, std::filesystem::perms::all);
  const std::string own = shared.path + "own";
  std::filesystem::create_directory(own);
  // Without the final slash, as the library reports folders.
  const std::string home = folder.path.substr(0, folder.path.size() - 1);
  const struct {
    const char* name;
    std::vector<std::string> environment;
    std::string report;  // a regular expression for the output
  } cases[] = {
      {"nothing set", {}, "^unit m 1 1, sets 2 2, language 14"},
      {"unit", {"KSTEL_UNIT=mm"}, "^unit mm 0.001 1000,"},
      {"unknown unit", {"KSTEL_UNIT=Inch"}, "Warning: Unknown units .Inch. set.*\nunit m 1 1,"},
      {"old character sets",
       {"KSTEL_UTF8_ENCODING=false", "LANG=ja_JP"},
       "sets 23 1, language 29,"},
      {"old character sets on a system with UTF-8",
       {"KSTEL_UTF8_ENCODING=false", "LANG=ja_JP.UTF-8"},
       "sets 2 1, language 29,"},
      {"working folder", {"KSTEL_WORKING_DIR=" + home}, "folder " + home + ","},
      {"temporary folder", {"TEMP=" + folder.path}, "temporary " + home + "\n"},
      {"private temporary folder",
       {"TMPDIR=" + home},
       "temporary " + home + "/.unfinished_1/adapter\n"},
      {"temporary folder that anyone can replace",
       {"TEMP=" + own, "TMP=" + home},
       plat::AnyoneMayReplace(own)
           ? "Warning: Any user.*\n.*temporary " + home + "/.unfinished_1/adapter\n"
           : "temporary " + own + "\n"},  // when nobody can get there
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EXIT(reportStart(c.environment), testing::ExitedWithCode(0), c.report);
    EXPECT_TRUE(std::filesystem::is_empty(home));  // the private folder has been removed
  }
}

TEST(dpgPromptKey, AsksUntilAKnownKeyIsTyped) {
  const struct {
    const char* name;
    const char* keys;
    uint32_t flags;
    const char* typed;
    // The key as spelt in `keys`: typing "Y" gives 'y'. With exact case "Y" is passed over and the
    // 'n' after it counts. -1 means that no key was obtained.
    int key;
  } cases[] = {
      {"any case", "yn", DPG_PROMPT_ALWAYS, "Y", 'y'},
      {"exact case", "yn", DPG_PROMPT_ALWAYS | DPG_PROMPT_EXACT_CASE, "Yn", 'n'},
      {"any key", nullptr, DPG_PROMPT_ALWAYS, "x", 'x'},
      {"end of input", "yn", DPG_PROMPT_ALWAYS, "ab", -1},
      {"no console", "yn", 0, "y", -1},
  };
  const int terminal = dup(STDIN_FILENO);
  const int32_t console = dpgMessage.console;
  // Without a console, only DPG_PROMPT_ALWAYS makes the function read input, as the last case
  // shows.
  dpgMessage.console = DPG_CONSOLE_NONE;
  for (const auto& c : cases) {
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    EXPECT_GT(write(ends[1], c.typed, strlen(c.typed)), 0);
    // With the last writing end closed, reading past the typed keys meets the end of input.
    // Otherwise the case "ab" would wait forever.
    close(ends[1]);
    dup2(ends[0], STDIN_FILENO);
    close(ends[0]);
    EXPECT_EQ(dpgPromptKey("Go on?\n", c.keys, c.flags), c.key) << c.name;
  }
  dpgMessage.console = console;
  // Gives later tests the real standard input back.
  dup2(terminal, STDIN_FILENO);
  close(terminal);
}

TEST(dpgTimer, CountsMilliseconds) {
  const double begin = dpgTimerElapsedMs();
  plat::SleepMs(3);
  const double passed = dpgTimerElapsedMs() - begin;
  EXPECT_GE(passed, 3);
  // The limit is wide because a busy machine may oversleep. Together the two checks still catch a
  // wrong unit: 3 ms would be 0.003 in seconds and 3000000 in nanoseconds.
  EXPECT_LT(passed, 60000);
}

}  // namespace
