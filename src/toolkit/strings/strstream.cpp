#include "toolkit/strings/strstream.h"

#include <istream>
#include <sstream>

#include "toolkit/strings/c_string.h"

std::string btkStreamText(const std::ostream& stream) {
  std::string text;
  if (auto* buffer = dynamic_cast<std::strstreambuf*>(stream.rdbuf())) {
    if (const char* start = buffer->str()) text.assign(start, buffer->pcount());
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
