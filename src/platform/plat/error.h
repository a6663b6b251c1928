#pragma once

#include <string>

namespace plat {

std::string ErrorText(int errorNumber);  // Returns the system's message for errno, in UTF-8.

}  // namespace plat
