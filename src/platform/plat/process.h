// Child programs, started with an argument vector: no shell reads the arguments.
#pragma once

#include <sys/types.h>

#include <array>
#include <string>
#include <vector>

namespace plat {

struct Child {
  pid_t pid = -1;
  int input = -1;   // pipe to its standard input
  int output = -1;  // pipe from its standard output, and its standard error with CHILD_ERRORS_TOO
  int report = -1;  // socket through which Wait gets the exit status; only with `keepsStatus`
  // If `pid` is a helper process (see `keepsStatus`): the number of the program itself, and a pidfd
  // for it, which ClosePipes closes.
  pid_t program = -1;
  int programDescriptor = -1;
};

enum ChildPipes { CHILD_INPUT = 1, CHILD_OUTPUT = 2, CHILD_ERRORS_TOO = 4 };

// The environment, folder and streams of a new program, as far as they differ from those of this
// process.
struct Surroundings {
  const char* program = nullptr;  // the program to run; null: arguments[0]
  const char* folder = nullptr;
  // The program's environment variables, as "NAME=value" texts. Null: all variables that
  // Environment() in env.h returns.
  const std::vector<std::string>* environment = nullptr;
  // Descriptors that become the program's standard input, output and error (-1: those of this
  // process). The caller still has to close them.
  std::array<int, 3> streams = {-1, -1, -1};
  // Starts a new process group, so Kill also ends the programs that the new program has started,
  // and an interrupt from the keyboard doesn't reach any of them.
  bool ownGroup = true;
  // Lets Wait return the exit status even if the host ignores SIGCHLD or waits for any child, which
  // would take the status away. If the host ignores or handles SIGCHLD, a helper process starts the
  // program, and `pid` is the number of that process. The helper is a copy of the host's process,
  // so where many programs are started, set this to HostDropsStatus().
  bool keepsStatus = false;
};

// Starts a program, which is looked up along PATH when its name has no folder. `pipes` says which
// of the program's standard streams are connected to this process (CHILD_INPUT ...); the others are
// those of `surroundings`. All other descriptors are closed in the program, and no signal is
// blocked or ignored there. Returns false and sets errno when the program can't be started.
bool Start(const std::vector<std::string>& arguments, int pipes, Child* child,
           const Surroundings& surroundings = {});

// Returns true if the system keeps no exit status of any child, since the host ignores SIGCHLD or
// has set SA_NOCLDWAIT. A host that only handles the signal may leave the status of our programs
// alone.
bool HostDropsStatus();

// The result of Wait when the exit status is unknown: the host has taken it, since it ignores
// SIGCHLD or waits for any child. Start the program with `keepsStatus` to avoid that.
constexpr int STATUS_LOST = 1000;

// Waits for a program to end, at most `milliseconds` (-1: for ever). Returns -1 while it still
// runs, otherwise its exit status. If a signal has ended it, that is 128 + the signal's number. If
// the host has taken the exit status away, returns STATUS_LOST.
int Wait(const Child& child, int milliseconds);

// Waits until the helper process of `keepsStatus` has told how its program ended, and returns the
// status in the form of waitpid(). Returns -1 if the helper has been killed. `report` is the socket
// of a Child.
int ReportedStatus(int report);

// Asks the program and its process group to end, and kills them after `graceMs` milliseconds. Does
// nothing when somebody has already waited for the program, since another process may have its
// number now.
void Kill(const Child& child, int graceMs = 2000);

void ClosePipes(Child* child);

// Returns how many bytes can be read from a descriptor without waiting, or -1 when that is unknown.
int BytesWaiting(int descriptor);

// Returns the full name of the program `name`, which is looked up along PATH if it has no folder.
// For "x.exe" also finds "x". Returns "" when there is no such program.
std::string FindProgram(const std::string& name);

}  // namespace plat
