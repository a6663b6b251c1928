// Messages on the console and in the log file.
//
// Formats end with their own "\n". Lines are cut after 4,096 bytes. Warnings and errors are in
// error.h, debug messages in monitor.h.
#pragma once

#include <cstddef>
#include <cstdint>

enum dpgConsole : int32_t {
  DPG_CONSOLE_LOG_ONLY = -1,
  DPG_CONSOLE_NONE = 0,  // also stops the log
  DPG_CONSOLE_OUTPUT = 1,
  DPG_CONSOLE_ERROR = 2,
};

enum dpgStampMode : int32_t { DPG_STAMP_NONE = 0, DPG_STAMP_ELAPSED = 1, DPG_STAMP_DATE = 2 };

// Settings for messages. The driver's options change them directly, except `console`: use
// dpgMessageSetConsole for that.
struct dpgMessageSettings {
  int32_t console = DPG_CONSOLE_ERROR;
  int32_t errorLevel = 1;    // errors with a greater severity aren't shown
  int32_t warningLevel = 1;  // warnings with a greater level aren't shown
  int32_t verboseLevel = 1;  // how much progress the other libraries print
  int32_t stampMode = DPG_STAMP_NONE;
  void (*fatalHook)() = nullptr;  // called by dpgFatal before it waits or ends
  void (*exitHook)() = nullptr;   // called at process exit before the log closes
};
extern dpgMessageSettings dpgMessage;

// The option "-vp" of the conversion program sets these flags, for example to print statistics of
// the levels of detail.
enum dpgProcessVerbosityFlag : uint32_t {
  DPG_VERBOSITY_LOD_STATISTICS = 0x2,
  DPG_VERBOSITY_FLIP_MODE_12 = 0x8,
};
extern uint32_t dpgProcessVerbosity;

void dpgPrint(const char* format, ...) __attribute__((format(printf, 1, 2)));
void dpgPrintStamped(const char* format, ...) __attribute__((format(printf, 1, 2)));
void dpgPrintString(const char* text);
// Continues the current line on the console. The text isn't written to the log.
void dpgPrintConsole(const char* format, ...) __attribute__((format(printf, 1, 2)));
// Shows a text such as "50%" on the console, without a line feed. The next message or status
// replaces it.
void dpgPrintStatus(const char* format, ...) __attribute__((format(printf, 1, 2)));
int dpgWrite(int descriptor, const char* text, int length);  // returns -1 when there is no text

enum dpgPromptFlag : uint32_t { DPG_PROMPT_ALWAYS = 0x1, DPG_PROMPT_EXACT_CASE = 0x2 };

// Shows `prompt` and waits until the user types one of the characters in `keys`. Returns that
// character as it is spelt in `keys`. Null `keys` accepts any key. Returns -1 at the end of the
// input or when there is no console; with DPG_PROMPT_ALWAYS, standard error is used instead of a
// missing console.
int dpgPromptKey(const char* prompt, const char* keys, uint32_t flags);

int dpgMessageSetConsole(int32_t console);  // returns 0
void dpgMessageReset();                     // closes the log and resets errors and program name

void dpgProgramNameSet(const char* path);  // keeps the part after the last separator
const char* dpgProgramNameGet();           // "<unknown program>" until set

enum dpgLogFlag : uint32_t {
  DPG_LOG_APPEND = 0x1,    // same as a '>' in front of the name
  DPG_LOG_NUMBERED = 0x2,  // writes to NAME_1.log, or to the next unused number
};

// Closes the current log file and opens a new one. With a null `name`, only closes the current one.
// `flags` are DPG_LOG_...: whether an existing file is continued, and whether the name gets a
// number. Returns 0, or -1 when the file can't be opened.
int dpgLogFileOpen(const char* name, uint32_t flags);
int dpgLogFileReset();            // continues in the next numbered file; returns 0 or -1
const char* dpgLogFileNameGet();  // null when no log is open

// Prints a message and ends the process with status -1.
[[noreturn]] void dpgFatal(const char* format, ...) __attribute__((format(printf, 1, 2)));
void dpgFatalHookSet(void (*hook)());
