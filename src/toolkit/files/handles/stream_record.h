// Inside the library: the data of a stream (PF_File_Ptr), and functions that its source files
// share.
#pragma once

#include <string>
#include <vector>

#include "platform/win/thread.h"
#include "toolkit/files/handle_stream.h"

enum class pfuState : int32_t { Reading = 1, Writing = 2, Idle = 3 };

// An open stream. What its buffer holds depends on `state`. Writing: `count` bytes, of which those
// from `position` on haven't been written yet. Reading: `count` bytes that start at `position`
// haven't been returned yet. Idle: `count` and `position` are 0.
struct PF_File_Ptr {
  int32_t kind;  // pfuKind
  int32_t mode;  // pfuMode
  std::string path;
  int32_t access;  // pfuAccess
  std::vector<char> buffer;
  int32_t count = 0;
  int32_t position = 0;
  pfuState state = pfuState::Idle;
  int32_t firstLoss = PFU_SUCCESS;  // the status of the first write whose bytes were lost
  std::string refused;  // the bytes of that write, if the next write can still make up for it
  win::Handle handle = PF_NULL_Handle;
  win::Socket socket = PF_NULL_Descriptor;
};

// Reports that the function named `routine` was called wrongly, and returns PFU_MISUSE. `text` says
// what was wrong.
int32_t pfuMisuse(const char* routine, const char* text);
int32_t pfu_report_null_file(const char* routine);

inline int32_t pfuResult(bool isDone) { return isDone ? PFU_SUCCESS : pfu_status_from_errno(); }

// The two functions below open a file with pfu_fopen. `mode` is a pfuMode. pfuOpenExisting opens it
// for reading, and fails if it doesn't exist. pfuOpenEmpty opens it for writing, and deletes the
// old contents. They return a pfuStatus.
int32_t pfuOpenExisting(const char* path, int32_t mode, PF_File_Ptr** stream);
int32_t pfuOpenEmpty(const char* path, int32_t mode, PF_File_Ptr** stream);

// Holds an open stream and closes it at the end of the scope.
class pfuOpenStream {
 public:
  pfuOpenStream() = default;
  ~pfuOpenStream() {
    const win::Unendable unendable;
    close();
  }
  pfuOpenStream(const pfuOpenStream&) = delete;

  operator PF_File_Ptr*() const { return stream_; }
  PF_File_Ptr* operator->() const { return stream_; }
  PF_File_Ptr** operator&() { return &stream_; }
  int32_t close() { return pfu_fclose(&stream_); }

 private:
  PF_File_Ptr* stream_ = nullptr;
};
