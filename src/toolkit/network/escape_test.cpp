#include "toolkit/network/escape.h"

#include <gtest/gtest.h>

#include <string>

namespace {

TEST(Escape, CharactersOfAddresses) {
  const std::string plain =
      "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789-_.!~*'()";
  for (int c = 1; c < 256; c++) {
    SCOPED_TRACE(c);
    const char byte = static_cast<char>(c);
    char text[4] = {}, wideText[4] = {}, back = 0;
    const int length = btk_escape(byte, text);
    EXPECT_EQ(length, plain.find(byte) == plain.npos ? 3 : 1);
    int count = 0;
    EXPECT_EQ(btk_unescape(text, &back, &count), length);
    EXPECT_EQ(back, byte);
    if (c > 127) continue;
    EXPECT_EQ(btk_escape(static_cast<char16_t>(c), wideText), length);
    EXPECT_STREQ(wideText, text);
  }
}

TEST(Escape, WhatIsReadBack) {
  const struct {
    const char16_t* text;
    const char* bytes;
    int length;
  } cases[] = {{u"%2F", "/", 3},         {u"%2f", "/", 3},  {u"%G1", "%", 1},
               {u"%", "%", 1},           {u"%4", "%", 1},   {u"\u00E9", "\u00E9", 1},
               {u"\u20AC", "\u20AC", 1}, {u"\xD83D", "", 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.bytes);
    char bytes[4];
    int count = 0;
    EXPECT_EQ(btk_unescape(c.text, bytes, &count), c.length);
    EXPECT_EQ(std::string(bytes, count), c.bytes);
  }
  char text[10] = {};
  EXPECT_EQ(btk_escape(u'\u20AC', text), 9);
  EXPECT_STREQ(text, "%e2%82%ac");
  EXPECT_EQ(btk_escape(u'\xD83D', text), 0);
}

}  // namespace
