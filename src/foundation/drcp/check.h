// Inside the library: warns about settings in a recipe (the settings file of a conversion) that
// have no effect, once for each file in a job.
#pragma once

#include <string>

struct dregNode;

// Checks the settings of the recipe (settings file) `file` before they are merged over those in
// `below`, which may be null. Invalid choices, and numbers with a decimal comma, are removed from
// `contents`.
void drcpSettingsCheck(dregNode* contents, dregNode* below, const std::string& file);
