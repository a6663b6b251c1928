// Environment, command line, and whether texts are UTF-8 or in an older character set.
#pragma once

// True unless KSTEL_UTF8_ENCODING is "FALSE" at the first call; later changes have no effect.
// Programs that are started use the same mode.
bool dpgUtf8IsEnabled();

const char* dpgGetenv(const char* name);  // null when unset or empty
int dpgPutenv(const char* assignment);  // `assignment` is "NAME=value"; "NAME=" removes it; 0 or -1

// In UTF-8 mode, only a space and the codes 9 to 13 are white space.
bool dpgIsSpace(int character);

// Stores copies of the process's arguments in `arguments`, which must be large enough. Does nothing
// while the variable KSTEL_DATA_BASE is set.
void dpgArgsFromCommandLine(int* count, char** arguments);
