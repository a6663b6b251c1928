// The file msgerror.txt in the current folder, in which messages about missing files are collected.
#pragma once

#include <cstdint>

// Appends a message to the file msgerror.txt in the current folder. Returns 1, or 0 when the file
// can't be written. Only the first failure is reported.
int32_t msg_append_error(const char16_t* text);
void close_error_log();  // the next message opens the file again

// Returns 1 if there were any messages since the start or the last call of clear_error_logged, even
// if they couldn't be written.
int32_t errors_were_logged();
void clear_error_logged();
