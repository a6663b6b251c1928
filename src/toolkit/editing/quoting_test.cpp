/*
 * These tests compare the quoting functions with fixed results and with a real shell. The helper
 * `quote` gives the quoting function an ample buffer and returns its result as a string. The
 * central test quotes random words, joins them to one command, splits this command with the
 * tokenizer and then lets the shell run it, so all three must agree on the same words. The other
 * tests check sizes of buffers at their exact limits, and what happens to `text` and the output on
 * failure.
 */
#include "toolkit/editing/quoting.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <random>
#include <string>
#include <vector>

#include "platform/plat/text.h"

namespace {

std::u16string quote(const std::u16string& word, const char16_t* delimiters) {
  // A word of 7 units gets room for 39, so the quotes can't make it too long. The return cuts the
  // string at the first null, which removes the unused rest.
  std::u16string result(5 * word.size() + 4, 0);
  EXPECT_EQ(
      wstr_quote_arg(word.c_str(), delimiters, static_cast<int32_t>(result.size()), result.data()),
      BTK_WORD_OK);
  return result.c_str();
}

TEST(Quoting, ChoosesTheQuotes) {
  const struct {
    const char16_t *word, *delimiters, *expected;
  } cases[] = {
      {u"my file", u" ", u"\"my file\""},         {u"plain", u" ", u"plain"},
      {u"my file", nullptr, u"my file"},          {u"a \"b\"", u" ", u"'a \"b\"'"},
      {u"a'b\"c", u" ", u"\"a'b\"'\"c'"},         {u"my $HOME", u" ", u"'my $HOME'"},
      {u"C:\\my file", u" ", u"\"C:\\my file\""}, {u"C:\\my dir\\", u" ", u"'C:\\my dir\\'"},
  };
  for (const auto& c : cases) EXPECT_EQ(quote(c.word, c.delimiters), c.expected);

  char16_t output[10];
  // The room must exceed the 7 units of the source, so 7 is a bad argument. With quotes the word
  // has 9 units and needs 10 with its terminator, so 9 is accepted as an argument but cuts the
  // word.
  EXPECT_EQ(wstr_quote_arg(u"my file", u" ", 7, output), BTK_WORD_BAD_ARGUMENT);
  EXPECT_EQ(wstr_quote_arg(u"my file", u" ", 9, output), BTK_WORD_CUT);
  EXPECT_EQ(wstr_quote_arg(u"my file", u" ", 10, output), BTK_WORD_OK);
  EXPECT_EQ(wstr_quote_arg(u"a", u"'", 10, output), BTK_WORD_BAD_ARGUMENT);
  EXPECT_EQ(wstr_quote_arg(u"", u" ", 10, output), BTK_WORD_BAD_ARGUMENT);
}

TEST(Quoting, WordsComeBackFromTheShell) {
  // The fixed seed gives the same words in each run, so a failure can be repeated.
  std::mt19937 random(1);
  std::vector<std::u16string> words;
  // printf repeats its format for each argument, so byte 1 follows every word in the output.
  // Blanks or newlines couldn't separate the words because words may contain them.
  std::u16string command = u"printf '%s\\001'";
  for (int i = 0; i < 2000; i++) {
    std::u16string word;
    for (size_t length = 1 + random() % 6; length > 0; length--) {
      // Half of the units come from eight that are difficult for quoting or conversion, the others
      // from the printable ASCII range 32 to 126. None of them is 0 or 1, which would break the
      // string or the separation.
      word += random() % 2 ? u"\\\"'$` \n\u00E9"[random() % 8] : char16_t(32 + random() % 95);
    }
    words.push_back(word);
    command += u' ' + quote(word, BTK_SHELL_SPECIAL);
  }

  const char16_t* rest = command.c_str();
  char16_t token[20];
  // This skips `printf` and its format, so `rest` stands before the first random word.
  for (int i = 0; i < 2; i++) wstr_next_token(&rest, u" ", 20, token);
  for (const std::u16string& word : words) {
    ASSERT_EQ(wstr_next_token(&rest, u" ", 20, token), BTK_WORD_OK);
    ASSERT_EQ(token, word);
  }
  EXPECT_EQ(rest, nullptr);

  FILE* shell = popen(plat::ToUtf8(command).c_str(), "r");
  ASSERT_NE(shell, nullptr);
  for (const std::u16string& word : words) {
    std::string read;
    for (int byte; (byte = getc(shell)) != 1 && byte != EOF;) read += static_cast<char>(byte);
    ASSERT_EQ(read, plat::ToUtf8(word));
  }
  EXPECT_EQ(pclose(shell), 0);
}

TEST(Tokens, EndWithTheText) {
  const char16_t* text = u" a \"b c\" d";
  char16_t token[4];
  for (const char16_t* expected : {u"a", u"b c", u"d"}) {
    EXPECT_EQ(wstr_next_token(&text, u" ", 4, token), BTK_WORD_OK);
    EXPECT_EQ(std::u16string(token), expected);
  }
  EXPECT_EQ(text, nullptr);
  EXPECT_EQ(wstr_next_token(&text, u" ", 4, token), BTK_WORD_BAD_ARGUMENT);

  // `open` and `tooLong` keep the old address. The comparisons below are of pointers, so they
  // prove that `text` didn't move.
  const char16_t* open = text = u"\"b";
  EXPECT_EQ(wstr_next_token(&text, u" ", 4, token), BTK_WORD_OPEN_QUOTE);
  EXPECT_EQ(text, open);
  const char16_t* tooLong = text = u"abcd";
  EXPECT_EQ(wstr_next_token(&text, u" ", 4, token), BTK_WORD_CUT);
  // The output does receive the beginning of a word that is too long, although `text` stays where
  // it was.
  EXPECT_EQ(std::u16string(token), u"abc");
  EXPECT_EQ(text, tooLong);
}

TEST(Quoting, QuotesAndBackslashes) {
  char16_t text[10];
  // The quotes needn't match or come in pairs. Blanks at the end are only dropped behind a quote,
  // so "abc  " keeps them.
  const std::pair<const char16_t*, const char16_t*> cases[] = {
      {u"\"abc\"  ", u"abc"}, {u"abc  ", u"abc  "}, {u"\"", u""}, {u"'a\"", u"a"}};
  for (const auto& [source, expected] : cases) {
    wstr_strip_quotes(source, text);
    EXPECT_EQ(std::u16string(text), expected);
  }
  // Room 3 holds the letter, one backslash and the terminator, so the cut falls between the two
  // backslashes. The whole result has 4 units and needs room 5.
  EXPECT_EQ(wstr_double_backslashes(u"a\\b", text, 3), BTK_WORD_CUT);
  EXPECT_EQ(std::u16string(text), u"a\\");
  EXPECT_EQ(wstr_double_backslashes(u"a\\b", text, 5), BTK_WORD_OK);
  EXPECT_EQ(std::u16string(text), u"a\\\\b");
  EXPECT_EQ(wstr_double_backslashes(text, text, 5), BTK_WORD_BAD_ARGUMENT);
}

TEST(Quoting, RemoteCopies) {
  const std::pair<const char*, const char*> cases[] = {
      {"srv:c:\\temp\\x.txt", "\\\\srv\\c$\\temp\\x.txt"},
      {"srv:c:temp", "\\\\srv\\c$\\temp"},
      {"c:\\x", "c:\\x"},
      {"srv:cd:x", "srv:cd:x"},
  };
  for (const auto& [argument, expected] : cases) {
    EXPECT_STREQ(rcp_path_translate(argument), expected);
    // Here the result must be in another buffer, even if its text is the same as the argument's.
    // In the reported cases below, the argument's own address must come back.
    EXPECT_NE(rcp_path_translate(argument), argument);
  }
  testing::internal::CaptureStdout();
  for (const char* argument : {"srv:path", "plain"}) {
    EXPECT_EQ(rcp_path_translate(argument), argument);
  }
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "No drive specifier in rcp cmd - \"srv:path\", no translation.\n"
            "No host specifiers in rcp cmd - \"plain\", no translation.\n");
}

}  // namespace
