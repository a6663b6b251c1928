// Words of command lines: quoted, and taken off again. Both kinds of quotes keep words together.
//
// Delimiters are the characters between words; null for none. They can't hold a quote.
#pragma once

#include <cstdint>

enum btkWordStatus : int32_t {
  BTK_WORD_OK = 0,
  BTK_WORD_CUT = 1,  // or the output is too small
  BTK_WORD_OPEN_QUOTE = 11,
  BTK_WORD_BAD_ARGUMENT = 92,
};

// All that means something to sh. With these delimiters a word goes through it unchanged, whatever it holds.
inline constexpr char16_t BTK_SHELL_SPECIAL[] = u" \t\n\\$`;&|<>()*?[]{}!#~=%^";

bool wchar_is_quote(char16_t unit);

// A word without quotes and delimiters is copied as it is. `room` must be larger than the source.
btkWordStatus wstr_quote_arg(const char16_t* source, const char16_t* delimiters, int32_t room,
                             char16_t* output);

// Takes the next word, without its quotes, and moves `text` behind it, to null at the end. Where the answer isn't 0
// it stays.
btkWordStatus wstr_next_token(const char16_t** text, const char16_t* delimiters, int32_t room,
                              char16_t* output);

// Without one quote in front and one behind, with the blanks and tabs that follow it. An empty source writes nothing.
void wstr_strip_quotes(const char16_t* source, char16_t* destination);

btkWordStatus wstr_double_backslashes(const char16_t* source, char16_t* destination, int32_t room);

// "host:d:path" of a remote copy becomes \\host\d$\path. The answer stays until this thread's next call; an argument
// without a host or drive is reported and answered itself.
const char* rcp_path_translate(const char* argument);
