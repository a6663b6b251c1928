// Inside the library: the list on disk of the moves that a job makes at its end. If the job is
// killed meanwhile, the next job in this folder completes them (recovery.h).
#pragma once

#include <sys/types.h>

#include <string>
#include <vector>

namespace journal {

// Name of a list in the output folder, without its number.
inline constexpr char kUnfinished[] = ".unfinished_";

struct Step {
  std::string number;  // of the started file that gets the name `name`; "-": `name` is removed
  std::string name;    // relative to the output folder
};

// A list of moves and the started files beside it.
struct MoveList {
  std::string folder;  // output folder, with a '/' at its end
  std::string path;    // full name of the list
  uid_t user;          // who wrote the list
  size_t files = 0;    // number of started files
  std::vector<Step> steps = {};
};

// Returns the full name of a started file.
std::string startedName(const MoveList& list, const std::string& number);

// Reads `files` and `steps`. Returns false if the list is incomplete or invalid; `files` is right
// even then.
bool readSteps(int descriptor, MoveList* list);

// Completes the list on disk with its steps.
bool writeSteps(int descriptor, const MoveList& list);

// Returns whether the user who wrote the list could make all its moves himself.
bool isWithinReach(const MoveList& list);

// Makes the moves of a list. Also continues a try that was interrupted: removals come first, so
// they are complete once a file has been moved. If a file can't be moved, `failed` gets its name,
// and files that were moved already are removed, because without a structure file nobody would know
// them.
bool carryOut(const MoveList& list, std::string* failed);

// Removes the started files of a list, and then the list, without which nobody would find the
// files.
void removeStarted(const MoveList& list);

}  // namespace journal
