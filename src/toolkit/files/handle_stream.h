// Streams over handles of the system, for programs that need no records of portable file access (stream.h).
//
// They have statuses of their own: 1 is success.
#pragma once

#include <cstdint>

enum pfuStatus : int32_t {
  PFU_SUCCESS = 1,
  PFU_END_OF_FILE = 3,
  PFU_NOT_FOUND = 5,
  PFU_IO_ERROR = 6,
  PFU_TOO_LONG = 11,
};

enum pfuAccess : int32_t { PFU_READ = 1, PFU_WRITE = 2 };
enum pfuMode : int32_t { PFU_TEXT = 1, PFU_BINARY = 2 };

struct PF_File_Ptr;

int32_t pfu_fopen(char* path, int32_t access, int32_t mode, int32_t bufferSize,
                  PF_File_Ptr** stream);
int32_t pfu_fclose(PF_File_Ptr** stream);
int32_t pfu_fputs(PF_File_Ptr* stream, const char* text);
int32_t pfu_fputc(PF_File_Ptr* stream, int character);
// A line with its line feed. PFU_END_OF_FILE comes with a last line that has none, or with an empty text.
int32_t pfu_fgets(PF_File_Ptr* stream, char* line, int32_t room);
