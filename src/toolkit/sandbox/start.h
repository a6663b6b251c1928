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

// Names of folders end with a slash. In a replay, the copy of the program's file /home/x is
// workingFolder/home/x.
struct btkSbSettings {
  uint32_t flags = 0;
  std::string recordFolder = {};   // "": don't store the new recording of a replay
  std::string replayFolder = {};   // the recording to replay
  std::string workingFolder = {};  // "": a temporary folder
  std::string processName = "main";
  int32_t patience = 60;  // a replay stops after so many seconds without any call
};

// Call btkSbStart before the first thread to be recorded is started, and btkSbStop after the last
// one has ended.
void btkSbStart(const btkSbSettings& settings);
void btkSbStop();

// Inside the library: writes the files that can only be written at the end of the process.
void btkSbWriteExitFiles();

// Registers a callback for replays. It is called at each point at which a callback of this name was
// recorded, in the same thread.
void btkSbRegisterAsyncCallback(const char* name, void (*function)());

// ---- For a program that contains the toolkit and controls recordings itself

struct btkSbHost {
  // Calls `install` when the shims may be installed. Null: they are installed immediately.
  void (*takeOverrides)(void (*install)());
  void (*exit)();  // called before the last files of a recording are written; may be null
};
// Installs the shims and the recorded functions for processes; recording starts only with
// btkSbStart. The first two arguments are ignored. `*isAttached` is set to 1 unless it is null.
void btkSbAttachHost(void*, void*, const btkSbHost* host, int32_t* isAttached);
void btkSbRestoreProcessTable();  // restores the system's functions for processes

// Stops recording the calls of this thread until the next recording starts.
void btkSbDropController();

// Creates an empty file PROCESS.env<suffix> in the recording, as a mark for other programs that
// read the folder.
void btkSbTouchEnvMarker(const char* suffix);
