// Diagnostic output on 32 channels. A channel is off until it gets a sink, which is a function that
// receives its texts:
//
//   btk_trace_set_channel(3, btk_trace_stderr_sink);
//   btkTraceStream(3) << "opened " << name;   // Flush passes the whole text to the sink
//
// Set up the channels before other threads write to them. A sink must not write to a channel.
#pragma once

#include <cstdint>
#include <sstream>

#include "toolkit/threads/mutex.h"

using btkTraceSink = void (*)(const char* text);

thrLocker btkTraceLock();  // inside the library: the lock for all channels

struct btkTraceChannel {
  template <class T>
  void operator<<(const T& value) {
    const thrLocker lock = btkTraceLock();
    text << value;
  }
  void Flush();

  bool isOn = false;
  btkTraceSink sink = nullptr;  // kept after switching off, for streams that already exist
  std::ostringstream text;
};

constexpr uint32_t kTraceChannels = 32;

// A null sink switches the channel off: new streams write nothing, existing ones continue.
void btk_trace_set_channel(uint32_t index, btkTraceSink sink);

// Switch several channels, given by a bit mask or up to a level. Return the mask of channels that
// had been switched off before.
uint32_t btk_trace_set_channels(uint32_t mask, btkTraceSink sink);
uint32_t btk_trace_set_level(uint32_t level, btkTraceSink sink);

// False if the channel is off.
bool btk_trace_get_channel(btkTraceChannel** channel, uint32_t index);
void btk_trace_stderr_sink(const char* text);
void btk_trace_shutdown();  // frees all channels; no stream may exist any more

class btkTraceStream {
 public:
  explicit btkTraceStream(int32_t channel) {
    btk_trace_get_channel(&channel_, static_cast<uint32_t>(channel));
  }

  template <class T>
  btkTraceStream& operator<<(const T& value) {
    if (channel_) *channel_ << value;
    return *this;
  }
  btkTraceStream& operator<<(std::ostream& (*manipulator)(std::ostream&)) {
    return operator<< <std::ostream& (*)(std::ostream&)>(manipulator);
  }
  void Flush() {
    if (channel_) channel_->Flush();
  }

 private:
  btkTraceChannel* channel_ = nullptr;
};
