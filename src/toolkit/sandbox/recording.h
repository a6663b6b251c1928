// Inside the library: what all threads share while something is recorded.
#pragma once

#include <unistd.h>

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
#include "toolkit/sandbox/steps.h"
#include "toolkit/sandbox/strangers.h"

struct btkSbRecording {
  explicit btkSbRecording(const btkSbSettings& given) : settings(given) {}
  ~btkSbRecording();

  btkSbController* open(const btkThreadContext* context);  // null for one that has ended
  void close(btkSbController* controller);
  void leaveOthers();  // at the exit of the process; a replay lets them get as far as they had got

  const pid_t process = getpid();  // not that of its forked children
  btkSbSettings settings;
  btkSbSteps steps{settings};
  btkSbStrangers strangers{settings};
  bool ownsWorkingFolder = false;
  const uintptr_t number = ++count;  // differs from that of any other
  btkSbContent content;
  btkSbHandles handles;
  btkSbEnvironment environment;

  std::mutex lock;
  std::map<std::string, btkSbController*> controllers;  // by thread; null when it has ended
  uint32_t strangerCount = 0;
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
