// Inside the library: texts of annotations as files before version 7 have them.
#pragma once

#include <string>

namespace ol {

std::string markupTextConvert(std::string_view text);

}  // namespace ol
