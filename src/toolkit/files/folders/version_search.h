// Inside the library: which versions of a name a folder has.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "toolkit/files/pfa.h"

// Tells each version of "bolt.prt", in the order of the folder. 0 when all of them were told.
using pfaVersionFound =
    std::function<void(int32_t version, bool isExact)>;  // not exact: in other case
[[nodiscard]] int32_t pfaFindVersions(pfa* dir, std::u16string_view name,
                                      const pfaVersionFound& found);

// -1: there is none. `alsoFolders`: for a new file, since a folder may have its name. Asked again about a folder whose
// listing is kept, it needn't go through it. `spelling` is that of the file without a version when it is there in other
// case only, else "".
[[nodiscard]] int32_t pfaNewestVersion(pfa* dir, std::u16string_view name, bool alsoFolders,
                                       int32_t* version, std::u16string* spelling);
