// Files that make room for unpacked ones of the same names, and come back when those aren't needed any
// more. They wait in a hidden folder beside them; when the process is killed, the next one that
// works in their folder finds and returns them.
#pragma once

#include <string>

struct dfuEarlierFiles {
  std::string folder;  // where they belong, with a '/' at its end
  std::string keptIn;  // where they wait, with a '/' too; "" while there are none
  int lock = -1;       // on `folder`: nobody else unpacks there until they are back
};

// Waits for others that unpack into `folder`, at most so long. False when they still do.
bool dfuEarlierFilesBegin(dfuEarlierFiles* files, const std::string& folder, int seconds = 600);

// False when the file `name`, if there is one, can't make room.
bool dfuEarlierFileKeep(dfuEarlierFiles* files, const std::string& name);

// Replaces the unpacked ones.
void dfuEarlierFilesRestore(dfuEarlierFiles* files);

// Those that others have left in the folder of `file`.
void dfuEarlierFilesRecover(const std::string& file);
