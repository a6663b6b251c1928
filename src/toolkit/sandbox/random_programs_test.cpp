// Records and replays random programs whose threads share files, pipes, sockets, time and all kinds
// of locks. The replay must leave the same files. RANDOM_PROGRAMS sets the number of programs; each
// has its own seed.
#include <random>
#include <thread>

#include "platform/win/socket.h"
#include "toolkit/locks/condition.h"
#include "toolkit/locks/crit_sec.h"
#include "toolkit/locks/rwlock.h"
#include "toolkit/locks/win_handle.h"
#include "toolkit/processes/primitives.h"
#include "toolkit/runtime/table.h"
#include "toolkit/sandbox/replay_test.h"
#include "toolkit/test_child.h"
#include "toolkit/threads/guard.h"
#include "toolkit/threads/queue.h"
#include "toolkit/threads/rwlock.h"
#include "toolkit/threads/semaphore.h"
#include "toolkit/threads/thread.h"

namespace {

using std::to_string;

// Does nothing if the file can't be opened, which happens with "r+" when no thread has made the
// file yet or one has removed it.
void write(const std::string& name, const char* mode, const std::string& text) {
  FILE* const file = btk_fopen(name.c_str(), mode);
  if (!file) return;
  fputs(text.c_str(), file);
  btk_fclose(file);
}

// One lock of any kind. Only some kinds can also be taken by several readers. The
// lock protects `order`.
struct Lock {
  std::function<void()> enter;
  std::function<bool()> tryEnter;
  std::function<void()> leave;
  // Both are set or both are empty; takeTurn checks only `read`.
  std::function<void()> read = {}, leaveReading = {};
  std::string order = {};  // numbers of the threads that had the lock
};

struct Program {
  // run() starts threads 0 and 1, 2 and 3, 4 and 5 in three different ways, so this number must
  // agree with it.
  static constexpr int kThreads = 6, kSteps = 25;

  thrMutex mutex;
  thrRWLock readersFirst{thrRWLock::READERS_FIRST}, writersFirst{thrRWLock::WRITERS_FIRST};
  thrGuard guard;
  thrSemaphore semaphore;
  btkThrMutex light;
  btkCritSec section{0u};
  btkReRWLock nested;
  btkSRWLock slim;
  btkWinMutex systemMutex;
  btkWinSemaphore systemSemaphore{1};
  btkWinEvent event{false, true};
  win::Handle eventHandle = win::NO_HANDLE;

  static bool isDone(int32_t status) { return status == BTK_E_OK; }
  // Each entry lists enter, tryEnter and leave, then read and leaveReading if the lock has
  // readers. The functions refer to members of this Program, so it must not be copied or moved.
  Lock locks[13] = {
      {[&] { mutex.Lock(); }, [&] { return mutex.TryLock(); }, [&] { mutex.Unlock(); }},
      {[&] { readersFirst.WriteLock(); },
       {},
       [&] { readersFirst.WriteUnlock(); },
       [&] { readersFirst.ReadLock(); },
       [&] { readersFirst.ReadUnlock(); }},
      {[&] { writersFirst.WriteLock(); },
       {},
       [&] { writersFirst.WriteUnlock(); },
       [&] { writersFirst.ReadLock(); },
       [&] { writersFirst.ReadUnlock(); }},
      {[&] { guard.Enter(); }, [&] { return guard.TryEnter(); }, [&] { guard.Leave(); }},
      {[&] { semaphore.Decrement(); },
       [&] {
         return semaphore.TimedDecrement({0, 0});
       },
       [&] { semaphore.Increment(); }},
      {[&] { light.Lock(); }, [&] { return light.TryLock(); }, [&] { light.Unlock(); }},
      {[&] { section.Enter(); }, [&] { return section.TryEnter(); }, [&] { section.Leave(); }},
      {[&] { nested.WriteLock(); }, [&] { return nested.TryWriteLock(); }, [&] { nested.Unlock(); },
       [&] { nested.ReadLock(); }, [&] { nested.Unlock(); }},
      {[&] { slim.WriteLock(); }, [&] { return slim.TryWriteLock(); }, [&] { slim.Unlock(); },
       [&] { slim.ReadLock(); }, [&] { slim.Unlock(); }},
      {[&] { systemMutex.Lock(); }, [&] { return isDone(systemMutex.TryLock()); },
       [&] { systemMutex.Release(); }},
      {[&] { systemSemaphore.Wait(); }, [&] { return isDone(systemSemaphore.TryWait()); },
       [&] { systemSemaphore.Release(); }},
      {[&] { event.Wait(); }, [&] { return isDone(event.WaitTimed(0)); }, [&] { event.Set(); }},
      {[&] { Event_Wait(eventHandle, -1); }, [&] { return Event_Wait(eventHandle, 0); },
       [&] { Event_Set(eventHandle); }},
  };

  thrQueue<int> queue;
  btkThrMutex lettersLock;
  btkCondVariable lettersCame;
  int letters = 0;
  // Bytes written to pipeIn come out of pipeOut, and those sent through client arrive at peer.
  win::Handle pipeIn = win::NO_HANDLE, pipeOut = win::NO_HANDLE;
  win::Socket client = win::NO_SOCKET, peer = win::NO_SOCKET;

  const std::string folder;
  const uint32_t seed;
  // Must be declared after `locks` and `seed`, since members are initialized in that order. Seed 0
  // takes the first lock, seed 12 the last and seed 13 the first again, so 13 seeds in a row try
  // each kind once.
  Lock& files = locks[seed % std::size(locks)];  // protects the files that all threads use

  Program(const std::string& folder, uint32_t seed) : folder(folder), seed(seed) {
    // The semaphore and the event serve as locks, so one needs a unit and the other must be set at
    // the start. Otherwise the first thread to enter would wait for a release that doesn't come.
    semaphore.Increment();
    btk_event_create(&eventHandle, BTK_EVENT_SET);
    Pipe_Create(&pipeIn, &pipeOut, false);
    connect();
  }
  ~Program() {
    win::CloseHandle(eventHandle);
    for (const win::Handle end : {pipeIn, pipeOut}) Handle_Close(end);
    for (const win::Socket socket : {client, peer}) btk_closesocket(socket);
  }

  // Port 0 lets the system choose a free port, which btk_getsockname then puts into `address` for
  // the client. One thread can do both ends, because connecting needs only a listening socket and
  // not a waiting btk_accept.
  void connect() {
    win::SocketAddress address = {win::FAMILY_IPV4, 0, {127, 0, 0, 1}};
    int size = sizeof(address);
    const win::Socket listener = btk_socket(win::FAMILY_IPV4, 1, 0);
    btk_bind(listener, &address, 16);
    btk_listen(listener, 1);
    btk_getsockname(listener, &address, &size);
    client = btk_socket(win::FAMILY_IPV4, 1, 0);
    btk_connect(client, &address, 16);
    peer = btk_accept(listener, nullptr, nullptr);
    // exchange() reads from this socket whether or not something was sent, so a blocking read
    // could wait forever.
    btk_setnonblocking(peer, 1);
    btk_closesocket(listener);
  }

  // Runs random steps and writes their results to a log.
  struct Thread {
    Program& program;
    const int number;
    // Each thread has its own generator, but how many numbers it draws depends on results: after a
    // failed tryEnter, for instance, takeTurn skips a draw. So one wrong result in a replay can
    // change the thread's later steps, too.
    std::mt19937 random;
    std::string log = {};

    uint32_t below(uint32_t limit) { return random() % limit; }

    void takeTurn(Lock& lock) {
      if (lock.read && below(2)) {
        lock.read();
        // Shows at which moment the reader had the lock: if the order is "0312", it logs "12".
        log += lock.order.substr(lock.order.size() / 2);
        lock.leaveReading();
        return;
      }
      // Waits if the lock has no tryEnter or the draw says so; the comma expression then gives
      // true. Otherwise tryEnter may fail, and the log shows whether it did.
      const bool isIn = !lock.tryEnter || below(2) ? (lock.enter(), true) : lock.tryEnter();
      log += isIn ? "in" : "out";
      if (!isIn) return;
      lock.order += to_string(number);
      if (below(4) == 0) std::this_thread::yield();
      lock.leave();
    }

    void useFiles() {
      const std::string one = program.folder + "file" + to_string(below(3)),
                        other = program.folder + "file" + to_string(below(3)),
                        text = to_string(number) + "." + to_string(below(1000)) + "\n";
      program.files.enter();
      switch (below(6)) {
        case 0:
          log += to_string(btk_rename(one.c_str(), other.c_str()));
          break;
        case 1:
          log += to_string(btk_unlink(one.c_str()));
          break;
        case 2:
          log += to_string(btk_CopyFileA(one.c_str(), other.c_str(), below(2)));
          break;
        case 3:
          write(one, below(2) ? "a" : "r+", text);
          break;
        // Reached for 4 and 5, so about a third of the calls replace a file. The second half of
        // the log goes into it, which carries earlier results of this thread into a file that
        // others may copy or rename.
        default:
          write(one, "w", text + log.substr(log.size() / 2));
      }
      program.files.leave();
    }

    void exchange() {
      // At most four bytes are read into it, so the last one stays zero and the text can be
      // appended to the log.
      char text[5] = "";
      switch (below(8)) {
        case 0:
          program.queue.Put(number);
          break;
        case 1: {
          int found = -1;
          program.queue.Get(&found, btkTimeVal(0.001));
          log += to_string(found);
          break;
        }
        case 2: {
          const btkLocker locker(program.lettersLock);
          program.letters++;
          program.lettersCame.Notify();
          break;
        }
        case 3: {
          const btkLocker locker(program.lettersLock);
          // A notified thread can find that another one has taken the letter, so it checks the
          // number and waits again. The loop also ends when TimedWait returns false, so `letters`
          // can still be 0 below.
          while (program.letters == 0 && program.lettersCame.TimedWait(program.lettersLock, 1)) {}
          log += to_string(program.letters);
          if (program.letters > 0) program.letters--;
          break;
        }
        case 4:
          // Thread 3 writes "d", for example. Six threads with 25 steps put at most 150 bytes into
          // the pipe, so a write needn't wait for the reader.
          Handle_Write(program.pipeIn, &"abcdefgh"[number], 1);
          break;
        case 5:  // only thread 0 reads, so the bytes are there
          if (number == 0 && Pipe_HasOutput(program.pipeOut)) {
            log += to_string(Handle_Read(program.pipeOut, text, 4)) + text;
          }
          break;
        case 6:
          btk_send(program.client, &"abcdefgh"[number], 1, 0);
          break;
        default:
          log += to_string(btk_recv(program.peer, text, 4, 0)) + text;
      }
    }

    void run() {
      // Threads from outside the toolkit are recognised by their first call, which must differ.
      btk_access((program.folder + to_string(number)).c_str(), 0);
      for (int i = 0; i < kSteps; i++) {
        const std::string sub = program.folder + "folder" + to_string(below(2));
        win::FileTime time = {};
        switch (below(8)) {
          case 0:
            btk_GetSystemTimeAsFileTime(&time);
            log += to_string(time.low);
            break;
          case 1:  // no lock protects these folders
            log += to_string(below(2) ? btk_mkdir(sub.c_str()) : btk_rmdir(sub.c_str()));
            break;
          case 2:
            useFiles();
            break;
          case 3:
          case 4:
            exchange();
            break;
          default:
            takeTurn(program.locks[below(std::size(program.locks))]);
        }
        log += "\n";
      }
      write(program.folder + "log" + to_string(number), "w", log);
    }
  };

  // Two threads are started by the thread library, two by the toolkit's system functions
  // and two as std::thread.
  void run() {
    std::vector<Thread> threads;
    // All elements must be there before the first thread starts, since a growing vector moves
    // them, while the threads keep pointers or references to them.
    for (int i = 0; i < kThreads; i++) threads.push_back({*this, i, std::mt19937(seed * 100 + i)});
    thrThread own[2];
    for (int i = 0; i < 2; i++) {
      own[i].SetUserData(&threads[i]);
      own[i].SetRunFunction(
          [](thrThread* thread) { static_cast<Thread*>(thread->GetUserData())->run(); });
      own[i].Start(thrThread::JOINABLE);
    }
    win::Handle strict[2];
    for (int i = 0; i < 2; i++) {
      strict[i] = CreateStrictThread(
          [](void* thread) {
            static_cast<Thread*>(thread)->run();
            return uint32_t{0};
          },
          &threads[2 + i]);
    }
    std::thread strangers[2];
    for (int i = 0; i < 2; i++) strangers[i] = std::thread([&, i] { threads[4 + i].run(); });
    for (thrThread& thread : own) thread.Wait();
    for (const win::Handle thread : strict) {
      WaitStrictThread(thread, nullptr);
      FreeStrictThread(thread);
    }
    for (std::thread& thread : strangers) thread.join();
    // All threads have ended, so each `order` can be read without its lock. The file reveals a
    // replay that gave a lock to the threads in another order, even if no log differs.
    std::string orders;
    for (const Lock& lock : locks) orders += lock.order + "\n";
    write(folder + "orders", "w", orders);
  }
};

}  // namespace

// The replay runs in another process, since threads of the thread library would get
// other names in this one.
TEST(Recording, DISABLED_randomPrograms) {
  // Even an empty value counts as a replay, so REPLAY must not be set at all while recording.
  const bool isReplay = getenv("REPLAY");
  thrEnableThreading();
  for (int seed = 0; seed < atoi(getenv("RANDOM_PROGRAMS")); seed++) {
    fprintf(stderr, "Seed %d\n", seed);
    const std::string folder = getenv("FOLDER") + to_string(seed) + "/";
    const std::string recording = folder + "recording/";
    if (!isReplay) std::filesystem::create_directories(folder + "work");
    btkSbStart(isReplay ? btkSbSettings{BTK_SB_REPLAY, "", recording, folder + "copies/"}
                        : btkSbSettings{BTK_SB_RECORD, recording});
    // Made after btkSbStart, since a btkSbThrMutexImpl that is made while nothing is recorded gets
    // no number and keeps no order. The object is destroyed at the end of this statement, so its
    // handles and sockets are closed before btkSbStop.
    Program(folder + "work/", seed).run();
    btkSbStop();
  }
}

TEST(Recording, RandomProgramsLeaveTheSameFilesAgain) {
  const std::string count = getenv("RANDOM_PROGRAMS") ? getenv("RANDOM_PROGRAMS") : "13";
  const TestFolder folder;
  for (const char* replay : {"REPLAY=", "REPLAY=1"}) {
    const ChildResult result =
        runChild("Recording.DISABLED_randomPrograms",
                 {"FOLDER=" + folder.path, replay, "RANDOM_PROGRAMS=" + count});
    const size_t size = result.output.size();
    ASSERT_EQ(result.status, 0) << result.output.substr(size - std::min<size_t>(size, 5000));
  }
  for (int seed = 0; seed < std::stoi(count); seed++) {
    SCOPED_TRACE("seed " + to_string(seed));
    const std::string place = folder.path + to_string(seed) + "/";
    // The copies lie below "copies" under their absolute names: for the place "/t/3/" this
    // compares "/t/3/copies/t/3/work/" with "/t/3/work/", which holds what the recorded run has
    // left.
    EXPECT_EQ(treeOf(place + "copies" + place + "work/"), treeOf(place + "work/"));
  }
}
