// Fuzzing of patterns, words, names and paths (foundation/fuzz/fuzz.h).
#include "toolkit/fuzz.h"

#include <cstring>
#include <vector>

#include "platform/plat/text.h"
#include "toolkit/codecs/base64.h"
#include "toolkit/editing/escape.h"
#include "toolkit/editing/quoting.h"
#include "toolkit/editing/trim.h"
#include "toolkit/memory/memmgr.h"
#include "toolkit/names/backslash_paths.h"
#include "toolkit/names/patterns.h"
#include "toolkit/names/rules.h"

namespace {

using fuzz::check;

// Returns a text up to its first zero, in memory of exactly its size. So the sanitizer notices
// access behind it.
template <class Unit>
std::vector<Unit> blockOf(const std::basic_string<Unit>& text) {
  // The + 1 includes the zero, so a valid read of the end stays within the block.
  return {text.c_str(), text.c_str() + std::char_traits<Unit>::length(text.c_str()) + 1};
}

// Matches a random text with a random pattern, which is the first line of the input. Both are
// sometimes repeated, so that patterns with many stars occur, too.
void matchPattern(const std::string& bytes) {
  // Without a line break, find returns npos, and the whole input becomes the pattern.
  const size_t line = std::min(bytes.find('\n'), bytes.size());
  std::string pattern = bytes.substr(0, line);
  // The limit keeps substr from throwing if there is no second line; the text is then empty.
  std::string text = bytes.substr(std::min(line + 1, bytes.size()));
  // Each round doubles both. The size is checked before doubling, so a repeated pattern stays
  // below 4000 bytes.
  for (size_t times = fuzz::below(5); times > 0 && pattern.size() < 2000; times--) {
    pattern += pattern;
    text += text;
  }
  // Beyond ASCII, a character can have several bytes but a single 16-bit unit, so the two widths
  // are compared for ASCII only.
  const bool isAscii = std::all_of(bytes.begin(), bytes.end(), [](char c) { return c >= 0; });
  const bool matches = zem_glob_match(blockOf(pattern).data(), blockOf(text).data(), false);
  const bool matchesWide = zem_glob_match_w(blockOf(plat::ToUtf16(pattern)).data(),
                                            blockOf(plat::ToUtf16(text)).data(), false);
  check(!isAscii || matches == matchesWide, "both widths match the same");
  // Without special characters, matching must give the same answer as comparing the texts.
  if (!wstr_has_pattern_chars(plat::ToUtf16(pattern).c_str()) && !strchr(pattern.c_str(), '\\')) {
    check(matches == (strcmp(pattern.c_str(), text.c_str()) == 0), "a plain pattern");
  }
  // The result isn't checked; this looks for invalid memory access.
  wildcard_map_name(blockOf(plat::ToUtf16(pattern)).data(), u"a*b*c",
                    blockOf(plat::ToUtf16(text)).data(), nullptr);
}

void quoteWord(const std::string& bytes) {
  const std::vector<char16_t> word = blockOf(plat::ToUtf16(bytes));
  // The random room is sometimes too small for the quotes, so both outcomes occur. `read` has
  // exactly the size of the word with its zero, so reading back must not need more.
  std::vector<char16_t> quoted(1 + fuzz::below(4 * word.size())), read(word.size());
  const auto room = static_cast<int32_t>(quoted.size());
  if (wstr_quote_arg(word.data(), BTK_SHELL_SPECIAL, room, quoted.data()) == BTK_WORD_OK) {
    const char16_t* text = quoted.data();
    // The word must be the only one: `text` becomes null when nothing is left. The comparison of
    // the vectors includes the zero.
    check(wstr_next_token(&text, BTK_SHELL_SPECIAL, static_cast<int32_t>(read.size()),
                          read.data()) == BTK_WORD_OK &&
              read == word && !text,
          "a quoted word comes back");
  }
  const char16_t* text = word.data();
  // Splits the raw input, whose quotes may be unbalanced. The loop ends at the end of the text or
  // at the first status other than OK, because `text` doesn't move on then.
  while (text && wstr_next_token(&text, u" ", room, quoted.data()) == BTK_WORD_OK) {}
}

void editText(const std::string& bytes) {
  std::vector<char> text = blockOf(bytes);
  char* escaped = str_escape_char(text.data(), ' ', '_', '\\');
  // `from` and `to` are swapped to undo the escaping.
  char* back = str_unescape_char(escaped, '_', ' ', '\\');
  check(strcmp(back, text.data()) == 0, "an escaped text comes back");
  freemem(escaped);
  freemem(back);

  const std::string encoded = btk_base64_text(bytes);
  check(btk_base64_bytes(encoded) == bytes, "Base64 comes back");
  // Decodes the raw input as well, which is seldom valid Base64. Only memory access matters here.
  btk_base64_bytes(bytes);

  // No larger than the source, so a normalised path that grew would be noticed as access behind
  // the block.
  std::vector<char> path(text.size());
  const int32_t length = btk_path_normalize(path.data(), text.data(), nullptr);
  // A negative length stands for a path that was refused, and there is no text to measure then.
  check(length < 0 || strlen(path.data()) == static_cast<size_t>(length), "the path's length");
  btk_path_normalize_separators(path.data(), text.data(), nullptr);

  const std::u16string name = plat::ToUtf16(text.data());
  const int32_t valid = name_valid_length(blockOf(name).data(), true);
  check(0 <= valid && valid <= static_cast<int32_t>(name.size()), "the length of a valid name");
  // These two change the text in place, so they come after everything that reads it.
  str_remove_pattern_heads(text.data(), "ab");
  str_trim_line(text.data());
}

std::vector<fuzz::Reader> makeReaders() {
  add_name_chars_default();
  // Each entry has a name, the function that gets the input, and samples to start from. In the
  // samples for matchPattern, the part before the line break is the pattern.
  return {
      {"patterns",
       matchPattern,
       {"*a*{b,ab}?[!a-c]*\nxaabababdcabd", "a\\*[]x-z]*\na*yabc",
        "***a*a*a*a*b\naaaaaaaaaaaaaaaa"}},
      {"words", quoteWord, {"it's \"new\" $HOME `x` \\", "a b 'c d' \"e'f\" g\\\\h", "\\$\\'\\\""}},
      {"texts",
       editText,
       {"c:\\a\\.\\b\\..\\c\\", "\\\\srv\\x\\..\\..\\y", "bolt<m8>_x y",
        "YWJjYWI=", " ab aab\nb "}},
  };
}

}  // namespace

int main(int argc, char** argv) { return fuzz::run(argc, argv, makeReaders); }
