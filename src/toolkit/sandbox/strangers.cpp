/*
 * Keeps the names of strangers the same in a recording and its replay. While calls are recorded,
 * Follow compares the calling thread with the others and refuses the recording if two with the
 * same beginning may have lived at once. For a replay, Load lists the recorded strangers by their
 * first calls, and Recognise takes names from that list. Load must run before Recognise and
 * doesn't take the lock that the other two share.
 */
#include "toolkit/sandbox/strangers.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <utility>

#include "platform/plat/file.h"
#include "toolkit/sandbox/recording.h"

namespace {

std::set<int> threadsOfProcess() {
  std::set<int> threads;
  std::error_code error;
  for (const auto& entry : std::filesystem::directory_iterator("/proc/self/task", error)) {
    threads.insert(std::stoi(entry.path().filename()));
  }
  return threads;
}

}  // namespace

std::string btkSbStrangers::refusalFile() const { return settings_.processName + ".refusal"; }

void btkSbStrangers::Forget() { unlink((settings_.recordFolder + refusalFile()).c_str()); }

void btkSbStrangers::refuse(const Stranger& one, const Stranger& other) {
  // Only the first pair is reported. In a replay this stops the process, while a recording goes on
  // and is merely marked.
  if (std::exchange(isRefused_, true)) return;
  const std::string reason = "nobody can tell threads " + one.name + " and " + other.name +
                             " apart: both begin with " + one.beginning.c_str();
  if (btkSbIsReplay()) btkSbController::Abort(reason);
  fprintf(stderr, "Recording: it can't be replayed: %s\n", reason.c_str());
  btkSbWriteFile(refusalFile(), reason);
}

void btkSbStrangers::Follow(const std::string& thread, const std::string& beginning) {
  const int id = gettid();
  const std::lock_guard lock(lock_);
  const auto place = std::find_if(strangers_.begin(), strangers_.end(),
                                  [&](const Stranger& other) { return other.name == thread; });
  const size_t own = place - strangers_.begin();
  const bool isNew = own == strangers_.size();
  if (isNew) strangers_.push_back({thread, beginning, {}});
  for (size_t i = 0; i < strangers_.size(); i++) {
    const Stranger& other = strangers_[i];
    // An earlier stranger overlapped with this one if this thread already existed at its last
    // call. A later one overlaps because this thread is calling again after it appeared: with
    // calls by A, B and A, the third has own = 0 and finds B at i = 1.
    const bool wereTogether = i < own ? isNew && other.beside.contains(id) : i > own;
    if (wereTogether && other.beginning == beginning) refuse(other, strangers_[own]);
  }
  strangers_[own].beside = threadsOfProcess();
}

void btkSbStrangers::Load() {
  const std::string& folder = settings_.replayFolder;
  if (plat::Exists((folder + refusalFile()).c_str())) {
    btkSbController::Abort(btkSbReadFile(folder + refusalFile()));
  }
  for (const std::string& name : btkSbEventFiles(settings_, folder)) {
    const std::string file = std::filesystem::path(name).filename();
    const std::string thread = file.substr(0, file.find('.'));
    btkSbRecord events(btkSbReadFile(name));
    if (!thread.starts_with(kStranger) || events.isAtEnd()) continue;
    btkSbEvent first = {};
    first.exchange(events);
    // The first call's data are at the start of the file, so its size is enough to cut them out.
    const std::string data = btkSbReadFile(folder + thread + "." + settings_.processName + ".args");
    recorded_.push_back({thread, first.name, data.substr(0, first.size), first.step});
  }
  std::sort(recorded_.begin(), recorded_.end(),
            [](const Recorded& a, const Recorded& b) { return a.step < b.step; });
}

std::string btkSbStrangers::Recognise(const std::string& call, const std::string& question) {
  const std::lock_guard lock(lock_);
  const auto found = std::find_if(recorded_.begin(), recorded_.end(), [&](const Recorded& thread) {
    return thread.call == call && thread.data.starts_with(question);
  });
  if (found == recorded_.end()) {
    btkSbController::Abort("a thread begins with " + call + ", as none has before");
  }
  const std::string name = found->name;
  // The entry is removed so that the next thread with the same first call gets the next name. The
  // name is copied before, since erasing invalidates `found`.
  recorded_.erase(found);
  return name;
}
