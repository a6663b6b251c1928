#include "platform/plat/error.h"

#include <cstring>

namespace plat {

std::string ErrorText(int errorNumber) { return strerror(errorNumber); }

}  // namespace plat
