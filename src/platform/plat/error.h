#pragma once

#include <string>

namespace plat {

std::string ErrorText(int errorNumber);  // Returns the system's message for an errno value.

}  // namespace plat
