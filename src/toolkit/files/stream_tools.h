// What is done with open streams beyond reading and writing pieces.
#pragma once

#include <cstdarg>
#include <cstdint>

struct pfa;

// ---- Reading

int32_t pfa_fread(void* buffer, int32_t size, int32_t count,
                  pfa* file);  // whole items, 0 after a failure

// One line of at most 260 bytes, with a format of runtime/scan.h. PFA_E_ERROR: nothing was stored.
int32_t pfa_fscanf(pfa* file, const char* format, ...);

// Opens a file and reads all of it into a new block, for freemem. Text has a 0 behind it that counts; `length` and
// `encoding` may be null.
[[nodiscard]] int32_t pfa_read_whole_block(pfa* file, const char* mode, int32_t choice,
                                           char** block, int32_t* length, int32_t* encoding);

// ---- Copying between open files. `to` may be incomplete after a failure

[[nodiscard]] int32_t pfa_copy_bytes(pfa* from, pfa* to, int64_t count);

// Up to two bytes, which aren't copied; `from` stands behind them. Without them PFA_E_NOT_FOUND, and `isAtEnd` is 1.
// The first wants two files of one location, the other looks for 1F 9D.
int32_t pfa_copy_through_cookie(pfa* from, pfa* to, const uint8_t cookie[2], int32_t* isAtEnd);
int32_t pfa_copy_through_cookie_any(pfa* from, pfa* to, int32_t* isAtEnd);

// Data in the format of `compress`: so many bytes from where `from` stands, or with -1 what follows its first 1F 9D.
// What is before that, or all without it, is copied as it is.
[[nodiscard]] int32_t pfa_uncompress_file(pfa* from, pfa* to, int64_t size);

// ---- Reading values that may lie on several lines

struct pfa_line_scanner;

// Lines are read while less than `lowWater` bytes are left, which is less than `capacity`.
int32_t pfa_line_scanner_create(pfa_line_scanner** scanner, int32_t capacity, int32_t lowWater);
int32_t pfa_line_scanner_free(pfa_line_scanner** scanner);

// The values stored less one: -1 for none.
int32_t pfa_line_scanner_scanf(pfa* file, pfa_line_scanner* scanner, const char* format, ...);
