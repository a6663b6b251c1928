#include "neutral/model/cluster_key.h"

#include <charconv>
#include <string>

namespace {

constexpr char kMark[] = "CLUSTERKEY&";

struct Code {
  const char *letter, *character;
};
// The letters by which a cluster key replaces characters that file names can't contain. The
// replacements are made in this order, since a later one may change the result of an earlier one.
constexpr Code kCodes[] = {{"H", "#"}, {"X", "!"},  {"b", "\\"}, {"f", "/"}, {"c", ":"}, {"s", "*"},
                           {"q", "?"}, {"u", "\""}, {"l", "<"},  {"m", ">"}, {"p", "|"}};

// The order in which a cluster key contains its eight names a1 to a8: 0 stands for a1, 5 for a6.
constexpr int kOrder[] = {0, 5, 6, 1, 7, 2, 3, 4};

}  // namespace

xstring makeClusterKey(const ndClusterNames& names) {
  const auto& [a1, a2, a3, a4, a5, a6, a7, a8] = names;
  xstring key(kMark);
  for (const xstring& part :
       {a1, xstring("&"), a6, xstring("&"), a7, xstring("!"), xstring(kMark), a2, xstring("&"), a8,
        xstring("&"), a3, xstring("!"), a4, xstring(a4.IsEmpty() ? "" : "!"), a5}) {
    key += part;
  }
  return replaceHashCodes(key);
}

bool parseClusterKey(const xstring& key, ndClusterNames& names) {
  xstring text = decodePercentEscapes(replaceHashCharacters(key));
  text.Substitute("!", "&");
  text.Substitute(kMark, "");
  std::u16string rest = text.wide();
  for (const int place : kOrder) {
    const size_t end = rest.find(u'&');
    names[place] = rest.substr(0, end).c_str();
    if (end == rest.npos) break;
    rest.erase(0, end + 1);
  }
  return !names[0].IsEmpty() && !names[1].IsEmpty() && !names[2].IsEmpty();
}

void escapeBlanks(xstring& text) { text.Substitute(" ", "%20"); }

// ---- Characters

xstring replaceHashCodes(xstring text) {
  for (const Code& code : kCodes) {
    const bool isHash = code.character[0] == '#';
    text.Substitute(xstring("#", code.letter), isHash ? "##" : code.character);
  }
  escapeBlanks(text);
  return text;
}

xstring replaceHashCharacters(xstring text) {
  for (const Code& code : kCodes) text.Substitute(xstring("#", code.character), code.letter);
  return text;
}

char16_t hexPairToChar(const xstring& text) {
  const std::u16string_view pair = text.wide();
  if (pair.size() != 2 || pair[0] > 127 || pair[1] > 127) return 0;
  const char digits[2] = {static_cast<char>(pair[0]), static_cast<char>(pair[1])};
  unsigned char code = 0;
  std::from_chars(digits, digits + 2, code, 16);
  return code;
}

xstring decodePercentEscapes(const xstring& text) {
  if (text.IsEmpty()) return text;
  const std::u16string_view all = text.wide();
  std::u16string result;
  for (size_t i = 0; i < all.size(); i++) {
    if (all[i] != '%') {
      result += all[i];
      continue;
    }
    const std::u16string pair(all.substr(i + 1, 2));
    const char16_t code = pair.find(u'%') == pair.npos ? hexPairToChar(pair.c_str()) : 0;
    if (code == 0) continue;
    result += code;
    i += 2;
  }
  return result.c_str();
}
