// The file msgerror.txt in the current folder, which collects messages about missing files.
#pragma once

#include <cstdint>

// Returns 1, or 0 when the file can't be written. Only the first failure is reported.
int32_t msg_append_error(const char16_t* text);
void close_error_log();  // the next message opens the file again

// Whether there were any messages since the start or the last call of clear_error_logged, even if
// they couldn't be written.
int32_t errors_were_logged();
void clear_error_logged();
