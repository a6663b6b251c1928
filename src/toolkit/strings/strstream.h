// Stream classes and functions for texts in memory.
//
//   btkStrstream(text, size, std::ios::out)   writes into a buffer of the caller, never beyond it
//   btkStrstream(u"text")                     can be read, and extended by writing
#pragma once

#include <iosfwd>
#include <string>

// std::strstream is deprecated, so this switches off the warning.
#pragma push_macro("__DEPRECATED")
#undef __DEPRECATED
#include <strstream>
#pragma pop_macro("__DEPRECATED")

#include "toolkit/strings/any_text.h"

class btkStrstream : public std::strstream {
 public:
  using std::strstream::strstream;
  btkStrstream() = default;
  // The stream begins with this text and a terminating zero.
  explicit btkStrstream(const char* text) { *this << text << std::ends; }
  explicit btkStrstream(const char16_t* text) : btkStrstream(btkNarrowText(text).text()) {}
  explicit btkStrstream(const void* pointer) { *this << pointer << std::ends; }
};

// Returns the text that was written so far, up to the first zero. The result is empty for streams
// that keep no text.
std::string btkStreamText(const std::ostream& stream);

// Reads up to the next zero or the end of the stream. The caller frees the text with delete[].
// Returns null at the end of the stream.
char* btk_stream_read_cstr(std::istream& stream);
