/*
 * Checks Base64 encoding and decoding with short known texts, with malformed input, through the
 * functions that fill buffers or allocate blocks, and against the system's `base64` program.
 */
#include "toolkit/codecs/base64.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <random>

#include "platform/plat/test_folder.h"
#include "toolkit/memory/memmgr.h"

namespace {

TEST(Base64, Texts) {
  const std::pair<const char*, const char*> cases[] = {
      {"abc", "YWJj"}, {"ab", "YWI="}, {"a", "YQ=="}, {"", ""}};
  for (const auto& [bytes, text] : cases) {
    EXPECT_EQ(btk_base64_text(bytes), text);
    EXPECT_EQ(btk_base64_bytes(text), bytes);
  }
  // Refused are padding before the end, incomplete groups, white space, groups with fewer than two
  // data characters, and bytes outside the alphabet. A refusal must leave the caller's string as
  // it was.
  for (const char* text :
       {"YWI=YQ==", "YWJ", "YW\nj", "YW j", "=WJj", "Y===", "====", "YWJj\xE9WJj"}) {
    EXPECT_FALSE(btk_base64_bytes(text)) << text;
    btkString result = "before";
    EXPECT_FALSE(btk_base64_decode_string(text, result));
    EXPECT_STREQ(result.c_str(), "before");
  }
}

TEST(Base64, Buffers) {
  char bytes[3] = {'.', '.', '.'};
  // There is room for two of the three bytes. The call still reports the full length 3, and the
  // last '.' shows that nothing was written beyond the room.
  size_t length = 2;
  EXPECT_TRUE(btk_base64_decode_buffer("YWJj", bytes, &length));
  EXPECT_EQ(length, 3u);
  EXPECT_EQ(std::string(bytes, 3), "ab.");
  EXPECT_EQ(btk_base64_decode("YW=j", bytes), 1);  // characters after the padding are ignored
  EXPECT_EQ(btk_base64_decode("YW", bytes), -1);

  btkString text;
  btk_base64_encode_string(text, "abc");
  EXPECT_STREQ(text.c_str(), "YWJj");
  char* block;
  // The zero byte in the middle shows that the length counts, not a terminator.
  EXPECT_EQ(btk_base64_encode_alloc("a\0b", 3, &block), 1);
  void* decoded;
  int32_t size;
  EXPECT_EQ(btk_base64_decode_alloc(block, &decoded, &size), 1);
  EXPECT_EQ(std::string(static_cast<char*>(decoded), size), std::string("a\0b", 3));
  freemem(decoded);
  freemem(block);
  // Failure must overwrite both results, because `decoded` still holds the freed pointer.
  EXPECT_EQ(btk_base64_decode_alloc("?", &decoded, &size), 0);
  EXPECT_EQ(decoded, nullptr);
  EXPECT_EQ(size, -1);
}

TEST(Base64, AgreesWithTheSystem) {
  const TestFolder folder;
  std::mt19937 random(1);
  std::string bytes;
  // 10001 is 3 * 3333 + 2, so the text ends with one '='.
  for (int i = 0; i < 10001; i++) bytes += static_cast<char>(random());
  const std::string path = folder.write("bytes", bytes);
  // -w0 turns off line breaks, which btk_base64_bytes would refuse.
  ASSERT_EQ(system(("base64 -w0 " + path + " > " + path + ".txt").c_str()), 0);
  EXPECT_EQ(btk_base64_text(bytes), folder.read("bytes.txt"));
  EXPECT_EQ(btk_base64_bytes(folder.read("bytes.txt")), bytes);
}

}  // namespace
