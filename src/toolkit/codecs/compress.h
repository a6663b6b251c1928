// The format of `compress` (.Z): LZW with codes of 9 to 16 bits.
//
// Bytes come in chunks. Calls that take the same state belong to one stream, which begins with a null state and ends
// with compress_buffer_end or uncompress_buffer_end.
//
//   0  1F 9D, not looked at by the decompressor
//   2  the largest width of a code, here 16; 80: code 256 clears the dictionary
//   3  codes, the lowest bit first. Eight of one width are a group; before the width changes, and behind a clear
//      code, the group is filled with zeros
//
// There is no end mark and no checksum: of a stream that was cut, what is there decompresses without an error.
#pragma once

#include <cstdint>

// ---- Compressing

enum compressMode : int32_t {
  COMPRESS_PLAIN = 0,
  COMPRESS_FREQUENT = 1,  // the same
  // A new dictionary when the data changes, if the first chunk has 128,000 bytes.
  COMPRESS_RENEWING = 2,
};

struct compress_state;

// Both answer how many bytes they wrote to `output`, which has room for twice the chunk and 256 more, at the end
// for 16.
int32_t compress_buffer(uint8_t* output, const uint8_t* input, compress_state** state,
                        int32_t length, int32_t mode);
int32_t compress_buffer_end(uint8_t* output, compress_state** state);

// ---- Decompressing

struct uncompress_state;

// `output` is null or a block of getmem, and grows. The answer is the number of bytes at its start: 0 can come in the
// middle of a stream. It is -1 for a damaged stream, from then on, and for more than 2 GB at once.
int32_t uncompress_buffer(const uint8_t* input, uint32_t length, uint8_t** output,
                          uncompress_state** state);
// False after an error or without a whole header.
bool uncompress_buffer_end(uncompress_state** state);
