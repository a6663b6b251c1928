// Texts in streams of the C++ library.
//
//   btkStrstream(text, size, std::ios::out)   writes into a buffer of the caller's, never behind it
//   btkStrstream(u"text")                     is read from, or written on
#pragma once

#include <iosfwd>
#include <string>

// The library keeps std::strstream, but warns.
#pragma push_macro("__DEPRECATED")
#undef __DEPRECATED
#include <strstream>
#pragma pop_macro("__DEPRECATED")

#include "toolkit/strings/any_text.h"

class btkStrstream : public std::strstream {
 public:
  using std::strstream::strstream;
  btkStrstream() = default;
  // These begin with a text and the 0 behind it.
  explicit btkStrstream(const char* text) { *this << text << std::ends; }
  explicit btkStrstream(const char16_t* text) : btkStrstream(btkNarrowText(text).text()) {}
  explicit btkStrstream(const void* pointer) { *this << pointer << std::ends; }
};

// What was written so far, up to the first 0. Nothing for a stream that keeps no text.
std::string btkStreamText(const std::ostream& stream);

// Up to the next 0 or the end of the stream, for delete[]; null when the stream is at its end.
char* btk_stream_read_cstr(std::istream& stream);
