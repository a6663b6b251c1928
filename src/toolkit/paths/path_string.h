// A path in the form that entries, lists and lock files use: with backslashes, and without "." and
// "..". Long paths, and names that end with a dot, begin with "\\?\". The current folder is ".",
// which stays in front of a name like "C:" that was found there.
//
// Names that were read from a folder have to be added with AppendName: AppendPath would read
// "file:x" as a web address for "x". Bytes that aren't UTF-8 are kept, so the path still names the
// same file.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "toolkit/strings/string.h"

enum btkFSFlags : uint32_t {
  FSF_WILDCARD = 2,
  FSF_ABOVE_ROOT = 4,  // begins with ".." that couldn't be resolved
  FSF_LONG_BY_LENGTH = 8,
  FSF_TRAILING_DOT = 16,  // one of its names ends with a dot or a blank
};

// Positions of the parts of a path in its wide text; -1 if the path doesn't have the part.
struct btkFSParts {
  int16_t server = -1;
  int16_t drive = -1;  // drive letter, or share of a server
  int16_t root = -1;   // separator after the drive
  int16_t first = -1;  // first name after the root
  int16_t name = -1;   // last name
  int16_t length = -1;
  bool operator==(const btkFSParts&) const = default;
};

class btkFSString {
 public:
  btkFSString() = default;
  // Makes a path from a text. The path is empty if the text isn't a valid path.
  template <btkTextLike T>
  btkFSString(const T& text) {
    assign(text);
  }

  // The assignment and Set take over a path from a text. They return false if the text isn't a
  // valid path. The assignment then leaves an empty path, Set keeps the old one.
  template <btkTextLike T>
  bool operator=(const T& text) {
    return assign(text);
  }
  bool Set(const btkAnyText& text);
  void Clear() { *this = btkFSString(); }

  const char16_t* WC() const { return wide_.c_str(); }
  const char* MB() const { return narrow_.c_str(); }  // both are valid until the path changes
  operator btkAnyText() const { return {WC(), wide_.size()}; }
  btkString GetMB() const { return MB(); }
  btkWString GetWC() const { return WC(); }

  bool IsEmpty() const { return wide_.empty(); }
  bool IsAboveRoot() const { return flags_ & FSF_ABOVE_ROOT; }
  const btkFSParts& Parts() const { return parts_; }
  uint32_t Flags() const { return flags_; }

  // Appends a text directly, without a separator. Append and AppendPath return false, with the path
  // unchanged, if the result isn't a valid path.
  bool Append(const btkFSString& other) { return join(other.wide_, false); }
  // Appends a path after a separator.
  bool AppendPath(const btkFSString& other) { return join(other.wide_, true); }
  bool AppendName(const char* name);
  btkFSString& operator+=(const btkFSString& other) {
    Append(other);
    return *this;
  }
  btkFSString& operator/=(const btkFSString& other) {
    AppendPath(other);
    return *this;
  }

  int32_t Compare(const btkFSString& other) const;  // compares UTF-16 units; returns -1, 0 or 1
  bool operator==(const btkFSString& other) const { return wide_ == other.wide_; }

 private:
  friend class btkFSParser;
  bool assign(const btkAnyText& text);
  bool join(std::u16string_view other, bool separate);

  std::u16string wide_;
  std::string narrow_;  // the same text in UTF-8
  btkFSParts parts_;
  uint32_t flags_ = 0;
};

inline btkFSString operator+(btkFSString path, const char* text) { return path += text; }
inline btkFSString operator/(btkFSString path, const char* text) { return path /= text; }
