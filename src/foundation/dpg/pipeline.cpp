#include "foundation/dpg/pipeline.h"

#include <sched.h>
#include <signal.h>

#include <chrono>

#include "foundation/dpg/driver_hooks.h"
#include "foundation/dpg/pool.h"
#include "platform/plat/locale.h"

size_t dpgCoreCount() {
  cpu_set_t cores;
  return sched_getaffinity(0, sizeof cores, &cores) == 0 ? CPU_COUNT(&cores) : 1;
}

dpgPipeline::dpgPipeline(size_t threads, size_t limit)
    : limit_(limit), threadCount_(dpgCoreCount() > 1 ? threads : 0) {}

dpgPipeline::~dpgPipeline() {
  {
    const std::lock_guard held(lock_);
    waiting_.clear();
    ends_ = true;
  }
  hasWork_.notify_all();
  for (std::thread& thread : threads_) thread.join();
}

void dpgPipeline::run() {
  const plat::PlainLocale locale;
  const dpgPoolThread pools;
  std::unique_lock held(lock_);
  for (;;) {
    hasWork_.wait(held, [this] { return ends_ || !waiting_.empty(); });
    if (ends_) return;
    Item* item = waiting_.front();
    waiting_.pop_front();
    held.unlock();
    {
      const dpgMessageKeeper keeper(&item->messages);
      try {
        item->work();
      } catch (...) { item->failure = std::current_exception(); }
      item->work = nullptr;  // frees what the function has captured
    }
    held.lock();
    item->isReady = true;
    hasResult_.notify_one();
  }
}

void dpgPipeline::add(size_t size, Step work, Step done) {
  if (threadCount_ == 0) {
    work();
    return done();
  }
  while (!items_.empty() && (size_ + size > limit_ || isFirstReady())) takeFirst();
  if (threads_.empty()) {
    // The new threads block all signals, since the program expects signals in its own thread.
    sigset_t all, before;
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, &before);
    for (size_t i = 0; i < threadCount_; i++) threads_.emplace_back([this] { run(); });
    pthread_sigmask(SIG_SETMASK, &before, nullptr);
  }
  items_.push_back(std::make_unique<Item>(Item{size, std::move(work), std::move(done)}));
  size_ += size;
  {
    const std::lock_guard held(lock_);
    waiting_.push_back(items_.back().get());
  }
  hasWork_.notify_one();
}

void dpgPipeline::finish() {
  while (!items_.empty()) takeFirst();
}

bool dpgPipeline::isFirstReady() {
  const std::lock_guard held(lock_);
  return items_.front()->isReady;
}

// Waits until the first work item in the queue is finished, and reports progress meanwhile.
void dpgPipeline::waitForFirst() {
  constexpr std::chrono::milliseconds kTick(100);
  std::unique_lock held(lock_);
  while (!hasResult_.wait_for(held, kTick, [this] { return items_.front()->isReady; })) {
    held.unlock();
    dpgDriver.progressUpdate();
    held.lock();
  }
}

void dpgPipeline::takeFirst() {
  waitForFirst();
  const std::unique_ptr<Item> item = std::move(items_.front());
  items_.pop_front();
  size_ -= item->size;
  item->messages.show();
  if (item->failure) std::rethrow_exception(item->failure);
  item->done();
}
