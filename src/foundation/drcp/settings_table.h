// Inside the library: what settings.inc says.
#pragma once

#include <span>

enum drcpKind {
  DRCP_GROUP,  // a heading; `values` is the node that holds the settings below it
  DRCP_SWITCH,
  DRCP_NUMBER,
  DRCP_FACTOR,  // a number above 0
  DRCP_CHOICE,
  DRCP_TEXT,
  // A recipe that lies beside a model is outside input and can't set these.
  DRCP_FILE,
  DRCP_FOLDER,
  DRCP_PROGRAM,
};

struct drcpSetting {
  const char* name;  // '#' is a number, '*' any name
  drcpKind kind;
  const char* values;
  const char* byDefault;
  const char* meaning;
  bool isUnused;  // no job heeds it
};

std::span<const drcpSetting> drcpSettings();

// The setting at `path`, such as "adapter/srcPath/0"; null when there is none. Case doesn't matter.
const drcpSetting* drcpSettingFind(const char* path);
