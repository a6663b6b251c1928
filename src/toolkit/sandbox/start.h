// Switches recording on and off. Only tests do.
//
//   btkSbStart({BTK_SB_RECORD, "/tmp/first/"});
//   work();
//   btkSbStop();
//   btkSbStart({BTK_SB_REPLAY, "", "/tmp/first/", "/tmp/copies/"});
//   work();  // on copies of the files that were there the first time
//   btkSbStop();
//
// Not recorded are the order in which threads write to a file that others read meanwhile, and what a program reads from
// the descriptor of a device. Threads that others have started at once, as std::thread does, must begin with different
// calls (strangers.h).
//
// A recording holds the environment, the files and the received bytes of its program in clear: its folder is for its
// owner alone, and one that others can read is refused.
#pragma once

#include <string>

#include "toolkit/sandbox/controller.h"

// Folders end with a slash. A replay has the program's /home/x as workingFolder/home/x.
struct btkSbSettings {
  uint32_t flags = 0;
  std::string recordFolder = {};   // "": what a replay records goes nowhere
  std::string replayFolder = {};   // a recording
  std::string workingFolder = {};  // "": one that goes at the end
  std::string processName = "main";
  int32_t patience = 60;  // seconds without any call until a replay knows that one never comes
};

// Before the first thread that is to be recorded, and after the last.
void btkSbStart(const btkSbSettings& settings);
void btkSbStop();

// Inside the library: what is known only at the end of the process.
void btkSbWriteExitFiles();

// A replay calls the function on the thread where, and when, the recorded program was called by this name.
void btkSbRegisterAsyncCallback(const char* name, void (*function)());

// ---- For a program that has the toolkit inside and leads recordings itself

struct btkSbHost {
  // Calls `install` when the shims may stand in front of the system's calls. Null: at once.
  void (*takeOverrides)(void (*install)());
  void (*exit)();  // before a recording gets its last files; may be null
};
// Puts the shims and the recorded process functions in place; btkSbStart still decides whether anything is recorded. The
// first two arguments don't count. `isAttached` becomes 1; it may be null.
void btkSbAttachHost(void*, void*, const btkSbHost* host, int32_t* isAttached);
void btkSbRestoreProcessTable();  // the process functions of the system

// The calling thread's calls aren't recorded any more, until the next recording.
void btkSbDropController();

// Makes an empty file in the recording, named PROCESS.env and this suffix: a mark for whoever reads the folder later.
void btkSbTouchEnvMarker(const char* suffix);
