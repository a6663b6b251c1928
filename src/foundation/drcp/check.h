// Inside the library: tells people what a recipe asks for in vain, once in a job for each file.
#pragma once

#include <string>

struct dregNode;

// Checks what `file` holds before it goes over the settings in `below`, which may be null. A choice
// that doesn't exist is taken out, and so is a number with a decimal comma.
void drcpSettingsCheck(dregNode* contents, dregNode* below, const std::string& file);

// The same for one value. False when it must be taken out; `below` is what holds then, null for the
// default.
bool drcpSettingCheck(const std::string& path, const char* value, const char* below,
                      const std::string& place);
