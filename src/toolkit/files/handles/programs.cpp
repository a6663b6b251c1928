#include "toolkit/files/handles/programs.h"

#include <utility>

#include "platform/win/handle.h"
#include "platform/win/process.h"
#include "toolkit/editing/trim.h"
#include "toolkit/files/handles/stream_record.h"
#include "toolkit/memory/memmgr.h"
#include "toolkit/processes/start.h"

using win::Handle;
using win::NO_HANDLE;

namespace {

// The two ends of a pipe. The destructor closes both, unless they have been handed over.
struct Pipe {
  Pipe() = default;
  ~Pipe() {
    closeEnd(&readEnd);
    closeEnd(&writeEnd);
  }
  Pipe(const Pipe&) = delete;

  int32_t create() { return pfuResult(win::CreatePipe(&readEnd, &writeEnd)); }
  static void closeEnd(Handle* end) {
    if (*end != NO_HANDLE) win::CloseHandle(std::exchange(*end, NO_HANDLE));
  }

  Handle readEnd = NO_HANDLE;
  Handle writeEnd = NO_HANDLE;
};

void makeStream(Handle* end, int32_t access, int32_t mode, int32_t bufferSize,
                PF_File_Ptr** stream) {
  pfu_fdopen(std::exchange(*end, NO_HANDLE), PF_NULL_Descriptor, nullptr, access, PFU_PIPE, mode,
             bufferSize, stream);
}

Handle handleOf(const PF_File_Ptr* stream) { return stream ? stream->handle : NO_HANDLE; }

}  // namespace

int32_t pfu_create_pipe_handles(Handle ends[2]) {
  return pfuResult(win::CreatePipe(&ends[0], &ends[1]));
}

int32_t pfu_pipe(int32_t writeMode, int32_t readMode, int32_t writeBuffer, int32_t readBuffer,
                 PF_File_Ptr** writeEnd, PF_File_Ptr** readEnd) {
  Pipe pipe;
  const int32_t status = pipe.create();
  if (status != PFU_SUCCESS) return status;
  makeStream(&pipe.writeEnd, PFU_WRITE, writeMode, writeBuffer, writeEnd);
  makeStream(&pipe.readEnd, PFU_READ, readMode, readBuffer, readEnd);
  return PFU_SUCCESS;
}

int32_t pfu_create_process(char* command, Handle input, Handle output, Handle errors,
                           btkProc** process, uint32_t flags) {
  const auto orOwn = [](Handle handle) {
    return handle == NO_HANDLE ? win::INVALID_HANDLE : handle;
  };
  const btkStart start = {
      .group = flags & PFU_ATTACHED ? btkGroup::Ours : btkGroup::OwnUnlessAtTerminal,
      .streams = {true, orOwn(input), orOwn(output), orOwn(errors)}};
  btkProc child = {BTK_PROC_PROCESS, 0, NO_HANDLE};
  if (!btkStartLine(str_trim_line(command), false, start, &child.handle, &child.id)) {
    return pfu_status_from_errno();
  }
  *process = static_cast<btkProc*>(getmem(sizeof(child)));
  **process = child;
  return PFU_SUCCESS;
}

int32_t pfu_spawn_with_streams(char* command, PF_File_Ptr* input, PF_File_Ptr* output,
                               PF_File_Ptr* errors, btkProc** process) {
  return pfu_create_process(command, handleOf(input), handleOf(output), handleOf(errors), process,
                            1);
}

int32_t pfu_spawn_ex(char* command, int32_t, int32_t toBuffer, int32_t fromBuffer,
                     PF_File_Ptr** toChild, PF_File_Ptr** fromChild, btkProc** process,
                     uint32_t flags) {
  Pipe input, output;
  int32_t status = toChild ? input.create() : int32_t{PFU_SUCCESS};
  if (status == PFU_SUCCESS && fromChild) status = output.create();
  if (status != PFU_SUCCESS) return status;
  btkProc* child;
  status =
      pfu_create_process(command, input.readEnd, output.writeEnd, output.writeEnd, &child, flags);
  if (status != PFU_SUCCESS) return status;
  if (process) {
    *process = child;
  } else {
    zem_free_proc(&child);
  }
  if (toChild) makeStream(&input.writeEnd, PFU_WRITE, PFU_TEXT, toBuffer, toChild);
  if (fromChild) makeStream(&output.readEnd, PFU_READ, PFU_TEXT, fromBuffer, fromChild);
  return PFU_SUCCESS;
}

int32_t pfu_spawn_piped(char* command, int32_t unused, int32_t toBuffer, int32_t fromBuffer,
                        PF_File_Ptr** toChild, PF_File_Ptr** fromChild, btkProc** process) {
  return pfu_spawn_ex(command, unused, toBuffer, fromBuffer, toChild, fromChild, process, 1);
}

int32_t pfu_spawn(char* command, btkProc** process) {
  return pfu_spawn_piped(command, 0, 0, 0, nullptr, nullptr, process);
}
