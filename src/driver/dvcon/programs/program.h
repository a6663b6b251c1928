// Inside the library: starts child programs and exchanges lines with them, over pipes or a socket
// on this machine.
//
//   dvconChildProgram* program = dvconProgramStart("kssthumb", {path, "-ED", ...}, -1);
//   dvconProgramFollow(program, 60, [](const std::string& line) { ... });
//   dvconProgramClose(program);    // always: it ends and reaps the process
//
// The arguments don't pass through a shell. Lines that are meant for the driver begin with the byte
// 1 and a letter (driver/dvcon/protocol.h).
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "platform/plat/process.h"

enum dvconChildState : int32_t {
  DVCON_PROGRAM_RUNNING = 1,
  DVCON_PROGRAM_LOST = -4,  // the program has ended or closed the connection
};

struct dvconChildProgram {
  std::string name;
  int32_t state = DVCON_PROGRAM_RUNNING;
  plat::Child process;
  int exitStatus = -1;  // 128 + a signal's number; -1 while it runs
  int input = -1;       // the driver writes to it
  int output = -1;      // the driver reads from it; for a socket equal to `input`
  int position = 0;
  int count = 0;
  char buffer[2048];
};

// Starts the program arguments[0], with pipes for its input and output. `name` identifies it: if a
// program with this name is still running, that one is returned instead. `listener` is -1, or a
// socket from dvconListenSocketOpen to which the program must connect; it is closed here. Returns
// null after an error. If the program doesn't exist, returns null without a message.
dvconChildProgram* dvconProgramStart(const std::string& name,
                                     const std::vector<std::string>& arguments, int listener);
dvconChildProgram* dvconProgramFind(const std::string& name);  // null if it isn't running

// Asks the program to end, and kills it if it doesn't.
void dvconProgramClose(dvconChildProgram* program);

// Reads a line that the program has printed, with its "\n", and returns its length. Cuts it at
// `size` - 1 bytes. Returns -2 if nothing came for `wait` milliseconds (0: no limit), and -1 if the
// program has ended and everything was read.
int dvconProgramReadLine(dvconChildProgram* program, char* line, int size, int wait);

// Reads what the program prints, and passes each line to `useLine`. Ends when that returns false or
// the program has ended. Meanwhile the parent process is told that the job continues.
//
// Returns false after an error if the program printed nothing for `patience` seconds, was still
// printing after ten times that long, or printed more than any log should contain. If `patience` is
// 0, the time isn't limited.
bool dvconProgramFollow(dvconChildProgram* program, int32_t patience,
                        const std::function<bool(const std::string& line)>& useLine);

constexpr int kProgramEndMs = 5000;  // for a program that has given its result to end by itself

// These two functions let a caller read the output in steps of its own. dvconProgramFill waits for
// output, and returns false after an error if the program has ended. dvconProgramBytesAvailable
// returns how many bytes can be read now, or -1 if the program has ended.
bool dvconProgramFill(dvconChildProgram* program);
int dvconProgramBytesAvailable(const dvconChildProgram* program);

// Returns the exit status of the program. Call it after dvconProgramReadLine returned -1. Returns
// -1 if the program is still running after `wait` milliseconds.
int dvconProgramWait(dvconChildProgram* program, int wait);

// The three functions below write to the program's input. They return false after an error if not
// everything was written.
bool dvconProgramWrite(dvconChildProgram* program, const std::string& bytes);
bool dvconProgramCommand(dvconChildProgram* program, char letter, const char* text);
bool dvconProgramWriteLine(dvconChildProgram* program, const char* text);

const char* dvconShellGet();
bool dvconExecutableExists(const char* name);  // searches the directories in PATH
// Joins the arguments of a program to one text for messages. The text can't be used in a shell.
std::string dvconCommandLineJoin(const std::vector<std::string>& arguments);

// Opens a socket on the first free port from 8000 to 8999 that accepts connections from this
// machine only. Returns the port, or -1 after an error.
int dvconListenSocketOpen(int* listener);

// Ends all programs that are running. It is safe to call it in a signal handler.
void dvconProgramsKill();
