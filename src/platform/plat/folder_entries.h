#pragma once

#include <dirent.h>

#include <cerrno>

namespace plat {

// Calls use(entry) for each entry of a folder and closes `listing`. Returns false and sets errno
// when the folder could not be read completely or `listing` is null; otherwise errno is 0.
template <class Use>
bool ForEachEntry(DIR* listing, const Use& use) {
  if (!listing) return false;
  const auto next = [listing] {
    errno = 0;  // readdir returns null at the end and on failure; only errno tells them apart
    return readdir(listing);
  };
  while (const dirent* entry = next()) use(*entry);
  const int error = errno;
  closedir(listing);
  errno = error;
  return error == 0;
}

}  // namespace plat
