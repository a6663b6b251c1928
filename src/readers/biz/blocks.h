// Inside the library: goes through the nested blocks of a file. A block can't extend beyond the
// block around it, whatever its length says.
#pragma once

#include <cstdint>
#include <cstring>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace biz {

// The name by which error messages call a part of the file, and the error codes for that part.
struct Section {
  const char* name;
  int32_t unexpected;
  int32_t version;
  int32_t corruption;
};

struct Source {
  const char* path;
  const char* start;     // beginning of the file's content
  uint16_t version = 0;  // 0x208 for 2.8
  bool isMaterials = false;
};

enum Step { DONE, FAILED, UNEXPECTED };  // FAILED: the error was reported

// Calls handle(token, content) for each block in `content` and returns true. Stops at the first
// call that doesn't return DONE, or when the file is damaged. Then returns false; the error was
// reported.
bool forEachBlock(const Source& source, const Section& section, std::string_view content,
                  const std::function<Step(uint16_t, std::string_view)>& handle);

// Returns the bytes of a block as numbers of the type T, as many as are complete.
template <class T>
std::vector<T> numbersIn(std::string_view content) {
  std::vector<T> numbers(content.size() / sizeof(T));
  if (!numbers.empty()) memcpy(numbers.data(), content.data(), numbers.size() * sizeof(T));
  return numbers;
}

// Returns the text at the start of `content`, up to its terminating zero.
std::string textIn(std::string_view content);

}  // namespace biz
