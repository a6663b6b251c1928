// Starting child programs, and pipes to them as streams of handle_stream.h. For connections to
// other machines see connections.h. Only programs outside the repository use this header.
//
// A child inherits only its standard streams, so it sees the end of a pipe as soon as this process
// closes its own end. A single thread that both writes to a child and reads from it has to read
// often enough, or both sides wait for ever on full pipes.
#pragma once

#include "toolkit/files/handle_stream.h"
#include "toolkit/processes/records.h"

// Creates a pipe. ends[0] is for reading, ends[1] for writing. Returns a pfuStatus.
int32_t pfu_create_pipe_handles(win::Handle ends[2]);
int32_t pfu_pipe(int32_t writeMode, int32_t readMode, int32_t writeBuffer, int32_t readBuffer,
                 PF_File_Ptr** writeEnd, PF_File_Ptr** readEnd);

// A flag for starting a child program: it belongs to the terminal of this process, so an interrupt
// at the terminal ends it, too. Without the flag, the child gets a process group of its own, unless
// its standard input is a terminal.
inline constexpr uint32_t PFU_ATTACHED = 2;

// Starts a program. Only the first line of `command` is used; platform/win/process.h tells how it
// is split into arguments. Where a handle or stream is null, the child uses that of this process.
// `flags` may contain PFU_ATTACHED. The caller frees `process` with zem_free_proc. Returns a
// pfuStatus.
int32_t pfu_create_process(char* command, win::Handle input, win::Handle output, win::Handle errors,
                           btkProc** process, uint32_t flags);
int32_t pfu_spawn_with_streams(char* command, PF_File_Ptr* input, PF_File_Ptr* output,
                               PF_File_Ptr* errors, btkProc** process);

// Starts a program with a pipe to its input, and one from its output and error output. If `toChild`
// or `fromChild` is null, that pipe isn't created. `toBuffer` and `fromBuffer` are the sizes of the
// streams' buffers in bytes. `flags` may contain PFU_ATTACHED. Returns a pfuStatus.
int32_t pfu_spawn_ex(char* command, int32_t unused, int32_t toBuffer, int32_t fromBuffer,
                     PF_File_Ptr** toChild, PF_File_Ptr** fromChild, btkProc** process,
                     uint32_t flags);
int32_t pfu_spawn_piped(char* command, int32_t unused, int32_t toBuffer, int32_t fromBuffer,
                        PF_File_Ptr** toChild, PF_File_Ptr** fromChild, btkProc** process);
int32_t pfu_spawn(char* command, btkProc** process);
