#include <gtest/gtest.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>

#include "platform/plat/test_folder.h"
#include "platform/plat/text.h"
#include "platform/win/crt.h"
#include "platform/win/handle.h"
#include "platform/win/process.h"
#include "platform/win/wait.h"

namespace {

// A program that prints its arguments and environment.
class Programs : public testing::Test {
 protected:
  Programs() {
    chmod(program.c_str(), 0755);
    win::putenv(("OUT=" + folder.path + "out").c_str());
  }
  ~Programs() override { win::putenv("OUT="); }

  const TestFolder folder;
  const std::string program = folder.write(
      "tool", "#!/bin/sh\necho \"$1|$2|$A\" >\"${OUT:-" + folder.path + "out}\"\nexit 3\n");
};

TEST_F(Programs, Started) {
  const char* arguments[] = {"any", "a b", "$(id)\"", nullptr};
  EXPECT_EQ(win::spawnv(win::SPAWN_AND_WAIT, program.c_str(), arguments), 3);
  EXPECT_EQ(folder.read("out"), "a b|$(id)\"|\n");

  const char16_t* wide[] = {u"any", u"\u00e9", nullptr};
  const char16_t* environment[] = {u"A=1", u"PATH=C:\\usr\\bin;C:\\bin", nullptr};
  const std::string windows = "C:" + program + ".exe";
  const int64_t started =
      win::wspawnve(win::SPAWN_AND_GO_ON, plat::ToUtf16(windows).c_str(), wide, environment);
  const auto process = static_cast<win::Handle>(started);
  EXPECT_EQ(win::WaitForSingleObject(process, 10000), win::WAIT_DONE);
  uint32_t code = 0;
  EXPECT_TRUE(win::GetExitCodeProcess(process, &code));
  EXPECT_EQ(code, 3u);
  win::CloseHandle(process);
  EXPECT_EQ(folder.read("out"), "\u00e9||1\n");
}

TEST_F(Programs, HearTheNameThatTheyAreGiven) {
  const char* arguments[] = {"my-name", "-c", "echo \"$0\" >\"$OUT\"", nullptr};
  EXPECT_EQ(win::spawnv(win::SPAWN_AND_WAIT, "/bin/sh", arguments), 0);
  EXPECT_EQ(folder.read("out"), "my-name\n");
}

TEST_F(Programs, MissingOnes) {
  const char* arguments[] = {"true", nullptr};
  EXPECT_EQ(win::spawnvp(win::SPAWN_AND_WAIT, "true", arguments), 0);
  EXPECT_EQ(win::spawnv(win::SPAWN_AND_WAIT, "true", arguments), -1) << "it isn't in this folder";
  EXPECT_EQ(errno, ENOENT);
  EXPECT_EQ(win::execvp("no-such-program", arguments), -1);
  EXPECT_EQ(errno, ENOENT);
}

TEST_F(Programs, InPlaceOfThisProcess) {
  const char* arguments[] = {"any", "a", nullptr};
  const char* environment[] = {"A=1", nullptr};
  const pid_t child = fork();
  if (child == 0) {
    win::execve(program.c_str(), arguments, environment);
    _exit(1);
  }
  int status = 0;
  waitpid(child, &status, 0);
  EXPECT_EQ(WEXITSTATUS(status), 3);
  EXPECT_EQ(folder.read("out"), "a||1\n");

  if (fork() == 0) {
    win::spawnv(win::SPAWN_IN_PLACE, program.c_str(), arguments);
    _exit(1);
  }
  wait(&status);
  EXPECT_EQ(WEXITSTATUS(status), 3);
}

TEST_F(Programs, Commands) {
  EXPECT_EQ(win::system("exit 3"), 3);
  EXPECT_EQ(win::wsystem(u"echo \u00e9 >\"$OUT\""), 0);
  EXPECT_EQ(folder.read("out"), "\u00e9\n");
  EXPECT_NE(win::system(nullptr), 0);

  FILE* stream = win::popen("echo \"$OUT\"; exit 3", "rt");
  ASSERT_NE(stream, nullptr);
  char line[1000];
  EXPECT_STREQ(fgets(line, sizeof line, stream), (folder.path + "out\n").c_str());
  EXPECT_EQ(win::pclose(stream), 3);

  stream = win::wpopen(u"cat >\"$OUT\"", u"w");
  ASSERT_NE(stream, nullptr);
  fputs("text", stream);
  EXPECT_EQ(win::pclose(stream), 0);
  EXPECT_EQ(folder.read("out"), "text");
  EXPECT_EQ(win::pclose(stdout), -1);
}

TEST_F(Programs, TheHostTakesNoStatusOfACommand) {
  const auto before = signal(SIGCHLD, SIG_IGN);
  EXPECT_EQ(win::system("exit 3"), 3);
  EXPECT_EQ(win::pclose(win::popen("exit 4", "r")), 4);
  signal(SIGCHLD, before);
}

// Writing to a command that has ended raises a signal, which would end the host.
TEST_F(Programs, ACommandThatDoesNotListen) {
  FILE* stream = win::popen("exit 3", "w");
  ASSERT_NE(stream, nullptr);
  const std::string much(1000000, 'x');
  EXPECT_LT(fwrite(much.data(), 1, much.size(), stream), much.size());
  EXPECT_TRUE(ferror(stream));
  EXPECT_EQ(win::pclose(stream), 3);
}

TEST_F(Programs, TheCommandInterpreterReadsTheRestOfItsLine) {
  win::ProcessInformation child = {};
  const std::string line =
      std::string(win::getenv("COMSPEC")) + " /e:8196 /c echo 'a  b' >\"$OUT\" && exit 4";
  ASSERT_TRUE(win::CreateProcessA(nullptr, line.c_str(), 0, nullptr, nullptr, nullptr, &child));
  EXPECT_EQ(win::WaitForSingleObject(child.process, 10000), win::WAIT_DONE);
  uint32_t code = 0;
  EXPECT_TRUE(win::GetExitCodeProcess(child.process, &code));
  EXPECT_EQ(code, 4u);
  win::CloseHandle(child.process);
  EXPECT_EQ(folder.read("out"), "a  b\n");
}

}  // namespace
