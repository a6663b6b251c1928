// Records and replays whole programs, and tests where a replay stops.
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <thread>

#include "platform/win/time.h"
#include "toolkit/locks/crit_sec.h"
#include "toolkit/locks/rwlock.h"
#include "toolkit/locks/win_handle.h"
#include "toolkit/processes/commands.h"
#include "toolkit/processes/info.h"
#include "toolkit/processes/primitives.h"
#include "toolkit/processes/records.h"
#include "toolkit/runtime/table.h"
#include "toolkit/sandbox/controller.h"
#include "toolkit/sandbox/replay_test.h"
#include "toolkit/streams/piped_process.h"
#include "toolkit/test_child.h"
#include "toolkit/threads/queue.h"
#include "toolkit/threads/semaphore.h"
#include "toolkit/threads/test_thread.h"

namespace {

// Reads at most 100 bytes, so longer files are cut. A file that can't be opened gives "nothing",
// which tells it from an empty one. Only opening and closing go through the toolkit's calls;
// fread() is called directly.
std::string contentsOf(const std::string& name) {
  FILE* file = btk_fopen(name.c_str(), "r");
  if (!file) return "nothing";
  char text[100] = "";
  const size_t count = fread(text, 1, sizeof(text), file);
  btk_fclose(file);
  // The count is needed, as a full array has no closing zero and random bytes may contain zeros.
  return {text, count};
}

// Appends the text, and creates the file if there is none. The move to the end matters for files
// that already have contents, like the log below.
void add(const std::string& name, const std::string& text) {
  const win::Handle file =
      btk_CreateFileA(name.c_str(), win::FILE_WRITE, 3, win::FILE_OPEN_ALWAYS, 0);
  uint32_t count = 0;
  win::SetFilePointerEx(file, 0, nullptr, win::FROM_END);
  win::WriteFile(file, text.data(), static_cast<uint32_t>(text.size()), &count);
  btk_CloseHandle(file);
}

// Three threads read files and the clock, and compete for the next line in a list. The main thread
// collects their results.
struct Program {
  std::string folder;
  thrMutex lock;
  std::string list;
  thrQueue<int> found;
  thrSemaphore turns;

  void search(int thread) {
    for (int i = 0; i < 15; i++) {
      const std::string text = contentsOf(folder + "input" + std::to_string(i % 3));
      const int64_t now = btk_time(nullptr);
      // The file and the clock are read before the lock is taken, so the threads really compete
      // for it. The line and the number in the queue are added under the same lock, which gives
      // both the same order.
      const thrLocker locker(&lock);
      list += std::to_string(thread) + text + std::to_string(now) + "\n";
      found.Put(thread);
    }
    turns.Increment();
  }

  void run() {
    thrThread threads[3];
    for (int i = 0; i < 3; i++) {
      // Each thread gets its own pair on the heap, because i changes while the threads start. The
      // thread deletes the pair when its search is over.
      threads[i].SetUserData(new std::pair(this, i));
      threads[i].SetRunFunction([](thrThread* thread) {
        auto* const work = static_cast<std::pair<Program*, int>*>(thread->GetUserData());
        work->first->search(work->second);
        delete work;
      });
      threads[i].Start(thrThread::JOINABLE);
    }
    std::string order;
    // 3 threads with 15 rounds each put 45 numbers, and Get() waits for each of them. The result
    // is the order in which the threads got the lock.
    for (int i = 0; i < 45; i++) order += std::to_string(found.Get());
    for (int i = 0; i < 3; i++) turns.Decrement();
    // After this no thread is left that could change the list, so it's read below without the
    // lock.
    for (thrThread& thread : threads) thread.Wait();

    // The changes cover a new folder, a copy, a move, an addition to an existing file and a file
    // that is removed again. A replay has to end with the same tree after all of them.
    btk_mkdir((folder + "results").c_str());
    add(folder + "results/new", list + order);
    btk_CopyFileA((folder + "input0").c_str(), (folder + "results/copy").c_str(), false);
    btk_rename((folder + "results/new").c_str(), (folder + "results/list").c_str());
    add(folder + "log", "done\n");
    add(folder + "gone", "");
    btk_unlink((folder + "gone").c_str());
  }
};

}  // namespace

// The next test runs this in a process of its own; being disabled, it's skipped in an ordinary
// run. It records, or replays if COPIES is set, and has no btkSbStop(), so the end is left to the
// exit of the process.
TEST(Recording, DISABLED_program) {
  const std::string folder = getenv("FOLDER");
  btkSbSettings settings = {BTK_SB_RECORD, folder + "recording/"};
  if (getenv("COPIES")) settings = {BTK_SB_REPLAY, "", folder + "recording/", getenv("COPIES")};
  btkSbStart(settings);
  thrEnableThreading();
  Program program;
  program.folder = folder + "work/";
  program.run();
}

TEST(Recording, AReplayLeavesTheSameFiles) {
  const TestFolder folder;
  for (const char* input : {"input0", "input1", "input2"}) {
    folder.write(std::string("work/") + input, input);
  }
  // The log exists before the program starts. A replay must therefore know its old contents too,
  // or "first" would be absent from the copy.
  folder.write("work/log", "first\n");
  const ChildResult recorded =
      runChild("Recording.DISABLED_program", {"FOLDER=" + folder.path, "COPIES="});
  ASSERT_EQ(recorded.status, 0) << recorded.output;
  const std::string left = treeOf(folder.path + "work/");
  EXPECT_NE(left.find("log: first\ndone\n"), left.npos) << left;

  // The inputs are taken away and one gets other contents, so a replay that read them would make
  // another list. The last check of the test shows that the replays left this folder as it is.
  std::filesystem::remove_all(folder.path + "work");
  folder.write("work/input0", "another world");
  // Several replays, each with its own folder for copies, make it unlikely that the order of the
  // threads is right by chance.
  for (const std::string copies : {"a/", "b/", "c/"}) {
    const ChildResult replayed = runChild(
        "Recording.DISABLED_program", {"FOLDER=" + folder.path, "COPIES=" + folder.path + copies});
    ASSERT_EQ(replayed.status, 0) << replayed.output;
    // The copies repeat the whole path below their folder: with "/x/" as the test's folder,
    // "/x/work/" is found at "/x/a/x/work/". substr(1) drops the slash that would be doubled.
    EXPECT_EQ(treeOf(folder.path + copies + folder.path.substr(1) + "work/"), left);
  }
  EXPECT_EQ(treeOf(folder.path + "work/"), "input0: another world\n");
}

TEST(Recording, AReplayHearsOfAChildThatItDoesntStart) {
  const TestFolder folder;
  // The script ends when its input does, and then with code 3, so both the output and the exit
  // code depend on what the child really did.
  const std::string script =
      folder.write("script", "while read line; do echo got $line; done; exit 3");
  const auto run = [&] {
    btkPipedProcess child;
    const uint32_t flags = btkProcess::PIPE_INPUT | btkProcess::PIPE_OUTPUT;
    std::string all = std::to_string(child.CreatePiped(("sh " + script).c_str(), nullptr, flags));
    child.Input().Write("one\ntwo\n", 8);
    // Without this the script would wait for another line and the loop below for more output, and
    // neither would end.
    child.Input().Close();
    char text[50] = "";
    for (int64_t count = 0; (count = child.Output().Read(text, sizeof(text))) > 0;) {
      all.append(text, count);
    }
    // Starts with a value that the script doesn't return, so a code that nobody has set shows up
    // in the result.
    uint32_t code = 7;
    all += std::to_string(child.GetExitCode(&code));
    return all + std::to_string(code);
  };
  // With the script gone, a child that was really started couldn't print the lines or return 3.
  // The replay can only have them from the recording.
  expectSameReplay({{"child", run}}, [&] { std::filesystem::remove(script); });
}

// Each call below would do harm or give another result if a replay really made it: it would remove
// a file, end a process or count the processes that happen to run now.
TEST(Recording, AReplayTouchesNoProcessOfToday) {
  const TestFolder folder;
  const std::string file = folder.write("file", "");
  const auto startVictim = [] {
    // The victim does nothing until a signal ends it. The loop is there because pause() returns
    // after a signal that was handled.
    const pid_t child = fork();
    if (child == 0) {
      while (true) pause();
    }
    return static_cast<uint32_t>(child);
  };
  uint32_t victims[] = {startVictim(), startVictim()};
  const std::vector<ReplayedCall> calls = {
      {"command",
       [&] {
         return std::to_string(zem_run_command(("rm " + file).c_str(), BTK_COMMAND_WAIT, nullptr));
       }},
      {"child by its number",
       [] {
         uint32_t id = 0, code = 0;
         // The child sleeps a little, so that it's still there when it is opened by its number and
         // asked whether it's running. Its exit code 3 differs from the initial 0.
         Process_Create(nullptr, &id, "sh -c \"sleep 0.2; exit 3\"", nullptr, {}, {}, {},
                        BTK_PROCESS_NO_HANDLES);
         btkProc* child = zem_open_proc(id);
         const bool isRunning = child && zem_proc_running(child);
         if (child) zem_wait_for_subproc(1, &child, &code);
         zem_free_proc(&child);
         return std::to_string(isRunning) + std::to_string(code);
       }},
      {"process that is ended",
       [&] {
         // One victim is ended through an opened process and the other by its number, as these are
         // two ways that a replay has to keep from today's processes.
         btkProc* victim = zem_open_proc(victims[0]);
         const bool isEnded = victim && zem_kill_proc(victim);
         zem_free_proc(&victim);
         return std::to_string(isEnded) + std::to_string(btkProcess::Kill(victims[1], 1));
       }},
      {"list",
       [] {
         // How many processes there are differs from one moment to the next, so equal results mean
         // that the count came from the recording.
         const uint32_t child = btk_process_find_child("none", Process_GetCurrentId());
         uint32_t* ids = nullptr;
         uint32_t count = 0;
         const btkStatus status = btk_process_list_ids(&ids, &count);
         btk_process_free_ids(ids);
         return std::to_string(child) + std::to_string(status) + " " + std::to_string(count);
       }},
      {"variable",
       [] {
         Process_PutEnv("SET_WHILE_RECORDING", "1");
         const char* value = btk_getenv("SET_WHILE_RECORDING");
         return std::string(value ? value : "none") +
                std::to_string(Process_PutEnv("SET_WHILE_RECORDING", ""));
       }},
  };
  expectSameReplay(calls, [&] {
    folder.write("file", "");
    // The recording has ended the old victims. waitpid() clears them away, and new ones take their
    // places in the array, which the calls above use by reference. The file is also written anew,
    // as the command had removed it.
    for (uint32_t& victim : victims) {
      waitpid(static_cast<pid_t>(victim), nullptr, 0);
      victim = startVictim();
    }
  });
  EXPECT_TRUE(std::filesystem::exists(file));
  for (const uint32_t victim : victims) {
    const auto id = static_cast<pid_t>(victim);
    // With WNOHANG, waitpid() gives 0 for a child that hasn't ended, but the child's number if it
    // has. The victims must be ended here, or they would outlive the test.
    EXPECT_EQ(waitpid(id, nullptr, WNOHANG), 0) << "still running";
    kill(id, SIGKILL);
    waitpid(id, nullptr, 0);
  }
}

// The event file and the file with the data must have exactly these bytes.
TEST(Recording, HoldsACallAsBytes) {
  const Quiet quiet;
  const TestFolder folder;
  btkSbStart({BTK_SB_RECORD, folder.path});
  // Both error values are set just before the call, so that its record ends with known numbers, 5
  // and then 6, in the order in which btkSbRecord::errors() writes them.
  errno = 5;
  win::SetLastError(6);
  const int64_t now = btk_time(nullptr);
  btkSbStop();
  const char kEvent[] =
      "\0\0\0\0"
      "\0\0\0\0"
      "\1\0\0\0"
      "\4\0\0\0time"
      "\0\0\0\0"
      "\x11\0\0";
  // sizeof counts the closing zero of the literal, and it belongs to the expected bytes:
  // "\x11\0\0" and this zero are the last four.
  EXPECT_EQ(folder.read("0.main.events"), std::string(kEvent, sizeof(kEvent)));
  const std::string seconds(reinterpret_cast<const char*>(&now), sizeof(now));
  // The record has 1 + 8 + 8 bytes: a tag, which is 'f' for false, the time that the call returned
  // and the two error values.
  EXPECT_EQ(folder.read("0.main.args"), "f" + seconds + std::string("\5\0\0\0\6\0\0\0", 8));
}

namespace {
// Makes the given number of calls on a new thread. The thread may use the address of the
// parameter, since this function waits for its end before it returns.
void callOnThread(int32_t times) {
  const win::Handle thread = CreateStrictThread(
      [](void* count) {
        for (int32_t i = 0; i < *static_cast<int32_t*>(count); i++) btk_time(nullptr);
        return uint32_t{0};
      },
      &times);
  WaitStrictThread(thread, nullptr);
  win::CloseHandle(thread);
}
}  // namespace

TEST(Recording, AReplayStopsWhereTheProgramAsksForSomethingElse) {
  const TestFolder folder;
  const std::string file = folder.write("file", "text"), recording = folder.path + "recording/";
  {
    // The main thread's calls are access, fopen, fclose and the start of a thread, which then asks
    // for the time twice. Every case below follows this up to some point and then leaves it.
    const Quiet quiet;
    btkSbStart({BTK_SB_RECORD, recording});
    btk_access(file.c_str(), 0);
    contentsOf(file);
    callOnThread(2);
    btkSbStop();
  }

  // The complaints are regular expressions, so ".*" can stand for the folder's name, which isn't
  // known here.
  const struct {
    const char* name;
    std::function<void()> ask;
    const char* complaint;
  } cases[] = {
      {"another file", [] { btk_access("b", 0); }, "access: name \"b\" in place of \"/.*file\""},
      {"another mode", [&] { btk_access(file.c_str(), 4); }, "access: number 4 in place of 0"},
      {"another call", [] { btk_time(nullptr); }, "time in place of access"},
      {"too many calls",
       [&] {
         // The first line repeats the whole recording, as the comma runs the calls in this order.
         // Only the call after it has nothing left to match.
         btk_access(file.c_str(), 0), contentsOf(file), callOnThread(2);
         btk_access(file.c_str(), 0);
       },
       "access after the end of the recording"},
      {"a thread with too few calls",
       [&] { btk_access(file.c_str(), 0), contentsOf(file), callOnThread(1); },
       "thread 0-1 ends in place of time"},
      {"too few calls", [&] { btk_access(file.c_str(), 0), btkSbStop(); },
       "thread 0 ends in place of fopen"},
      {"no thread", [&] { btk_access(file.c_str(), 0), contentsOf(file), btk_time(nullptr); },
       "time in place of thread_start"},
      {"another thread", [] { std::thread([] { btk_time(nullptr); }).join(); },
       "a thread begins with time, as none has before"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // EXPECT_DEATH runs its statement in a child process. Every case thus starts its own replay,
    // and none is left running in the test itself.
    EXPECT_DEATH(
        {
          btkSbStart({BTK_SB_REPLAY, "", recording, folder.path + "copies/"});
          c.ask();
        },
        std::string("Replay: ") + c.complaint);
  }
}

TEST(Recording, AReplayMissesAThreadThatNobodyWaitsFor) {
  const TestFolder folder;
  {
    const Quiet quiet;
    btkSbStart({BTK_SB_RECORD, folder.path});
    // The recording has a call from a thread that the replay below never starts. Nobody waits for
    // it there, so only the stop can notice that it's absent.
    std::thread([] { btk_time(nullptr); }).join();
    btkSbStop();
  }
  EXPECT_DEATH((btkSbStart({BTK_SB_REPLAY, "", folder.path}), btkSbStop()),
               "Replay: it ends before all threads have made their calls");
}

TEST(Recording, AReplayRefusesADamagedOne) {
  // Changes the last place where the old text occurs. It returns an empty text if there is none,
  // which the check before the damaged file is written then reports.
  const auto replace = [](std::string text, const std::string& old, const std::string& by) {
    const size_t at = text.rfind(old);
    return at == text.npos ? "" : text.replace(at, old.size(), by);
  };
  using Text = std::string;
  const struct {
    const char* name;
    const char* file;
    std::function<Text(const Text&)> damage;
    const char* complaint;
  } cases[] = {
      {"a step that never comes", "0.main.events",
       [&](const Text& old) {
         // The length 10 is given because a plain literal would end at its first zero: 6 letters
         // and 4 bytes. The number after the name goes from 1 to 257, so no call has step 1 any
         // more.
         return replace(old, Text("fclose\1\0\0\0", 10), Text("fclose\1\1\0\0", 10));
       },
       "step 1 is missing"},
      {"steps in another order", "0.main.events",
       [&](const Text& old) {
         // Here the step goes from 1 back to 0. Steps of one thread must rise, so the file itself
         // is found to be damaged.
         return replace(old, Text("fclose\1\0\0\0", 10), Text("fclose\0\0\0\0", 10));
       },
       "0.main.events is damaged"},
      {"files are missing", "content.map",
       [](const Text& old) { return old.substr(0, old.find('\n', old.find('\n') + 1) + 1); },
       "content.map is missing or damaged"},
      {"a name is cut", "content.map",
       [](const Text& old) { return old.substr(0, old.size() - 1); },
       "content.map is missing or damaged"},
      {"a file elsewhere", "0.main.args",
       [&](const Text& old) { return replace(old, "/inner/", "/../../"); },
       "\"/.*/../../file\" isn't the name of a file"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const TestFolder folder;
    const std::string file = folder.write("inner/file", "text"), recording = folder.path + "first/";
    {
      const Quiet quiet;
      btkSbStart({BTK_SB_RECORD, recording});
      contentsOf(file);
      btkSbStop();
    }
    const std::string old = folder.read(std::string("first/") + c.file), damaged = c.damage(old);
    // Makes sure that the damage took place. Otherwise a changed format could leave a case without
    // anything to test.
    ASSERT_NE(damaged, old);
    ASSERT_NE(damaged, "");
    folder.write(std::string("first/") + c.file, damaged);
    EXPECT_DEATH(
        {
          btkSbStart({BTK_SB_REPLAY, "", recording, folder.path + "copies/"});
          contentsOf(file);
        },
        std::string("Replay: .*") + c.complaint);
  }
}

TEST(Recording, StaysInItsFolderWhenTheProgramGoesElsewhere) {
  const TestFolder folder;
  const Quiet quiet;
  folder.write("sub/input", "text");
  const std::filesystem::path before = std::filesystem::current_path();
  std::filesystem::current_path(folder.path);
  // The folder is given relative to the current one, which then changes during the recording. The
  // files must still go where the name pointed at the start.
  btkSbStart({BTK_SB_RECORD, "recording/"});
  btk_chdir("sub");
  EXPECT_EQ(contentsOf("input"), "text");
  btkSbStop();
  // The current folder belongs to the whole process, so later tests would otherwise start in a
  // folder that is gone.
  std::filesystem::current_path(before);
  EXPECT_TRUE(folder.has("recording/content.map"));
  EXPECT_FALSE(folder.has("sub/recording"));
}

TEST(Recording, IsForItsOwnerAlone) {
  const TestFolder folder;
  const std::string secret = folder.write("secret", "word"), recording = folder.path + "recording/";
  btkSbStart({BTK_SB_RECORD, recording});
  contentsOf(secret);
  contentsOf("/dev/null");
  btkSbStop();
  struct stat info;
  ASSERT_EQ(stat(recording.c_str(), &info), 0);
  // The lowest nine bits are the permissions. 0700 leaves nothing to the group and to others,
  // which matters as the recording holds the contents of files that were read.
  EXPECT_EQ(info.st_mode & 0777, 0700u);
  EXPECT_EQ(folder.read("recording/000001/000000/000"), "word");
  EXPECT_EQ(folder.read("recording/0.main.faccess"), "000000=000\n");  // the device isn't listed

  // Once others can read the folder, neither a recording nor a replay may start with it. The two
  // statements run in child processes, so the test goes on after them.
  chmod(recording.c_str(), 0755);
  EXPECT_DEATH(btkSbStart({BTK_SB_RECORD, recording}), "isn't for its owner alone");
  EXPECT_DEATH(btkSbStart({BTK_SB_REPLAY, "", recording}), "isn't for its owner alone");
}

TEST(Recording, AReplayLeavesWhatEachProgramHasLeft) {
  const OrdinaryUser user;  // root could read every file
  if (!user.hasTemporaryFolder()) GTEST_SKIP() << "only root has a temporary folder";
  // Between opening and closing, the text goes through plain fputs(), so a replay must have given
  // the program a file that it can really write to.
  const auto write = [](const std::string& name, const char* mode, const std::string& text) {
    FILE* const file = btk_fopen(name.c_str(), mode);
    if (!file) return;
    fputs(text.c_str(), file);
    btk_fclose(file);
  };
  // Each program runs twice with the same folder name, first recorded and then replayed. The text
  // in the last field is the tree that both must leave, in the work folder and in the copies.
  const struct {
    const char* name;
    std::function<void(const std::string& folder)> run;
    const char* left;
  } cases[] = {
      {"a line end in a name",
       [&](const std::string& folder) {
         // The names are kept in a file of lines, content.map, so a line end within a name mustn't
         // be taken for the end of an entry.
         write(folder + "a\nb", "w", "1");
         write(folder + "a\nb", "a", "2");
         write(folder + "other", "w", contentsOf(folder + "a\nb"));
       },
       "a\nb: 12\nother: 12\n"},
      {"changed within a tick of the disk's clock",
       [&](const std::string& folder) {
         const std::string file = folder + "file";
         write(file, "w", std::string(5000, 'a'));
         std::error_code none;  // fails in a replay, which has copies
         const auto time = std::filesystem::last_write_time(file, none);
         std::string seen = contentsOf(file).substr(0, 1);
         // Replaces the first of 5000 letters, so the size stays the same, and the next line sets
         // the old time again. Only the contents still tell the two versions apart, and the
         // program must see "a" and then "b".
         write(file, "r+", "b");
         std::filesystem::last_write_time(file, time, none);
         seen += contentsOf(file)[0];
         btk_unlink(file.c_str());
         write(folder + "seen", "w", seen);
       },
       "seen: ab\n"},
      {"a log that it may not read",
       [&](const std::string& folder) {
         const std::string log = folder + "log";
         write(log, "w", "1");
         // With 0200 the owner may write but not read. The contents can't be looked at between the
         // two additions, yet the copy must end up with "123".
         chmod(log.c_str(), 0200);
         write(log, "a", "2");
         write(log, "a", "3");
         chmod(log.c_str(), 0600);
       },
       "log: 123\n"},
      {"a folder, and later a file",
       [&](const std::string& folder) {
         const std::string name = folder + "name";
         // The same name is first a folder with a file in it and then a file. The replay has to
         // remove its copy of the folder in time, or the later file couldn't be made.
         btk_mkdir(name.c_str());
         write(name + "/file", "w", "1");
         btk_unlink((name + "/file").c_str());
         btk_rmdir(name.c_str());
         write(name, "w", "2");
         write(folder + "other", "w", contentsOf(name));
       },
       "name: 2\nother: 2\n"},
      {"random numbers",
       [&](const std::string& folder) {
         const std::string random = contentsOf("/dev/urandom").substr(0, 8);
         // Being static, this keeps the bytes of the first run, which is the recorded one. The
         // replay compares its own bytes with them, and finds them equal only if they come from
         // the recording.
         static const std::string first = random;
         write(folder + "seen", "w", random == first ? "the same" : "others");
       },
       "seen: the same\n"},
      {"a move that fails",
       [&](const std::string& folder) {
         write(folder + "file", "w", "1");
         // This move fails as there is no folder "none", and the one at the end fails as the file
         // has been removed. If a replay carried either out as a success, a file would be left.
         btk_rename((folder + "file").c_str(), (folder + "none/file").c_str());
         btk_unlink((folder + "file").c_str());
         btk_rename((folder + "file").c_str(), (folder + "file2").c_str());
       },
       ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const Quiet quiet;
    const TestFolder folder;
    const std::string recording = folder.path + "recording/", copies = folder.path + "copies/";
    const std::string work = folder.path + "work/";
    std::filesystem::create_directory(work);
    btkSbStart({BTK_SB_RECORD, recording});
    c.run(work);
    btkSbStop();
    // The original tree is checked before the replay as well, so that a wrong expectation isn't
    // mistaken for a wrong replay.
    EXPECT_EQ(treeOf(work), c.left);
    btkSbStart({BTK_SB_REPLAY, "", recording, copies});
    c.run(work);
    btkSbStop();
    EXPECT_EQ(treeOf(copies + work.substr(1)), c.left);
  }
}

TEST(Recording, ProgramsGetTheVariablesThatWereSet) {
  const Quiet quiet;
  const TestFolder folder;
  btkSbStart({BTK_SB_RECORD, folder.path});
  btk_putenv("SET_WHILE_RECORDING=1");
  // The shell that this call starts must have the variable, so it isn't enough that the recording
  // remembers it for the program itself. test returns 0 if the texts are equal.
  EXPECT_EQ(btk_system("test \"$SET_WHILE_RECORDING\" = 1"), 0);
  // The variable belongs to the process, so it mustn't stay at 1 for the tests that follow.
  btk_putenv("SET_WHILE_RECORDING=");
  btkSbStop();
}

TEST(Recording, KeepsEachVersionThatWasRead) {
  const Quiet quiet;
  const TestFolder folder;
  const std::string small = folder.write("small", "1"),
                    large = folder.write("large", std::string(5000, 'a'));
  const auto work = [&] {
    std::string all;
    // The comma binds less tightly than +=, so only the small file's text is added, while the
    // large one is just read. After two rounds the text is "11", and the changed file adds "2" for
    // "112".
    for (int i = 0; i < 2; i++) all += contentsOf(small), contentsOf(large);
    // The file isn't closed, so fflush() is what brings the text to the disk before the next line
    // of the program reads it.
    fputs("2", btk_fopen(small.c_str(), "w")), fflush(nullptr);
    return all + contentsOf(small);
  };
  btkSbStart({BTK_SB_RECORD, folder.path + "recording/"});
  const std::string all = work();
  btkSbStop();
  EXPECT_EQ(all, "112");
  EXPECT_EQ(folder.read("recording/0.main.faccess"),
            "000000=000,001\n000002=000,000\n000003=000\n");
  EXPECT_NE(folder.read("recording/content.map").find("f,1,000000,000003=" + small),
            std::string::npos);

  // The file has other contents by the time of the replay, which must still see "1" twice and then
  // "2".
  folder.write("small", "another");
  btkSbStart({BTK_SB_REPLAY, "", folder.path + "recording/", folder.path + "copies/"});
  EXPECT_EQ(work(), all);
  btkSbStop();
}

// ---- Order

TEST(Recording, ThreadsGetLocksInTheSameOrder) {
  // Five kinds of locks get the same test. The event works as one too: Wait() takes it and Set()
  // hands it to the next thread.
  btkThrMutex light;
  btkCritSec section(0u);
  btkReRWLock nested;
  btkSRWLock slim;
  btkWinEvent event(false, true);
  const struct {
    const char* name;
    std::function<void()> enter, leave;
  } locks[] = {
      {"light", [&] { light.Lock(); }, [&] { light.Unlock(); }},
      {"section", [&] { section.Enter(); }, [&] { section.Leave(); }},
      {"nested", [&] { nested.WriteLock(); }, [&] { nested.Unlock(); }},
      {"slim", [&] { slim.WriteLock(); }, [&] { slim.Unlock(); }},
      {"event", [&] { event.Wait(); }, [&] { event.Set(); }},
  };
  for (const auto& lock : locks) {
    SCOPED_TRACE(lock.name);
    // The late thread starts a bit later in the recording; in the replay the order
    // must not depend on that.
    struct Thread {
      const std::function<void()>& enter;
      const std::function<void()>& leave;
      const char* name;
      bool isLate;
      std::string& order;
    };
    // Lets two threads take the lock once each and returns their names in the order in which they
    // got it, "ab" or "ba". The argument is the index of the thread that sleeps first.
    const auto run = [&](int late) {
      std::string order;
      Thread threads[] = {{lock.enter, lock.leave, "a", late == 0, order},
                          {lock.enter, lock.leave, "b", late == 1, order}};
      win::Handle started[2];
      for (int i = 0; i < 2; i++) {
        started[i] = CreateStrictThread(
            [](void* argument) {
              const Thread& thread = *static_cast<Thread*>(argument);
              if (thread.isLate) win::Sleep(20);
              thread.enter();
              thread.order += thread.name;
              thread.leave();
              return uint32_t{0};
            },
            &threads[i]);
      }
      // Both threads write to the local text, so both must have ended before it's returned.
      for (const win::Handle thread : started) WaitStrictThread(thread, nullptr);
      for (const win::Handle thread : started) FreeStrictThread(thread);
      return order;
    };
    const Quiet quiet;
    const TestFolder folder;
    btkSbStart({BTK_SB_RECORD, folder.path});
    const std::string order = run(0);
    btkSbStop();
    btkSbStart({BTK_SB_REPLAY, "", folder.path});
    // The thread that came first in the recording is now the late one. For "ba", b sleeps before
    // it asks for the lock, and a must nevertheless wait until b has had it.
    EXPECT_EQ(run(order == "ba" ? 1 : 0), order);
    btkSbStop();
  }
}

TEST(Recording, AReplayNeverWaitsForEver) {
  const TestFolder folder;
  static std::atomic<bool> hasCalled;
  const auto run = [](const btkSbSettings& settings) {
    btkSbStart(settings);
    // In the recording the thread calls access, and only then does the main thread ask for the
    // time. In the replay the thread sleeps for ever, so the call that must come before time never
    // does.
    bool isStuck = btkSbIsReplay();
    const win::Handle thread = CreateStrictThread(
        [](void* stuck) {
          if (*static_cast<bool*>(stuck)) win::Sleep(win::FOREVER);
          btk_access("/", 0);
          hasCalled = true;
          return uint32_t{0};
        },
        &isStuck);
    while (!isStuck && !hasCalled) std::this_thread::yield();
    btk_time(nullptr);
    WaitStrictThread(thread, nullptr);
    FreeStrictThread(thread);
    btkSbStop();
  };
  {
    const Quiet quiet;
    run({BTK_SB_RECORD, folder.path});
  }
  // With no patience the replay gives up at once and says which thread waits for which. The fields
  // that aren't named keep their defaults.
  EXPECT_DEATH(run({.flags = BTK_SB_REPLAY, .replayFolder = folder.path, .patience = 0}),
               "Replay: thread 0 waits with time for access of thread 0-1, which doesn't come");
}

TEST(Recording, DISABLED_threadsAtWork) {
  const std::string folder = getenv("FOLDER");
  btkSbSettings settings = {BTK_SB_RECORD, folder + "recording/"};
  if (getenv("COPIES")) settings = {BTK_SB_REPLAY, "", folder + "recording/", getenv("COPIES")};
  btkSbStart(settings);
  thrEnableThreading();
  struct Work {
    std::string folder;
    thrQueue<int> numbers;
    thrThread threads[2];
    std::atomic<int> written;
  };
  static Work& work = *new Work;  // never deleted, since threads use it until the process has ended
  work.folder = folder + "work/";
  // Each thread is waiting for a second number when it is killed or the process exits.
  for (thrThread& thread : work.threads) {
    thread.SetRunFunction([](thrThread*) {
      // The comma makes the count rise only after the file is complete. Get() then waits, so a
      // thread never leaves this loop by itself.
      for (;;) add(work.folder + std::to_string(work.numbers.Get()), "done"), work.written++;
    });
    thread.Start(thrThread::JOINABLE);
  }
  for (const int number : {1, 2}) work.numbers.Put(number);
  while (!btkSbIsReplay() && work.written < 2) std::this_thread::yield();
  // A replay skips the wait in the loop above, so the threads may not have written their files
  // yet. It has to let them come as far as they did in the recording before they are ended.
  work.threads[0].Kill();
  work.threads[0].Wait();
  // There is no btkSbStop(), and the second thread is still at work. The recording or replay must
  // end properly from within exit().
  exit(0);
}

TEST(Recording, ThreadsMayBeAtWorkAtTheEnd) {
  const TestFolder folder;
  std::filesystem::create_directory(folder.path + "work");
  // The first round records into the work folder, and the second replays what it left, with
  // copies. The order matters, as the second needs the files of the first.
  for (const std::string copies : {"", "copies/"}) {
    const std::string place = copies.empty() ? "" : folder.path + copies;
    const ChildResult result =
        runChild("Recording.DISABLED_threadsAtWork", {"FOLDER=" + folder.path, "COPIES=" + place});
    ASSERT_EQ(result.status, 0) << result.output;
  }
  const std::string work = folder.path + "work/";
  EXPECT_EQ(treeOf(work), "1: done\n2: done\n");
  EXPECT_EQ(treeOf(folder.path + "copies" + work), "1: done\n2: done\n");
}

// The thread is killed while it waits for a condition whose lock another thread holds. Its
// destructors still make calls.
TEST(Recording, DISABLED_killed) {
  const std::string folder = getenv("FOLDER");
  btkSbStart(getenv("REPLAY") ? btkSbSettings{BTK_SB_REPLAY, "", folder}
                              : btkSbSettings{BTK_SB_RECORD, folder});
  thrEnableThreading();
  struct : thrCondition {
    bool Test(bool isSignalled) override {
      // Tells the main thread that the other one has come as far as testing the condition. Without
      // this, Kill() could reach it before it waits.
      isThere = true;
      return isSignalled;
    }
    std::atomic<bool> isThere{false};
  } condition;
  TestThread thread([&] {
    // Its destructor runs while the killed thread is unwound, so a recorded call is made at a time
    // when the thread is already ending.
    const struct Last {
      ~Last() { btk_time(nullptr); }
    } last;
    condition.Wait();
  });
  while (!condition.isThere) std::this_thread::yield();
  // The main thread takes the lock before it kills the other and keeps it for 50 ms more. The
  // killed thread must get the lock back before it unwinds, and so it has to wait until Unlock().
  condition.Lock();
  thread.Kill();
  btkTimeVal(0.05).Sleep();
  condition.Unlock();
  thread.Wait();
  btkSbStop();
}

TEST(Recording, AKilledThreadHasItsLockAgain) {
  const TestFolder folder;
  // The same program is recorded first and then replayed from the same folder. Each runs in its
  // own process, so one that aborts shows as a status other than 0.
  for (const char* replay : {"REPLAY=", "REPLAY=1"}) {
    const ChildResult result =
        runChild("Recording.DISABLED_killed", {"FOLDER=" + folder.path, replay});
    ASSERT_EQ(result.status, 0) << result.output;
  }
}

TEST(Recording, DISABLED_firstCallAtTheEnd) {
  btkSbStart({BTK_SB_RECORD, getenv("FOLDER")});
  static std::atomic<bool> isThere;
  std::thread([] {
    const btkSbOrdered ordered(true);
    // From here on the main thread may call exit(). The 50 ms let it get there, so this thread's
    // first recorded call comes while the process is ending.
    isThere = true;
    btkTimeVal(0.05).Sleep();
    btk_time(nullptr);
  }).detach();
  while (!isThere) std::this_thread::yield();
  // If the exit and the thread waited for each other, the process would hang. The alarm ends it
  // after 60 seconds, and the status then shows the failure.
  alarm(60);
  exit(0);
}

TEST(Recording, AThreadMayMakeItsFirstCallAtTheEnd) {
  const TestFolder folder;
  const ChildResult result =
      runChild("Recording.DISABLED_firstCallAtTheEnd", {"FOLDER=" + folder.path});
  EXPECT_EQ(result.status, 0) << result.output;
}

// ---- Threads that were started from outside the toolkit

TEST(Recording, KnowsStrangersByTheirFirstCalls) {
  const Quiet quiet;
  const TestFolder folder;
  // The two threads differ only in the name that they ask for first. The time that follows tells
  // which record a thread was given.
  const auto ask = [](const char* name, std::string* answer) {
    return std::thread([=] {
      btk_access(name, 0);
      win::FileTime time = {};
      btk_GetSystemTimeAsFileTime(&time);
      *answer = std::to_string(time.low);
    });
  };
  std::string answers[4];
  btkSbStart({BTK_SB_RECORD, folder.path});
  ask("a", &answers[0]).join();
  ask("b", &answers[1]).join();
  btkSbStop();
  btkSbStart({BTK_SB_REPLAY, "", folder.path});
  // The replay starts the threads the other way round and gives b a head start of 10 ms. Going by
  // the order of arrival would swap the two answers.
  std::thread b = ask("b", &answers[3]);
  win::Sleep(10);
  ask("a", &answers[2]).join();
  b.join();
  btkSbStop();
  EXPECT_EQ(answers[2], answers[0]);
  EXPECT_EQ(answers[3], answers[1]);
}

TEST(Recording, SaysWhenStrangersCantBeToldApart) {
  const TestFolder folder;
  // Starts two threads that make the same first call. If they are together, each waits until both
  // are there; if not, the first has ended before the second starts, and so their order tells them
  // apart.
  const auto run = [&](const btkSbSettings& settings, bool areTogether) {
    testing::internal::CaptureStderr();
    btkSbStart(settings);
    std::atomic<int> there{0};
    const auto call = [&] {
      there++;
      while (areTogether && there < 2) std::this_thread::yield();
      btk_time(nullptr);
    };
    std::thread first(call);
    if (!areTogether) first.join();
    std::thread(call).join();
    if (areTogether) first.join();
    btkSbStop();
    return testing::internal::GetCapturedStderr();
  };
  // Which of the two threads gets number 0 depends on chance, so the expression allows either in
  // both places.
  const std::string reason = "threads other[01] and other[01] apart: both begin with time";
  const btkSbSettings record = {BTK_SB_RECORD, folder.path},
                      replay = {BTK_SB_REPLAY, "", folder.path};
  // The recording only warns and goes on. The replay of it must refuse to start, as it couldn't
  // know which thread is which.
  EXPECT_THAT(run(record, true), testing::ContainsRegex(reason));
  EXPECT_DEATH(btkSbStart(replay), reason);
  // The folder is used again, so the recording must come first: it replaces the one that can't be
  // replayed.
  for (const btkSbSettings& settings : {record, replay}) {
    EXPECT_THAT(run(settings, false), testing::Not(testing::ContainsRegex(reason)));
  }
}

namespace {
// It's outside the function because hear() is registered as a plain function pointer and can't be
// given any data.
std::string heard;
void hear() {
  // If the start is refused, the callback must do nothing, and btkSbEndAsyncCallback() isn't
  // called either. In the replay this is what happens when the program calls hear() too early.
  if (!btkSbStartAsyncCallback("hear")) return;
  heard += contentsOf("/none") + std::to_string(btk_time(nullptr));
  btkSbEndAsyncCallback();
}
}  // namespace

TEST(Recording, CallbacksComeWhereTheyCameBefore) {
  const Quiet quiet;
  const TestFolder folder;
  heard.clear();
  btkSbStart({BTK_SB_RECORD, folder.path});
  btk_time(nullptr);
  hear();
  heard += ".";
  btk_time(nullptr);
  btkSbStop();
  // Keeps the result of the recording and empties the text for the replay, which adds to it again.
  const std::string before = std::exchange(heard, "");

  btkSbStart({BTK_SB_REPLAY, "", folder.path});
  // The replay calls the function itself when it gets to the place where it was recorded, so it
  // must know it by the same name.
  btkSbRegisterAsyncCallback("hear", hear);
  hear();  // it isn't yet time for the callback
  EXPECT_EQ(heard, "");
  btk_time(nullptr);
  btk_time(nullptr);  // the callback was recorded before this call
  // The recording added a dot after the callback, which the replay leaves out. It's added here so
  // that the two texts can be equal.
  EXPECT_EQ(heard + ".", before);
  btkSbStop();
}

TEST(Recording, StrictThreadsHaveTheirOwnRecords) {
  const Quiet quiet;
  const TestFolder folder;
  const auto work = [&] {
    win::FileTime times[4] = {};
    win::Handle threads[4];
    for (int i = 0; i < 4; i++) {
      threads[i] = CreateStrictThread(
          [](void* time) {
            // Four threads make the same calls, so a replay that mixed up their records would
            // return the times in another order.
            btk_GetSystemTimeAsFileTime(static_cast<win::FileTime*>(time));
            btk_access("/", 0);
            return uint32_t{0};
          },
          &times[i]);
    }
    std::string all;
    for (int i = 0; i < 4; i++) {
      // Waiting comes before reading the time, since the thread writes straight into the array.
      WaitStrictThread(threads[i], nullptr);
      FreeStrictThread(threads[i]);
      all += std::to_string(times[i].low) + " ";
    }
    return all;
  };
  btkSbStart({BTK_SB_RECORD, folder.path});
  const std::string all = work();
  btkSbStop();
  // The fourth thread that thread 0 started has a file of its own.
  EXPECT_TRUE(folder.has("0-4.main.events"));
  btkSbStart({BTK_SB_REPLAY, "", folder.path});
  EXPECT_EQ(work(), all);
  btkSbStop();
}

// The threads take longer in the replay than in the recording.
TEST(Recording, AReplaySeesThreadsEndAfterAsManyLooks) {
  const Quiet quiet;
  const TestFolder folder;
  static std::atomic<uint32_t> duration;
  const auto work = [](void*) -> uint32_t {
    btk_time(nullptr);
    win::Sleep(duration);
    btk_time(nullptr);
    return 7;
  };
  // Each look is followed by a call for the time. If the replay needed more looks than the
  // recording, it would find a call in a place where another was recorded, and stop.
  const auto run = [&] {
    // The plus turns each lambda into a function pointer. Both then have the same type, which the
    // list needs.
    for (const auto hasEnded : {+[](win::Handle thread) { return StrictThreadEnded(thread); },
                                +[](win::Handle thread) {
                                  uint32_t code = 0;
                                  return CheckStrictThread(thread, &code) && code == 7;
                                }}) {
      const win::Handle thread = CreateStrictThread(work, nullptr);
      while (!hasEnded(thread)) btk_time(nullptr), win::Sleep(5);
      FreeStrictThread(thread);
    }
    btkProc* twins[2];
    // Two threads run the same function at once, and each must give its own code 7 when it's
    // waited for.
    for (btkProc*& thread : twins) thread = zem_create_thread(BTK_PROC_THREAD, work, nullptr);
    for (btkProc*& thread : twins) {
      uint32_t code = 0;
      zem_wait_for_subproc(1, &thread, &code);
      zem_free_proc(&thread);
      EXPECT_EQ(code, 7u);
    }
  };
  duration = 20;
  btkSbStart({BTK_SB_RECORD, folder.path});
  run();
  btkSbStop();
  // With a look about every 5 ms, a thread of 20 ms takes some 4 looks and one of 60 ms some 12.
  // The replay must report the end after the recorded number all the same.
  duration = 60;
  btkSbStart({BTK_SB_REPLAY, "", folder.path});
  run();
  btkSbStop();
}

TEST(Recording, DoesntSeeAForkedChild) {
  const Quiet quiet;
  const TestFolder folder;
  btkSbStart({BTK_SB_RECORD, folder.path});
  btk_time(nullptr);
  const std::string events = folder.read("0.main.events");
  const pid_t child = fork();
  // The child's exit code is 0 only if it has no controller. _exit() keeps it from running the
  // exit functions that it has from its parent, which would end a recording that isn't its own.
  if (child == 0) btk_time(nullptr), _exit(btkSbController::Instance() != nullptr);
  int status = -1;
  waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
  // The call in the child must not have added anything to the file that it shares with its parent.
  EXPECT_EQ(folder.read("0.main.events"), events);
  btkSbStop();
}

TEST(Recording, DoesntSeeNestedCalls) {
  const Quiet quiet;
  const TestFolder folder;
  btkSbStart({BTK_SB_RECORD, folder.path});
  btk_thread_context_nest(true);
  btk_thread_context_nest(true);
  // Nesting is counted: two calls with true and one with false leave a depth of 1. The time is
  // thus still asked for within a nested call, and it isn't recorded.
  btk_thread_context_nest(false);
  btk_time(nullptr);
  EXPECT_FALSE(btkSbController::Instance());
  // The depth is 0 again, so the thread has its controller back while the recording is still going
  // on.
  btk_thread_context_nest(false);
  EXPECT_TRUE(btkSbController::Instance());
  btkSbStop();
  EXPECT_EQ(folder.read("0.main.events"), "");
  EXPECT_FALSE(btkSbController::Instance());
}

TEST(Recording, AHostHearsOfItsEnd) {
  const Quiet quiet;
  const TestFolder folder;
  static std::string heard;
  // The host's functions are plain pointers, which is why the text that they add to is static. The
  // first one must also run the function that it's given.
  const btkSbHost host = {[](void (*install)()) { heard += "install ", install(); },
                          [] { heard += "exit"; }};
  int32_t isAttached = 0;
  btkSbAttachHost(nullptr, nullptr, &host, &isAttached);
  EXPECT_EQ(isAttached, 1);
  btkSbStart({BTK_SB_RECORD, folder.path});
  btk_time(nullptr);
  const std::string events = folder.read("0.main.events");
  // Without its controller this thread makes its next call unrecorded, although the recording
  // hasn't ended. The events that were read before must therefore stay the same.
  btkSbDropController();
  btk_time(nullptr);
  EXPECT_FALSE(btkSbController::Instance());
  btkSbTouchEnvMarker("_seen");
  btkSbStop();
  // The host hears of the end exactly once, and only after the installation.
  EXPECT_EQ(heard, "install exit");
  EXPECT_EQ(folder.read("0.main.events"), events) << "nothing came after the thread's controller";
  EXPECT_TRUE(folder.has("main.env_seen") && folder.has("main.env_on_exit"));
}

// Otherwise a replay could make the two calls in the wrong order, and the folder would be left.
TEST(Recording, AThreadsCallWaitsUntilAnothersChangeHasItsStep) {
  const Quiet quiet;
  const TestFolder folder;
  static std::string name;
  static std::thread other;
  static std::atomic<bool> isThrough;
  name = folder.path + "folder";
  isThrough = false;
  // Replaces what btk_mkdir really does. Once the folder exists, but before the call returns,
  // another thread tries to remove it. This is the moment in which the removal could get the
  // earlier step.
  btk_mkdir.setDefault([](const char* path) {
    const int result = win::mkdir(path);
    other = std::thread([] { btk_rmdir(name.c_str()), isThrough = true; });
    // The removal has to wait for this call, so isThrough normally stays false and the loop runs
    // out after 100 rounds of 1 ms. Without the limit the two threads would wait for each other.
    for (int i = 0; i < 100 && !isThrough; i++) btkTimeVal(0.001).Sleep();
    return result;
  });
  btkSbStart({BTK_SB_RECORD, folder.path});
  btk_mkdir(name.c_str());
  other.join();
  btkSbStop();
  // The replacement would otherwise stay in force for later tests.
  btk_mkdir.setDefault(win::mkdir);
  EXPECT_FALSE(folder.has("folder"));
  // The step comes after four numbers of 4 bytes and the 5 letters of "mkdir", which makes 21
  // bytes. Zero means that the folder was made before it was removed.
  EXPECT_EQ(folder.read("0.main.events").substr(21, 4), std::string(4, 0));  // the call's step
}

TEST(Recording, ALockKeepsOtherThreadsFromTheirSteps) {
  const Quiet quiet;
  const TestFolder folder;
  // The recording must come first, as the second round replays it. Both have to keep the other
  // thread waiting.
  for (const bool isReplay : {false, true}) {
    btkSbStart(isReplay ? btkSbSettings{BTK_SB_REPLAY, "", folder.path}
                        : btkSbSettings{BTK_SB_RECORD, folder.path});
    btkSbLock("a name that is longer than a recording keeps");
    std::atomic<bool> isThrough{false};
    std::thread other([&] { btk_time(nullptr), isThrough = true; });
    // These calls give the other thread time to get through if the lock didn't hold it. They also
    // show that the thread with the lock can still take its own steps.
    for (int i = 0; i < 100; i++) btk_time(nullptr);
    EXPECT_FALSE(isThrough);
    // Must come before join(), since the other thread can't end until it has got its step.
    btkSbUnlock();
    other.join();
    btkSbStop();
  }
}
