// Texts of system errors.
#pragma once

#include <string>

namespace plat {

std::string ErrorText(int errorNumber);  // an errno value

}  // namespace plat
