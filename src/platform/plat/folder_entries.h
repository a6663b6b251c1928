// Reading a folder to its end.
#pragma once

#include <dirent.h>

#include <cerrno>

namespace plat {

// Calls use(entry) for each, and closes the listing. False with errno when there may be more than it has seen, or
// when `listing` is null; else errno is 0.
template <class Use>
bool ForEachEntry(DIR* listing, const Use& use) {
  if (!listing) return false;
  const auto next = [listing] {
    errno = 0;  // nothing else tells a failure from the end
    return readdir(listing);
  };
  while (const dirent* entry = next()) use(*entry);
  const int error = errno;
  closedir(listing);
  errno = error;
  return error == 0;
}

}  // namespace plat
