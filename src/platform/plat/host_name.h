#pragma once

#include <unistd.h>

#include <climits>
#include <string>

namespace plat {

// Returns the name of this machine as it is set there, perhaps with its domain, or "".
inline std::string HostName() {
  char name[HOST_NAME_MAX + 1];
  return gethostname(name, sizeof(name)) == 0 ? name : "";
}

}  // namespace plat
