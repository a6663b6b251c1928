/*
 * Quotes words so that they can be read back as one, splits texts into words, and rewrites
 * arguments and paths. wstr_quote_arg and wstr_next_token belong together: neighbouring quoted
 * parts that the first writes are joined again by the second. Both refuse quotes as delimiters,
 * since a quote couldn't then be told from a separator. Results go to a buffer whose room includes
 * the zero, and a status tells whether the text was cut.
 */
#include "toolkit/editing/quoting.h"

#include <algorithm>
#include <string>

#include "toolkit/report/console.h"

namespace {

using View = std::u16string_view;

bool hasAny(View text, View set) { return text.find_first_of(set) != View::npos; }
// Null counts as an empty text, so callers may leave out the delimiters.
View viewOf(const char16_t* text) { return text ? View(text) : View(); }

// Returns true if a character must be in single quotes. Within double quotes, sh would expand
// variables and commands, and remove some backslashes.
bool needsSingleQuotes(View text, size_t at) {
  if (text[at] != '\\') return hasAny(text.substr(at, 1), u"\"$`");
  // A backslash at the end would stand before the closing quote and escape it. Before an ordinary
  // character, as in "a\\b", sh keeps it within double quotes.
  return at + 1 == text.size() || hasAny(text.substr(at + 1, 1), u"\\\"$`\n");
}

// Returns `other` if both kinds of quotes would do, which lets the caller stay with the current
// one.
char16_t quoteFor(View text, size_t at, char16_t other) {
  return text[at] == '\'' ? '"' : needsSingleQuotes(text, at) ? '\'' : other;
}

// Puts a word into quotes. If no kind of quotes fits all of it, the result consists of several
// quoted parts: "it's "'"new"'
std::u16string quoted(View text) {
  char16_t open = 0;
  // Begins with the kind that the first demanding character needs, which avoids an empty pair of
  // quotes at the start.
  for (size_t at = 0; at < text.size() && !open; at++) open = quoteFor(text, at, 0);
  if (!open) open = '"';
  std::u16string result(1, open);
  for (size_t at = 0; at < text.size(); at++) {
    const char16_t wanted = quoteFor(text, at, open);
    // Closes one part and opens the next without a gap, so that it remains one word: a"b'c becomes
    // 'a"b'"'c".
    if (wanted != open) result.append({open, wanted});
    open = wanted;
    result += text[at];
  }
  return result + open;
}

btkWordStatus copyWord(View word, int32_t room, char16_t* output) {
  const bool fits = word.size() < static_cast<size_t>(room);
  // If the word doesn't fit, the index is 0 and the output becomes empty. The room must be at
  // least 1.
  output[fits ? word.copy(output, word.size()) : 0] = 0;
  return fits ? BTK_WORD_OK : BTK_WORD_CUT;
}

bool isLetter(char c) { return ('a' <= c && c <= 'z') || ('A' <= c && c <= 'Z'); }

}  // namespace

bool wchar_is_quote(char16_t unit) { return unit == '"' || unit == '\''; }

btkWordStatus wstr_quote_arg(const char16_t* source, const char16_t* delimiters, int32_t room,
                             char16_t* output) {
  const View word = viewOf(source);
  const View separators = viewOf(delimiters);
  constexpr View kQuotes = u"\"'";
  // A word that is too long even without quotes is a bad argument. BTK_WORD_CUT remains for words
  // that only the added quotes make too long: with a blank as delimiter and room 5, "ab c" would
  // fit, but its quoted form needs 7.
  if (word.empty() || !output || room < 1 || hasAny(separators, kQuotes) ||
      word.size() >= static_cast<size_t>(room)) {
    return BTK_WORD_BAD_ARGUMENT;
  }
  // Other special characters alone don't lead to quotes; the caller must list them as delimiters.
  const bool isPlain = !hasAny(word, kQuotes) && !hasAny(word, separators);
  return copyWord(isPlain ? std::u16string(word) : quoted(word), room, output);
}

btkWordStatus wstr_next_token(const char16_t** text, const char16_t* delimiters, int32_t room,
                              char16_t* output) {
  const View separators = viewOf(delimiters);
  // An empty text is refused, but one of separators alone gives an empty word with BTK_WORD_OK.
  if (!text || viewOf(*text).empty() || !output || room < 1 || hasAny(separators, u"\"'")) {
    return BTK_WORD_BAD_ARGUMENT;
  }
  const auto isSeparator = [&](char16_t unit) { return separators.find(unit) != View::npos; };
  const char16_t* at = *text;
  while (*at && isSeparator(*at)) at++;

  char16_t open = 0;
  int32_t length = 0;
  // Within quotes, separators belong to the word.
  for (; *at && (open || !isSeparator(*at)); at++) {
    // Quotes are dropped, but the other kind within an open pair is an ordinary character. A
    // closing quote doesn't end the word, so "a"'b' gives ab.
    if (wchar_is_quote(*at) && (!open || *at == open)) {
      open = open ? 0 : *at;
      continue;
    }
    // Checked before storing, to keep a place for the zero. With room 3, "abc" gives "ab". `*text`
    // hasn't moved, so the caller can try again with more room.
    if (length == room - 1) {
      output[length] = 0;
      return BTK_WORD_CUT;
    }
    output[length++] = *at;
  }
  output[length] = 0;
  // Here too `*text` stays at the old position, while the output has the word as far as it was
  // read.
  if (open) return BTK_WORD_OPEN_QUOTE;
  *text = *at ? at : nullptr;
  return BTK_WORD_OK;
}

void wstr_strip_quotes(const char16_t* source, char16_t* destination) {
  if (!*source) return;
  // Works on a copy, so source and destination may be the same.
  std::u16string text = source;
  if (wchar_is_quote(text[0])) text.erase(0, 1);
  // Blanks behind the closing quote are removed together with it, but they stay if there is no
  // quote. The two quotes needn't be of the same kind.
  const size_t last = text.find_last_not_of(u" \t");
  if (last != text.npos && wchar_is_quote(text[last])) text.resize(last);
  std::copy_n(text.c_str(), text.size() + 1, destination);
}

btkWordStatus wstr_double_backslashes(const char16_t* source, char16_t* destination, int32_t room) {
  // The same buffer for both is refused.
  if (!source || !destination || source == destination || room < 1) return BTK_WORD_BAD_ARGUMENT;
  std::u16string text;
  for (; *source; source++) text.append(*source == '\\' ? 2 : 1, *source);
  const bool fits = text.size() < static_cast<size_t>(room);
  // Unlike copyWord, this keeps the part that fits. The cut can separate a doubled pair: with room
  // 3, "a\\b" gives "a\\" with a single backslash.
  destination[text.copy(destination, room - 1)] = 0;
  return fits ? BTK_WORD_OK : BTK_WORD_CUT;
}

// Turns host:drive:path into a network path. The result is either the argument itself or a buffer
// of this thread, which the next call may overwrite, so the caller must not free it and should
// copy it to keep it.
const char* rcp_path_translate(const char* argument) {
  thread_local char translated[1024];
  const std::string text = argument;
  const size_t first = text.find(':');
  if (first == text.npos) {
    stdout_printf("No host specifiers in rcp cmd - \"%s\", no translation.\n", argument);
    return argument;
  }
  const size_t second = text.find(':', first + 1);
  // A single letter before the first colon is taken for a local drive, as in "c:\\x". Such a path
  // passes without a message and is returned unchanged, but in the buffer.
  const bool isLocal = first == 1 && isLetter(text[0]);
  if (second == text.npos && !isLocal) {
    stdout_printf("No drive specifier in rcp cmd - \"%s\", no translation.\n", argument);
    return argument;
  }
  std::string result = text;
  // For "srv:d:data" the colons are at 3 and 5, with the drive letter between them, and the result
  // is "\\\\srv\\d$\\data". A backslash is added only if the path doesn't begin with one.
  if (second == first + 2 && isLetter(text[first + 1])) {
    const std::string path = text.substr(second + 1);
    result = "\\\\" + text.substr(0, first) + '\\' + text[first + 1] + '$' +
             (path.starts_with('\\') ? "" : "\\") + path;
  }
  // A result that doesn't fit with its zero isn't cut; the caller gets the untranslated argument.
  if (result.size() >= sizeof(translated)) return argument;
  translated[result.copy(translated, result.size())] = 0;
  return translated;
}
