// Messages between two programs over a channel. A message consists of a number that tells its type,
// and its arguments. Only programs outside the repository use this header.
#pragma once

#include <deque>

#include "toolkit/streams/channel.h"

class btkcMsgChannel {
 public:
  // Sends and receives messages through `channel`, which the caller still owns.
  explicit btkcMsgChannel(btkCLStream* channel) : channel_(channel) {}

  bool ReceiveId(int32_t& id);
  void ReadInt(int32_t& value) { *channel_ >> value; }
  // Returns the next text of the message, or null if no text was received. It is valid until the
  // next message is received.
  const char* NextString();

  void SendId(int32_t id) { *channel_ << id << btkFlush; }
  void WriteInt(int32_t value) { *channel_ << value; }
  void Apply(btkOStream::Manipulator manipulator) { *channel_ << manipulator; }

  bool IsGood() const { return channel_->IsGood(); }
  bool HasError() const { return !IsGood(); }
  bool IsTimedOut() const { return channel_->IsTimedOut(); }

 private:
  btkCLStream* channel_;
  std::deque<btkString> strings_;
};

// Call this after receiving a message that the program doesn't expect. Prints the message's type
// `id` and the place in the source code, `file` and `line`, and ends the process.
void btkcMsgUnexpected(int32_t id, const char* file, int32_t line);
