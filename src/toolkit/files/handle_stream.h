// Buffered streams for files, pipes and network connections. They are used instead of the file
// records of stream.h.
//
//   pfuPath name = "parts/list.txt";  // is rewritten in place, with '|' as separator
//   PF_File_Ptr* stream;
//   if (pfu_fopen(name, PFU_READ, PFU_TEXT, 512, &stream) != PFU_SUCCESS) return;
//
// These functions return a pfuStatus, where success is 1. Text files have CR LF at the end of a
// line, text in memory only a line feed; a CR alone is dropped. Call pfu_fseek or pfu_fflush
// between reading and writing. Written data is complete only when pfu_fclose has returned
// PFU_SUCCESS.
//
// Names have at most 255 bytes; longer ones are refused. Related functions are in files/handles:
// paths.h, files.h, programs.h and connections.h.
#pragma once

#include <cstdarg>
#include <cstdint>

#include "platform/win/types.h"

enum pfuStatus : int32_t {
  PFU_INTERNAL_ERROR,
  PFU_SUCCESS,
  PFU_NO_CHANGE,
  PFU_END_OF_FILE,
  PFU_MISUSE,  // a wrong call, which is also reported, or a failure without a status of its own
  PFU_NOT_FOUND,
  PFU_IO_ERROR,
  PFU_EXISTS,
  PFU_ACCESS_DENIED,
  PFU_QUOTA,
  PFU_LINK_LOOP,
  PFU_TOO_LONG,
  PFU_DISK_FULL,
  PFU_READ_ONLY_DISK,
  PFU_NO_FOLDER,  // the name exists, but isn't a folder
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
int32_t pfu_status_from_errno();  // status for the errno of a system call that has just failed

using pfuPath = char[256];

// How a file is opened. A missing file is created, even with PFU_READ. While the file is open,
// nobody else can open it.
enum pfuAccess : int32_t {
  PFU_READ = 1,
  PFU_WRITE = 2,
  PFU_EMPTY = 4,       // with PFU_WRITE: the old contents are deleted
  PFU_APPEND = 8,      // with PFU_WRITE: starts at the end of the file
  PFU_ONLY_NEW = 16,   // alone: creates an empty file, but opens no stream
  PFU_STAYS_OPEN = 32  // for pfu_fdopen: pfu_fclose leaves the caller's handle open
};
enum pfuMode : int32_t { PFU_TEXT = 1, PFU_BINARY = 2 };
enum pfuKind : int32_t { PFU_FILE = 1, PFU_PIPE = 2, PFU_INET_Socket = 3 };

inline constexpr win::Handle PF_NULL_Handle{0};
inline constexpr win::Socket PF_NULL_Descriptor = win::NO_SOCKET;

struct PF_File_Ptr;

// Opens a file as a buffered stream. `access` is a pfuAccess, `mode` a pfuMode. With a `bufferSize`
// of 0 there is no buffer, so every read and write goes to the system. Returns a pfuStatus.
int32_t pfu_fopen(char* path, int32_t access, int32_t mode, int32_t bufferSize,
                  PF_File_Ptr** stream);
void pfu_fdopen(win::Handle handle, win::Socket socket, const char* path, int32_t access,
                int32_t kind, int32_t mode, int32_t bufferSize, PF_File_Ptr** stream);
// Closes and frees the stream, even when it returns a failure.
int32_t pfu_fclose(PF_File_Ptr** stream);

// ---- Writing

int32_t pfu_fwrite(PF_File_Ptr* stream, int32_t count, const char* bytes);
int32_t pfu_fputs(PF_File_Ptr* stream, const char* text);
int32_t pfu_fputc(PF_File_Ptr* stream, int character);
int32_t pfu_fprintf(PF_File_Ptr* stream, const char* format, ...);  // format: runtime/print.h
int32_t pfu_vfprintf(PF_File_Ptr* stream, const char* format, va_list arguments);
int32_t pfu_fflush(PF_File_Ptr* stream);  // after reading, drops the bytes that were read ahead

// ---- Reading. PFU_SUCCESS means that at least one byte was read

int32_t pfu_fread(PF_File_Ptr* stream, int32_t count, int32_t* got, char* bytes);
int32_t pfu_fgetc(PF_File_Ptr* stream, char* byte);
// Reads a line, with its line feed at the end. Other results than success: PFU_END_OF_FILE means
// that the last line has no line feed, or that nothing was left. PFU_TOO_LONG means that `line`
// holds only the beginning of the line; the next call continues it.
int32_t pfu_fgets(PF_File_Ptr* stream, char* line, int32_t room);

// ---- Positions, for files only

int32_t pfu_fseek(PF_File_Ptr* stream, int32_t offset, int32_t origin);  // win::FileOrigin
int32_t pfu_ftell(PF_File_Ptr* stream);                                  // -1 on failure
int32_t pfu_ftruncate(PF_File_Ptr* stream, int32_t length);
void pfu_get_path(const PF_File_Ptr* stream, pfuPath& path);

// ---- Unbuffered: a single system call

int32_t pfu_write_internal(PF_File_Ptr* stream, int32_t count, const char* bytes, int32_t* done);
int32_t pfu_read_internal(PF_File_Ptr* stream, int32_t count, int32_t* got, char* bytes);

// ---- List of open streams, for finding those that are never closed. Off at first

void pfu_set_dbg_list(int32_t on);
char** pfu_get_dbg_list();  // a new array of names (editing/text_arrays.h)
void pfu_add_to_dbg_list(PF_File_Ptr* stream);
void pfu_remove_from_dbg_list(PF_File_Ptr* stream);
