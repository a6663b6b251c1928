// Work that other threads do while this one prepares more of it.
//
//   dpgPipeline levels(dpgCoreCount(), limit);
//   for (...) levels.add(size, [=] { reduce(shape); }, [=] { write(shape); });
//   levels.finish();
//
// The second function runs in the thread that adds, in the order of adding, when a later call finds
// the first one done. What the first one reports (error.h, message.h) is shown just before. It must
// keep to what it was given, and may use the pools (pool.h), but neither shared strings nor
// attributes.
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

// The cores that this process may use.
size_t dpgCoreCount();

class dpgPipeline {
 public:
  using Step = std::function<void()>;

  // `limit` bounds the sum of the sizes under way, but one step is always let in. Without threads,
  // or on a single core, everything happens within add().
  dpgPipeline(size_t threads, size_t limit);
  ~dpgPipeline();  // drops what isn't done
  dpgPipeline(const dpgPipeline&) = delete;

  // An exception of `work` comes out of the call that would have run `done`.
  void add(size_t size, Step work, Step done);
  void finish();  // waits for all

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
  std::vector<std::thread> threads_;         // from the first item on
  std::deque<std::unique_ptr<Item>> items_;  // the main thread's own
  size_t size_ = 0;                          // of them all

  std::mutex lock_;  // of what follows, and of isReady
  std::condition_variable hasWork_, hasResult_;
  std::deque<Item*> waiting_;
  bool ends_ = false;
};
