// Diagnostic output on 32 channels, each off until somebody gives it a function for its texts:
//
//   btk_trace_set_channel(3, btk_trace_stderr_sink);
//   btkTraceStream(3) << "opened " << name;   // with Flush the text goes out, in one piece
//
// Set channels up before other threads write. A sink mustn't write to a channel itself.
#pragma once

#include <cstdint>
#include <sstream>

#include "toolkit/threads/mutex.h"

using btkTraceSink = void (*)(const char* text);

thrLocker btkTraceLock();  // inside the library: for all channels

struct btkTraceChannel {
  template <class T>
  void operator<<(const T& value) {
    const thrLocker lock = btkTraceLock();
    text << value;
  }
  void Flush();

  bool isOn = false;
  btkTraceSink sink = nullptr;  // stays while it is off, for streams that were made before
  std::ostringstream text;
};

constexpr uint32_t kTraceChannels = 32;

// A null sink switches off: new streams write nothing, and those that are there go on as before.
void btk_trace_set_channel(uint32_t index, btkTraceSink sink);

// Several, by their bits, or all up to a level. The channels that had been switched off before.
uint32_t btk_trace_set_channels(uint32_t mask, btkTraceSink sink);
uint32_t btk_trace_set_level(uint32_t level, btkTraceSink sink);

bool btk_trace_get_channel(btkTraceChannel** channel, uint32_t index);  // false for one that is off
void btk_trace_stderr_sink(const char* text);
void btk_trace_shutdown();  // frees them all: no stream may be left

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
