#pragma once

#include <cstdint>

// Converts a name or a text to `target`, the character set of an output file, like
// dpgStringConvert. If letters get lost, a warning says so once in each job (drcpWarnAgain), and
// names the settings that keep them.
const char* drcpOutputText(int32_t target, int32_t source, const char* text);
