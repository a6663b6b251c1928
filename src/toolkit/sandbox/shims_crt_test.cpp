#include "platform/plat/text.h"
#include "toolkit/runtime/table.h"
#include "toolkit/sandbox/replay_test.h"
#include "toolkit/test_child.h"
#include "toolkit/time/clocks.h"

namespace {

std::string shown(int64_t result) { return std::to_string(result); }
std::string shown(const char* text) { return text ? text : "null"; }
std::string shown(const char16_t* text) { return text ? plat::ToUtf8(text) : "null"; }

// ---- Calls with a buffer for results, which is cleared before the replay

template <class Size>
std::string shown(int result, win::Status<Size>& status) {
  const std::string all = shown(result) + " " + shown(status.size) + " " + shown(status.written);
  status = {};
  return all;
}
template <class Character, class Size>
std::string shown(int64_t result, win::FoundEntry<Character, Size>& found) {
  const std::string all = shown(result) + " " + shown(found.name) + " " + shown(found.size);
  found = {};
  return all;
}
std::string shown(int result, win::MillisecondTime& now) {
  const std::string all = shown(result) + " " + shown(now.seconds) + "." + shown(now.milliseconds);
  now = {};
  return all;
}
template <class Character, size_t size>
std::string shown(const Character* result, Character (&buffer)[size]) {
  const std::string all = shown(result == buffer) + " " + shown(buffer);
  buffer[0] = 0;
  return all;
}

template <class Character>
std::string freed(Character* text) {
  const std::string result = shown(text);
  free(text);
  return result;
}

template <class Character>
Character* pattern(Character* buffer) {
  constexpr char kPattern[] = "/tmp/XXXXXX";
  return std::copy(std::begin(kPattern), std::end(kPattern), buffer), buffer;
}

const char* const kWords[] = {"sh", "-c", "exit 3", nullptr};
const char16_t* const kWideWords[] = {u"sh", u"-c", u"exit 4", nullptr};

}  // namespace

TEST(CrtShims, AReplayAnswersWithoutTheSystem) {
  const TestFolder folder;
  folder.write("old", "12345");
  const std::string oldName = folder.path + "old", newName = folder.path + "new";
  const std::u16string wideOldName = plat::ToUtf16(oldName), wideNewName = plat::ToUtf16(newName);
  const char *const old = oldName.c_str(), *const made = newName.c_str();
  const char16_t *const wideOld = wideOldName.c_str(), *const wideMade = wideNewName.c_str();

  win::Status<int32_t> status = {};
  win::Status<int64_t> status64 = {};
  const win::FileTimes times = {1, 2};
  win::FoundEntry32 found = {};
  win::FoundEntry64 found64 = {};
  win::WideEntry32 wideFound = {};
  win::WideEntry64 wideFound64 = {};
  int64_t search = -1, now = 0;
  win::MillisecondTime exactly = {};
  char text[300] = "";
  char16_t wideText[300] = u"";

#define CALL(expression)                    \
  {                                         \
#expression, [&] { return expression; } \
  }
  const std::vector<ReplayedCall> calls = {
      CALL(shown(btk_access(old, 0))),
      CALL(shown(btk_access(made, 0))),
      CALL(shown(btk_waccess(wideOld, 4))),
      CALL(shown(btk_chmod(old, 0))),
      CALL(shown(btk_wchmod(wideOld, 0200))),
      CALL(shown(btk_stat(old, &status), status)),
      CALL(shown(btk_wstat(wideMade, &status), status)),
      CALL(shown(btk_stat64(old, &status64), status64)),
      CALL(shown(btk_wstat64(wideOld, &status64), status64)),
      CALL(shown(btk_stati64(made, &status64), status64)),
      CALL(shown(btk_wstati64(wideOld, &status64), status64)),
      CALL(shown(btk_utime(old, &times))),
      CALL(shown(btk_wutime(wideOld, nullptr))),
      CALL(shown(btk_utime64(made, nullptr))),
      CALL(shown(btk_wutime64(wideOld, &times))),

      CALL(shown(btk_mkdir(made))),
      CALL(shown(btk_wmkdir(wideMade))),
      CALL(shown(btk_chdir("/none"))),
      CALL(shown(btk_wchdir(u"/none"))),
      CALL(shown(btk_rmdir(made))),
      CALL(shown(btk_wrmdir(wideMade))),
      CALL(shown(btk_rename(old, made))),
      CALL(shown(btk_wrename(wideMade, wideOld))),
      CALL(shown(btk_remove(made))),
      CALL(shown(btk_wremove(wideMade))),
      CALL(shown(btk_unlink(made))),
      CALL(shown(btk_wunlink(wideMade))),

      CALL(shown((search = btk_findfirst(old, &found)) != -1, found)),
      CALL(shown(btk_findnext(search, &found), found)),
      CALL(shown(btk_findclose(search))),
      CALL(shown((search = btk_wfindfirst(wideOld, &wideFound)) != -1, wideFound)),
      CALL(shown(btk_wfindnext(search, &wideFound), wideFound)),
      CALL(shown(btk_findclose(search))),
      CALL(shown((search = btk_findfirst64("/*", &found64)) != -1, found64)),
      CALL(shown(btk_findnext64(search, &found64), found64)),
      CALL(shown(btk_findnexti64(search, &found64), found64)),
      CALL(shown(btk_findclose(search))),
      CALL(shown((search = btk_wfindfirst64(u"/*", &wideFound64)) != -1, wideFound64)),
      CALL(shown(btk_wfindnext64(search, &wideFound64), wideFound64)),
      CALL(shown(btk_wfindnexti64(search, &wideFound64), wideFound64)),
      CALL(shown(btk_findclose(search))),
      CALL(shown(btk_findfirsti64(made, &found64), found64)),
      CALL(shown(btk_wfindfirsti64(wideMade, &wideFound64), wideFound64)),

      CALL(shown(btk_getcwd(text, 300), text)),
      CALL(shown(btk_getcwd(text, 1), text)),
      CALL(freed(btk_getcwd(nullptr, 0))),
      CALL(shown(btk_wgetcwd(wideText, 300), wideText)),
      CALL(freed(btk_wgetcwd(nullptr, 300))),
      CALL(shown(btk_getdcwd(3, text, 300), text)),
      CALL(shown(btk_wgetdcwd(4, wideText, 300), wideText)),
      CALL(freed(btk_tempnam_rtl(folder.path.c_str(), nullptr))),
      CALL(freed(btk_wtempnam_rtl(nullptr, u"it"))),
      CALL(shown(btk_tmpnam(nullptr))),
      CALL(shown(btk_tmpnam(text), text)),
      CALL(shown(btk_wtmpnam(nullptr))),
      CALL(shown(btk_wtmpnam(wideText), wideText)),
      CALL(shown(btk_mktemp(pattern(text)), text)),
      CALL(shown(btk_mktemp(strcpy(text, "other")), text)),
      CALL(shown(btk_wmktemp(pattern(wideText)), wideText)),

      CALL(shown(btk_time(nullptr))),
      CALL(shown(btk_time(&now) - now)),
      CALL(shown(btk_ftime_rtl(&exactly), exactly)),

      CALL(shown(btk_system("exit 2"))),
      CALL(shown(btk_wsystem(u"exit 2"))),
      CALL(shown(btk_spawnvp(win::SPAWN_AND_WAIT, "sh", kWords))),
      CALL(shown(btk_wspawnvp(win::SPAWN_AND_WAIT, u"sh", kWideWords))),
      CALL(shown(btk_spawnv(win::SPAWN_AND_WAIT, "/bin/sh", kWords))),
      CALL(shown(btk_wspawnv(win::SPAWN_AND_GO_ON, wideMade, kWideWords))),
      CALL(shown(btk_spawnve(win::SPAWN_AND_GO_ON, "/bin/sh", kWords, kWords) != -1)),
      CALL(shown(btk_wspawnve(win::SPAWN_AND_GO_ON, wideMade, kWideWords, kWideWords))),
      CALL(shown(btk_spawnvpe(win::SPAWN_AND_WAIT, "sh", kWords, kWords))),
      CALL(shown(btk_wspawnvpe(win::SPAWN_AND_GO_ON, wideMade, kWideWords, kWideWords))),
      CALL(shown(btk_execv(made, kWords))),
      CALL(shown(btk_wexecv(wideMade, kWideWords))),
      CALL(shown(btk_execvp(made, kWords))),
      CALL(shown(btk_wexecvp(wideMade, kWideWords))),
      CALL(shown(btk_execve(made, kWords, kWords))),
      CALL(shown(btk_wexecve(wideMade, kWideWords, kWideWords))),
      CALL(shown(btk_execvpe(made, kWords, kWords))),
      CALL(shown(btk_wexecvpe(wideMade, kWideWords, kWideWords))),
  };
#undef CALL
  expectSameReplay(calls, [&] { std::filesystem::remove_all(folder.path); });
}

TEST(CrtShims, AReplayHasTheClockOfTheRecording) {
  const TestFolder folder;
  std::vector<btkTimeVal> preciseTimes;
  const auto clock = [&](const btkSbSettings& settings) {
    testing::internal::CaptureStderr();
    btkSbStart(settings);
    const int64_t now = btk_time(nullptr);
    btkTimeVal precise;
    btk_gettimeofday(&precise);
    btkSbStop();
    preciseTimes.push_back(precise);
    testing::internal::GetCapturedStderr();
    return now;
  };
  const int64_t now = clock({BTK_SB_RECORD, folder.path + "first/"});
  std::string kept = folder.read("first/0.main.args");
  kept[1] ^= 1;  // the lowest byte of the time
  folder.write("first/0.main.args", kept);
  EXPECT_EQ(clock({BTK_SB_REPLAY, "", folder.path + "first/"}), now ^ 1);
  EXPECT_EQ(preciseTimes[0], preciseTimes[1]);
}

TEST(CrtShims, AReplayStopsAtOtherArguments) {
  const TestFolder folder;
  const std::string name = folder.write("file", "text"), recording = folder.path + "recording/";
  const char* const file = name.c_str();
  const auto open = [=](int flags, int permission) {
    btk_close(btk_open(file, flags, permission));
  };
  const auto share = [=](int sharing) { btk_close(btk_sopen(file, 0, sharing, 0)); };
  const auto stream = [=](const char* mode) { btk_fclose(btk_fopen(file, mode)); };
  const auto ask = [](int size) { free(btk_getcwd(nullptr, size)); };
  const auto make = [](int type) { btk_closesocket(btk_socket(win::FAMILY_IPV4, type, 0)); };
  const auto receive = [](int size) {
    char text[9];
    btk_recv(win::NO_SOCKET, text, size, 0);
  };
  const auto send = [](int flags) { btk_send(win::NO_SOCKET, "", 1, flags); };
  const struct {
    std::function<void()> before, now;
    const char* complaint;
  } cases[] = {
      {[=] { open(0, 0); }, [=] { open(2, 0); }, "open: number 2 in place of 0"},
      {[=] { open(0x101, 0600); }, [=] { open(0x101, 0); }, "open: permission 0 in place of 384"},
      {[=] { share(64); }, [=] { share(16); }, "_sopen: number 16 in place of 64"},
      {[=] { stream("r"); }, [=] { stream("rb"); }, "fopen: mode \"rb\" in place of \"r\""},
      {[=] { ask(0); }, [=] { ask(99); }, "getcwd: size 99 in place of 0"},
      {[=] { make(1); }, [=] { make(2); }, "socket: number 2 in place of 1"},
      {[=] { receive(5); }, [=] { receive(6); }, "recv: number 6 in place of 5"},
      {[=] { send(0); }, [=] { send(1); }, "send: flags 1 in place of 0"},
  };
  for (const auto& c : cases) {
    testing::internal::CaptureStderr();
    btkSbStart({BTK_SB_RECORD, recording});
    c.before();
    btkSbStop();
    testing::internal::GetCapturedStderr();
    const auto replay = [&] {
      btkSbStart({BTK_SB_REPLAY, "", recording, folder.path + "copies/"});
      c.now();
    };
    EXPECT_DEATH(replay(), std::string("Replay: ") + c.complaint);
  }
}

// ---- A program that replaces itself by another one

TEST(CrtShims, DISABLED_becomesAnother) {
  const std::string folder = getenv("FOLDER");
  const bool isReplay = getenv("REPLAY");
  btkSbStart(isReplay ? btkSbSettings{BTK_SB_REPLAY, "", folder, folder + "copies/"}
                      : btkSbSettings{BTK_SB_RECORD, folder});
  const char* const words[] = {"sh", "-c", "echo replaced; exit 3", nullptr};
  btk_execv("/none", words);
  printf("goes on\n");
  fflush(stdout);
  btk_execvp("sh", words);
  printf("not replaced\n");
}

TEST(CrtShims, AReplayEndsWhereTheProgramWasReplaced) {
  const TestFolder folder;
  const auto run = [&](const char* replay) {
    const ChildResult result =
        runChild("CrtShims.DISABLED_becomesAnother", {"FOLDER=" + folder.path, replay});
    std::string said;  // the output without the log
    std::istringstream lines(result.output);
    for (std::string line; std::getline(lines, line);) {
      if (line.find(": exec") == line.npos) said += line + "\n";
    }
    return said + std::to_string(result.status);
  };
  EXPECT_EQ(run("REPLAY="), "goes on\nreplaced\n3");
  EXPECT_EQ(run("REPLAY=1"), "goes on\n0");
}
