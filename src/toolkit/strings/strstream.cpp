#include "toolkit/strings/strstream.h"

#include <cstring>
#include <istream>
#include <sstream>

#include "toolkit/strings/c_string.h"

namespace {

struct Buffer : std::strstreambuf {
  // Returns the end of the text that was written to a buffer.
  static const char* end(const std::strstreambuf& buffer) { return (buffer.*&Buffer::pptr)(); }
};

}  // namespace

// With std::ios::app, the base class would add `size` to the end of the text, not to its start, and
// so write beyond the buffer.
btkStrstream::btkStrstream(char* buffer, int size, std::ios::openmode mode)
    : std::strstream(buffer, size, mode & ~std::ios::app) {
  if (mode & std::ios::app) seekp(size > 0 ? strnlen(buffer, size) : strlen(buffer));
}

std::string btkStreamText(const std::ostream& stream) {
  std::string text;
  if (auto* buffer = dynamic_cast<std::strstreambuf*>(stream.rdbuf())) {
    if (const char* start = buffer->str()) text.assign(start, Buffer::end(*buffer));
    buffer->freeze(false);  // lets the stream grow further and free its memory
  } else if (auto* buffer = dynamic_cast<std::stringbuf*>(stream.rdbuf())) {
    text = buffer->str();
  }
  return text.substr(0, text.find('\0'));
}

char* btk_stream_read_cstr(std::istream& stream) {
  std::string text;
  return std::getline(stream, text, '\0') ? btk_strdup_new(text.c_str()) : nullptr;
}
