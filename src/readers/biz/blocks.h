// Inside the library: walks over the nested blocks of a file. A block can't reach past the one around
// it, whatever its length says.
#pragma once

#include <cstdint>
#include <cstring>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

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
  const char* start;     // of the file's content
  uint16_t version = 0;  // 0x208 for 2.8
  bool isMaterials = false;
};

enum Step { DONE, FAILED, UNEXPECTED };  // FAILED was reported

// Calls handle(token, content) for each block, until one fails or `content` ends. False after a
// report.
bool forEachBlock(const Source& source, const Section& section, std::string_view content,
                  const std::function<Step(uint16_t, std::string_view)>& handle);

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
