// The command line: options, usage text and questions on the console.
#pragma once

#include <cstddef>
#include <cstdint>

struct dpgOption;

// Applies the options and returns the number of other arguments, the files. `files` receives a list
// of them that belongs to the driver and is valid until the next call. After a request for help or
// an unknown option, the function returns 0 and sets dpgErrors.pendingAction. `connect` opens the
// connection to the parent process.
int dvconArgumentsParse(int argumentCount, char** arguments, bool connect, char*** files);

void dvconOptionsInit();
// Options that only some programs offer. Each has a file name as its value.
enum : int32_t { DVCON_OPTION_FILTER = 45, DVCON_OPTION_INPUT = 46 };
// Adds options to the table. `size` is the size of `entries` in bytes. The last entry must have the
// type DPG_OPTION_END.
void dvconOptionsAdd(const dpgOption* entries, size_t size);
bool dvconOptionExists(int32_t code);

void dvconUsage(bool extended);
void dvconVersionPrint();
void dvconBannerPrint();

enum dvconLogMode : int32_t {
  DVCON_LOG_REPLACE = 0,
  DVCON_LOG_APPEND = 1,
  DVCON_LOG_NUMBERED = 2,
};
int dvconLogFileSet(const char* file, int32_t mode);  // returns 0 or -1

// Installs handlers for signals that end the process: requests to end, and crashes. They call the
// host's own handlers first. If the host has none, they remove the files of the current job and end
// the process with a message. An interactive run leaves all signals to the host, and the
// environment variable KSTEL_CORE_DUMP leaves crashes to the system.
void dvconCoreDumpSetup();
// Restores the host's handlers. This also happens when the library is unloaded.
void dvconCoreDumpEnd();

// Called within the signal handler of a crash, with the siginfo_t and the ucontext_t. May be null.
extern void (*dvconCrashHook)(int signal, void* info, void* context);

// These functions ask the user or, in a child, the parent process.
enum dvconFlipAnswer : int { DVCON_FLIP_NO = 0, DVCON_FLIP_YES = 1, DVCON_FLIP_QUIT = 2 };
int dvconFlipPrompt(int32_t keptTriangles, int32_t flippedTriangles);
int dvconPausePrompt(const char* text);  // returns 1 to quit
