/*
 * Tests waiting for events, singly, in lists and in a processor's loop, with real handles, pipes,
 * sockets and signals. A test attaches an OS event to a `btkEvent`, makes it ready from outside
 * and checks what the wait reports. Handlers derived from `btkEventProcessor::Event` can end `Run`
 * by returning false, which stops loops that have no time limit. Some tests change the whole
 * process, such as its standard input or descriptor limit, and undo that at their end.
 */
#include "toolkit/streams/event.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <unistd.h>

#include <chrono>
#include <ctime>
#include <functional>
#include <random>
#include <thread>

#include "platform/plat/test_folder.h"
#include "platform/win/handle.h"
#include "platform/win/process.h"
#include "platform/win/wait.h"
#include "toolkit/sandbox/start.h"
#include "toolkit/streams/console_event.h"
#include "toolkit/streams/pipe_stream.h"

namespace {

using namespace std::chrono_literals;

const btkTimeVal kForever = btkTimeVal::Infinite();

// Counts only the calling thread's processor time, so neither sleeping nor other threads add to
// it. 2 s and 500000000 ns give 2.5.
double processorTime() {
  timespec used;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &used);
  return used.tv_sec + used.tv_nsec * 1e-9;
}

// Ready at the fifth question only, so `asked` shows whether a wait stopped polling at the right
// moment.
struct Asked : btkAppEvent {
  int32_t asked = 0;
  bool Poll(btkTimeVal*) override { return ++asked == 5; }
};

struct Counting : btkEventProcessor::Event {
  using Event::Event;
  int32_t events = 0, timeouts = 0;
  std::function<bool()> onEvent = [] { return true; };
  // Counts first, then returns the result of `onEvent`. No member may be used after that call,
  // because `onEvent` may have deleted this object.
  bool OnEvent() override { return events++, onEvent(); }
  bool OnTimeout() override { return ++timeouts < 3; }
};

}  // namespace

TEST(Events, EverythingInOneWait) {
  const win::Handle set = win::CreateEvent(true, false);
  btkEvent event, polled, nothing;
  event.SetOSEvent(std::make_unique<btkEVENTEvent>(set));
  auto asked = std::make_unique<Asked>();
  const Asked& counter = *asked;
  polled.SetOSEvent(std::move(asked));
  btkEvent::List list;
  for (btkEvent* entry : {&event, &nothing, static_cast<btkEvent*>(nullptr), &polled})
    list.push_back(entry);

  EXPECT_EQ(btkEventProcessor::Wait(list, btkTimeVal(), btkTimeVal()), 0);
  EXPECT_EQ(btkEventProcessor::Wait(list, kForever, btkTimeVal(0, 1000)), 1);
  EXPECT_TRUE(polled.IsSignalled());
  EXPECT_EQ(counter.asked, 5);
  std::thread other([&] { std::this_thread::sleep_for(2ms), win::SetEvent(set); });
  EXPECT_EQ(btkEventProcessor::Wait(list, kForever, btkTimeVal(1, 0)), 1);
  EXPECT_TRUE(event.IsSignalled());
  other.join();
  win::CloseHandle(set);
  EXPECT_FALSE(event.Wait(btkTimeVal(0, 1000)));  // events of a closed handle never occur
}

TEST(Events, AReplayIsToldWhatWasReady) {
  const TestFolder records;
  const std::string& folder = records.path;
  for (const bool isReplay : {false, true}) {
    btkSbSettings settings;
    settings.flags = isReplay ? BTK_SB_REPLAY : BTK_SB_RECORD;
    (isReplay ? settings.replayFolder : settings.recordFolder) = folder;
    btkSbStart(settings);
    // The handle is set only while recording. In the replay it stays unset, so a true result can
    // come only from the record.
    const win::Handle set = win::CreateEvent(true, !isReplay);
    btkEvent event;
    event.SetOSEvent(std::make_unique<btkEVENTEvent>(set));
    EXPECT_TRUE(event.Wait(btkTimeVal(0, 1000)));
    btkSbStop();
    win::CloseHandle(set);
  }
}

// A replay waits the same number of times as the recording, although its waits take no time.
TEST(Events, AReplayWaitsForAPipeAsOften) {
  const TestFolder records;
  const std::string& folder = records.path;
  for (const bool isReplay : {false, true}) {
    btkSbStart(isReplay ? btkSbSettings{BTK_SB_REPLAY, "", folder}
                        : btkSbSettings{BTK_SB_RECORD, folder});
    btkPipeStream pipe;
    ASSERT_TRUE(pipe.Open());
    EXPECT_EQ(pipe.Input().CheckInput(), btkInput::Idle);
    EXPECT_FALSE(pipe.Input().Wait(btkTimeVal(0, 3000)));
    (pipe.Output() << 1).Flush();
    EXPECT_EQ(pipe.Input().CheckInput(), btkInput::Waiting);
    btkSbStop();
  }
}

TEST(Events, SetsOfSockets) {
  int ends[2];
  ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, ends), 0);
  const win::Socket one{uint64_t(ends[0])}, other{uint64_t(ends[1])};
  win::SocketSet toRead, toWrite;
  for (win::SocketSet* set : {&toRead, &toWrite}) {
    btk_event_fd_zero(set);
    btk_event_fd_set(one, set);
  }
  // Nothing has been sent yet, so `one` is writable but not readable. The call leaves only ready
  // sockets in the sets, so `one` has to be added to `toRead` again below.
  EXPECT_EQ(btk_event_select(0, &toRead, &toWrite, nullptr, btkTimeVal()), 1);
  EXPECT_TRUE(btk_event_fd_isset(one, &toWrite) && !btk_event_fd_isset(one, &toRead));
  btk_event_fd_set(one, &toRead);
  ASSERT_EQ(write(ends[1], "x", 1), 1);
  EXPECT_EQ(btk_event_select(0, &toRead, nullptr, nullptr, kForever), 1);
  EXPECT_TRUE(btk_event_fd_isset(one, &toRead) && !btk_event_fd_isset(other, &toRead));
  close(ends[0]), close(ends[1]);
}

TEST(Events, OfPipesAreKnownByTheirKind) {
  win::Handle readEnd, writeEnd;
  ASSERT_TRUE(win::CreatePipe(&readEnd, &writeEnd));
  btkPipeEvent pipe(readEnd);
  btkEvent other;
  EXPECT_EQ(btkPipeEvent::Cast(&pipe), &pipe);
  EXPECT_EQ(btkPipeEvent::Cast(&other), nullptr);
  EXPECT_FALSE(pipe.Wait(btkTimeVal()));
  win::CloseHandle(writeEnd);
  // Closing the write end makes the pipe ready though no byte was sent, so a reader notices the
  // end.
  EXPECT_TRUE(pipe.Wait(kForever));
  win::CloseHandle(readEnd);
}

TEST(Events, HandlersMayRemoveThemselves) {
  const win::Handle set = win::CreateEvent(true, true);
  btkEvent event;
  event.SetOSEvent(std::make_unique<btkEVENTEvent>(set));
  btkEventProcessor processor;
  auto* once = new Counting(&event, kForever);
  btkEvent silent;
  Counting timer(&silent, btkTimeVal(0, 2000));
  // The captures live in the function object that `once` owns, so nothing may use them after the
  // delete. Remove comes first, while the pointer is still valid.
  once->onEvent = [&] {
    EXPECT_TRUE(processor.Remove(once));
    delete once;
    return true;
  };
  processor.Add(once);
  processor.Add(&timer);
  processor.Run(kForever, kForever);
  EXPECT_EQ(timer.timeouts, 3);
  win::CloseHandle(set);
}

TEST(Events, AReadyHandlerDoesntHideOthers) {
  const win::Handle set = win::CreateEvent(true, true);
  btkEvent events[3];
  btkEventProcessor processor;
  std::vector<std::unique_ptr<Counting>> handlers;
  int32_t calls = 0;
  for (btkEvent& event : events) {
    event.SetOSEvent(std::make_unique<btkEVENTEvent>(set));
    handlers.push_back(std::make_unique<Counting>(&event, kForever));
    // All handlers share `calls`, and the 30th call ends the loop. The handle stays set, so
    // serving only the first ready handler would give 30, 0 and 0 events.
    handlers.back()->onEvent = [&] { return ++calls < 30; };
    processor.Add(handlers.back().get());
  }
  processor.Run(kForever, kForever);
  for (const auto& handler : handlers) EXPECT_EQ(handler->events, 10);
  win::CloseHandle(set);
}

TEST(Events, NothingToWaitForEndsTheLoop) {
  btkEvent nothing;
  Counting handler(&nothing, kForever), withoutEvent(nullptr, kForever);
  btkEventProcessor processor;
  processor.Run(kForever, kForever);
  processor.Add(&handler);
  processor.Add(&withoutEvent);
  // Neither handler has anything that could occur, and there is no time limit, so Run must return
  // instead of blocking forever.
  processor.Run(kForever, kForever);
  EXPECT_FALSE(nothing.Wait(kForever));
  EXPECT_EQ(handler.events + handler.timeouts, 0);
}

TEST(Events, WaitingTakesNoProcessorTime) {
  struct Refusing : btkEvent {
    // Rejects the event although its handle is set. A wait that simply tried again at once would
    // keep the processor busy until the time is up.
    bool Confirm() override { return false; }
  };
  const win::Handle set = win::CreateEvent(true, true), unset = win::CreateEvent(true, false);
  btkEvent silent;
  silent.SetOSEvent(std::make_unique<btkEVENTEvent>(unset));
  Refusing refused;
  refused.SetOSEvent(std::make_unique<btkEVENTEvent>(set));
  for (btkEvent* event : {&silent, static_cast<btkEvent*>(&refused)}) {
    const double before = processorTime();
    EXPECT_FALSE(event->Wait(btkTimeVal(0, 200000)));
    EXPECT_LT(processorTime() - before, 0.04);
  }
  win::CloseHandle(set);
  win::CloseHandle(unset);
}

TEST(Events, TheEndOfStandardInputIsSeen) {
  int ends[2];
  // Kept so that standard input can be restored below.
  const int before = dup(STDIN_FILENO);
  ASSERT_EQ(pipe(ends), 0);
  dup2(ends[0], STDIN_FILENO);
  btkEvent input;
  input.SetOSEvent(std::make_unique<btkSTDINEvent>());
  EXPECT_FALSE(input.Wait(btkTimeVal(0, 1000)));
  close(ends[1]);
  EXPECT_TRUE(input.Wait(kForever));
  dup2(before, STDIN_FILENO);
  close(before);
  close(ends[0]);
}

TEST(Events, AnInterruptSignalsAllOfItsKind) {
  btkInterruptEvent first;
  {
    btkInterruptEvent second;
    const btkLogoffEvent other;
    EXPECT_FALSE(first.Wait(btkTimeVal()));
    kill(getpid(), SIGINT);
    // The signal is handled on another thread, so this wait has to allow for a delay. After it,
    // `second` is ready at once, because both share one handle.
    EXPECT_TRUE(first.Wait(kForever));
    EXPECT_TRUE(second.Wait(btkTimeVal()));
    EXPECT_FALSE(btkLogoffEvent().Wait(btkTimeVal()));
  }
  // `first` still keeps the shared handle alive, so even an event made after the signal finds it
  // set.
  EXPECT_TRUE(btkInterruptEvent().Wait(btkTimeVal()));
  first.Reset();
  EXPECT_FALSE(first.Wait(btkTimeVal()));
  // `first` must still exist here: without an event object, the signal would end the process.
  kill(getpid(), SIGINT);
  EXPECT_TRUE(first.Wait(kForever));
}

// ---- Many connections

namespace {

// An event that passes each byte it receives on to another member, until `left` is used up.
struct Member : btkEventProcessor::Event {
  // The base gets the address of `event` before that member is constructed, so the OS event can
  // only be attached in the body.
  Member(int socket, std::vector<int>* all, int* left)
      : Event(&event, kForever), socket(socket), all(all), left(left) {
    event.SetOSEvent(
        std::make_unique<btkSelectEvent>(win::Socket(socket), btkSelectKind::Readable));
  }
  bool OnEvent() override {
    char byte;
    EXPECT_EQ(read(socket, &byte, 1), 1);
    // One byte is read and one is sent, so the number of bytes on their way stays the same. The
    // byte arrives at the partner of the socket chosen here.
    EXPECT_EQ(write((*all)[random() % all->size()], &byte, 1), 1);
    return --*left > 0;
  }
  btkEvent event;
  int socket;
  std::vector<int>* all;
  int* left;
};

struct Urgent : btkEventProcessor::Event {  // a second event of the same socket
  explicit Urgent(int socket) : Event(&event, kForever) {
    event.SetOSEvent(
        std::make_unique<btkSelectEvent>(win::Socket(socket), btkSelectKind::Exception));
  }
  bool OnEvent() override { return ADD_FAILURE(), false; }
  btkEvent event;
};

}  // namespace

TEST(Events, FiveThousandConnectionsInOneLoop) {
  constexpr int kCount = 5000;
  rlimit before;
  getrlimit(RLIMIT_NOFILE, &before);
  const rlimit wanted = {std::min<rlim_t>(kCount + 200, before.rlim_max), before.rlim_max};
  setrlimit(RLIMIT_NOFILE, &wanted);
  std::vector<int> sockets;
  // Stops early if descriptors run out, so the test also works under a lower limit. Partners are
  // neighbours in the list: 0 and 1, 2 and 3.
  for (int pair[2]; sockets.size() < kCount && socketpair(AF_UNIX, SOCK_STREAM, 0, pair) == 0;) {
    sockets.insert(sockets.end(), pair, pair + 2);
  }
  ASSERT_GT(sockets.size(), 100u);

  int left = 500;
  btkEventProcessor processor;
  std::vector<std::unique_ptr<btkEventProcessor::Event>> members;
  for (const int socket : sockets) {
    members.push_back(std::make_unique<Member>(socket, &sockets, &left));
    members.push_back(std::make_unique<Urgent>(socket));
  }
  for (const auto& member : members) processor.Add(member.get());
  for (int i = 0; i < 50; i++) EXPECT_EQ(write(sockets[i], "x", 1), 1);
  processor.Run(kForever, kForever);
  EXPECT_EQ(left, 0);

  for (const int socket : sockets) {
    char bytes[100];
    // Removes the bytes that are still on their way, since the next runs must find nothing ready.
    while (recv(socket, bytes, sizeof(bytes), MSG_DONTWAIT) > 0) {}
  }
  const double start = processorTime();
  processor.Run(btkTimeVal(), kForever);
  // Measured, because it takes longer on a busy machine.
  const double oneLook = processorTime() - start;
  processor.Run(btkTimeVal(0, 300000), kForever);
  // The measured time includes the first look. If that took 0.02 s, the limit for both runs
  // together is 0.2 s.
  EXPECT_LT(processorTime() - start, 0.1 + 5 * oneLook) << "waiting takes none";
  for (const int socket : sockets) close(socket);
  setrlimit(RLIMIT_NOFILE, &before);
}
