// Further operations on open streams: formatted reading, copying, uncompressing.
#pragma once

#include <cstdarg>
#include <cstdint>

struct pfa;

// ---- Reading

// Returns the number of whole items read, or 0 after a failure.
int32_t pfa_fread(void* buffer, int32_t size, int32_t count, pfa* file);

// Reads one line of at most 260 bytes and scans it with a format of runtime/scan.h. PFA_E_ERROR: no
// value was stored.
int32_t pfa_fscanf(pfa* file, const char* format, ...);

// Opens a file and reads all of it into a new block, which the caller frees with freemem. Text gets
// a terminating zero, which counts in the length. `length` and `encoding` may be null.
[[nodiscard]] int32_t pfa_read_whole_block(pfa* file, const char* mode, int32_t choice,
                                           char** block, int32_t* length, int32_t* encoding);

// ---- Copying between open files. After a failure `to` may be incomplete

[[nodiscard]] int32_t pfa_copy_bytes(pfa* from, pfa* to, int64_t count);

// Copy bytes until the two marker bytes `cookie`, which are not copied; `from` then continues
// behind them. If the marker never comes, everything is copied, the result is PFA_E_NOT_FOUND, and
// `isAtEnd` is 1. pfa_copy_through_cookie needs two files of the same location;
// pfa_copy_through_cookie_any looks for the marker 1F 9D.
int32_t pfa_copy_through_cookie(pfa* from, pfa* to, const uint8_t cookie[2], int32_t* isAtEnd);
int32_t pfa_copy_through_cookie_any(pfa* from, pfa* to, int32_t* isAtEnd);

// Uncompresses data in the format of the program `compress`. With a `size`, that many bytes are
// compressed data. With `size` -1, everything before the first bytes 1F 9D is copied unchanged, and
// the rest is uncompressed.
[[nodiscard]] int32_t pfa_uncompress_file(pfa* from, pfa* to, int64_t size);

// ---- Scanning values that may be spread over several lines

struct pfa_line_scanner;

// The scanner holds up to `capacity` bytes, and reads another line while less than `lowWater` bytes
// are left. `lowWater` has to be less than `capacity`.
int32_t pfa_line_scanner_create(pfa_line_scanner** scanner, int32_t capacity, int32_t lowWater);
int32_t pfa_line_scanner_free(pfa_line_scanner** scanner);

// Returns the number of values stored minus one, so -1 means none.
int32_t pfa_line_scanner_scanf(pfa* file, pfa_line_scanner* scanner, const char* format, ...);
