/*
 * Fetches the C library's message and converts it from the locale's encoding.
 */
#include "platform/plat/error.h"

#include <cstring>

#include "platform/plat/host_text.h"

namespace plat {

std::string ErrorText(int errorNumber) { return FromLocale(strerror(errorNumber)); }

}  // namespace plat
