// Inside the library: what every launcher of this room starts its programs with.
#pragma once

#include <string>
#include <vector>

#include "platform/win/process.h"

struct btkStart {
  const std::vector<std::string>* environment = nullptr;  // null: that of this process
  const char* folder = nullptr;                           // "" is none, too
  bool ownGroup = false;
  win::StartupInfo streams = {};
};

// The handle and the id are stored where there is a place for them. A handle is the caller's.
bool btkStartLine(const char* command, bool byShell, const btkStart& start, win::Handle* process,
                  uint32_t* id);
bool btkStartWords(const std::vector<std::string>& words, const btkStart& start,
                   win::Handle* process, uint32_t* id);
