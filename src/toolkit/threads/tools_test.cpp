/*
 * Checks traps, which jump back to a setjmp when a code is raised, and trace streams, which
 * collect text until Flush hands it to a sink. Both write to the shared `log`, so a test clears it
 * before comparing. Each trap test also pops its traps, because leftovers would take codes raised
 * later.
 */
#include <gtest/gtest.h>

#include <string>

#include "toolkit/threads/trace.h"
#include "toolkit/threads/trap.h"

namespace {

std::string log;

// Only one argument is passed, so `second` has to arrive as null; otherwise a "?" shows up.
void note(const char* text, void* second) { log += second ? "?" : text; }
void addNote(const char* text) {
  EXPECT_EQ(thrTrapAddCall(reinterpret_cast<thrTrapFunction>(note), 1, text), 1);
}

// Raises `code` within two nested traps, for 1 and 4, and returns what happened.
std::string raise(int32_t code) {
  log = "";
  jmp_buf outer, inner;
  if (setjmp(outer) == 0) {
    thrTrapPush(&outer, 1);
    addNote("a");
    if (setjmp(inner) == 0) {
      thrTrapPush(&inner, 4);
      addNote("b");
      addNote("c");
      addNote("dropped");
      EXPECT_EQ(thrTrapDropCall(), 1);
      thrTrapRaise(code);
      log += " back";
    } else {
      log += " inner";
    }
    // The trap that took the code is still there and has to be popped. Traps above it are already
    // gone: after a jump to `outer`, only one is left.
    EXPECT_EQ(thrTrapPop(), 1);
  } else {
    log += " outer";
  }
  EXPECT_EQ(thrTrapPop(), 1);
  EXPECT_EQ(thrTrapPop(), 0);
  return log;
}

// A trap takes a code that shares a bit with its own: 5 fits both 4 and 1, and the newer trap gets
// it. Calls run newest first, down to the trap that takes the code. For 2 there is none, so all
// calls run and the raise returns.
TEST(Traps, TheNewestThatTakesTheCodeGetsIt) {
  EXPECT_EQ(raise(4), "cb inner");
  EXPECT_EQ(raise(5), "cb inner");
  EXPECT_EQ(raise(1), "cba outer");
  EXPECT_EQ(raise(2), "cba back");
  thrTrapRaise(4);  // no trap is left
}

TEST(Traps, ACallMayPushMore) {
  jmp_buf place;
  if (setjmp(place) == 0) {
    thrTrapPush(&place, 4);
    const auto push = [] {
      jmp_buf own = {};
      // These traps are for 1, so the raise of 4 has to pass them by; `own` was never filled by
      // setjmp.
      for (int i = 0; i < 100; i++) thrTrapPush(&own, 1);
    };
    thrTrapAddCall(push, 0);
    thrTrapRaise(4);
    ADD_FAILURE();
  }
  EXPECT_EQ(thrTrapPop(), 1);
  EXPECT_EQ(thrTrapPop(), 0) << "they were above it";
}

TEST(Traps, AreRaisedLaterWhileTheyAreOff) {
  thrTrapDisable();
  EXPECT_EQ(raise(4), " back");
  thrTrapEnable();
  EXPECT_EQ(thrTrapIsEnabled(), 1);

  jmp_buf place;
  if (setjmp(place) == 0) {
    thrTrapPush(&place, 4);
    thrTrapDisable();
    thrTrapRaise(4);
    // The delayed raise happens here and jumps to `place`.
    thrTrapEnable();
    ADD_FAILURE();
  }
  EXPECT_EQ(thrTrapPop(), 1);
}

TEST(Trace, TextsGoOutInOnePiece) {
  const btkTraceSink sink = [](const char* text) { log += std::string("[") + text + "]"; };
  log = "";
  btkTraceStream early(2);
  EXPECT_EQ(btk_trace_set_level(3, sink), 0u);
  // The channel was off when this stream was created, so its text is dropped even though the
  // channel is on now. In the same way, `stream` keeps its sink after the channel is switched off.
  early << "lost";
  early.Flush();
  btkTraceStream stream(2);
  stream << "x" << -1 << 2u << 0.5 << true << std::hex << 255;
  EXPECT_EQ(log, "");
  btk_trace_set_channel(2, nullptr);
  btkTraceChannel* channel = nullptr;
  EXPECT_FALSE(btk_trace_get_channel(&channel, 2));
  EXPECT_FALSE(btk_trace_get_channel(&channel, 4));
  EXPECT_EQ(btk_trace_set_channels(4, sink), 4u);
  stream.Flush();
  // Nothing is left after the first Flush, but the sink is still called, with an empty text.
  stream.Flush();
  EXPECT_EQ(log, "[x-120.51ff][]");
  btk_trace_set_channel(2, nullptr);
  stream << static_cast<const char*>(nullptr) << "more";
  stream.Flush();
  EXPECT_EQ(log, "[x-120.51ff][][more]");
  btk_trace_set_channel(2, sink);  // a channel that was switched off remains off after the shutdown
  btk_trace_shutdown();
}

}  // namespace
