// Inside the library: starts a program, for all functions of this module that do so.
#pragma once

#include <string>
#include <vector>

#include "platform/win/process.h"

// The process group of a new program.
enum class btkGroup : uint8_t {
  Ours,  // that of this process, so an interrupt from the keyboard reaches the program, too
  Own,   // a new one; the system stops the program if it reads from the terminal
  OwnUnlessAtTerminal,  // like Own, but like Ours if the program's standard input is a terminal
};

struct btkStart {
  const std::vector<std::string>* environment = nullptr;  // null: the environment of this process
  const char* folder = nullptr;                           // null or "": the folder of this process
  btkGroup group = btkGroup::Ours;
  win::StartupInfo streams = {};
};

// btkStartLine starts a program from a command line, btkStartWords from separate words. Both return
// whether that succeeded. `start` contains the program's environment, folder and streams. `process`
// and `id` may be null. The caller has to close the handle `process`.
bool btkStartLine(const char* command, bool byShell, const btkStart& start, win::Handle* process,
                  uint32_t* id);
bool btkStartWords(const std::vector<std::string>& words, const btkStart& start,
                   win::Handle* process, uint32_t* id);
