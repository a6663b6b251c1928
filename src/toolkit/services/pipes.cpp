/*
 * Wraps the system's calls for handles in functions that take items of a given size, like fread. A
 * read or write first deals with an empty request, then has isUsable check the arguments, then
 * makes a single system call. nt_pipe_write goes through nt_pipe_write_1 and turns its bytes into
 * items, while the two reading functions each call the system themselves. Nothing is remembered
 * between calls, and the handles stay with the caller.
 */
#include "toolkit/services/pipes.h"

#include "platform/win/error.h"
#include "platform/win/files.h"
#include "platform/win/process.h"
#include "platform/win/wait.h"
#include "toolkit/report/console.h"
#include "toolkit/report/run_mode.h"
#include "toolkit/runtime/streams.h"

namespace {

// Returns true if the arguments of a read or write are valid, and a single call can move that many
// bytes.
bool isUsable(const void* buffer, uint32_t size, uint32_t count, win::Handle handle) {
  // The product is computed in 64 bits, because 65536 items of 65536 bytes would wrap to 0 in 32
  // bits. The limit also lets the number of bytes fit into the signed result.
  return handle != win::INVALID_HANDLE && buffer && uint64_t{size} * count <= INT32_MAX;
}

}  // namespace

int32_t nt_pipe_create(win::Handle ends[2]) {
  if (!win::CreatePipe(&ends[0], &ends[1])) return -1;
  if (!run_mode_is_normal()) {
    stdout_printf("Handles are 0x%p and 0x%p\n", reinterpret_cast<void*>(ends[0]),
                  reinterpret_cast<void*>(ends[1]));
  }
  return 0;
}

int32_t nt_pipe_read(void* buffer, uint32_t size, uint32_t count, win::Handle handle) {
  // An empty request succeeds even with a null buffer, and `size` can't be 0 in the division
  // below.
  if (size == 0 || count == 0) return 0;
  uint32_t done = 0;
  if (!isUsable(buffer, size, count, handle)) return -1;
  // An incomplete last item isn't counted, though its bytes are in the buffer: 10 bytes in items
  // of 4 give 2.
  return win::ReadFile(handle, buffer, size * count, &done) ? static_cast<int32_t>(done / size)
                                                            : -1;
}

int32_t nt_pipe_read_1(void* buffer, uint32_t size, uint32_t count, win::Handle handle,
                       uint64_t* bytes) {
  *bytes = 0;
  if (size == 0 || count == 0) return 0;
  if (!isUsable(buffer, size, count, handle)) return -1;
  uint32_t done = 0;
  if (!win::ReadFile(handle, buffer, size * count, &done)) {
    stderr_printf(btk_stderr(), "Error in nt_pipe_read_1, returned %d", win::GetLastError());
    return -1;
  }
  *bytes = done;
  return static_cast<int32_t>(done);
}

int32_t nt_pipe_write(const void* buffer, uint32_t size, uint32_t count, win::Handle handle) {
  // Unlike in nt_pipe_write_1, an empty request returns -1. This also keeps 0 out of the division
  // below.
  if (size == 0 || count == 0) return -1;
  uint32_t bytes;
  const int32_t done = nt_pipe_write_1(buffer, size, count, handle, &bytes);
  return done < 0 ? -1 : static_cast<int32_t>(bytes / size);
}

int32_t nt_pipe_write_1(const void* buffer, uint32_t size, uint32_t count, win::Handle handle,
                        uint32_t* bytes) {
  *bytes = 0;
  if (size == 0 || count == 0) return 0;
  if (!isUsable(buffer, size, count, handle)) return -1;
  return win::WriteFile(handle, buffer, size * count, bytes) ? static_cast<int32_t>(*bytes) : -1;
}

int32_t nt_pipe_flush(win::Handle handle) {
  if (handle != win::INVALID_HANDLE) win::FlushFileBuffers(handle);
  return 0;
}

int32_t nt_pipe_seek(win::Handle handle, int32_t offset, int32_t origin) {
  if (handle == win::INVALID_HANDLE) return -1;
  if (origin >= 0 && origin <= 2) win::SetFilePointerEx(handle, offset, nullptr, origin);
  return 0;
}

int32_t nt_pipe_tell(win::Handle handle) {
  int64_t position = -1;
  if (handle == win::INVALID_HANDLE) return -1;
  // Moving by 0 bytes from the current position only asks for it.
  win::SetFilePointerEx(handle, 0, &position, win::FROM_HERE);
  return static_cast<int32_t>(position);
}

int32_t nt_pipe_wait(win::Handle handle, uint32_t milliseconds) {
  return win::WaitForSingleObject(handle, milliseconds) == win::WAIT_DONE;
}

int32_t nt_pipe_has_data(win::Handle pipe) {
  uint32_t waiting = 0;
  // Peeking leaves the bytes in the pipe. A failed call gives 0 too, like an empty pipe.
  return win::PeekNamedPipe(pipe, &waiting) && waiting > 0;
}
