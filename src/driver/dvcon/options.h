// The command line: options, usage text and console questions.
#pragma once

#include <cstddef>
#include <cstdint>

struct dpgOption;

// Puts the options into force and returns the number of other arguments, the files, in `files`: a
// list of the driver's that lasts until the next call. After a request for help, or an unknown
// option, it returns 0 and dpgErrors.pendingAction is set. `connect` opens the line to the parent.
int dvconArgumentsParse(int argumentCount, char** arguments, bool connect, char*** files);

void dvconOptionsInit();
// For programs that offer them, each with a file name as its value.
enum : int32_t { DVCON_OPTION_FILTER = 45, DVCON_OPTION_INPUT = 46 };
// Adds a block of `size` bytes, whose last entry ends the table.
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
int dvconLogFileSet(const char* file, int32_t mode);  // 0 or -1

// From now on signals that end the process, requests and crashes, reach the host's own handlers first.
// Only where it has none, the job at work is cleared away and the process ends with a message. An
// interactive run leaves all signals to the host, and KSTEL_CORE_DUMP leaves crashes to the system.
void dvconCoreDumpSetup();
// The host's handlers are back. So they are when the library is unloaded.
void dvconCoreDumpEnd();

// Told of a crash within its signal handler: the siginfo_t and the ucontext_t. Null: nobody is.
extern void (*dvconCrashHook)(int signal, void* info, void* context);

// Questions to the user, or to the parent of a child.
enum dvconFlipAnswer : int { DVCON_FLIP_NO = 0, DVCON_FLIP_YES = 1, DVCON_FLIP_QUIT = 2 };
int dvconFlipPrompt(int32_t keptTriangles, int32_t flippedTriangles);
int dvconPausePrompt(const char* text);  // 1 to quit
