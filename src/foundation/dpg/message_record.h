// Collects the messages of another thread, so that the main thread can show them later.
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

// While this isn't null, the messages of this thread are collected in the object to which it
// points. Otherwise they are shown immediately.
extern constinit thread_local dpgMessageRecord* dpgKeptMessages;

class dpgMessageKeeper {
 public:
  explicit dpgMessageKeeper(dpgMessageRecord* record) { dpgKeptMessages = record; }
  ~dpgMessageKeeper() { dpgKeptMessages = nullptr; }
  dpgMessageKeeper(const dpgMessageKeeper&) = delete;
};
