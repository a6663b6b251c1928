// Inside the library: what all threads share while something is recorded.
#pragma once

#include <atomic>
#include <cstdint>
#include <cstdio>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "toolkit/sandbox/content.h"
#include "toolkit/sandbox/environment.h"
#include "toolkit/sandbox/handles.h"
#include "toolkit/sandbox/start.h"

struct btkSbRecording {
  explicit btkSbRecording(const btkSbSettings& given) : settings(given) {}
  ~btkSbRecording();

  btkSbController* open(const std::string& thread);  // null for one that has ended
  void close(btkSbController* controller);

  btkSbSettings settings;
  bool ownsWorkingFolder = false;
  const uintptr_t number = ++count;  // differs from that of any other
  btkSbContent content;
  btkSbHandles handles;
  btkSbEnvironment environment;
  std::atomic<uint32_t> foreignThreads{0};
  std::atomic<uint32_t> mutexes{0};

  std::mutex lock;
  std::map<std::string, btkSbController*> controllers;  // by thread; null when it has ended
  std::map<std::string, void (*)()> callbacks;

 private:
  static inline constinit std::atomic<uintptr_t> count{0};
};
// On the heap, since threads may be at work when the module's variables go. It is there while the flag word is set.
inline constinit btkSbRecording* btkSbNow = nullptr;

// Whoever needs the file can't go on without it: these stop the process.
FILE* btkSbOpenFile(const std::string& name, const char* mode);
std::string btkSbReadFile(const std::string& name);
void btkSbWriteFile(const std::string& name, const std::string& contents);  // in the new recording

// Those of all threads of this process.
std::vector<std::string> btkSbEventFiles(const std::string& folder);
