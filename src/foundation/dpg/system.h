// Environment, command line and the choice between UTF-8 and old character sets.
#pragma once

// Decided at the first call and never again: off only when KSTEL_UTF8_ENCODING is "FALSE". Child
// processes inherit the mode.
bool dpgUtf8IsEnabled();

const char* dpgGetenv(const char* name);  // null when unset or empty
int dpgPutenv(const char* assignment);    // "NAME=value"; "NAME=" removes it. 0 or -1

// In UTF-8 mode space and the codes 9 to 13 only.
bool dpgIsSpace(int character);

// Stores new copies of the process's arguments in `arguments`, which must have room for them all.
// Does nothing while KSTEL_DATA_BASE is set.
void dpgArgsFromCommandLine(int* count, char** arguments);
