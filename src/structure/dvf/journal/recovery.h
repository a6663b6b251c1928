// Inside the library: completes or removes what killed jobs have left behind.
#pragma once

#include <string>

namespace journal {

// Completes what killed jobs have left in an output folder: gives their output files the final
// names, according to the list of moves that each job has left. If a list is incomplete, removes
// its files instead. `folder` ends with '/'.
void recoverAll(const std::string& folder);

}  // namespace journal
