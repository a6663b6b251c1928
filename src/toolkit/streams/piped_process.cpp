#include "toolkit/streams/piped_process.h"

#include <cstdio>
#include <utility>

#include "platform/win/handle.h"
#include "toolkit/processes/primitives.h"
#include "toolkit/services/environment.h"

namespace {

// The two ends of a pipe. The destructor closes those that weren't handed over.
struct Pipe {
  ~Pipe() {
    for (const win::Handle end : {readEnd, writeEnd}) {
      if (end != win::INVALID_HANDLE) win::CloseHandle(end);
    }
  }
  bool open() { return Pipe_Create(&writeEnd, &readEnd, false); }

  win::Handle readEnd = win::INVALID_HANDLE;
  win::Handle writeEnd = win::INVALID_HANDLE;
};

win::Handle take(win::Handle* end) { return std::exchange(*end, win::INVALID_HANDLE); }

}  // namespace

bool btkPipedProcess::CreatePiped(const char* command, const char* folder, uint32_t flags) {
  Close();
  closePipes();
  Pipe input, output, errors;
  const bool areOpen = (!(flags & PIPE_INPUT) || input.open()) &&
                       (!(flags & PIPE_OUTPUT) || output.open()) &&
                       (!(flags & PIPE_ERRORS) || errors.open());
  if (!areOpen) {
    SetStatus(NOT_STARTED);
    return false;
  }
  if (!Launch(command, folder, input.readEnd, output.writeEnd, errors.writeEnd, flags))
    return false;
  btkIOSerializer* text = btkAsciiSerializer::Instance();
  if (flags & PIPE_INPUT) input_.Attach(take(&input.writeEnd), text);
  if (flags & PIPE_OUTPUT) output_.Attach(take(&output.readEnd), text);
  if (flags & PIPE_ERRORS) errors_.Attach(take(&errors.readEnd), text);
  return true;
}

void btkPipedProcess::closePipes() {
  input_.Close();
  output_.Close();
  errors_.Close();
}

int32_t btkPipedProcess::Detach() {
  closePipes();
  return btkProcess::Detach();
}

// ---- The shell

bool btkProcess::RunShell(const char* commands, bool wait) {
  btkString shell;
  if (!btk_env_get("COMSPEC", &shell)) {
    fputs("COMSPEC is not defined! OS shell cannot be executed!\n", stderr);
    return false;
  }
  btkPipedProcess process;
  if (!process.CreatePiped(shell.c_str(), nullptr, OWN_GROUP | HIDDEN | PIPE_INPUT)) {
    fprintf(stderr, "Process \"%s\" failed!\n", shell.c_str());
    return false;
  }
  process.Input() << commands << "\nexit\n";
  process.Input().Close();
  if (wait) process.Wait(btkTimeVal::Infinite());
  return true;
}
