#include "objects/changes.h"

#include <atomic>
#include <mutex>

#include "objects/xobject.h"

namespace {

constexpr uint64_t kRemembered = 1024;

constinit std::mutex lock;
constinit std::atomic<uint64_t> count = 0;  // of all changes so far
const xobject* latest[kRemembered];

}  // namespace

void xobject::recordChange() const {
  const std::lock_guard guard(lock);
  latest[count.fetch_add(1, std::memory_order_relaxed) % kRemembered] = this;
}

xchangereader::xchangereader() : next_(count.load(std::memory_order_relaxed)) {}

bool xchangereader::read(std::vector<const xobject*>& changed) {
  changed.clear();
  if (count.load(std::memory_order_relaxed) == next_) return true;
  const std::lock_guard guard(lock);
  const uint64_t end = count.load(std::memory_order_relaxed);
  const bool isComplete = end - next_ <= kRemembered;
  for (; isComplete && next_ < end; next_++) changed.push_back(latest[next_ % kRemembered]);
  next_ = end;
  return isComplete;
}
