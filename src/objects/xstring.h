// The framework's string: a shared text with a narrow (UTF-8) and a wide form.
//
// Copies share the text; a change makes it private first. The form that a text wasn't made from is
// converted once, on demand, for all copies. Positions and counts are characters of the form that
// the text was made from: UTF-8 characters, or 16-bit units.
//
// A string can be without text, which isn't the same as empty: nil, the default, or uninit. As plain
// pointers these two are the values 1 and 2, and back; nobody may read through them. Take c_str()
// where a text is needed.
//
// The plug-in exports this class, and always uses its own one.
#pragma once

#include <cstddef>
#include <iosfwd>
#include <string_view>
#include <utility>

#include "objects/xbasic.h"

class xrtti;
class btkStrBuf;

// The plain form. Who made it says whether it holds a reference of its own.
struct __xstring_c {
  btkStrBuf* buffer;
  const char* narrow;
  const char16_t* wide;
};
void xstring_c_release(__xstring_c* text);

class __attribute__((visibility("protected"))) xstring {
 public:
  static const xrtti& rtti();  // "string"

  xstring() = default;
  xstring(std::nullptr_t) {}
  xstring(const char* text);
  xstring(const char16_t* text);
  // The first `count` characters; all of them when there are no more or `count` is negative.
  xstring(const char* text, int count);
  xstring(const char16_t* text, int count);
  // The characters from `start` up to `end`, or up to the last one when `end` lies before `start`.
  xstring(const char* text, int start, int end);
  xstring(const char16_t* text, int start, int end);
  xstring(const char* a, const char* b);  // joined
  xstring(const char16_t* a, const char16_t* b);
  xstring(const xstring& a, const char* b);
  xstring(const xstring& a, const char16_t* b);
  xstring(const __xstring_c& text, bool attach);  // without `attach` its reference is taken over
  // The whole text of a stream.
  xstring(const std::stringstream& stream);
  xstring(const std::wstringstream& stream);
  template <class Stream>  // a std::strstream, which manages its text itself again
  requires requires(Stream& stream) { stream.freeze(false); }
  xstring(Stream& stream) {
    stream.put('\0');
    *this = stream.str();
    stream.freeze(false);
  }
  static xstring uninit();
  // As the constructors, but a text that isn't valid Unicode, which the other form can't show, gives
  // "<<<OUT OF LOCALE>>>" and sets `isOutside`, which may be null.
  static xstring inLocale(const char* text, bool* isOutside = nullptr);
  static xstring inLocale(const char16_t* text, bool* isOutside = nullptr);
  xstring(const xstring& other);
  xstring(xstring&& other) noexcept : text_(std::exchange(other.text_, nullptr)) {}
  ~xstring() { release(text_); }

  xstring& operator=(const xstring& other) {
    xstring(other).swap(*this);
    return *this;
  }
  xstring& operator=(xstring&& other) noexcept {
    xstring(std::move(other)).swap(*this);
    return *this;
  }
  void swap(xstring& other) noexcept { std::swap(text_, other.text_); }
  void Assign(const __xstring_c& text, bool attach) { *this = xstring(text, attach); }

  // Text-less arguments add nothing; a string without text becomes what is added.
  xstring& operator+=(const char* text);
  xstring& operator+=(const char16_t* text);
  xstring& operator+=(char character);
  xstring& operator+=(char16_t character);
  xstring& operator+=(const xstring& other);
  friend xstring operator+(xstring a, const xstring& b) { return std::move(a += b); }

  explicit operator const char*() const;
  explicit operator const char16_t*() const;
  const char* c_str() const;     // "" without text
  const char16_t* wide() const;  // u"" without text

  bool IsNull() const;  // nil or uninit
  bool isUninit() const;
  bool IsEmpty() const;        // no text, or an empty one
  int GetLength() const;       // in 16-bit units
  uint64_t GetMBSize() const;  // bytes of the narrow form with its terminator

  // The whole text as a number; on failure `value` stays as it is.
  bool ToInt(int* value) const;
  bool ToDouble(double* value) const;

  __xstring_c getxstring_c() const;             // with a reference that the receiver releases
  __xstring_c getxstring_c_unattached() const;  // lives as long as this string

  // Words are runs of characters outside the set `separators`. A word that isn't there is empty.
  int GetNWords(const xstring& separators) const;
  xstring GetWord(int index, const xstring& separators) const;
  // The characters from `*position` up to the next separator, none when one stands there. `*position`
  // moves behind that separator, which `separator` receives; at the end of the text it gets nil.
  xstring GetToken(int* position, const xstring& separators, xstring* separator) const;
  // '?' is one character, '*' any run, "[a-z_]" a set, '\' makes the next character plain. A character
  // of the text that equals the pattern's is taken as it is, so "PART[1].PRT" matches itself.
  bool Match(const xstring& pattern) const;
  int Pos(const xstring& part) const;  // -1 when it isn't there
  // Replaces `count` occurrences (-1: all), from number `first` on, which counts from 1.
  void Substitute(const xstring& from, const xstring& to, int first = 1, int count = -1);
  xstring Substring(int start, int end) const;  // as the constructor from `start` and `end`
  xstring ToLower() const;
  xstring ToUpper() const;

  static xstring Printf(const char* format, ...);  // as toolkit/runtime/print.h

  // Both without text are equal, whether nil or uninit.
  friend bool operator==(const xstring& a, const xstring& b);
  bool operator==(const char* text) const;  // the pointer values 1 and 2 ask for nil and uninit
  bool operator==(const char16_t* text) const;

 private:
  explicit xstring(btkStrBuf* text) : text_(text) {}
  static void release(btkStrBuf* text);
  template <class Char>
  void append(std::basic_string_view<Char> addition);
  template <class Char>
  bool equals(const Char* text) const;
  template <class Char>
  const Char* as() const;

  btkStrBuf* text_ = nullptr;
};

std::ostream& operator<<(std::ostream& stream, const xstring& text);  // "nil" without text
