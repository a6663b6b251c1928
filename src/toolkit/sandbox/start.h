// Starts and stops recordings and replays. Only tests use this.
//
//   btkSbStart({BTK_SB_RECORD, "/tmp/first/"});
//   work();
//   btkSbStop();
//   btkSbStart({BTK_SB_REPLAY, "", "/tmp/first/", "/tmp/copies/"});
//   work();  // uses copies of the files as they were during the recording
//   btkSbStop();
//
// Not recorded are the order in which threads write to a file while others read it, and data that a
// program reads from a device by its descriptor. If threads are started from outside the toolkit at
// the same time, for example as std::thread, they must begin with different calls (strangers.h).
//
// A recording contains the program's environment, files and received data without encryption. So
// only its owner may have access to its folder; a folder that others can read is refused.
#pragma once

#include <string>

#include "toolkit/sandbox/controller.h"

// What to record or replay. Names of folders end with a slash. In a replay, the copy of the
// program's file /home/x is workingFolder/home/x.
struct btkSbSettings {
  uint32_t flags = 0;
  std::string recordFolder = {};   // "": don't store the new recording of a replay
  std::string replayFolder = {};   // the recording to replay
  std::string workingFolder = {};  // "": a temporary folder
  std::string processName = "main";
  int32_t patience = 60;  // a replay stops after so many seconds without any call
};

// Start and stop a recording or a replay. Call btkSbStart before the first thread that shall be
// recorded is started, and btkSbStop after the last one has ended.
void btkSbStart(const btkSbSettings& settings);
void btkSbStop();

// Inside the library: writes those files of a recording that can only be written at the end of the
// process.
void btkSbWriteExitFiles();

// Registers a function that a replay calls wherever a callback of this name was recorded, in the
// same thread.
void btkSbRegisterAsyncCallback(const char* name, void (*function)());

// ---- For a program that contains the toolkit and controls recordings itself

struct btkSbHost {
  // Called with a function that installs the shims, which record system calls. The host application
  // calls that function when it is ready for them. If `takeOverrides` is null, the shims are
  // installed at once.
  void (*takeOverrides)(void (*install)());
  void (*exit)();  // called before the last files of a recording are written; may be null
};
// Makes it possible to record: installs functions that record system calls, in front of the usual
// ones. Recording itself starts only with btkSbStart. `host` contains functions of the host
// application and may be null. The first two arguments are ignored. `*isAttached` becomes 1, unless
// `isAttached` is null.
void btkSbAttachHost(void*, void*, const btkSbHost* host, int32_t* isAttached);
void btkSbRestoreProcessTable();  // restores the system's functions for processes

// Stops recording the calls of this thread until the next recording starts.
void btkSbDropController();

// Creates an empty file in the recording, as a mark for other programs that read the folder. Its
// name is that of the process, followed by ".env" and `suffix`. Does nothing when nothing is
// recorded.
void btkSbTouchEnvMarker(const char* suffix);
