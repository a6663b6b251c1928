#include "toolkit/processes/spawn.h"

#include <pty.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "platform/win/handle.h"
#include "platform/win/wait.h"
#include "toolkit/memory/alloc.h"
#include "toolkit/processes/command_line.h"
#include "toolkit/processes/output_of.h"

using win::Handle;

namespace {

size_t openDescriptors() {
  const std::filesystem::directory_iterator all("/proc/self/fd");
  return static_cast<size_t>(std::distance(begin(all), end(all)));
}

}  // namespace

TEST(Spawn, ArgumentsArriveAsGiven) {
  const char* const arguments[] = {"<%s>",        "a  b", "it's",       "\"",   "a\\\" b\\",
                                   "$HOME `id`;", "",     "\xc3\xa9\n", nullptr};
  const std::string expected = "<a  b><it's><\"><a\\\" b\\><$HOME `id`;><><\xc3\xa9\n>";
  for (const uint32_t flags : {0u, uint32_t{BTK_SPAWN_SHELL}}) {
    EXPECT_EQ(outputOf([&](Handle* process, Handle output) {
                return btk_process_spawn_argv(process, nullptr, "printf", arguments, nullptr,
                                              nullptr, {}, output, {},
                                              flags | BTK_SPAWN_OUTPUT) == BTK_E_OK;
              }),
              expected);
  }
  const char16_t* const wide[] = {u"%s", u"\u00e9 \"x\"", nullptr};
  EXPECT_EQ(outputOf([&](Handle* process, Handle output) {
              return btk_process_spawn_argv_w(process, nullptr, u"printf", wide, nullptr, nullptr,
                                              {}, output, {}, BTK_SPAWN_OUTPUT) == BTK_E_OK;
            }),
            "\xc3\xa9 \"x\"");
}

TEST(Spawn, LinesFolderAndEnvironment) {
  btkEnvBlockW block = btk_envblk_empty_w();
  btk_envblk_set_w(u"PATH", u"C:\\usr\\bin;C:\\bin", &block);
  btk_envblk_set_w(u"B", u"two  words", &block);
  btk_envblk_set_w(u"A", u"1", &block);
  btk_envblk_set_w(u"LD_LIBRARY_PATH", u"/a", &block);
  btk_envblk_list_append_w(u"LD_LIBRARY_PATH", u"/opt/x", &block);
  uint32_t code = 0;
  EXPECT_EQ(outputOf(
                [&](Handle* process, Handle output) {
                  return btk_process_spawn_w(process, nullptr,
                                             u"echo \"$PATH|$B|$A|$LD_LIBRARY_PATH\"; pwd; exit 7",
                                             u"C:\\usr", block, {}, output, {},
                                             BTK_SPAWN_SHELL | BTK_SPAWN_OUTPUT) == BTK_E_OK;
                },
                &code),
            "/usr/bin:/bin|two  words|1|/a:/opt/x\n/usr\n");
  EXPECT_EQ(code, 7u);
  btk_envblk_free(block);
}

TEST(Spawn, AsksWhoMayOpenAFile) {
  EXPECT_TRUE(btk_file_access_check(u"C:\\bin\\sh", BTK_MAY_READ | BTK_MAY_RUN));
  EXPECT_TRUE(btk_file_access_check(u"C:\\etc\\passwd", BTK_MAY_READ));
  EXPECT_FALSE(btk_file_access_check(u"C:\\etc\\passwd", BTK_MAY_RUN));
  EXPECT_FALSE(btk_file_access_check(u"C:\\etc\\passwd", BTK_MAY_ALL));
  EXPECT_FALSE(btk_file_access_check(u"C:\\no\\such\\file", BTK_MAY_READ));
}

TEST(Spawn, Refusals) {
  const struct {
    const char* line;
    uint32_t flags;
    btkStatus status;
  } cases[] = {
      {"", 0, BTK_E_INVALID_ARG},
      {nullptr, 0, BTK_E_INVALID_ARG},
      {"\"true", BTK_SPAWN_SHELL, BTK_E_INVALID_ARG},
      {"true", BTK_SPAWN_CONSOLE | 0x300, BTK_E_INVALID_ARG},
      {"true", 0x300, BTK_E_OK},
      {"true", BTK_SPAWN_CONSOLE | 0x400, BTK_E_OK},
      {"/no/such/program", 0, btk_map_win32_error_code(2)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.line ? c.line : "null");
    EXPECT_EQ(btk_process_spawn(nullptr, nullptr, c.line, nullptr, nullptr, {}, {}, {}, c.flags),
              c.status);
  }
  EXPECT_EQ(
      btk_process_spawn_argv(nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, {}, {}, {}, 0),
      BTK_E_INVALID_ARG);
}

// For half of the processes nobody waits: their handles are closed while they run.
TEST(Spawn, ManyLeaveNothing) {
  const size_t before = openDescriptors();
  for (int i = 0; i < 300; i++) {
    Handle process;
    ASSERT_EQ(btk_process_spawn(&process, nullptr, "/bin/true", nullptr, nullptr, {}, {}, {}, 0),
              BTK_E_OK);
    if (i % 2 == 0) win::WaitForSingleObject(process, win::FOREVER);
    win::CloseHandle(process);
  }
  // The last of them are only removed when the next process ends.
  const auto hasZombies = [] {
    siginfo_t info = {};
    return waitid(P_ALL, 0, &info, WEXITED | WNOWAIT | WNOHANG) == 0 && info.si_pid != 0;
  };
  for (int i = 0; i < 100 && hasZombies(); i++) {
    Handle process;
    btk_process_spawn(&process, nullptr, "/bin/true", nullptr, nullptr, {}, {}, {}, 0);
    Process_Wait(process, nullptr, true, true);
  }
  EXPECT_FALSE(hasZombies());
  EXPECT_EQ(openDescriptors(), before);
}

// The system stops a program that reads from the terminal, unless it belongs to the process group
// in the foreground.
TEST(Spawn, AProgramMayReadFromTheTerminal) {
  int terminal = -1;
  const pid_t user = forkpty(&terminal, nullptr, nullptr, nullptr);
  if (user == 0) {
    Handle process = win::NO_HANDLE;
    btk_process_spawn(&process, nullptr, "sh -c \"read answer\"", nullptr, nullptr, {}, {}, {}, 0);
    _exit(win::WaitForSingleObject(process, 20000) == win::WAIT_DONE ? 0 : 1);
  }
  EXPECT_EQ(write(terminal, "yes\n", 4), 4);
  int status = -1;
  waitpid(user, &status, 0);
  EXPECT_EQ(status, 0);
  close(terminal);
}

TEST(CommandLine, Normalize) {
  const struct {
    const char16_t* line;
    const char16_t* result;
  } cases[] = {
      {u"  a \t\n b ", u"a b"},
      {u"a 'b   c'  \"d  'e\" f", u"a 'b   c' \"d  'e\" f"},
      {u"a  \"b   c  ", u"a \"b   c  "},
      {u"   ", u""},
  };
  for (const auto& c : cases) {
    char16_t* result = btk_cmdline_normalize_dup(c.line);
    EXPECT_EQ(std::u16string(result), c.result);
    btk_dealloc(result);
  }
}

TEST(CommandLine, Join) {
  const char* const arguments[] = {"a b", "c\"d", "e", nullptr};
  char16_t* quoted = btk_cmdline_join_quoted("C:\\p q", arguments);
  char16_t* plain = btk_cmdline_join("C:\\p q", arguments);
  EXPECT_EQ(std::u16string(quoted), u"\"C:\\p q\" \"a b\" c\"d e");
  EXPECT_EQ(std::u16string(plain), u"C:\\p q a b c\"d e");
  btk_dealloc(quoted);
  btk_dealloc(plain);
}
