#pragma once

#include <unistd.h>

#include <climits>
#include <string>

namespace plat {

// Returns the network name of this machine, perhaps with its domain, or "" on failure.
inline std::string HostName() {
  char name[HOST_NAME_MAX + 1];
  return gethostname(name, sizeof(name)) == 0 ? name : "";
}

}  // namespace plat
