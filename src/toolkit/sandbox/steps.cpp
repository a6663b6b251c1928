#include "toolkit/sandbox/steps.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <thread>

#include "platform/win/time.h"
#include "toolkit/sandbox/recording.h"

using std::chrono::steady_clock;

void btkSbEvent::exchange(btkSbRecord& record) {
  record.number(depth);
  record.number(number);
  record.number(delta);
  record.text(name);
  record.number(step);
  record.number(size);
}

std::vector<std::string> btkSbEventFiles(const btkSbSettings& settings, const std::string& folder) {
  const std::string ending = "." + settings.processName + ".events";
  std::vector<std::string> files;
  std::error_code error;  // ignored, since the folder may be missing
  for (const auto& entry : std::filesystem::directory_iterator(folder, error)) {
    const std::string name = entry.path().filename();
    const size_t end = name.find('.');  // end of the thread's name
    if (end != name.npos && name.substr(end) == ending) files.push_back(entry.path());
  }
  return files;
}

void btkSbSteps::Load() {
  std::vector<uint32_t> steps;
  for (const std::string& name : btkSbEventFiles(settings_, settings_.replayFolder)) {
    btkSbRecord events(btkSbReadFile(name));
    for (int64_t last = -1; !events.isAtEnd();) {
      btkSbEvent event = {};
      event.exchange(events);
      if (!events.isRight() || event.step <= last) btkSbController::Abort(name + " is damaged");
      if (event.step != kNever) steps.push_back(last = event.step);
    }
  }
  std::sort(steps.begin(), steps.end());
  for (old_ = 0; old_ < steps.size(); old_++) {
    if (steps[old_] == old_) continue;
    btkSbController::Abort("the recording is damaged: step " + std::to_string(old_) +
                           " is missing");
  }
}

void btkSbSteps::Take() {
  next_++;
  if (!btkSbIsReplay()) return;  // only replays wait for steps
  { const std::lock_guard lock(changing_); }
  changed_.notify_all();
}

bool btkSbSteps::Patience::HasEnded() {
  const auto now = steady_clock::now();
  if (const uint32_t next = steps.next_; next != seen) {
    seen = next;
    since = now;
  }
  return now - since >= std::chrono::seconds(steps.settings_.patience);
}

template <class Condition, class Duration>
bool btkSbSteps::waitUntil(const Condition& isMet, Duration pause) {
  Patience patience(*this);
  std::unique_lock lock(changing_);
  while (!changed_.wait_for(lock, pause, isMet)) {
    if (patience.HasEnded()) return false;
  }
  return true;
}

void btkSbSteps::WaitFor(uint32_t step, const std::string& who) {
  if (!waitUntil([&] { return next_ >= step; }, std::chrono::milliseconds(100))) {
    btkSbController::Abort(who + " for " + whoseStep(next_) + ", which doesn't come");
  }
  if (next_ > step) btkSbController::Abort("the calls come in another order");
}

// Takes a lock: calls `tryLock` again and again until it returns true, because unlocking sends no
// signal for which this thread could wait. That doesn't take long, since the owner can unlock the
// lock without waiting for another thread.
void btkSbSteps::WaitForLock(const std::function<bool()>& tryLock, const std::string& who) {
  for (int i = 0; i < 100; i++) {
    if (tryLock()) return;
    std::this_thread::yield();
  }
  if (!waitUntil(tryLock, std::chrono::microseconds(100))) {
    btkSbController::Abort(who + " for a lock that nobody unlocks");
  }
}

// Waits until the calling thread or its process ends. Sleeps in short intervals, since a thread can
// only be ended when it begins to sleep.
void btkSbSteps::WaitForEnd(const std::string& who) {
  for (Patience patience(*this); !patience.HasEnded();) win::Sleep(10);
  btkSbController::Abort(who + ", where it has ended before");
}

std::string btkSbSteps::whoseStep(uint32_t step) const {
  for (const std::string& name : btkSbEventFiles(settings_, settings_.replayFolder)) {
    btkSbRecord events(btkSbReadFile(name));
    while (!events.isAtEnd() && events.isRight()) {
      btkSbEvent event = {};
      event.exchange(events);
      if (event.step != step) continue;
      const std::string file = std::filesystem::path(name).filename();
      return event.name + " of thread " + file.substr(0, file.find('.'));
    }
  }
  return "the end";
}
