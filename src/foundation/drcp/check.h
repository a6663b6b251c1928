// Inside the library: warns about settings in a recipe (the settings file of a conversion) that
// have no effect, once for each file in a job.
#pragma once

#include <string>

struct dregNode;

// Checks the settings of the recipe (settings file) `file` before they are merged over those in
// `below`, which may be null. Invalid choices, and numbers with a decimal comma, are removed from
// `contents`.
void drcpSettingsCheck(dregNode* contents, dregNode* below, const std::string& file);

// Checks the setting `path` with the text `value`, which comes from the settings file `place`.
// Returns false when the value is invalid and must be ignored. The warning then says what holds
// instead: `below`, the value from another settings file, or the setting's default if `below` is
// null.
bool drcpSettingCheck(const std::string& path, const char* value, const char* below,
                      const std::string& place);
