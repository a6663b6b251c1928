// Inside the library: decides which files of a job get which names, and which earlier files go.
#pragma once

#include <vector>

namespace journal {

struct MoveList;
struct OutputFile;

// Adds the steps for a job's files in one output folder. `files` are in the order in which they are
// moved. Returns false after an error: a file is missing or can't get its name. Warns if the result
// of another model is replaced.
bool planMoves(const std::vector<OutputFile>& files, MoveList* list);

}  // namespace journal
