// Inside the library: walks over the nested blocks of a file. A block can't reach past the one around
// it, whatever its length says.
#pragma once

#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/dpg/error.h"

namespace biz {

// How a section reports what is wrong in it.
struct Section {
  const char* name;
  int32_t unexpected;
  int32_t version;
  int32_t corruption;
};

struct Source {
  const char* path;
  const char* start;  // of the file's content
  uint8_t majorVersion = 0;
  uint8_t minorVersion = 0;
  bool isMaterials = false;
};

enum Step { DONE, FAILED, UNEXPECTED };  // FAILED was reported

enum TokenKind : uint8_t { UNKNOWN_TOKEN, KNOWN_TOKEN, SKIPPED_TOKEN };
TokenKind kindOf(uint16_t token);

// Calls handle(token, content) for each block, until one fails or `content` ends. The handler gives a
// Step. False after a report.
template <class Handle>
bool forEachBlock(const Source& source, const Section& section, std::string_view content,
                  Handle handle) {
  const auto corrupt = [&] {
    dpgError(section.corruption, 1, "%s Corruption error in %s\n", source.path, section.name);
    return false;
  };
  while (!content.empty()) {
    uint16_t word;
    if (content.size() < sizeof word) return corrupt();
    memcpy(&word, content.data(), sizeof word);
    const int code = word >> 14;
    const size_t width = size_t{1} << code;
    const uint16_t token = word & 0x2FFF;
    if (code == 3) {
      dpgError(11004, 1, "%s - Got BAD ID TAG   BIZ tag %4x, position %d\n", source.path, token,
               static_cast<int>(content.data() - source.start));
      return corrupt();
    }
    if (content.size() < sizeof word + width) return corrupt();
    uint32_t length = 0;
    memcpy(&length, content.data() + sizeof word, width);
    content.remove_prefix(sizeof word + width);
    if (length > content.size()) {
      const auto position = static_cast<int>(content.data() - source.start);
      dpgError(11005, 1,
               "Nested Block size greater than parent block size.\n"
               "Tag %x, Parent end %d, child %d+%u\n",
               token, position + static_cast<int>(content.size()), position, length);
      return corrupt();
    }
    const std::string_view inner = content.substr(0, length);
    content.remove_prefix(length);

    const TokenKind kind = (word & 0x0F00) ? SKIPPED_TOKEN : kindOf(token);
    const bool isNewer =
        source.majorVersion > 2 || (source.majorVersion == 2 && source.minorVersion > 8);
    if (kind == SKIPPED_TOKEN || (kind == UNKNOWN_TOKEN && isNewer)) {
      dpgWarning(3, "Skipping block with token %d, length %u\n", token, length);
      continue;
    }
    if (kind == UNKNOWN_TOKEN) {
      dpgError(section.version, 1, "%s Version format error in %s, unknown tag in known version\n",
               source.path, section.name);
      return false;
    }
    const int step = handle(token, inner);
    if (step == UNEXPECTED) {
      dpgError(section.unexpected, 1, "%s unexpected tag (%x) error in %s\n", source.path, token,
               section.name);
    }
    if (step != DONE) return false;
  }
  return true;
}

// The numbers that `content` has room for.
template <class T>
std::vector<T> numbersIn(std::string_view content) {
  std::vector<T> numbers(content.size() / sizeof(T));
  if (!numbers.empty()) memcpy(numbers.data(), content.data(), numbers.size() * sizeof(T));
  return numbers;
}

// A text up to its final zero.
std::string textIn(std::string_view content);

}  // namespace biz
