// The command line: options, usage text and questions on the console.
#pragma once

#include <cstddef>
#include <cstdint>

struct dpgOption;

// Applies the options of the command line and returns the number of the other arguments, which are
// files. `files` receives a list of them. It belongs to the driver and is valid until the next
// call. With `connect`, also opens the connection to the parent process. If the user asks for help
// or an option is unknown, returns 0 and sets dpgErrors.pendingAction, so that the program ends.
int dvconArgumentsParse(int argumentCount, char** arguments, bool connect, char*** files);

void dvconOptionsInit();
// Options that only some programs offer. Each has a file name as its value.
enum : int32_t { DVCON_OPTION_FILTER = 45, DVCON_OPTION_INPUT = 46 };
// Adds options to those of the command line. `size` is the size of `entries` in bytes. The last
// entry must have the type DPG_OPTION_END.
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

// Installs handlers for signals that end the process, such as Ctrl-C and crashes. They first call
// the handlers of the host (the CAD program that has loaded this library). If the host has none,
// they remove the files of the current job and end the process with a message.
//
// All signals are left to the host if a user works with it. Crashes are left to the system if the
// environment variable KSTEL_CORE_DUMP is set.
void dvconCoreDumpSetup();
// Restores the signal handlers of the host, the CAD program that has loaded this library. This also
// happens when the library is unloaded.
void dvconCoreDumpEnd();

// If this isn't null, it is called when the process has crashed, inside the signal handler. `info`
// is the siginfo_t and `context` the ucontext_t.
extern void (*dvconCrashHook)(int signal, void* info, void* context);

// The functions below ask the user a question or, if there is a parent process, that process.
// dvconFlipPrompt asks whether some triangles of a shape are to be reversed, so that all face the
// same way.
enum dvconFlipAnswer : int { DVCON_FLIP_NO = 0, DVCON_FLIP_YES = 1, DVCON_FLIP_QUIT = 2 };
int dvconFlipPrompt(int32_t keptTriangles, int32_t flippedTriangles);
int dvconPausePrompt(const char* text);  // returns 1 to quit
