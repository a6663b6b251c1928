// Child programs, started with an argument vector: no shell reads the arguments.
#pragma once

#include <sys/types.h>

#include <array>
#include <string>
#include <vector>

namespace plat {

struct Child {
  pid_t pid = -1;
  int input = -1;   // writes to its standard input
  int output = -1;  // reads its standard output, and its standard error when asked for
  int report = -1;  // for Wait, of a program that `keepsStatus`
};

enum ChildPipes { CHILD_INPUT = 1, CHILD_OUTPUT = 2, CHILD_ERRORS_TOO = 4 };

// What a program gets that differs from this process.
struct Surroundings {
  const char* program = nullptr;  // what to run. Null: arguments[0]
  const char* folder = nullptr;
  // "NAME=value" texts. Null: those of Environment() (env.h).
  const std::vector<std::string>* environment = nullptr;
  // Descriptors for input, output and errors. They stay the caller's.
  std::array<int, 3> streams = {-1, -1, -1};
  // Kill ends what the program started, too, and an interrupt from the keyboard doesn't reach it.
  bool ownGroup = true;
  // Wait knows the exit status also in a host that ignores SIGCHLD, or whose handler waits for any child.
  // The program is a child of another process there, which `pid` names.
  bool keepsStatus = false;
};

// Starts the program, found along PATH when it has no folder. Standard streams without a pipe are those
// of `surroundings`, every other descriptor is closed in the child. No signal is blocked or ignored
// there. False with errno when it can't be started.
bool Start(const std::vector<std::string>& arguments, int pipes, Child* child,
           const Surroundings& surroundings = {});

// The host takes the status of a program that has ended when it ignores SIGCHLD or waits for any child.
// `keepsStatus` helps.
constexpr int STATUS_LOST = 1000;

// Waits at most `milliseconds` (-1: without end). Returns the exit status, 128 + the signal that
// ended it, STATUS_LOST, or -1 while it still runs.
int Wait(const Child& child, int milliseconds);

// Asks the program and those of its group to end, and after `graceMs` ends them. Reaps it. Does nothing once
// somebody has reaped it, since another process may have its number.
void Kill(const Child& child, int graceMs = 2000);

// Closes the pipes that are still open.
void ClosePipes(Child* child);

// Bytes that can be read without waiting; -1 when the descriptor can't tell.
int BytesWaiting(int descriptor);

// Full name of a program: as given, along PATH, without ".exe" when that isn't there; "" when none.
std::string FindProgram(const std::string& name);

}  // namespace plat
