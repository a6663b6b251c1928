// Reading and writing pipes and other handles in items of a given size, like fread and fwrite. The
// functions return -1 on failure. Only programs outside the repository use this header.
#pragma once

#include <cstdint>

#include "platform/win/types.h"

// Creates a pipe and returns 0. ends[0] is for reading, ends[1] for writing.
int32_t nt_pipe_create(win::Handle ends[2]);

// Reads `count` items of `size` bytes. Returns the number of whole items that were read. This may
// be less than requested, because a pipe is read only once. nt_pipe_read_1 and nt_pipe_write_1
// return the number of bytes instead.
int32_t nt_pipe_read(void* buffer, uint32_t size, uint32_t count, win::Handle handle);
int32_t nt_pipe_read_1(void* buffer, uint32_t size, uint32_t count, win::Handle handle,
                       uint64_t* bytes);
int32_t nt_pipe_write(const void* buffer, uint32_t size, uint32_t count, win::Handle handle);
int32_t nt_pipe_write_1(const void* buffer, uint32_t size, uint32_t count, win::Handle handle,
                        uint32_t* bytes);
int32_t nt_pipe_flush(win::Handle handle);  // always returns 0

int32_t nt_pipe_seek(win::Handle handle, int32_t offset, int32_t origin);  // returns 0
int32_t nt_pipe_tell(win::Handle handle);  // returns the low 32 bits of the position

// Waits until a handle is ready, and returns 1. Returns 0 when the time is over.
int32_t nt_pipe_wait(win::Handle handle, uint32_t milliseconds);
int32_t nt_pipe_has_data(win::Handle pipe);  // returns 1 or 0
