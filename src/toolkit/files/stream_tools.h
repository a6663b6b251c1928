// Further operations on open streams: formatted reading, copying, uncompressing.
#pragma once

#include <cstdarg>
#include <cstdint>

struct pfa;

// ---- Reading

// Reads up to `count` items of `size` bytes each. Returns the number of whole items read, or 0
// after a failure.
int32_t pfa_fread(void* buffer, int32_t size, int32_t count, pfa* file);

// Reads one line of at most 260 bytes, and takes values from it like scanf; runtime/scan.h
// describes the format. Returns PFA_E_ERROR if no value was stored.
int32_t pfa_fscanf(pfa* file, const char* format, ...);

// Opens a file and reads all of it into a new block, which the caller frees with freemem. `mode` is
// that of fopen, and `choice` says which version is read (pfaVersionChoice). Text gets a
// terminating zero, which counts in the length. `length` and `encoding` may be null. Returns a
// pfaStatus.
[[nodiscard]] int32_t pfa_read_whole_block(pfa* file, const char* mode, int32_t choice,
                                           char** block, int32_t* length, int32_t* encoding);

// ---- Copying between open files. After a failure `to` may be incomplete

[[nodiscard]] int32_t pfa_copy_bytes(pfa* from, pfa* to, int64_t count);

// The two functions below copy bytes from one open file to another until two marker bytes come,
// which aren't copied. `from` then continues behind the marker. If the marker never comes,
// everything is copied, the result is PFA_E_NOT_FOUND, and `isAtEnd` is 1.
//
// pfa_copy_through_cookie looks for the marker `cookie`, and needs two files that are kept in the
// same kind of place, such as the local disk. pfa_copy_through_cookie_any looks for the marker 1F
// 9D.
int32_t pfa_copy_through_cookie(pfa* from, pfa* to, const uint8_t cookie[2], int32_t* isAtEnd);
int32_t pfa_copy_through_cookie_any(pfa* from, pfa* to, int32_t* isAtEnd);

// Uncompresses data in the format of the program `compress`. `size` is the number of compressed
// bytes. If it is -1, the compressed data begin at the first bytes 1F 9D. Everything before them is
// copied unchanged. Returns a pfaStatus.
[[nodiscard]] int32_t pfa_uncompress_file(pfa* from, pfa* to, int64_t size);

// ---- Scanning values that may be spread over several lines

struct pfa_line_scanner;

// Creates a scanner, which reads values from a file without regard to line ends. It holds up to
// `capacity` bytes of text, and reads another line while less than `lowWater` bytes are left.
// `lowWater` has to be less than `capacity`. Returns a pfaStatus.
int32_t pfa_line_scanner_create(pfa_line_scanner** scanner, int32_t capacity, int32_t lowWater);
int32_t pfa_line_scanner_free(pfa_line_scanner** scanner);

// Reads values from the file as pfa_fscanf does, but also from several lines. Returns the number of
// values stored minus one, so -1 means none.
int32_t pfa_line_scanner_scanf(pfa* file, pfa_line_scanner* scanner, const char* format, ...);
