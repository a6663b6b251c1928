// Inside the library: the state of a recording or replay, which all threads share.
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

  btkSbController* open(const btkThreadContext* context);  // null for a thread that has ended
  void close(btkSbController* controller);
  // Called when the process exits: ends the recording or replay of all other threads. A replay
  // first waits until these threads have come as far as in the recording.
  void leaveOthers();

  const pid_t process = getpid();  // forked children aren't recorded
  btkSbSettings settings;
  btkSbSteps steps{settings};
  btkSbStrangers strangers{settings};
  bool ownsWorkingFolder = false;
  const uintptr_t number = ++count;  // differs for each recording of this process
  btkSbContent content;
  btkSbHandles handles;
  btkSbEnvironment environment;

  std::mutex lock;
  std::map<std::string, btkSbController*> controllers;  // by thread; null for one that has ended
  uint32_t strangerCount = 0;
  std::map<std::string, void (*)()> callbacks;

 private:
  static inline constinit std::atomic<uintptr_t> count{0};
};
// The current recording. It is valid while btkSbFlagWord isn't 0. It is on the heap, since threads
// may still be running when this library's static variables are destroyed.
inline constinit btkSbRecording* btkSbNow = nullptr;

// The functions below open, read and write files of a recording. If that fails, they stop the
// process.
FILE* btkSbOpenFile(const std::string& name, const char* mode);
std::string btkSbReadFile(const std::string& name);
void btkSbWriteFile(const std::string& name, const std::string& contents);  // in the new recording
