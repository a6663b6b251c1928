// Inside the library: the list on disk of the moves that a job makes at its end. If the job is
// killed before it has made them all, the next job in this folder completes them (recovery.h).
#pragma once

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

// Says which output files of a job get their final names at its end, and which earlier files are
// removed. Until then the output files have temporary names.
struct MoveList {
  std::string folder;   // output folder, with a '/' at its end
  std::string path;     // full name of the list
  FileOwner user = {};  // who wrote the list
  size_t files = 0;     // number of started files
  std::vector<Step> steps = {};
};

// Returns the full temporary name of an output file. `number` is the number that the job has given
// to the file in this folder.
std::string startedName(const MoveList& list, const std::string& number);

// Reads a list of moves from the disk. Sets `steps`, the moves that give the output files their
// final names, and `files`, the number of these files. Returns false if the list is incomplete or
// invalid; `files` is right even then.
bool readSteps(int descriptor, MoveList* list);

// Writes the steps by which output files get their final names to the job's list on disk, then a
// mark which shows that the list is complete. Returns false on failure.
bool writeSteps(int descriptor, const MoveList& list);

// Returns whether the user who wrote the list has the rights to make all its moves himself, and
// this job has them, too. Without his rights, he could use those of this job to change other
// people's files.
bool isWithinReach(const MoveList& list);

// Removes earlier files and gives the output files of a job their final names, as the list says.
// Also continues a try that was interrupted. Earlier files first get hidden names, and are removed
// when all output files are in place. If a file can't be moved, `failed` gets its name, and all
// files get the names back that they had before.
bool carryOut(const MoveList& list, std::string* failed);

// For a job with several output folders: hideEarlier makes the beginning of carryOut in advance, so
// that no earlier file can be opened any more. giveEarlierBack undoes it.
void hideEarlier(const MoveList& list);
void giveEarlierBack(const MoveList& list);

// Removes the output files of a job that still have temporary names. Then removes `list`, the job's
// list of moves, without which nobody would find these files.
void removeStarted(const MoveList& list);

}  // namespace journal
