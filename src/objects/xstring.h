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

// An xstring as a plain C structure, to be passed between libraries. The function that makes it
// says whether the receiver has to release a reference.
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
  // Copies the first `count` characters of `text`. Copies all of them when there are fewer or
  // `count` is negative.
  xstring(const char* text, int count);
  xstring(const char16_t* text, int count);
  // Copies the characters from index `start` up to, but not including, `end`. Copies all from
  // `start` on when `end` is less than `start`.
  xstring(const char* text, int start, int end);
  xstring(const char16_t* text, int start, int end);
  xstring(const char* a, const char* b);  // both texts joined
  xstring(const char16_t* a, const char16_t* b);
  xstring(const xstring& a, const char* b);
  xstring(const xstring& a, const char16_t* b);
  // Makes a string from a plain structure. With `attach`, adds a reference; otherwise takes over
  // the reference that `text` has.
  xstring(const __xstring_c& text, bool attach);
  // Copies the whole text of a string stream.
  xstring(const std::stringstream& stream);
  xstring(const std::wstringstream& stream);
  // Copies the text of a std::strstream. The stream is unfrozen at the end, so it frees its memory
  // itself.
  template <class Stream>
  requires requires(Stream& stream) { stream.freeze(false); }
  xstring(Stream& stream) {
    stream.put('\0');
    *this = stream.str();
    stream.freeze(false);
  }
  static xstring uninit();
  // Makes a string like a constructor, but checks the text. If it isn't valid Unicode and so can't
  // be converted between UTF-8 and the wide form, the string becomes "<<<OUT OF LOCALE>>>" and
  // *isOutside is set, unless `isOutside` is null.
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

  // Appends a text or character. Appending a null pointer or a string without text changes nothing.
  // A string that has no text itself becomes equal to what is appended.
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

  // Return the number of words in the text, or one of them. Words are separated by any of the
  // characters in `separators`. GetWord returns "" for a word that doesn't exist.
  int GetNWords(const xstring& separators) const;
  xstring GetWord(int index, const xstring& separators) const;
  // Returns the next part of the text: the characters from *position up to the next character in
  // `separators`, which may be none. Stores that character in *separator and moves *position behind
  // it. At the end of the text *separator becomes nil.
  xstring GetToken(int* position, const xstring& separators, xstring* separator) const;
  // Returns true when the text matches a pattern. '?' stands for any character, '*' for any number
  // of characters and "[a-z_]" for one of a set; a character after '\' stands for itself. In
  // addition, every character of the pattern matches itself, so "PART[1].PRT" matches itself.
  bool Match(const xstring& pattern) const;
  int Pos(const xstring& part) const;  // -1 when the text doesn't contain `part`
  // Replaces occurrences of `from` in the text by `to`: `count` of them, or all when `count` is -1.
  // Occurrences before number `first` are left as they are; the first one has the number 1.
  void Substitute(const xstring& from, const xstring& to, int first = 1, int count = -1);
  xstring Substring(int start, int end) const;  // see the constructor with `start` and `end`
  xstring ToLower() const;
  xstring ToUpper() const;

  static xstring Printf(const char* format, ...);  // see toolkit/runtime/print.h

  // Compares the texts. Two strings without text are equal, even when one is nil and the other
  // uninit.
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
