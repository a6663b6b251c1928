// Messages of two programs on a channel: a number that says which one it is, then its arguments.
#pragma once

#include <deque>

#include "toolkit/streams/channel.h"

class btkcMsgChannel {
 public:
  explicit btkcMsgChannel(btkCLStream* channel) : channel_(channel) {}  // which stays the caller's

  bool ReceiveId(int32_t& id);
  void ReadInt(int32_t& value) { *channel_ >> value; }
  const char* NextString();  // stays until the next message is received; null: none came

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

// Ends the process: the two sides don't understand each other any more.
void btkcMsgUnexpected(int32_t id, const char* file, int32_t line);
