// msgerror.txt in the current folder, which gathers messages about missing files.
#pragma once

#include <cstdint>

// 1, or 0 when the file can't be written. The first failure is reported.
int32_t msg_append_error(const char16_t* text);
void close_error_log();  // the next message opens it again

// Whether there were messages since the start or the last clearing, written or not.
int32_t errors_were_logged();
void clear_error_logged();
