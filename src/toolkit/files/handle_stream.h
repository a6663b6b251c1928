// Streams over handles of the system, for programs that need no records of portable file access (stream.h).
//
//   pfuPath name = "parts/list.txt";  // rewritten: '|' is the one separator in names that these functions give
//   PF_File_Ptr* stream;
//   if (pfu_fopen(name, PFU_READ, PFU_TEXT, 512, &stream) != PFU_SUCCESS) return;
//
// They have statuses of their own: 1 is success. Text has CR LF in the file and a line feed in memory; a CR alone is
// dropped. Between reading and writing there is a pfu_fseek or a pfu_fflush. What was written is complete when
// pfu_fclose has answered 1.
//
// Names have 255 bytes at most; longer ones are refused. More in files/handles: paths.h, files.h, programs.h and
// connections.h.
#pragma once

#include <cstdarg>
#include <cstdint>

#include "platform/win/types.h"

enum pfuStatus : int32_t {
  PFU_INTERNAL_ERROR,
  PFU_SUCCESS,
  PFU_NO_CHANGE,
  PFU_END_OF_FILE,
  PFU_MISUSE,  // reported, too; also a failure that has no status
  PFU_NOT_FOUND,
  PFU_IO_ERROR,
  PFU_EXISTS,
  PFU_ACCESS_DENIED,
  PFU_QUOTA,
  PFU_LINK_LOOP,
  PFU_TOO_LONG,
  PFU_DISK_FULL,
  PFU_READ_ONLY_DISK,
  PFU_NO_FOLDER,  // but something else of that name
  PFU_FORK_FAILED,
  PFU_BAD_ARGUMENT,
  PFU_BAD_POINTER,
  PFU_TOO_MANY_OPEN,
  PFU_SYSTEM_FULL,
  PFU_NO_MEMORY,
  PFU_BAD_DESCRIPTOR,
  PFU_INTERRUPTED,
  PFU_LOCKED,
  PFU_DEADLOCK,
  PFU_IS_FOLDER,
  PFU_NO_LOCK,
  PFU_TOO_LARGE,
  PFU_IS_PIPE,
  PFU_NO_PARENT,
  PFU_NOT_OWNER,
  PFU_TEXT_BUSY,
  PFU_BUSY,
  PFU_OTHER_DISK,
  PFU_BROKEN_TABLE,
  PFU_EXPLODED,
  PFU_STATUSES
};
const char* pfu_status_to_msg(int32_t status);
int32_t pfu_status_from_errno();  // of a call that has just failed

using pfuPath = char[256];

// PFU_READ creates a missing file. Each of them opens a file that nobody else may open meanwhile.
enum pfuAccess : int32_t {
  PFU_READ = 1,
  PFU_WRITE = 2,
  PFU_EMPTY = 4,       // with PFU_WRITE: what was in the file goes
  PFU_APPEND = 8,      // with PFU_WRITE: starts at the end
  PFU_ONLY_NEW = 16,   // alone: makes an empty file, and no stream
  PFU_STAYS_OPEN = 32  // for pfu_fdopen: the handle stays the caller's
};
enum pfuMode : int32_t { PFU_TEXT = 1, PFU_BINARY = 2 };
enum pfuKind : int32_t { PFU_FILE = 1, PFU_PIPE = 2, PFU_INET_Socket = 3 };

inline constexpr win::Handle PF_NULL_Handle{0};
inline constexpr win::Socket PF_NULL_Descriptor = win::NO_SOCKET;

struct PF_File_Ptr;

// Without a buffer (size 0) every call goes to the system.
int32_t pfu_fopen(char* path, int32_t access, int32_t mode, int32_t bufferSize,
                  PF_File_Ptr** stream);
void pfu_fdopen(win::Handle handle, win::Socket socket, const char* path, int32_t access,
                int32_t kind, int32_t mode, int32_t bufferSize, PF_File_Ptr** stream);
// The stream is gone whatever the answer.
int32_t pfu_fclose(PF_File_Ptr** stream);

// ---- Writing

int32_t pfu_fwrite(PF_File_Ptr* stream, int32_t count, const char* bytes);
int32_t pfu_fputs(PF_File_Ptr* stream, const char* text);
int32_t pfu_fputc(PF_File_Ptr* stream, int character);
int32_t pfu_fprintf(PF_File_Ptr* stream, const char* format, ...);  // runtime/print.h
int32_t pfu_vfprintf(PF_File_Ptr* stream, const char* format, va_list arguments);
int32_t pfu_fflush(PF_File_Ptr* stream);  // after reading, it drops what was read ahead

// ---- Reading: PFU_SUCCESS comes with a byte at least

int32_t pfu_fread(PF_File_Ptr* stream, int32_t count, int32_t* got, char* bytes);
int32_t pfu_fgetc(PF_File_Ptr* stream, char* byte);
// A line with its line feed. PFU_END_OF_FILE comes with a last line that has none, or with an empty text;
// PFU_TOO_LONG with the beginning of a line that goes on.
int32_t pfu_fgets(PF_File_Ptr* stream, char* line, int32_t room);

// ---- Positions, of files

int32_t pfu_fseek(PF_File_Ptr* stream, int32_t offset, int32_t origin);  // win::FileOrigin
int32_t pfu_ftell(PF_File_Ptr* stream);                                  // or -1
int32_t pfu_ftruncate(PF_File_Ptr* stream, int32_t length);
void pfu_get_path(const PF_File_Ptr* stream, pfuPath& path);

// ---- One call of the system, beside the buffer

int32_t pfu_write_internal(PF_File_Ptr* stream, int32_t count, const char* bytes, int32_t* done);
int32_t pfu_read_internal(PF_File_Ptr* stream, int32_t count, int32_t* got, char* bytes);

// ---- Files that are open, for finding those that nobody closes. Off until it is switched on

void pfu_set_dbg_list(int32_t on);
char** pfu_get_dbg_list();  // a new array of names (editing/text_arrays.h)
void pfu_add_to_dbg_list(PF_File_Ptr* stream);
void pfu_remove_from_dbg_list(PF_File_Ptr* stream);
