/*
 * Tests the tokenizer on short texts that are first written to a file. The fixture opens each text
 * with three comment styles, and tokens() turns the whole token sequence into one string that a
 * table row can state. Further tests cover pushing back a token, reading arrays of numbers and the
 * misuse that ends the process.
 */
#include "foundation/dfu/parse.h"

#include <gtest/gtest.h>

#include <sstream>
#include <string>

#include "foundation/dpg/error.h"
#include "platform/plat/test_folder.h"

namespace {

// An empty name ends the table. It can't be const, because attaching the tokenizer stores the
// length of each name in it.
dfuKeyword keywords[] = {{257, 0, "begin"}, {258, 0, "end"}, {0, 0, ""}};

class dfuFileParse : public testing::Test {
 protected:
  ~dfuFileParse() override { dfuFileClose(file); }

  void open(const std::string& text, uint32_t flags = 0) {
    // The table test calls open() once for each row, so the stream of the row before is closed
    // here.
    dfuFileClose(file);
    const std::string path = folder.write("text", text + "\n");
    file = dfuFileParseOpen(path.c_str(), nullptr, flags, nullptr, nullptr, nullptr, keywords);
    ASSERT_NE(file, nullptr);
    dfuFileParseAddComment(file, "//", nullptr);
    dfuFileParseAddComment(file, "#", "");
    dfuFileParseAddComment(file, "/*", "*/");
  }

  // Returns all tokens as text: keywords and characters as their number, strings in quotes, numbers
  // as "double/integer".
  std::string tokens() const {
    std::ostringstream tokens;
    for (;;) {
      const int32_t type = dfuFileParseToken(file);
      if (type == DFU_PARSE_END_OF_INPUT) return tokens.str() + ".";
      if (type == DFU_PARSE_ERROR) return tokens.str() + "ERROR";
      if (type == DFU_PARSE_STRING) {
        tokens << "\"" << dfuFileParseTokenText(file) << "\" ";
      } else if (type == DFU_PARSE_NUMBER) {
        // The stream prints six significant digits, so 4294967295 appears as 4.29497e+09.
        tokens << file->token.number << "/" << file->token.integer << " ";
      } else {
        tokens << type << " ";
      }
    }
  }

  TestFolder folder;
  dfuFile* file = nullptr;
};

// Some results need explaining. "15D3" splits because D counts as an exponent only after a decimal
// point. -3e9 keeps its low 32 bits: -3000000000 + 4294967296 = 1294967296. In "\18" the 8 isn't
// octal, so the escape is dropped and the 8 is read again as text.
TEST_F(dfuFileParse, Tokens) {
  constexpr uint32_t kJoined = DFU_ESCAPES | DFU_JOIN_STRINGS;
  const struct {
    const char* name;
    uint32_t flags;
    const char* text;
    const char* tokens;
  } cases[] = {
      {"words and characters", 0, "begin{End,end}[x", "257 123 \"End\" 44 258 125 91 \"x\" ."},
      {"keywords in any case", DFU_IGNORE_CASE, "Begin END x", "257 258 \"x\" ."},
      {"D as exponent", 0, "1.5D3 15D3", "1500/1500 15/15 \"D3\" ."},
      {"hexadecimal", 0, "0x1F 0XfFfFfFfF 0x", "31/31 4.29497e+09/-1 0/0 ."},
      {"signs and points", 0, "- -.5 -. +7. .", "45 -0.5/0 \"-.\" 7/7 46 ."},
      {"a word behind a number", 0, "12abc", "12/12 \"abc\" ."},
      {"unfinished exponent", 0, "1.5e+ 2e-1-3", "1.5/1 0.2/0 -3/-3 ."},
      {"beyond an integer", 0, "1e30 -3e9", "1e+30/0 -3e+09/1294967296 ."},
      {"comments", 0, "1//x\n/x # 2\n/* 3 * / **/ 4", "1/1 \"/x\" 4/4 ."},
      {"open comment", 0, "1 /* 2", "1/1 ."},
      {"plain string", 0, "\"a\\\" \"b\r\nc\rd\"", "\"a\\\" \"b\nc\nd\" ."},
      {"escapes", DFU_ESCAPES, R"("\"\\\n\t\0x41\101\0X4a")", "\"\"\\\n\tAAJ\" ."},
      {"continued line", DFU_ESCAPES, "\"a\\\nb\\\r\nc\"", "\"abc\" ."},
      {"damaged escapes are left out", DFU_ESCAPES, R"("a\0xG\9\18\q")", "\"aG8q\" ."},
      {"joined strings", kJoined, "\"a\" /* x */ \"b\" \"c\" 1", "\"abc\" 1/1 ."},
      {"open string", kJoined, "1 \"a", "1/1 ERROR"},
      {"bytes above ASCII", 0, "é", "195 169 ."},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    open(c.text, c.flags);
    EXPECT_EQ(tokens(), c.tokens);
  }
}

TEST_F(dfuFileParse, ATokenCanBePushedBackOnce) {
  open("7 begin\n\n8");
  EXPECT_EQ(dfuFileParseToken(file), DFU_PARSE_NUMBER);
  EXPECT_EQ(dfuFileParsePushBack(file), 0);
  EXPECT_EQ(dfuFileParsePushBack(file), -1);
  EXPECT_EQ(dfuFileParseToken(file), DFU_PARSE_NUMBER);
  EXPECT_EQ(file->token.integer, 7);
  EXPECT_EQ(dfuFileParseExpect(file, 257), 0);
  // Looks up the text of the last token and reads nothing.
  EXPECT_EQ(dfuFileParseKeyword(file), 257);
  // The token is 8, and a failed expectation still consumes it, so the skip below meets the end of
  // the input.
  EXPECT_EQ(dfuFileParseExpect(file, 257), -1);
  // The line feed behind the 8 was read to end the number and then given back, which also took
  // back its line count.
  EXPECT_EQ(file->token.line, 3);
  EXPECT_EQ(dfuFileParseSkip(file), -1);
  EXPECT_STREQ(dfuFileParseTokenText(file), "PARSER_EOF");
}

TEST_F(dfuFileParse, Arrays) {
  int32_t numbers[3] = {};
  // Each call goes on behind the token at which the one before stopped, even after a failure.
  open("1 2.5 3 -4 0xFFFFFFFF 0xFFFFFFFF 1e10 5 x");
  EXPECT_EQ(dfuFileParseIntArray(file, 3, numbers), -1);
  EXPECT_EQ(numbers[0], 1);
  // 2.5 is rejected, but its truncated value was stored before the check.
  EXPECT_EQ(numbers[1], 2);
  EXPECT_EQ(dfuFileParseIntArrayExact(file, 2, numbers), 0);
  EXPECT_EQ(numbers[1], -4);
  EXPECT_EQ(dfuFileParseIntArray(file, 1, numbers), 0);
  EXPECT_EQ(numbers[0], -1);
  // The value 4294967295 differs from the stored -1, so the exact variant refuses what the call
  // above accepted.
  EXPECT_EQ(dfuFileParseIntArrayExact(file, 1, numbers), -1);
  EXPECT_EQ(dfuFileParseIntArray(file, 1, numbers), -1);
  double values[2];
  EXPECT_EQ(dfuFileParseDoubleArray(file, 0, values), 0);
  EXPECT_EQ(dfuFileParseDoubleArray(file, 2, values), -1);
  EXPECT_EQ(values[0], 5);
}

TEST_F(dfuFileParse, MisuseEndsTheProcess) {
  open("text");
  dfuKeyword wrong[] = {{257, 0, "Begin"}, {0, 0, ""}};
  // EXPECT_DEATH runs its statement in a child process, so `file` stays usable for the checks that
  // follow.
  EXPECT_DEATH(dfuFileParseAttach(file, DFU_IGNORE_CASE, nullptr, nullptr, nullptr, wrong),
               "upper case");
  EXPECT_DEATH(dfuFileParseAddComment(file, "rem", nullptr), "start comment");
  EXPECT_DEATH(dfuFileParseAddComment(file, "#", "end"), "end comment");
}

}  // namespace
