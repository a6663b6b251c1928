// Inside the library: the table in settings.inc.
#pragma once

#include <span>

enum drcpKind {
  DRCP_GROUP,  // a heading; `values` is the node that contains the following settings
  DRCP_SWITCH,
  DRCP_NUMBER,
  DRCP_AMOUNT,  // a number that isn't below 0
  DRCP_FACTOR,  // a number above 0
  DRCP_CHOICE,
  DRCP_ERRORS,  // numbers of errors, whatever separates them
  DRCP_TEXT,
  // Settings of the kinds below name a file, folder or program. A settings file that lies beside a
  // model may come from anybody, so these settings are ignored there.
  DRCP_FILE,
  DRCP_FOLDER,
  DRCP_PROGRAM,
};

struct drcpSetting {
  const char* name;  // '#' stands for a number, '*' for any name
  drcpKind kind;
  const char* values;
  const char* byDefault;
  const char* meaning;
  bool isUnused;  // known, but without effect on any job
};

std::span<const drcpSetting> drcpSettings();

// Returns the known setting with a path such as "adapter/srcPath/0", or null. Case doesn't matter.
const drcpSetting* drcpSettingFind(const char* path);
