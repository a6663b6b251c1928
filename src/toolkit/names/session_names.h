// How the host application tells the names of loaded models apart.
#pragma once

#include <cstdint>

enum btkSessionNames : int32_t {
  BTK_SESSION_NAMES_OFF = 0,
  BTK_SESSION_NAMES_ALL = 1,  // names may contain punctuation
  BTK_SESSION_NAMES_USUAL = 2,
};
// Returns how the host application tells the names of loaded models apart. This is a number of
// btkSessionNames, on which it also depends whether names may contain punctuation. The first call
// reads it from the environment variable USE_UNIQUE_SESSION_NAME (no, all or true). If that isn't
// set, the result is unique_session_name_default().
int32_t unique_session_name_mode();
int32_t set_unique_session_name_mode(int32_t mode);  // accepts 0 to 3; returns the previous mode
int32_t unique_session_name_default();
// Sets the default for unique_session_name_mode, which tells how the host application tells the
// names of loaded models apart (btkSessionNames). It is used if the environment variable
// USE_UNIQUE_SESSION_NAME isn't set. Returns the previous default. After a change, the next call of
// unique_session_name_mode determines the mode again.
int32_t set_unique_session_name_default(int32_t mode);
