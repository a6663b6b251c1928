// The framework's string: a shared text with a narrow (UTF-8) and a wide form.
//
// Copies of a string share its text until one of them changes. A text is stored in the form that it
// was made from. The other form is converted when it is needed for the first time, and is then
// shared, too. Positions and counts refer to characters of the first form: UTF-8 characters, or
// 16-bit units.
//
// A string can be without text, which is not the same as empty. It is then nil (the default) or
// uninit. Converted to a plain pointer, nil gives the address 1 and uninit the address 2, which
// must not be read; constructors convert these addresses back. Use c_str() where a text is needed.
//
// The plug-in exports this class, but always uses its own copy of it.
#pragma once

#include <cstddef>
#include <iosfwd>
#include <string_view>
#include <utility>

#include "objects/xbasic.h"

class xrtti;
class btkStrBuf;

// An xstring as a plain record. The function that makes the record tells whether it has a reference
// of its own.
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
  // Takes the first `count` characters, or all of them when there are fewer or `count` is negative.
  xstring(const char* text, int count);
  xstring(const char16_t* text, int count);
  // Takes the characters from `start` up to `end`, or up to the last one when `end` is less than
  // `start`.
  xstring(const char* text, int start, int end);
  xstring(const char16_t* text, int start, int end);
  xstring(const char* a, const char* b);  // both texts joined
  xstring(const char16_t* a, const char16_t* b);
  xstring(const xstring& a, const char* b);
  xstring(const xstring& a, const char16_t* b);
  // With `attach` adds a reference, otherwise takes over that of `text`.
  xstring(const __xstring_c& text, bool attach);
  // The whole text of a stream.
  xstring(const std::stringstream& stream);
  xstring(const std::wstringstream& stream);
  // A std::strstream. It is unfrozen at the end, so it frees its text itself.
  template <class Stream>
  requires requires(Stream& stream) { stream.freeze(false); }
  xstring(Stream& stream) {
    stream.put('\0');
    *this = stream.str();
    stream.freeze(false);
  }
  static xstring uninit();
  // Makes a string like a constructor. But a text that isn't valid Unicode, and can't be converted
  // to the other form, is replaced by "<<<OUT OF LOCALE>>>". `isOutside` is then set; it may be
  // null.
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

  // Appends a text. An argument without text adds nothing. A string without text becomes equal to
  // the argument.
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
  uint64_t GetMBSize() const;  // bytes of the narrow form with the terminating zero

  // Converts the whole text to a number. Returns false when that fails, and leaves `value`
  // unchanged.
  bool ToInt(int* value) const;
  bool ToDouble(double* value) const;

  __xstring_c getxstring_c() const;             // with a reference that the receiver releases
  __xstring_c getxstring_c_unattached() const;  // valid as long as this string

  // Words are the parts of the text between characters of the set `separators`. GetWord returns ""
  // for a word that doesn't exist.
  int GetNWords(const xstring& separators) const;
  xstring GetWord(int index, const xstring& separators) const;
  // Returns the characters from `*position` up to the next separator, which may be none. Moves
  // `*position` behind the separator, and stores that in `separator`. At the end of the text
  // `separator` becomes nil.
  xstring GetToken(int* position, const xstring& separators, xstring* separator) const;
  // Whether the text matches a pattern. '?' stands for any character, '*' for any number of
  // characters and "[a-z_]" for one of a set; a character after '\' stands for itself. A character
  // also matches itself in the pattern, so "PART[1].PRT" matches itself.
  bool Match(const xstring& pattern) const;
  int Pos(const xstring& part) const;  // -1 when the text doesn't contain `part`
  // Replaces `count` occurrences of `from` (all when `count` is -1), beginning with occurrence
  // number `first`. The first occurrence has the number 1.
  void Substitute(const xstring& from, const xstring& to, int first = 1, int count = -1);
  xstring Substring(int start, int end) const;  // see the constructor with `start` and `end`
  xstring ToLower() const;
  xstring ToUpper() const;

  static xstring Printf(const char* format, ...);  // see toolkit/runtime/print.h

  // Two strings without text are equal, even when one is nil and the other uninit.
  friend bool operator==(const xstring& a, const xstring& b);
  bool operator==(const char* text) const;  // the addresses 1 and 2 stand for nil and uninit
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
