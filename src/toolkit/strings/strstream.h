// Stream classes and functions for texts in memory.
//
//   btkStrstream(text, size, std::ios::out)   writes into a buffer of the caller, never beyond it;
//                                             with std::ios::app after the text that it contains
//   btkStrstream(u"text")                     can be read, and extended by writing
#pragma once

#include <iosfwd>
#include <string>

// Includes <strstream> without the warning that std::strstream is deprecated.
#pragma push_macro("__DEPRECATED")
#undef __DEPRECATED
#include <strstream>
#pragma pop_macro("__DEPRECATED")

#include "toolkit/strings/any_text.h"

class btkStrstream : public std::strstream {
 public:
  using std::strstream::strstream;
  btkStrstream() = default;
  btkStrstream(char* buffer, int size, std::ios::openmode mode = std::ios::in | std::ios::out);
  // Makes a stream that contains a text, followed by a terminating zero that isn't part of it: what
  // is written next replaces the zero.
  explicit btkStrstream(const char* text) { terminate(*this << text); }
  explicit btkStrstream(const char16_t* text) : btkStrstream(btkNarrowText(text).text()) {}
  explicit btkStrstream(const void* pointer) { terminate(*this << pointer); }

 private:
  static void terminate(std::ostream& text) { (text << std::ends).seekp(-1, std::ios::cur); }
};

// Returns the text that was written to a stream so far, up to the first zero. The result is empty
// for files and other streams that don't store their text.
std::string btkStreamText(const std::ostream& stream);

// Reads a text up to the next zero or the end of the stream. The caller frees it with delete[].
// Returns null if the stream was at its end already.
char* btk_stream_read_cstr(std::istream& stream);
