// Lets other threads do work while this thread prepares more.
//
//   dpgPipeline levels(dpgCoreCount(), limit);
//   for (...) levels.add(size, [=] { reduce(shape); }, [=] { write(shape); });
//   levels.finish();
//
// The first function runs in another thread. The second runs in the thread that called add(), in
// the order of the calls, once the first has finished. Errors and messages of the first function
// are shown just before that.
// The first function may only use the data that it was given, and the pools (pool.h), but neither
// shared strings nor attributes.
#pragma once

#include <condition_variable>
#include <cstddef>
#include <deque>
#include <exception>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "foundation/dpg/message_record.h"

// Returns how many cores this process may use.
size_t dpgCoreCount();

class dpgPipeline {
 public:
  using Step = std::function<void()>;

  // `threads` is the number of additional threads. `limit` is the maximum sum of the sizes of
  // unfinished work items, but one item is always accepted. With 0 threads, or on a single core,
  // add() does all work itself.
  dpgPipeline(size_t threads, size_t limit);
  ~dpgPipeline();  // items that aren't finished are dropped
  dpgPipeline(const dpgPipeline&) = delete;

  // Adds a work item: another thread calls `work`, later this thread calls `done`. If `work`
  // throws, the exception is rethrown by the call of add() or finish() that would have called
  // `done`.
  void add(size_t size, Step work, Step done);
  void finish();  // waits until all items are finished

 private:
  struct Item {
    size_t size;
    Step work;
    Step done;
    dpgMessageRecord messages = {};
    std::exception_ptr failure = {};
    bool isReady = false;
  };

  void run();
  void waitForFirst();
  void takeFirst();
  bool isFirstReady();

  const size_t limit_;
  const size_t threadCount_;
  std::vector<std::thread> threads_;         // started by the first add()
  std::deque<std::unique_ptr<Item>> items_;  // used only by the thread that calls add()
  size_t size_ = 0;                          // sum of the sizes of all items

  std::mutex lock_;  // protects the members below and Item::isReady
  std::condition_variable hasWork_, hasResult_;
  std::deque<Item*> waiting_;
  bool ends_ = false;
};
