#include "toolkit/processes/primitives.h"

#include <signal.h>

#include <algorithm>
#include <functional>
#include <string>
#include <vector>

#include "platform/plat/test_folder.h"
#include "platform/win/wait.h"
#include "toolkit/memory/alloc.h"
#include "toolkit/processes/info.h"
#include "toolkit/processes/output_of.h"
#include "toolkit/processes/records.h"
#include "toolkit/runtime/process_functions.h"

using win::Handle;

namespace {

constexpr Handle kOwn = win::INVALID_HANDLE;

Handle startShell(const char* command, uint32_t* id = nullptr, uint32_t flags = 0) {
  Handle process = win::NO_HANDLE;
  EXPECT_TRUE(
      Process_Create(&process, id, command, "", kOwn, kOwn, kOwn, flags | BTK_PROCESS_SHELL));
  return process;
}

// Waits up to 20 seconds until a condition is true that depends on another process.
bool comesTrue(const std::function<bool()>& condition) {
  const btkDeadline deadline(btkTimeVal(20, 0));
  while (!condition()) {
    if (deadline.HasPassed()) return false;
    btkTimeVal(0, 1000).Sleep();
  }
  return true;
}

}  // namespace

TEST(Process, RunsAndEnds) {
  uint32_t id = 0, code = 0;
  const Handle process = startShell("exec sleep 100", &id, BTK_PROCESS_GROUP);
  EXPECT_TRUE(Process_IsRunning(process));
  EXPECT_FALSE(Process_HasExited(process));
  EXPECT_EQ(Process_State(process), 1);
  EXPECT_FALSE(Process_Wait(process, &code, false, true));
  EXPECT_TRUE(Process_Kill(process));
  EXPECT_TRUE(Process_Wait(process, &code, true, false));
  EXPECT_EQ(code, 2u);
  EXPECT_TRUE(Process_HasExited(process));
  EXPECT_EQ(Process_State(process), 0);
  EXPECT_TRUE(Process_Close(process));
}

TEST(Process, ASignalReachesTheWholeGroup) {
  uint32_t code = 0;
  const std::string output = outputOf(
      [&](Handle* process, Handle writeEnd) {
        uint32_t id = 0;
        const bool started = Process_Create(process, &id, "sleep 100; echo on", nullptr, kOwn,
                                            writeEnd, kOwn, BTK_PROCESS_SHELL | BTK_PROCESS_GROUP);
        EXPECT_TRUE(comesTrue([&] { return btk_process_find_child("sleep", id) != 0; }));
        EXPECT_TRUE(Process_Signal(id));
        return started;
      },
      &code);  // the pipe ends only after the grandchild has ended, too
  EXPECT_EQ(output, "");
  EXPECT_EQ(code, 0x40000000u + SIGINT);
}

TEST(Process, FloodsOfOutputArriveWhole) {
  uint32_t code = 1;
  const std::string output = outputOf(
      [&](Handle* process, Handle writeEnd) {
        return Process_Create(process, nullptr, "head -c 5000000 /dev/zero", nullptr, kOwn,
                              writeEnd, kOwn, 0);
      },
      &code);
  EXPECT_EQ(output.size(), 5000000u);
  EXPECT_EQ(code, 0u);
}

TEST(Process, CrashesHaveTheirOwnCodes) {
  uint32_t code = 0;
  Process_Wait(startShell("kill -SEGV $$"), &code, true, true);
  EXPECT_EQ(code, 0x40000000u + SIGSEGV);
}

TEST(Process, FunctionsCanBeReplaced) {
  btkProcessFunctions mine = btkDefaultProcessFunctions;
  mine.checkZombie = [](Handle) { return true; };
  btk_set_process_functions(&mine);
  const Handle process = startShell("exec sleep 100");
  EXPECT_EQ(Process_State(process), -1);
  EXPECT_FALSE(Process_IsRunning(process));
  btk_set_process_functions(nullptr);
  EXPECT_TRUE(Process_IsRunning(process));
  Process_Kill(process);
  Process_Wait(process, nullptr, true, true);
}

TEST(Process, SplitsLines) {
  const struct {
    const char* line;
    const char* words;  // followed by a '|' each
  } cases[] = {
      {" a  b ", "a|b|"},
      {"'a  b' \"c\td\"", "a  b|c\td|"},
      {"a\"b c\"", "a\"b|c\"|"},
      {"\"\" x", "|x|"},
      {"\"a b", "a b|"},
      {"", ""},
      {"\"a\"b\"c\"", "a|b\"c\"|"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.line);
    std::string line = c.line;
    int32_t count = -1;
    char** words = Process_SplitCommandLine(line.data(), &count);
    std::string all;
    for (int32_t i = 0; i < count; i++) all += std::string(words[i]) + "|";
    EXPECT_EQ(all, c.words);
    EXPECT_EQ(words[count], nullptr);
    btk_free(words);
  }
  char line[] = "a   b 'c  d' ";
  Process_NormalizeCommandLine(line);
  EXPECT_STREQ(line, "a b 'c  d'");
}

TEST(Pipe, AnEndIsNoticed) {
  Handle writeEnd, readEnd;
  ASSERT_TRUE(Pipe_Create(&writeEnd, &readEnd, false));
  char buffer[4];
  EXPECT_FALSE(Pipe_HasOutput(readEnd));
  EXPECT_FALSE(Pipe_WaitOutput(readEnd, btkTimeVal(0, 1000)));
  EXPECT_EQ(Handle_Write(writeEnd, "ab", 2), 2);
  EXPECT_TRUE(Pipe_WaitOutput(readEnd, btkTimeVal::Infinite()));
  EXPECT_EQ(Handle_Read(readEnd, buffer, 4), 2);
  Handle_Close(writeEnd);
  EXPECT_TRUE(Pipe_HasOutput(readEnd));
  EXPECT_TRUE(Pipe_WaitOutput(readEnd, btkTimeVal::Infinite()));
  EXPECT_EQ(Handle_Read(readEnd, buffer, 4), 0);
  Handle_Close(readEnd);
  EXPECT_EQ(Handle_Read(readEnd, buffer, 4), -1);
}

TEST(StrictThread, GivesItsCode) {
  const Handle go = Event_Create(false);
  const auto work = [](void* event) -> uint32_t {
    Event_Wait(*static_cast<Handle*>(event), -1);
    return 5;
  };
  Handle event = go;
  const Handle thread = CreateStrictThread(work, &event);
  uint32_t code = 0;
  EXPECT_FALSE(CheckStrictThread(thread, &code));
  EXPECT_FALSE(StrictThreadEnded(thread));
  EXPECT_FALSE(Event_Wait(go, 0.001));
  Event_Set(go);
  WaitStrictThread(thread, &code);
  EXPECT_EQ(code, 5u);
  EXPECT_TRUE(StrictThreadEnded(thread));
  FreeStrictThread(thread);
  Event_Close(go);
}

TEST(Records, TheFirstThatEnds) {
  std::vector<btkProc*> procs;
  std::vector<Handle> processes;
  for (int i = 0; i < 70; i++) {
    uint32_t id;
    processes.push_back(startShell(i == 66 ? "exit 3" : "exec sleep 100", &id));
    procs.push_back(zem_open_proc(id));
    ASSERT_NE(procs.back(), nullptr);
  }
  uint32_t code = 0;
  EXPECT_EQ(zem_wait_for_subproc(70, procs.data(), &code), 66);
  EXPECT_EQ(code, 3u);
  EXPECT_EQ(zem_wait_for_subproc(0, procs.data(), &code), -1);
  EXPECT_EQ(zem_wait_for_subproc(1001, procs.data(), &code), -1);
  EXPECT_TRUE(zem_proc_running(procs[0]));
  EXPECT_FALSE(zem_proc_running(procs[66]));
  for (int i = 0; i < 70; i++) {
    if (i != 66) zem_kill_proc(procs[i]);
    zem_free_proc(&procs[i]);
    Process_Wait(processes[i], nullptr, true, true);
  }
}

// ---- Other processes

TEST(ProcessInfo, IdentityByIdAndTime) {
  uint32_t id = 0;
  const Handle process = startShell("exec sleep 100", &id);
  uint64_t time = 0;
  EXPECT_TRUE(btk_process_get_creation_time(process, &time));
  EXPECT_EQ(btk_process_is_same(id, time), BTK_E_OK);
  EXPECT_EQ(btk_process_is_same(id, time + 1), BTK_E_PROCESS_NOT_FOUND);
  Process_Kill(process);
  Process_Wait(process, nullptr, true, true);
  EXPECT_EQ(btk_process_is_same(id, time), BTK_E_PROCESS_NOT_FOUND);
  EXPECT_EQ(btk_process_is_same(0, time), BTK_E_INVALID_ARG);
}

TEST(ProcessInfo, TextsAndSearches) {
  const TestFolder folder;
  const std::string below = folder.path + "below";
  std::filesystem::create_directory(below);
  uint32_t id = 0;
  Handle process;
  ASSERT_TRUE(Process_Create(&process, &id, "sleep \" 100\"", below.c_str(), kOwn, kOwn, kOwn, 0));
  EXPECT_TRUE(
      comesTrue([&] { return btk_process_find_child("SLEEP.exe", Process_GetCurrentId()) == id; }));

  char16_t line[13];
  size_t length = 0;
  EXPECT_EQ(btk_process_get_cmdline_w(process, line, 12, &length), BTK_E_BUFFER_OVERFLOW);
  EXPECT_EQ(length, 12u);
  EXPECT_EQ(btk_process_get_cmdline_w(process, line, 13, &length), BTK_E_OK);
  EXPECT_EQ(std::u16string(line), u"sleep \" 100\"");
  btkString current;
  EXPECT_EQ(btk_process_get_curdir_str(process, &current), BTK_E_OK);
  EXPECT_TRUE(current.EndsWith("\\below"));

  const auto finds = [&](btkStatus status, uint32_t* ids, uint32_t count) {
    EXPECT_EQ(status, BTK_E_OK);
    const bool found = std::find(ids, ids + count, id) != ids + count;
    btk_process_free_ids(ids);
    return found;
  };
  uint32_t* ids;
  uint32_t count;
  btkStatus status = btk_process_find_by_curdir(&ids, &count, folder.path.c_str(), false);
  EXPECT_FALSE(finds(status, ids, count));
  status = btk_process_find_by_curdir(&ids, &count, folder.path.c_str(), true);
  EXPECT_TRUE(finds(status, ids, count));
  status = btk_process_find_by_curdir(&ids, &count, (folder.path + "bel").c_str(), true);
  EXPECT_FALSE(finds(status, ids, count));
  EXPECT_EQ(btk_process_find_by_curdir(&ids, &count, "below", true), BTK_E_INVALID_ARG);
  status = btk_process_list_ids(&ids, &count);
  EXPECT_TRUE(finds(status, ids, count));

  Process_Kill(process);
  Process_Wait(process, nullptr, true, true);
}
