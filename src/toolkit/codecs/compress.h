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
  // Compressed data refers to a dictionary of strings that occurred before. In this mode, a new
  // dictionary is started when the data changes, so that the new data is compressed better. This
  // needs a first chunk of at least 128,000 bytes.
  COMPRESS_RENEWING = 2,
};

struct compress_state;

// Compresses `length` bytes, the next chunk of a stream. `*state` is null before the first chunk;
// `mode` is one of the values above. compress_buffer_end ends the stream. Both functions return the
// number of bytes written to `output`. It must have room for twice the chunk plus 256 bytes, or for
// 16 bytes in compress_buffer_end.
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
// Ends a stream. Returns false if it was damaged or its header was incomplete.
bool uncompress_buffer_end(uncompress_state** state);
