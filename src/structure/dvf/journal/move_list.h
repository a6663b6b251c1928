// Inside the library: the list on disk of the moves that a job makes at its end. If the job is
// killed before it has made them all, the next job in this folder completes them (recovery.h).
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "structure/dvf/journal/user_reach.h"

namespace journal {

// The output folder contains a list of moves for each job that writes there. Its name is this text
// and a number.
inline constexpr char kUnfinished[] = ".unfinished_";

struct Step {
  std::string number;  // of the started file that gets the name `name`; "-": `name` is removed
  std::string name;    // relative to the output folder
};

// Names the list of moves that a job has in another of its output folders.
struct OtherList {
  std::string identity;  // plat::FileIdentity of the list, which begins with its name
  std::string folder;    // relative to the output folder of the list that refers to it
};

// Says which output files of a job get their final names at its end, and which earlier files are
// removed. Until then the output files have temporary names.
struct MoveList {
  std::string folder;   // output folder, with a '/' at its end
  std::string path;     // full name of the list
  FileOwner user = {};  // who wrote the list
  size_t files = 0;     // number of started files
  std::vector<Step> steps = {};

  // A job with several output folders has a list in each. The list in its first folder names the
  // `others`, and each of these names the `first`. They count only if the first list is complete,
  // so after a kill the moves are made in all folders or in none.
  std::vector<OtherList> others = {};
  std::optional<OtherList> first = {};
};

// Returns the full temporary name of an output file. `number` is the number that the job has given
// to the file in this folder.
std::string startedName(const MoveList& list, const std::string& number);

// Reads a list of moves from the disk. Sets `steps`, the moves that give the output files their
// final names, `files`, the number of these files, and the job's lists in other folders. Returns
// false if the list is incomplete or invalid; `files` is right even then.
bool readSteps(int descriptor, MoveList* list);

// Writes the steps by which output files get their final names to the job's list on disk, then a
// mark which shows that the list is complete. Returns false on failure.
bool writeSteps(int descriptor, const MoveList& list);

// Returns whether the user who wrote the list has the rights to make all its moves himself, and
// this job has them, too. Without his rights, he could use those of this job to change other
// people's files.
bool isWithinReach(const MoveList& list);

// Removes earlier files and gives the output files of a job their final names. `lists` has the
// job's list for each output folder, beginning with its first folder, which gets its files last.
// Also continues a try that was interrupted. Earlier files first get hidden names, and are removed
// when all output files are in place. If a file can't be moved, `failed` gets its name, and all
// files in all folders get the names back that they had before.
bool carryOut(const std::vector<const MoveList*>& lists, std::string* failed);

// Returns whether carryOut has changed anything in the folder of this list.
bool isBegun(const MoveList& list);

// Removes the output files of a job that still have temporary names. Then removes `list`, the job's
// list of moves, without which nobody would find these files.
void removeStarted(const MoveList& list);

}  // namespace journal
