// Inside the library: completes or removes what killed jobs of this user have left behind.
#pragma once

#include <set>
#include <string>

namespace journal {

using Places = std::set<std::string>;

// Returns the full name of a folder without links, or "" if there is no such folder.
std::string placeOf(const std::string& folder);

// Completes what killed jobs have left in an output folder: gives their output files the final
// names, according to the list of moves that each job has left. If a list is incomplete, or
// something newer has one of these names, removes the output files instead. A job with several
// output folders is completed in all of them. If another job is moving files into one of these, all
// are left for the next job. `folder` ends with '/'. `locked` has the folders that this job has
// locked (FolderLock), among them `folder`. Returns false if unfinished work of other users is
// there, which stays.
bool recoverAll(const std::string& folder, const Places& locked);

}  // namespace journal
