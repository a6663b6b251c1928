// Fuzzing of compressed streams (foundation/fuzz/fuzz.h).
#include "foundation/fuzz/fuzz.h"

#include "toolkit/codecs/compress.h"
#include "toolkit/memory/memmgr.h"

namespace {

// Feeds the input to one decoder state in several chunks, so that the header and the codes may be
// split between two calls.
void readStream(const std::string& bytes) {
  uncompress_state* state = nullptr;
  uint8_t* output = nullptr;
  for (size_t at = 0; at < bytes.size();) {
    const std::vector<uint8_t> chunk(
        bytes.begin() + static_cast<ptrdiff_t>(at),
        bytes.end() - static_cast<ptrdiff_t>(fuzz::below(bytes.size() - at)));
    const int32_t length =
        uncompress_buffer(chunk.data(), static_cast<uint32_t>(chunk.size()), &output, &state);
    // After damage the state refuses all further input, so the rest of the stream needs no
    // reading.
    if (length < 0) break;
    at += chunk.size();
  }
  // Each call writes its result from the start of the same block and enlarges it if needed, so a
  // single release after the loop is enough.
  freemem(output);
  uncompress_buffer_end(&state);
}

std::string compressed(const std::string& data, int32_t mode) {
  compress_state* state = nullptr;
  std::string stream(2 * data.size() + 272, '\0');
  auto* output = reinterpret_cast<uint8_t*>(stream.data());
  int32_t length = compress_buffer(output, reinterpret_cast<const uint8_t*>(data.data()), &state,
                                   static_cast<int32_t>(data.size()), mode);
  // The end of the stream goes right behind the bytes written so far, and both lengths together
  // give the final size.
  length += compress_buffer_end(output + length, &state);
  stream.resize(length);
  return stream;
}

std::vector<fuzz::Reader> makeReaders() {
  std::string text;
  // The largest square, 19999 * 19999 = 399960001, still fits in an int.
  for (int i = 0; i < 20000; i++) text += std::to_string(i * i);
  return {
      {"streams",
       readStream,
       {compressed("abcabcabc", COMPRESS_PLAIN), compressed(text.substr(0, 3000), COMPRESS_PLAIN),
        compressed(text, COMPRESS_RENEWING), compressed(std::string(200000, 'a'), 0)}}};
}

}  // namespace

int main(int argc, char** argv) { return fuzz::run(argc, argv, makeReaders); }
