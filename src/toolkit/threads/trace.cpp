/*
 * Keeps a table of channel objects, each with its own sink and text buffer. The first sink set for
 * a channel creates the object; a null sink only marks it as off, so pointers held by streams stay
 * valid. Text gathers in the buffer until Flush passes it on, under one lock for all channels.
 * Setup and shutdown don't take that lock.
 */
#include "toolkit/threads/trace.h"

#include <cstdio>
#include <utility>

#include "platform/plat/lasting.h"
#include "platform/plat/module.h"
#include "toolkit/core/cleanup.h"

namespace {

constinit btkTraceChannel* channels[kTraceChannels] = {};
constinit uint32_t switchedOff = 0;
plat::Lasting<thrMutex> writing;

btkTraceChannel* makeChannel() {
  static const bool isFreed = btk_module_register_object(
      [](void*) {
        if (!plat::IsProcessExiting()) btk_trace_shutdown();
      },
      nullptr);
  static_cast<void>(isFreed);
  return new btkTraceChannel;
}

}  // namespace

void btk_trace_set_channel(uint32_t index, btkTraceSink sink) {
  if (index >= kTraceChannels) return;
  btkTraceChannel*& channel = channels[index];
  if (!channel && sink) channel = makeChannel();
  if (channel) channel->isOn = sink;
  if (sink) channel->sink = sink;
  const uint32_t bit = 1u << index;
  switchedOff = sink ? switchedOff & ~bit : switchedOff | bit;
}

uint32_t btk_trace_set_channels(uint32_t mask, btkTraceSink sink) {
  const uint32_t before = switchedOff;
  for (uint32_t i = 0; i < kTraceChannels; i++) {
    if (mask >> i & 1) btk_trace_set_channel(i, sink);
  }
  return before;
}

// Level 3 gives (2 << 3) - 1 = 15, the bits of channels 0 to 3. Levels from 31 up select all
// channels directly, since shifting by 32 or more bits is undefined.
uint32_t btk_trace_set_level(uint32_t level, btkTraceSink sink) {
  return btk_trace_set_channels(level >= 31 ? UINT32_MAX : (2u << level) - 1, sink);
}

bool btk_trace_get_channel(btkTraceChannel** channel, uint32_t index) {
  if (index >= kTraceChannels || !channels[index] || !channels[index]->isOn) return false;
  *channel = channels[index];
  return true;
}

void btk_trace_stderr_sink(const char* text) {
  fprintf(stderr, "%s\n", text);
  fflush(stderr);
}

void btk_trace_shutdown() {
  for (btkTraceChannel*& channel : channels) delete std::exchange(channel, nullptr);
}

thrLocker btkTraceLock() { return thrLocker(&*writing); }

void btkTraceChannel::Flush() {
  const thrLocker lock = btkTraceLock();
  const std::string collected = text.str();
  text.str("");
  sink(collected.c_str());
}
