// Inside the library: finds the versions of a file in a folder.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "toolkit/files/pfa.h"

// Called for each version that is found. `isExact` is false if the file's name differs from the
// wanted one in case.
using pfaVersionFound = std::function<void(int32_t version, bool isExact)>;
// Calls `found` for each version of a name such as "bolt.prt", in the order of the folder. Returns
// 0 when the whole folder was read.
[[nodiscard]] int32_t pfaFindVersions(pfa* dir, std::u16string_view name,
                                      const pfaVersionFound& found);

// Finds the newest version of the file named `name`. Only if there is none, looks for files whose
// names differ in case. `version` is -1 when nothing was found. `spelling` becomes the name of a
// file that differs in case and has no version, else "".
//
// With `alsoFolders`, folders count as well, since a new file can't have the name of a folder.
// Results are remembered until the folder changes, so further calls are fast.
[[nodiscard]] int32_t pfaNewestVersion(pfa* dir, std::u16string_view name, bool alsoFolders,
                                       int32_t* version, std::u16string* spelling);
