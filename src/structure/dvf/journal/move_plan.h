// Inside the library: decides which files of a job get which names, and which earlier files go.
#pragma once

#include <string>
#include <vector>

namespace journal {

struct MoveList;
struct OutputFile;

// Returns whether an output file can be moved from its temporary name `started` into the folder
// with the descriptor `folder`. Returns false and sets errno if it can't.
bool canMove(const std::string& started, int folder);

// Plans the end of a job in one output folder: which output files get their final names, and which
// earlier files are removed. Adds these steps to `list`. `files` are in the order in which they are
// moved. Returns false after an error: a file is missing or can't get its name. Warns if the result
// of another model is replaced.
bool planMoves(const std::vector<OutputFile>& files, MoveList* list);

}  // namespace journal
