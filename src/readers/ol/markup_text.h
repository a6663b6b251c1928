// Inside the library: converts the texts of annotations from files before version 7.
#pragma once

#include <string>

namespace ol {

std::string markupTextConvert(std::string_view text);

}  // namespace ol
