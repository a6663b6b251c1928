// Inside the library: which versions of a name a folder has.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "toolkit/files/pfa.h"

// Tells each version of "bolt.prt", in the order of the folder. 0 when all of them were told. `isExact`: the name is
// spelt as the one asked for, else it differs in case.
using pfaVersionFound = std::function<void(int32_t version, bool isExact)>;
[[nodiscard]] int32_t pfaFindVersions(pfa* dir, std::u16string_view name,
                                      const pfaVersionFound& found);

// The newest version of the file that is spelt as `name`; when there is none, that of a file whose name differs in case
// only; else -1. `spelling` is the name of that other file if it has no version, else "".
//
// `alsoFolders` counts folders, too: a new file can't have the name of one. The answer is remembered until the folder
// changes, so asking again is quick.
[[nodiscard]] int32_t pfaNewestVersion(pfa* dir, std::u16string_view name, bool alsoFolders,
                                       int32_t* version, std::u16string* spelling);
