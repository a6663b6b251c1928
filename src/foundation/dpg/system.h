// Environment, command line, and whether texts are UTF-8 or in an older character set.
#pragma once

// Returns whether texts are UTF-8. They are, unless the environment variable KSTEL_UTF8_ENCODING
// was "FALSE" at the first call; later changes have no effect. Programs that are started use the
// same mode.
bool dpgUtf8IsEnabled();

const char* dpgGetenv(const char* name);  // null when unset or empty
int dpgPutenv(const char* assignment);  // `assignment` is "NAME=value"; "NAME=" removes it; 0 or -1

// Returns true for white space. In UTF-8 mode, that is only a space and the codes 9 to 13.
bool dpgIsSpace(int character);

// Stores copies of the process's arguments in `arguments`, which must have room for all of them,
// and their number in `count`. The caller frees the copies. Does nothing while the environment
// variable KSTEL_DATA_BASE is set.
void dpgArgsFromCommandLine(int* count, char** arguments);
