// Messages on the console and in the log file.
//
// Formats carry their own "\n". A line longer than 4,096 bytes is cut. Warnings and errors:
// error.h; debug lines: monitor.h.
#pragma once

#include <cstddef>
#include <cstdint>

enum dpgConsole : int32_t {
  DPG_CONSOLE_LOG_ONLY = -1,
  DPG_CONSOLE_NONE = 0,  // silences the log too
  DPG_CONSOLE_OUTPUT = 1,
  DPG_CONSOLE_ERROR = 2,
};

enum dpgStampMode : int32_t { DPG_STAMP_NONE = 0, DPG_STAMP_ELAPSED = 1, DPG_STAMP_DATE = 2 };

// What the driver's options set directly; `console` through dpgMessageSetConsole.
struct dpgMessageSettings {
  int32_t console = DPG_CONSOLE_ERROR;
  int32_t errorLevel = 1;    // errors of a greater severity aren't shown
  int32_t warningLevel = 1;  // nor warnings of a greater level
  int32_t verboseLevel = 1;  // how much progress the other libraries print
  int32_t stampMode = DPG_STAMP_NONE;
  void (*fatalHook)() = nullptr;  // called by dpgFatal before it waits or ends
  void (*exitHook)() = nullptr;   // called at process exit before the log closes
};
extern dpgMessageSettings dpgMessage;

// Switches of the worker's "-vp" option.
enum dpgProcessVerbosityFlag : uint32_t {
  DPG_VERBOSITY_LOD_STATISTICS = 0x2,
  DPG_VERBOSITY_FLIP_MODE_12 = 0x8,
};
extern uint32_t dpgProcessVerbosity;

void dpgPrint(const char* format, ...) __attribute__((format(printf, 1, 2)));
void dpgPrintStamped(const char* format, ...) __attribute__((format(printf, 1, 2)));
void dpgPrintString(const char* text);
// Continues the current line of the console; never goes to the log.
void dpgPrintConsole(const char* format, ...) __attribute__((format(printf, 1, 2)));
// A line on the console that the next message or status overwrites. Without "\n".
void dpgPrintStatus(const char* format, ...) __attribute__((format(printf, 1, 2)));
int dpgWrite(int descriptor, const char* text, int length);  // -1 for no text

enum dpgPromptFlag : uint32_t { DPG_PROMPT_ALWAYS = 0x1, DPG_PROMPT_EXACT_CASE = 0x2 };

// Asks until one of `keys` is typed and returns it as written in `keys`. Null `keys` takes any.
// -1 when there is no console (then DPG_PROMPT_ALWAYS asks on standard error) or no more input.
int dpgPromptKey(const char* prompt, const char* keys, uint32_t flags);

int dpgMessageSetConsole(int32_t console);  // returns 0
void dpgMessageReset();                     // closes the log and forgets errors and program name

void dpgProgramNameSet(const char* path);  // keeps the part after the last separator
const char* dpgProgramNameGet();           // "<unknown program>" until set

enum dpgLogFlag : uint32_t {
  DPG_LOG_APPEND = 0x1,    // also by a '>' in front of the name
  DPG_LOG_NUMBERED = 0x2,  // NAME_1.log, or the next number that is free
};

// Replaces the open log; null only closes it. 0, or -1 when the file can't be opened.
int dpgLogFileOpen(const char* name, uint32_t flags);
int dpgLogFileReset();            // goes on in the next numbered file: 0 or -1
const char* dpgLogFileNameGet();  // null without a log

// Prints and ends the process with status -1.
[[noreturn]] void dpgFatal(const char* format, ...) __attribute__((format(printf, 1, 2)));
void dpgFatalHookSet(void (*hook)());
