// A path as entries, lists and lock files hold it: with backslashes, without "." and "..", and with "\\?\" in front
// where a long path or a name that ends in a dot needs it. The current folder is ".", and it stays in front of a name
// like "C:" that was found there.
//
// A name that was found in a folder goes through AppendName: AppendPath would take "file:x" for the address of "x".
// A byte that isn't UTF-8 stays the same byte, so a path stays the name of its file.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "toolkit/strings/string.h"

enum btkFSFlags : uint32_t {
  FSF_WILDCARD = 2,
  FSF_ABOVE_ROOT = 4,  // it begins with a ".." that nothing could be taken away for
  FSF_LONG_BY_LENGTH = 8,
  FSF_TRAILING_DOT = 16,  // or a blank, at the end of one of its names
};

// Where the parts of a path begin, in units of its wide text; -1 for what it doesn't have.
struct btkFSParts {
  int16_t server = -1;
  int16_t drive = -1;  // or the share of a server
  int16_t root = -1;   // the separator behind it
  int16_t first = -1;  // the first component
  int16_t name = -1;   // the last one
  int16_t length = -1;
  bool operator==(const btkFSParts&) const = default;
};

class btkFSString {
 public:
  btkFSString() = default;
  template <btkTextLike T>
  btkFSString(const T& text) {  // empty when it is no path
    assign(text);
  }

  // Both answer false for what is no path: the assignment then leaves an empty one, Set the old one.
  template <btkTextLike T>
  bool operator=(const T& text) {
    return assign(text);
  }
  bool Set(const btkAnyText& text);
  void Clear() { *this = btkFSString(); }

  const char16_t* WC() const { return wide_.c_str(); }
  const char* MB() const;  // until the path changes
  operator btkAnyText() const { return {WC(), wide_.size()}; }
  btkString GetMB() const { return MB(); }
  btkWString GetWC() const { return WC(); }

  bool IsEmpty() const { return wide_.empty(); }
  bool IsAboveRoot() const { return flags_ & FSF_ABOVE_ROOT; }
  const btkFSParts& Parts() const { return parts_; }
  uint32_t Flags() const { return flags_; }

  // False, with the path as it was, when the result is none.
  bool Append(const btkFSString& other) { return join(other.wide_, false); }
  bool AppendPath(const btkFSString& other) { return join(other.wide_, true); }  // with a separator
  bool AppendName(const char* name);
  btkFSString& operator+=(const btkFSString& other) {
    Append(other);
    return *this;
  }
  btkFSString& operator/=(const btkFSString& other) {
    AppendPath(other);
    return *this;
  }

  int32_t Compare(const btkFSString& other) const;  // by units: -1, 0 or 1
  bool operator==(const btkFSString& other) const { return wide_ == other.wide_; }

 private:
  friend class btkFSParser;
  bool assign(const btkAnyText& text);
  bool join(std::u16string_view other, bool separate);

  std::u16string wide_;
  mutable std::string narrow_;  // made when somebody asks
  btkFSParts parts_;
  uint32_t flags_ = 0;
};

inline btkFSString operator+(btkFSString path, const char* text) { return path += text; }
inline btkFSString operator/(btkFSString path, const char* text) { return path /= text; }
