// Names of files made of texts from outside.
#pragma once

#include <string>
#include <string_view>

// One name of a file or folder: no separators, drives, "." or "..".
std::string dvfSafeName(std::string_view text);

// The same for a path below the output folder.
std::string dvfSafePath(std::string_view text);
