// Inside the library: warns about settings of a recipe that have no effect, once
// for each file in a job.
#pragma once

#include <string>

struct dregNode;

// Checks the settings of `file` before they are merged over those in `below`, which may be null.
// Invalid choices, and numbers with a decimal comma, are removed from `contents`.
void drcpSettingsCheck(dregNode* contents, dregNode* below, const std::string& file);

// Checks a single value of the file `place`. Returns false when the value must be ignored; then
// `below`, the value that was set before, stays in force, or the default if that is null.
bool drcpSettingCheck(const std::string& path, const char* value, const char* below,
                      const std::string& place);
