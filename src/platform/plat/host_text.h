#pragma once

#include <langinfo.h>

#include <string>
#include <string_view>

namespace plat {

// Converts a text that the C library has written, such as a reason or the name of a month, to UTF-8.
// In a host with an older locale it has another character set. `codeSet` says in which part of the
// locale the name of this set stands: _NL_TIME_CODESET for dates.
std::string FromLocale(std::string_view text, nl_item codeSet = CODESET);

}  // namespace plat
