// Child programs and pipes, as streams of handle_stream.h. Connections to other machines: connections.h.
//
// A child gets its standard streams and nothing else, so the end of a pipe arrives when this process closes its own.
// Whoever writes to a child and reads from it in one thread keeps the pipes from filling up.
#pragma once

#include "toolkit/files/handle_stream.h"
#include "toolkit/processes/records.h"

int32_t pfu_create_pipe_handles(win::Handle ends[2]);  // to read, to write
int32_t pfu_pipe(int32_t writeMode, int32_t readMode, int32_t writeBuffer, int32_t readBuffer,
                 PF_File_Ptr** writeEnd, PF_File_Ptr** readEnd);

// 2: in the terminal of this process, which can interrupt it. Else it is on its own.
inline constexpr uint32_t PFU_ATTACHED = 2;

// The command line is read by the rules of platform/win/process.h; its first line counts. A null handle or stream is
// that of this process. The record is for zem_free_proc.
int32_t pfu_create_process(char* command, win::Handle input, win::Handle output, win::Handle errors,
                           btkProc** process, uint32_t flags);
int32_t pfu_spawn_with_streams(char* command, PF_File_Ptr* input, PF_File_Ptr* output,
                               PF_File_Ptr* errors, btkProc** process);

// Pipes to its input, and from its output and errors. Null results aren't made.
int32_t pfu_spawn_ex(char* command, int32_t unused, int32_t toBuffer, int32_t fromBuffer,
                     PF_File_Ptr** toChild, PF_File_Ptr** fromChild, btkProc** process,
                     uint32_t flags);
int32_t pfu_spawn_piped(char* command, int32_t unused, int32_t toBuffer, int32_t fromBuffer,
                        PF_File_Ptr** toChild, PF_File_Ptr** fromChild, btkProc** process);
int32_t pfu_spawn(char* command, btkProc** process);
