// Inside the library: the list on disk of the moves that a job makes at its end. If the job is
// killed before it has made them all, the next job of its user in this folder completes them
// (recovery.h).
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "foundation/dpg/unfinished.h"

namespace journal {

struct Step {
  std::string number;  // of the started file that gets the name `name`; "-": `name` is removed
  std::string name;    // relative to the output folder

  // States (stateOf) of what has this name before the moves, and of the started file. "" for none.
  // What has neither state is newer than the job.
  std::string before = "";
  std::string after = "";
};

// Names the hidden folder that a job has in another of its output folders.
struct OtherFolder {
  std::string identity;  // dpgUnfinished::identity()
  std::string folder;    // output folder, relative to that of the list that refers to it
};

// Says which output files of a job get their final names at its end, and which earlier files are
// removed. Until then the output files have temporary names in the job's hidden folder.
struct MoveList {
  std::string folder;                               // output folder, with a '/' at its end
  std::shared_ptr<dpgUnfinished> hidden = nullptr;  // contains the started files and this list
  std::vector<Step> steps = {};

  // A job with several output folders has a list in each. The list in its first folder names the
  // `others`, and each of these names the `first`. They count only if the first list is complete,
  // so after a kill the moves are made in all folders or in none.
  std::vector<OtherFolder> others = {};
  std::optional<OtherFolder> first = {};
};

// Returns the full temporary name of an output file. `number` is the number that the job has given
// to the file in this folder.
std::string startedName(const MoveList& list, const std::string& number);

// Reads the list that a job has left in `hidden`. Returns false if the list is incomplete, and no
// moves have been made.
bool readSteps(MoveList* list);

// Notes the states of all files, unless they are known. Writes the list to the disk, then a mark
// which shows that it is complete. Returns false on failure.
bool writeSteps(MoveList* list);

// Returns whether all output files have their final names.
bool isDone(const MoveList& list);

// Returns whether the moves replace nothing that is newer than the job.
bool isCurrent(const MoveList& list);

// Moves earlier files into the hidden folder and gives the output files of a job their final names.
// `lists` has the job's list for each output folder, beginning with its first folder, which gets
// its files last. Also continues a try that was interrupted. If a file can't be moved, `failed`
// gets its name, and all files in all folders get the names back that they had before.
bool carryOut(const std::vector<const MoveList*>& lists, std::string* failed);

// Gives all files the names back that they had before. Nothing newer is replaced.
void undo(const MoveList& list);

}  // namespace journal
