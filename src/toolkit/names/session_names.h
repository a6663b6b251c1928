// How the names of models are told apart in the host's session.
#pragma once

#include <cstdint>

enum btkSessionNames : int32_t {
  BTK_SESSION_NAMES_OFF = 0,
  BTK_SESSION_NAMES_ALL = 1,  // names may contain punctuation
  BTK_SESSION_NAMES_USUAL = 2,
};
// Returns the mode (btkSessionNames). The first call reads it from the environment variable
// USE_UNIQUE_SESSION_NAME (no, all or true). If that isn't set, the default applies.
int32_t unique_session_name_mode();
int32_t set_unique_session_name_mode(int32_t mode);  // accepts 0 to 3; returns the previous mode
int32_t unique_session_name_default();
// Sets the default and returns the previous one. After a change, the next call of
// unique_session_name_mode determines the mode again.
int32_t set_unique_session_name_default(int32_t mode);
