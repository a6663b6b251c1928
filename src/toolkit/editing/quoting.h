// Puts quotes around words of command lines, and removes them. Both ' and " are supported. Only
// programs outside the repository use this header.
//
// `delimiters` are the characters that separate words; null means none. They must not contain
// quotes.
#pragma once

#include <cstdint>

enum btkWordStatus : int32_t {
  BTK_WORD_OK = 0,
  BTK_WORD_CUT = 1,  // the word or the output is too long
  BTK_WORD_OPEN_QUOTE = 11,
  BTK_WORD_BAD_ARGUMENT = 92,
};

// All characters that have a special meaning for the shell sh. A word that was quoted with these
// characters as `delimiters` reaches a command unchanged.
inline constexpr char16_t BTK_SHELL_SPECIAL[] = u" \t\n\\$`;&|<>()*?[]{}!#~=%^";

bool wchar_is_quote(char16_t unit);

// Copies a word, and puts it into quotes if it contains quotes or one of the `delimiters`, which
// are the characters that separate words. `room` is the size of `output`, and must be greater than
// the length of the source.
btkWordStatus wstr_quote_arg(const char16_t* source, const char16_t* delimiters, int32_t room,
                             char16_t* output);

// Copies the next word of a command line without its quotes, and moves `text` behind it. Words are
// separated by the characters in `delimiters`. `room` is the size of `output`. After the last word
// `text` becomes null. On failure `text` is unchanged.
btkWordStatus wstr_next_token(const char16_t** text, const char16_t* delimiters, int32_t room,
                              char16_t* output);

// Copies a text, but leaves out a quote at its start, and a quote at its end with any blanks and
// tabs after it. If the source is empty, nothing is written.
void wstr_strip_quotes(const char16_t* source, char16_t* destination);

btkWordStatus wstr_double_backslashes(const char16_t* source, char16_t* destination, int32_t room);

// Converts an argument of a command for remote copying, "host:d:path", to \\host\d$\path. The
// result is valid until the thread's next call. If there is no host or no drive, this is reported
// and the argument is returned unchanged.
const char* rcp_path_translate(const char* argument);
