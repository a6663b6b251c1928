// Inside the library: the data of a stream (PF_File_Ptr), and functions that its source files
// share.
#pragma once

#include <string>
#include <vector>

#include "toolkit/files/handle_stream.h"

enum class pfuState : int32_t { Reading = 1, Writing = 2, Idle = 3 };

// The buffer holds data depending on `state`. Writing: `count` bytes, of which those from
// `position` on haven't been written yet. Reading: `count` bytes that start at `position` haven't
// been returned yet. Idle: `count` and `position` are 0.
struct PF_File_Ptr {
  int32_t kind;  // pfuKind
  int32_t mode;  // pfuMode
  std::string path;
  int32_t access;  // pfuAccess
  std::vector<char> buffer;
  int32_t count = 0;
  int32_t position = 0;
  pfuState state = pfuState::Idle;
  win::Handle handle = PF_NULL_Handle;
  win::Socket socket = PF_NULL_Descriptor;
};

// Reports a wrong call and returns PFU_MISUSE.
int32_t pfuMisuse(const char* routine, const char* text);
int32_t pfu_report_null_file(const char* routine);

inline int32_t pfuResult(bool isDone) { return isDone ? PFU_SUCCESS : pfu_status_from_errno(); }

// Open a file with pfu_fopen: pfuOpenExisting for reading, and only if it exists; pfuOpenEmpty for
// writing, and deletes the old contents.
int32_t pfuOpenExisting(const char* path, int32_t mode, PF_File_Ptr** stream);
int32_t pfuOpenEmpty(const char* path, int32_t mode, PF_File_Ptr** stream);

// Closes its stream at the end of the scope.
class pfuOpenStream {
 public:
  pfuOpenStream() = default;
  ~pfuOpenStream() { close(); }
  pfuOpenStream(const pfuOpenStream&) = delete;

  operator PF_File_Ptr*() const { return stream_; }
  PF_File_Ptr* operator->() const { return stream_; }
  PF_File_Ptr** operator&() { return &stream_; }
  int32_t close() { return pfu_fclose(&stream_); }

 private:
  PF_File_Ptr* stream_ = nullptr;
};
