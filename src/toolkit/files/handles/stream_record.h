// Inside the library: a stream over a handle, and what its functions share.
#pragma once

#include <string>
#include <vector>

#include "toolkit/files/handle_stream.h"

enum class pfuState : int32_t { Reading = 1, Writing = 2, Idle = 3 };

// `buffer` holds `count` bytes. Writing: those from `position` on haven't been written. Reading: `count` bytes from
// `position` on haven't been handed out. Idle: both are 0.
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

// Reports it and answers PFU_MISUSE.
int32_t pfuMisuse(const char* routine, const char* text);
int32_t pfu_report_null_file(const char* routine);

inline int32_t pfuResult(bool isDone) { return isDone ? PFU_SUCCESS : pfu_status_from_errno(); }

// pfu_fopen for a file that has to be there, and for one that is made or emptied.
int32_t pfuOpenExisting(const char* path, int32_t mode, PF_File_Ptr** stream);
int32_t pfuOpenEmpty(const char* path, int32_t mode, PF_File_Ptr** stream);

// Closed on every way out.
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
