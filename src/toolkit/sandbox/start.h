// Switches recording on and off. Only tests do.
//
//   btkSbStart({BTK_SB_RECORD, "/tmp/first/"});
//   work();
//   btkSbStop();
//   btkSbStart({BTK_SB_REPLAY, "", "/tmp/first/", "/tmp/copies/"});
//   work();  // on copies of the files that were there the first time
//   btkSbStop();
//
// Not recorded are the order in which threads get light locks and events (toolkit/core) or write to a file that others
// read meanwhile, which std::thread is which when several start at once, and what a FILE reads from a device.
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
};

// Before the first thread that is to be recorded, and after the last.
void btkSbStart(const btkSbSettings& settings);
void btkSbStop();

// Inside the library: what is known only at the end of the process.
void btkSbWriteExitFiles();

// A replay calls the function on the thread where, and when, the recorded program was called by this name.
void btkSbRegisterAsyncCallback(const char* name, void (*function)());
