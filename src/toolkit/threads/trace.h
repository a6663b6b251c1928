// Diagnostic output on 32 channels. A channel is off until it gets a sink, which is a function that
// receives its texts:
//
//   btk_trace_set_channel(3, btk_trace_stderr_sink);
//   btkTraceStream(3) << "opened " << name;   // Flush passes the whole text to the sink
//
// Set up the channels before other threads write to them. A sink must not write to a channel.
//
// Only programs outside the repository use this header.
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
    text.clear();  // after a null text, the stream would refuse all others
  }
  void Flush();

  bool isOn = false;
  btkTraceSink sink = nullptr;  // kept after switching off, for streams that already exist
  std::ostringstream text;
};

constexpr uint32_t kTraceChannels = 32;

// Sets the function that receives the texts of a channel, which is one of 32 outputs for diagnostic
// messages. `index` is 0 to 31. Null switches the channel off: a btkTraceStream that is made
// afterwards writes nothing, but existing ones continue.
void btk_trace_set_channel(uint32_t index, btkTraceSink sink);

// Set the function that receives the texts of several channels, the outputs for diagnostic
// messages. Null switches these channels off. btk_trace_set_channels does that for the channels
// whose bits are set in `mask`, and btk_trace_set_level for those from 0 to `level`. Both return a
// mask of the channels that had been off before.
uint32_t btk_trace_set_channels(uint32_t mask, btkTraceSink sink);
uint32_t btk_trace_set_level(uint32_t level, btkTraceSink sink);

// Gets a channel, one of 32 outputs for diagnostic messages. Returns false if the channel is off,
// because no function was set that receives its texts.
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
