/*
 * Checks the stream tools on real files in a test folder. The copying tests write a source file,
 * run one operation from it into a copy, and compare the copy and the returned status with what is
 * expected. Some also compare what can still be read from the source, which shows that an
 * operation that reads ahead in blocks leaves the source at the right place.
 */
#include "toolkit/files/stream_tools.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/plat/test_folder.h"
#include "toolkit/codecs/compress.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/stream.h"
#include "toolkit/memory/memmgr.h"
#include "toolkit/text/languages.h"

namespace {

using namespace std::string_literals;

class Tools : public testing::Test {
 protected:
  pfaOwner open(const char* name, const char* mode) {
    return pfaOwner(pfa_fopen_name((folder.path + name).c_str(), mode, PFA_AS_NAMED));
  }
  pfaOwner source(const std::string& bytes) {
    folder.write("source", bytes);
    return open("source", "rb");
  }
  // Returns what `copy` writes for these bytes, and stores its result in `status`.
  template <class Copy>
  std::string copied(const std::string& bytes, Copy copy) {
    // Runs the operation on a fresh source file, then reads what it left there into rest, at most
    // 1000 bytes.
    const pfaOwner from = source(bytes);
    pfaOwner to = open("copy", "wb");
    status = copy(from.get(), to.get());
    rest = std::string(1000, 0);
    rest.resize(pfa_fread(rest.data(), 1, 1000, from.get()));
    // Closes the copy before its content is read back, so that no bytes are still waiting in the
    // stream.
    to = nullptr;
    return folder.read("copy");
  }

  const TestFolder folder;
  int32_t status = -1;
  std::string rest;
};

std::string compressed(const std::string& text) {
  std::string bytes(2 * text.size() + 256, 0);
  auto* const output = reinterpret_cast<uint8_t*>(bytes.data());
  compress_state* state = nullptr;
  int32_t length = compress_buffer(output, reinterpret_cast<const uint8_t*>(text.data()), &state,
                                   static_cast<int32_t>(text.size()), COMPRESS_PLAIN);
  // Finishing may produce more bytes, which go right behind those of the first call; the sum is
  // the real length.
  length += compress_buffer_end(output + length, &state);
  bytes.resize(length);
  return bytes;
}

}  // namespace

TEST_F(Tools, ReadsWholeItemsAndValues) {
  char bytes[12];
  EXPECT_EQ(pfa_fread(bytes, 4, 3, source("0123456789").get()), 2);

  const pfaOwner file = source("7 x\n8\nnone\n");
  int32_t number = 0;
  char word[10];
  EXPECT_EQ(pfa_fscanf(file.get(), "%d %s", &number, word), 0);
  EXPECT_EQ(number, 7);
  EXPECT_EQ(pfa_fscanf(file.get(), "%d", &number), 0);
  EXPECT_EQ(number, 8);
  // The word none is no number, yet its line is used up, so the last call fails at the end of the
  // file instead.
  EXPECT_EQ(pfa_fscanf(file.get(), "%d", &number), PFA_E_ERROR);
  EXPECT_EQ(pfa_fscanf(file.get(), "%d", &number), PFA_E_ERROR);
}

TEST_F(Tools, ScansAcrossLines) {
  // The blank lines need more than the ten bytes of capacity, so 3 is reached only if the scanner
  // drops white space while it searches.
  const pfaOwner file = source("1 2\n\n   \n" + std::string(50, '\n') + "3 4 5");
  pfa_line_scanner* scanner = nullptr;
  EXPECT_EQ(pfa_line_scanner_create(&scanner, 10, 10), PFA_E_INVALID_INPUT);
  ASSERT_EQ(pfa_line_scanner_create(&scanner, 10, 3), 0);
  int32_t a = 0;
  for (const int32_t expected : {1, 2, 3, 4, 5}) {
    EXPECT_EQ(pfa_line_scanner_scanf(file.get(), scanner, "%d", &a), 0);
    EXPECT_EQ(a, expected);
  }
  EXPECT_EQ(pfa_line_scanner_scanf(file.get(), scanner, "%d", &a), -1);
  EXPECT_EQ(pfa_line_scanner_free(&scanner), 0);
  EXPECT_EQ(pfa_line_scanner_free(&scanner), PFA_E_INVALID_INPUT);
}

TEST_F(Tools, ReadsAWholeFileIntoABlock) {
  // The last case has no byte order mark and relies on the encoding of this language, in which the
  // byte DF is ß.
  ASSERT_EQ(btk_language_switch_by_word("german"), 0);
  const struct {
    const char* mode;
    std::string bytes, block;
    int32_t encoding;
  } cases[] = {
      {"rb", "a\xDF", "a\xDF", ENC_T_RAW},
      {"r", "", "\0"s, ENC_UTF8},
      {"r",
       "\xEF\xBB\xBF"
       "abc",
       "abc\0"s, ENC_UTF8},
      {"r", "\xFF\xFE\xDF\0"s, "ß\0"s, ENC_UTF16_LE},
      // Longer than any block that is read.
      {"r", std::string(100000, '\xDF'),
       [] {
         // Each byte becomes two in UTF-8, so the block of 200001 bytes outgrows the room reserved
         // from the file size.
         std::string text;
         for (int i = 0; i < 100000; i++) text += "ß";
         return text + '\0';
       }(),
       btk_language_legacy_encoding(0)},
  };
  for (const auto& c : cases) {
    folder.write("text", c.bytes);
    // The file is only named here, not opened, because the function under test opens and closes it
    // itself.
    const pfaOwner file(pfa_alloc_parsed_raw((folder.path + "text").c_str()));
    char* block = nullptr;
    int32_t length = 0, encoding = 0;
    ASSERT_EQ(pfa_read_whole_block(file.get(), c.mode, PFA_AS_NAMED, &block, &length, &encoding),
              0);
    // Compared as a truth value, so that a failure prints the size of the input and not up to
    // 200001 bytes.
    EXPECT_TRUE(std::string(block, length) == c.block) << c.bytes.size();
    EXPECT_EQ(encoding, c.encoding);
    EXPECT_FALSE(pfa_is_open(file.get()));
    freemem(block);
  }
}

TEST_F(Tools, CopiesSoManyBytes) {
  const auto copy = [](int64_t count) {
    return [count](pfa* from, pfa* to) { return pfa_copy_bytes(from, to, count); };
  };
  EXPECT_EQ(copied("0123456789", copy(4)), "0123");
  EXPECT_EQ(status, 0);
  EXPECT_EQ(rest, "456789");
  EXPECT_EQ(copied("0123", copy(5)), "0123");
  EXPECT_EQ(status, PFA_E_ERROR);  // the file has fewer bytes
}

TEST_F(Tools, CopiesUpToACookie) {
  const std::string cookie = "\x1F\x9D";
  const std::string longText(65535, 'x');  // the marker is cut by the end of a block
  const struct {
    const char* name;
    std::string bytes, copy, rest;
    int32_t status;
  } cases[] = {
      {"nothing", "", "", "", PFA_E_NOT_FOUND},
      {"without it",
       "a\x1F"
       "b\x1F",
       "a\x1F"
       "b\x1F",
       "", PFA_E_NOT_FOUND},
      {"in the middle", "a\0\x1F"s + cookie + "b" + cookie, "a\0\x1F"s, "b" + cookie, 0},
      {"across blocks", longText + cookie + "b", longText, "b", 0},
  };
  // In the middle case, a lone 1F directly before the mark belongs to the copy, and only the first
  // mark ends the copying; the second one stays in the rest.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    int32_t isAtEnd = -1;
    EXPECT_EQ(
        copied(c.bytes,
               [&](pfa* from, pfa* to) { return pfa_copy_through_cookie_any(from, to, &isAtEnd); }),
        c.copy);
    EXPECT_EQ(status, c.status);
    EXPECT_EQ(rest, c.rest);
    EXPECT_EQ(isAtEnd, c.status != 0);
  }
}

// Tests the location's own method.
TEST_F(Tools, LocationsCopyUpToAMarker) {
  // Here the caller chooses the marker. The lone - in the first case and the one that ends the
  // second case are no markers and must be copied.
  const uint8_t marker[] = {'-', '>'};
  const struct {
    std::string bytes, copy;
    int32_t status;
  } cases[] = {
      {"a\0-b->c"s, "a\0-b"s, 0}, {"a-", "a-", PFA_E_NOT_FOUND}, {"", "", PFA_E_NOT_FOUND}};
  for (const auto& c : cases) {
    int32_t isAtEnd = -1;
    EXPECT_EQ(copied(c.bytes,
                     [&](pfa* from, pfa* to) {
                       return pfaloc_call_FLFLPP(from, PfaCopyThruCookie, to, marker, &isAtEnd);
                     }),
              c.copy);
    EXPECT_EQ(status, c.status);
    EXPECT_EQ(isAtEnd, c.status != 0);
  }
}

TEST_F(Tools, UncompressesWhatFollowsItsMark) {
  std::string text;
  for (int i = 0; i < 50000; i++) text += std::to_string(i * i);
  const std::string data = compressed(text), few = compressed("abc");
  const auto uncompress = [](int64_t size) {
    return [size](pfa* from, pfa* to) { return pfa_uncompress_file(from, to, size); };
  };
  EXPECT_TRUE(copied("#head\n" + data, uncompress(-1)) == "#head\n" + text);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(copied(few, uncompress(-1)), "abc");
  EXPECT_EQ(copied("plain", uncompress(-1)), "plain");
  EXPECT_EQ(status, 0);
  // With a given size, reading stops exactly behind the compressed data, so the bytes after it can
  // still be read.
  EXPECT_EQ(copied(few + "more", uncompress(static_cast<int64_t>(few.size()))), "abc");
  EXPECT_EQ(status, 0);
  EXPECT_EQ(rest, "more");
  copied(few, uncompress(100));
  EXPECT_EQ(status, PFA_E_ERROR);  // the file was cut
  // A mark with nothing behind it counts as an error, not as an empty text.
  copied("\x1F\x9D", uncompress(-1));
  EXPECT_EQ(status, PFA_E_ERROR);
}
