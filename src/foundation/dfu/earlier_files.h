// Keeps files that unpacking an archive would replace, so that they can be put back later.
// Meanwhile they lie in a hidden folder beside their own place. If the process is killed, the next
// process that unpacks there puts them back.
#pragma once

#include <string>

struct dfuEarlierFiles {
  std::string folder;  // the folder where the files belong, ends with '/'
  std::string keptIn;  // the hidden folder, ends with '/'; "" when no file is kept
  int lock = -1;       // on `folder`: nobody else unpacks there until the files are back
};

// Locks `folder`, and waits at most `seconds` for other processes that unpack there. Returns false
// when one of them still has the lock.
bool dfuEarlierFilesBegin(dfuEarlierFiles* files, const std::string& folder, int seconds = 600);

// Moves the file `name` into the hidden folder. Returns false when that fails; a
// missing file is a success.
bool dfuEarlierFileKeep(dfuEarlierFiles* files, const std::string& name);

// Moves all kept files back, in place of the unpacked ones, and releases the lock.
void dfuEarlierFilesRestore(dfuEarlierFiles* files);

// Puts back the files that a killed process has left in the folder of `file`.
void dfuEarlierFilesRecover(const std::string& file);
