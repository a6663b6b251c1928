// Inside the library: texts as HTTP has them, whose letters are ASCII and whose blanks are blanks and tabs.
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

// Up to the separator, which is taken away with it; all that is left when there is none.
inline std::string_view httpTakeUntil(std::string_view* text, char separator) {
  const std::string_view part = text->substr(0, text->find(separator));
  text->remove_prefix(part.size() < text->size() ? part.size() + 1 : part.size());
  return part;
}
