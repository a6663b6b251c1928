// Inside the library: helpers for the syntax of HTTP. Only ASCII letters are converted to lower
// case, and white space means blanks and tabs.
#pragma once

#include <string>
#include <string_view>

inline std::string httpLowered(std::string_view text) {
  std::string result(text);
  for (char& c : result) {
    if (c >= 'A' && c <= 'Z') c |= 0x20;
  }
  return result;
}

inline std::string_view httpTrimmed(std::string_view text) {
  const size_t begin = text.find_first_not_of(" \t");
  if (begin == text.npos) return {};
  return text.substr(begin, text.find_last_not_of(" \t") + 1 - begin);
}

// Removes the text up to the first separator, and the separator itself, from `text`. Returns the
// removed text without the separator. If there is no separator, this is the whole text.
inline std::string_view httpTakeUntil(std::string_view* text, char separator) {
  const std::string_view part = text->substr(0, text->find(separator));
  text->remove_prefix(part.size() < text->size() ? part.size() + 1 : part.size());
  return part;
}
