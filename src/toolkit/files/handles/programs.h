// Starting child programs, and pipes to them as streams of handle_stream.h. For connections to
// other machines see connections.h.
//
// A child inherits only its standard streams, so it sees the end of a pipe as soon as this process
// closes its own end. A single thread that both writes to a child and reads from it has to read
// often enough, or both sides wait for ever on full pipes.
#pragma once

#include "toolkit/files/handle_stream.h"
#include "toolkit/processes/records.h"

// ends[0] is for reading, ends[1] for writing.
int32_t pfu_create_pipe_handles(win::Handle ends[2]);
int32_t pfu_pipe(int32_t writeMode, int32_t readMode, int32_t writeBuffer, int32_t readBuffer,
                 PF_File_Ptr** writeEnd, PF_File_Ptr** readEnd);

// Flag: the child belongs to this process's terminal, which can interrupt it. Without the flag, the
// child gets a process group of its own.
inline constexpr uint32_t PFU_ATTACHED = 2;

// Starts a program. Only the first line of `command` is used, and is split by the rules of
// platform/win/process.h. A null handle or stream means that of this process. The caller frees
// `process` with zem_free_proc.
int32_t pfu_create_process(char* command, win::Handle input, win::Handle output, win::Handle errors,
                           btkProc** process, uint32_t flags);
int32_t pfu_spawn_with_streams(char* command, PF_File_Ptr* input, PF_File_Ptr* output,
                               PF_File_Ptr* errors, btkProc** process);

// Starts a program with a pipe to its input, and one from its output and error output. If `toChild`
// or `fromChild` is null, that pipe isn't created.
int32_t pfu_spawn_ex(char* command, int32_t unused, int32_t toBuffer, int32_t fromBuffer,
                     PF_File_Ptr** toChild, PF_File_Ptr** fromChild, btkProc** process,
                     uint32_t flags);
int32_t pfu_spawn_piped(char* command, int32_t unused, int32_t toBuffer, int32_t fromBuffer,
                        PF_File_Ptr** toChild, PF_File_Ptr** fromChild, btkProc** process);
int32_t pfu_spawn(char* command, btkProc** process);
