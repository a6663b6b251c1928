// The format of the program `compress` (.Z files): LZW with codes of 9 to 16 bits.
//
// The data is passed in chunks. Calls with the same state belong to one stream, which begins with a
// null state and ends with compress_buffer_end or uncompress_buffer_end.
//
//   0  1F 9D, ignored when reading
//   2  the largest width of a code, here 16; 0x80 is added if code 256 clears the dictionary
//   3  codes, the lowest bit first
//
// Eight codes of the same width form a group. Before the width changes, and after a clear code, the
// group is filled up with zeros.
//
// The format has neither an end mark nor a checksum, so a stream that was cut off is decompressed
// without an error.
#pragma once

#include <cstdint>

// ---- Compressing

enum compressMode : int32_t {
  COMPRESS_PLAIN = 0,
  COMPRESS_FREQUENT = 1,  // has the same effect as COMPRESS_PLAIN
  // Starts a new dictionary when the data changes. This needs a first chunk of at least 128,000
  // bytes.
  COMPRESS_RENEWING = 2,
};

struct compress_state;

// The following two functions return the number of bytes written to `output`. It must have room for
// twice the chunk plus 256 bytes, for compress_buffer_end for 16 bytes.
int32_t compress_buffer(uint8_t* output, const uint8_t* input, compress_state** state,
                        int32_t length, int32_t mode);
int32_t compress_buffer_end(uint8_t* output, compress_state** state);

// ---- Decompressing

struct uncompress_state;

// Decompresses a chunk. `output` is null or a block of getmem, and grows if necessary. Returns the
// number of decompressed bytes, which may be 0 in the middle of a stream. Returns -1 if the stream
// is damaged, also in all later calls, or if the result exceeds 2 GB.
int32_t uncompress_buffer(const uint8_t* input, uint32_t length, uint8_t** output,
                          uncompress_state** state);
// Returns false after an error, or if the header was incomplete.
bool uncompress_buffer_end(uncompress_state** state);
