#include "toolkit/streams/message_channel.h"

#include <cstdio>

#include "toolkit/core/abort.h"

bool btkcMsgChannel::ReceiveId(int32_t& id) {
  strings_.clear();
  *channel_ >> id;
  return IsGood();
}

const char* btkcMsgChannel::NextString() {
  btkString& text = strings_.emplace_back();
  *channel_ >> text;
  return *channel_ ? text.c_str() : nullptr;
}

void btkcMsgUnexpected(int32_t id, const char* file, int32_t line) {
  fprintf(stderr, "Unexpected message (Id=%d) received at %s:%d\n", id, file, line);
  btk_abort(nullptr, "btkcMsgUnexpected", __FILE__, __LINE__);
}
