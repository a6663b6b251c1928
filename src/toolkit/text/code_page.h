// Inside the library: converts single characters of the code pages that languages used before
// Unicode.
#pragma once

#include <unicode/ucnv.h>

#include <cstdint>
#include <memory>

struct btkPageCharacter {
  char bytes[4] = {};
  int32_t count = 0;  // 0 if the page lacks the character
};

class btkCodePage {
 public:
  // `number` is the number of a code page, as lang_code_page returns it; 0 means UTF-8. If `isEuc`
  // is set, the number must be 932, and characters are encoded as EUC instead of Shift-JIS.
  explicit btkCodePage(int32_t number, bool isEuc = false);
  static btkCodePage ofSession();  // the page of the session's language; Japanese text is EUC

  // Returns the length in bytes of the character at `at`. The function never reads beyond the
  // terminating zero.
  int32_t length(const char* at) const;
  // Reads one character of `count` bytes. Returns false if the code page lacks it or if it doesn't
  // fit into a single 16-bit unit.
  bool read(char16_t* unit, const char* bytes, int32_t count) const;
  btkPageCharacter write(char16_t unit) const;

 private:
  const int32_t number_;
  const bool isEuc_;
  std::unique_ptr<UConverter, decltype(&ucnv_close)> converter_{nullptr, ucnv_close};
};
