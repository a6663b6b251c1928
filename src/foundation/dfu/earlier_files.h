// Keeps files that unpacking an archive would replace, so that they can be put back later.
// Meanwhile they lie in a hidden folder beside their own place. If the process is killed, the next
// process that unpacks there puts them back.
//
//   FOLDER/.earlier_0/.earlier_0 12 34 .../NAME   the inner folder tells for which one it stands
//
// Others may rename folders where they may write. So a left folder counts only if it belongs to
// this user, nobody else may write in it, and it has its own name and place.
#pragma once

#include <set>
#include <string>

struct dfuEarlierFiles {
  std::string folder;  // the folder where the files belong, ends with '/'
  std::string keptIn;  // a folder in the hidden one, ends with '/'; "" when no file is kept
  int lock = -1;       // on `folder`: nobody else unpacks there until the files are back
  std::set<std::string> madeFolders = {};  // new folders that the archive has needed
};

// Locks `folder`, in which an archive will be unpacked. Waits at most `seconds` for other processes
// that unpack there, and returns false when one of them still has the lock. Otherwise returns true,
// also when the disk doesn't support locks.
bool dfuEarlierFilesBegin(dfuEarlierFiles* files, const std::string& folder, int seconds = 600);

// Before an archive is unpacked, this keeps a file that it would replace: moves the file `name`
// from the target folder into a hidden folder. Returns false when that fails. Returns true also
// when there is no such file.
bool dfuEarlierFileKeep(dfuEarlierFiles* files, const std::string& name);

// Removes the folders that unpacking has made, unless they contain anything.
void dfuEarlierFilesRemoveFolders(dfuEarlierFiles* files);

// Moves all files back that dfuEarlierFileKeep has moved into the hidden folder. They replace the
// unpacked files of the same names. Then releases the lock on the folder.
void dfuEarlierFilesRestore(dfuEarlierFiles* files);

// While an archive is unpacked, files that it replaces are kept in a hidden folder. If the process
// was killed meanwhile, they are still there. Puts back the files from such folders beside `file`.
void dfuEarlierFilesRecover(const std::string& file);
