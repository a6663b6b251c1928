// Messages of a thread beside the main one: they are kept, and the main one shows them.
#pragma once

#include <functional>
#include <utility>
#include <vector>

class dpgMessageRecord {
 public:
  void add(std::function<void()> message) { messages_.push_back(std::move(message)); }
  void show() {
    for (const auto& message : messages_) message();
    messages_.clear();
  }

 private:
  std::vector<std::function<void()>> messages_;
};

// Where the messages of this thread go; null: they are shown at once.
extern constinit thread_local dpgMessageRecord* dpgKeptMessages;

class dpgMessageKeeper {
 public:
  explicit dpgMessageKeeper(dpgMessageRecord* record) { dpgKeptMessages = record; }
  ~dpgMessageKeeper() { dpgKeptMessages = nullptr; }
  dpgMessageKeeper(const dpgMessageKeeper&) = delete;
};
