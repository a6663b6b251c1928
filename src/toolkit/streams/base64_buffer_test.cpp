/*
 * Tests the Base64 buffer in both directions against in-memory buffers, with chunks smaller and
 * larger than the data. `btk_base64_text` supplies the expected text for the data that `bytes`
 * makes. The tests for damaged input read to the end before they ask about damage.
 */
#include "toolkit/streams/base64_buffer.h"

#include <gtest/gtest.h>

#include <sstream>

#include "toolkit/codecs/base64.h"

namespace {

std::string bytes(size_t count) {
  std::string text(count, 0);
  for (size_t i = 0; i < count; i++) text[i] = static_cast<char>(i * 7 ^ i >> 8);
  return text;
}

std::string readAll(std::streambuf& buffer) {
  return std::string(std::istreambuf_iterator<char>(&buffer), {});
}

TEST(Base64Buffer, WritesInChunks) {
  std::stringbuf target;
  btkBase64StreamBuf buffer(&target, 4096);
  const std::string text = bytes(5000);
  EXPECT_EQ(buffer.sputn(text.data(), 5000), 5000);
  EXPECT_EQ(buffer.pubsync(), 0);
  // The chunk of 4096 becomes 4098 raw bytes, a multiple of three, which give 1366 groups of four
  // characters: 5464. The other 902 bytes wait for Finish.
  EXPECT_EQ(target.str().size(), 5464u) << "padding belongs to the end";
  EXPECT_TRUE(buffer.Finish());
  EXPECT_EQ(target.str(), btk_base64_text(text));
}

TEST(Base64Buffer, ReadsWhatItWrote) {
  for (const size_t count : {0, 1, 2, 3, 11, 12, 13, 5000}) {
    SCOPED_TRACE(count);
    std::string text = btk_base64_text(bytes(count));
    // A step is 78: 76 characters and the two just inserted.
    for (size_t at = 76; at < text.size(); at += 78) text.insert(at, "\r\n");
    std::stringbuf source(text);
    btkBase64StreamBuf buffer(&source, 10);
    EXPECT_TRUE(readAll(buffer) == bytes(count));
  }
}

TEST(Base64Buffer, DataThatWereCutEndWithAWholeGroup) {
  std::stringbuf source("YWJjYW");
  btkBase64StreamBuf buffer(&source, 4096);
  EXPECT_EQ(readAll(buffer), "abc");
  EXPECT_TRUE(buffer.IsDamaged());
}

TEST(Base64Buffer, TellsWhatIsNoBase64) {
  const struct {
    const char *text, *bytes;
    bool isDamaged;
  } cases[] = {{"YWJj\r\nZA==\r\n", "abcd", false},
               {"YWJjZA==ZWZn", "", true},
               {"YWJj=WJjYWJj", "abc", true}};  // decoding stops at an invalid character
  for (const auto& c : cases) {
    std::stringbuf source(c.text);
    // Only the small chunk hands out `abc` before the bad group is decoded.
    btkBase64StreamBuf buffer(&source, c.isDamaged && *c.bytes ? 3 : 4096);
    EXPECT_EQ(readAll(buffer), c.bytes);
    EXPECT_EQ(readAll(buffer), "");
    EXPECT_EQ(buffer.IsDamaged(), c.isDamaged) << c.text;
  }
}

TEST(Base64Buffer, TellsWhenItsDeviceIsFull) {
  struct Full : std::streambuf {
  } device;
  btkBase64StreamBuf buffer(&device, 3);
  // The base class of `Full` accepts no characters, so three bytes fit into the buffer and the
  // fourth fails.
  EXPECT_EQ(buffer.sputn("abcd", 4), 3);
  EXPECT_FALSE(buffer.Finish());
}

}  // namespace
