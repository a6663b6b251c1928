// Pipes and other handles, read and written as C streams are: by items. -1 is a failure.
#pragma once

#include <cstdint>

#include "platform/win/types.h"

int32_t nt_pipe_create(win::Handle ends[2]);  // to read, to write. 0

// Whole items, from one read: a pipe gives what it has. Those that end in 1 answer bytes.
int32_t nt_pipe_read(void* buffer, uint32_t size, uint32_t count, win::Handle handle);
int32_t nt_pipe_read_1(void* buffer, uint32_t size, uint32_t count, win::Handle handle,
                       uint64_t* bytes);
int32_t nt_pipe_write(const void* buffer, uint32_t size, uint32_t count, win::Handle handle);
int32_t nt_pipe_write_1(const void* buffer, uint32_t size, uint32_t count, win::Handle handle,
                        uint32_t* bytes);
int32_t nt_pipe_flush(win::Handle handle);  // 0

int32_t nt_pipe_seek(win::Handle handle, int32_t offset, int32_t origin);  // 0
int32_t nt_pipe_tell(win::Handle handle);                                  // the low 32 bits

int32_t nt_pipe_wait(win::Handle handle, uint32_t milliseconds);  // 1 when it is ready, else 0
int32_t nt_pipe_has_data(win::Handle pipe);                       // 1 or 0
