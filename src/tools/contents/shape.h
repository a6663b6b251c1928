// Shape files of every format that has a reader.
#pragma once

#include <filesystem>

#include "tools/contents/product.h"

// No facts for a file that can't be read back.
ShapeFacts readShape(const std::filesystem::path& shape);
