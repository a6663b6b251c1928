/*
 * Checks the LZW compressor and decompressor against fixed streams, against each other and with
 * damaged input. The tests go through `compressed` and `uncompressed`, which run a whole stream
 * from a null state to its end call and cut the input into chunks of a chosen size. Random data
 * comes from fixed seeds, so each run sees the same bytes.
 */
#include "toolkit/codecs/compress.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <string>
#include <vector>

#include "toolkit/memory/memmgr.h"

namespace {

std::string bytesOf(const std::vector<uint8_t>& block, int32_t length) {
  return {block.begin(), block.begin() + length};
}

std::string compressed(const std::string& data, size_t chunk, int32_t mode = COMPRESS_PLAIN) {
  compress_state* state = nullptr;
  std::string result;
  for (size_t at = 0; at < data.size(); at += chunk) {
    const std::string part = data.substr(at, chunk);
    // This is the room that compress_buffer demands for a chunk.
    std::vector<uint8_t> output(2 * part.size() + 256);
    const auto* input = reinterpret_cast<const uint8_t*>(part.data());
    result += bytesOf(output, compress_buffer(output.data(), input, &state,
                                              static_cast<int32_t>(part.size()), mode));
  }
  std::vector<uint8_t> output(16);
  result += bytesOf(output, compress_buffer_end(output.data(), &state));
  EXPECT_EQ(state, nullptr);
  return result;
}

// Returns the decompressed stream, or "damaged".
std::string uncompressed(const std::string& stream, size_t chunk = SIZE_MAX) {
  uncompress_state* state = nullptr;
  uint8_t* output = nullptr;
  std::string result;
  for (size_t at = 0; at < stream.size(); at += std::min(chunk, stream.size())) {
    const std::string part = stream.substr(at, chunk);
    // The block in `output` is reused and may be replaced by a larger one in each call, so it is
    // freed only after the loop.
    const int32_t length = uncompress_buffer(reinterpret_cast<const uint8_t*>(part.data()),
                                             static_cast<uint32_t>(part.size()), &output, &state);
    // A result of -1 is skipped here, because the damage is also reported by
    // uncompress_buffer_end.
    if (length > 0) result.append(reinterpret_cast<const char*>(output), length);
  }
  freemem(output);
  return uncompress_buffer_end(&state) ? result : "damaged";
}

std::string bytes(std::initializer_list<int> values) { return {values.begin(), values.end()}; }

// `kinds` is the number of different byte values and also the seed. Fewer kinds repeat more often
// and compress better.
std::string randomBytes(size_t count, unsigned kinds) {
  std::mt19937 random(kinds);
  std::string data(count, '\0');
  for (char& byte : data) byte = static_cast<char>(random() % kinds);
  return data;
}

// "abcabcabc" becomes the nine-bit codes 0x61, 0x62, 0x63, 256 (ab), 258 (ca) and 257 (bc): 54
// bits, so 7 bytes after the header. In "aaaaaaaa", code 256 is used immediately after the
// compressor has created it, before the decompressor could complete its own entry.
TEST(Compress, WritesWhatOthersRead) {
  const struct {
    const char* data;
    std::string stream;
  } cases[] = {
      {"", ""},
      {"abc", bytes({0x1F, 0x9D, 0x10, 0x61, 0xC4, 0x8C, 0x01})},
      {"abcabcabc", bytes({0x1F, 0x9D, 0x10, 0x61, 0xC4, 0x8C, 0x01, 0x28, 0x30, 0x20})},
      {"aaaaaaaa", bytes({0x1F, 0x9D, 0x10, 0x61, 0x00, 0x06, 0x04, 0x08})},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.data);
    EXPECT_EQ(compressed(c.data, 100), c.stream);
    // Empty data gives a stream without even a header, which counts as damaged when it is read.
    EXPECT_EQ(uncompressed(c.stream), *c.data ? c.data : "damaged");
  }
}

// The width of the codes changes at 257 codes, which may also be the end of the stream.
TEST(Compress, ComesBackAtEveryLength) {
  // With 250 kinds few pairs repeat, so there are nearly as many codes as bytes. Entries 256 to
  // 511 are created with the first 256 codes. The 257th still has nine bits, and seven zero codes
  // then fill up its group.
  const std::string data = randomBytes(1100, 250);
  for (size_t length = 1; length <= data.size(); length += length < 250 || length > 270 ? 37 : 1) {
    SCOPED_TRACE(length);
    EXPECT_EQ(uncompressed(compressed(data.substr(0, length), 100)), data.substr(0, length));
  }
}

TEST(Compress, ChunksMakeNoDifference) {
  const std::string data = randomBytes(150000, 60);
  const std::string stream = compressed(data, data.size());
  // EXPECT_TRUE with == keeps a failure from printing 150,000 bytes.
  EXPECT_TRUE(compressed(data, 777) == stream);
  // Chunks of one byte split even the header and single codes between calls.
  for (const size_t chunk : {size_t{1}, size_t{37}, size_t{4097}, stream.size()})
    EXPECT_TRUE(uncompressed(stream, chunk) == data) << chunk;
}

TEST(Compress, RenewsItsDictionaryWhenTheDataChanges) {
  constexpr size_t kChunk = 131072;
  // Random bytes of 256 kinds can come out longer than they went in. The ratio is then 0 in
  // integer division, which makes a new dictionary due once the old one is full.
  const std::string data = randomBytes(4 * kChunk, 16) + randomBytes(4 * kChunk, 256) +
                           std::string(4 * kChunk, 'a') + randomBytes(100, 256);
  const std::string renewing = compressed(data, kChunk, COMPRESS_RENEWING);
  // 0x90 is the width 16 plus the flag 0x80 for the clear code.
  EXPECT_EQ(renewing.substr(0, 3), bytes({0x1F, 0x9D, 0x90}));
  EXPECT_LT(renewing.size(), compressed(data, kChunk).size());
  EXPECT_TRUE(uncompressed(renewing) == data);

  // One byte less than the first chunk needs, so the stream gets no clear code although the mode
  // asks for it.
  const std::string small = compressed(data.substr(0, 127999), kChunk, COMPRESS_RENEWING);
  EXPECT_EQ(small.substr(0, 3), bytes({0x1F, 0x9D, 0x10}));
}

// The first code must be a single byte, but 00 01 holds 256. 61 04 06 holds 0x61 and then 258,
// when 256 is the next free entry. In the last case the header is replaced by one that allows nine
// bits, while the data goes on to ten.
TEST(Uncompress, RefusesDamagedStreams) {
  const struct {
    const char* name;
    std::string stream;
  } cases[] = {
      {"nothing", ""},
      {"part of a header", bytes({0x1F, 0x9D})},
      {"a first code of two bytes", bytes({0x1F, 0x9D, 0x10, 0x00, 0x01})},
      {"a code that isn't there yet", bytes({0x1F, 0x9D, 0x10, 0x61, 0x04, 0x06})},
      {"an early clear code", bytes({0x1F, 0x9D, 0x90, 0x61, 0x00, 0x02})},
      {"wider codes than the header says",
       bytes({0x1F, 0x9D, 0x09}) + compressed(randomBytes(1000, 250), 1000).substr(3)},
  };
  for (const auto& c : cases) EXPECT_EQ(uncompressed(c.stream), "damaged") << c.name;
}

}  // namespace
