// Inside the library: child programs, which talk over pipes or a loopback socket.
//
//   dvconChildProgram* program = dvconProgramStart("kssthumb", {path, "-ED", ...}, -1);
//   dvconProgramFollow(program, 60, [](const std::string& line) { ... });
//   dvconProgramClose(program);    // always: it ends and reaps the process
//
// No shell reads the arguments. Lines that are meant for the driver begin with the byte 1 and a
// letter (driver/dvcon/protocol.h).
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "platform/plat/process.h"

enum dvconChildState : int32_t {
  DVCON_PROGRAM_RUNNING = 1,
  DVCON_PROGRAM_LOST = -4,  // it ended, or closed the line
};

struct dvconChildProgram {
  std::string name;
  int32_t state = DVCON_PROGRAM_RUNNING;
  plat::Child process;
  int exitStatus = -1;  // 128 + a signal's number; -1 while it runs
  int input = -1;       // written by the driver
  int output = -1;      // read by it; with a socket the same as `input`
  int position = 0;
  int count = 0;
  char buffer[2048];
};

// Starts arguments[0] with pipes; a program of that name that still runs is returned as it is. With
// the `listener` of dvconListenSocketOpen, which is closed, the program has to call back on its
// port. Null on failure (reported), and without a report when there is no such program.
dvconChildProgram* dvconProgramStart(const std::string& name,
                                     const std::vector<std::string>& arguments, int listener);
dvconChildProgram* dvconProgramFind(const std::string& name);  // null unless it runs

// Tells the program to end, then makes it.
void dvconProgramClose(dvconChildProgram* program);

// A line with its "\n", cut at `size` - 1 bytes; its length. -2 when nothing came for `wait`
// milliseconds (0: waits without end), -1 when the program has ended and all was read.
int dvconProgramReadLine(dvconChildProgram* program, char* line, int size, int wait);

// Hands each line to `useLine`, until that answers false or the program has nothing more to say,
// and keeps the parent waiting. False (reported) for one that was silent for `patience` seconds, went
// on talking for ten times as long, or said more than any log should hold. 0 waits without end.
bool dvconProgramFollow(dvconChildProgram* program, int32_t patience,
                        const std::function<bool(const std::string& line)>& useLine);

constexpr int kProgramEndMs = 5000;  // for a program that has said all and goes on

// The steps of reading: whether something came before the program ended (reported), and how many bytes wait;
// -1 when it has ended.
bool dvconProgramFill(dvconChildProgram* program);
int dvconProgramBytesAvailable(const dvconChildProgram* program);

// The exit status, once dvconProgramReadLine gave -1; -1 when it goes on for `wait` milliseconds.
int dvconProgramWait(dvconChildProgram* program, int wait);

// False when not everything was taken (reported).
bool dvconProgramWrite(dvconChildProgram* program, const std::string& bytes);
bool dvconProgramCommand(dvconChildProgram* program, char letter, const char* text);
bool dvconProgramWriteLine(dvconChildProgram* program, const char* text);

const char* dvconShellGet();
bool dvconExecutableExists(const char* name);  // on the search path
// For people to read: no shell gets it.
std::string dvconCommandLineJoin(const std::vector<std::string>& arguments);

// Listens on the first free port from 8000 to 8999 of this machine alone, and returns it; -1 on
// failure (reported).
int dvconListenSocketOpen(int* listener);

// For signal handlers: ends the programs that run.
void dvconProgramsKill();
