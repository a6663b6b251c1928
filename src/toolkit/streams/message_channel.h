// Messages between two programs over a channel. A message consists of a number that tells its type,
// and its arguments.
#pragma once

#include <deque>

#include "toolkit/streams/channel.h"

class btkcMsgChannel {
 public:
  // The caller keeps ownership of `channel`.
  explicit btkcMsgChannel(btkCLStream* channel) : channel_(channel) {}

  bool ReceiveId(int32_t& id);
  void ReadInt(int32_t& value) { *channel_ >> value; }
  // Returns the next text of the message. It is valid until the next message is received; null: no
  // text was received.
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

// Reports an unexpected message and ends the process.
void btkcMsgUnexpected(int32_t id, const char* file, int32_t line);
