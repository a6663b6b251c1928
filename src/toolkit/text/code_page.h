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
  // `number` is a result of lang_code_page; 0 means UTF-8. If `isEuc` is set, characters of page
  // 932 are encoded as EUC.
  explicit btkCodePage(int32_t number, bool isEuc = false);
  static btkCodePage ofSession();  // the page of the session's language; Japanese text is EUC

  // Returns the length in bytes of the character at `at`. It never passes the terminating zero.
  int32_t length(const char* at) const;
  // Reads one character. Returns false if the page lacks it or if it takes two units.
  bool read(char16_t* unit, const char* bytes, int32_t count) const;
  btkPageCharacter write(char16_t unit) const;

 private:
  const int32_t number_;
  const bool isEuc_;
  std::unique_ptr<UConverter, decltype(&ucnv_close)> converter_{nullptr, ucnv_close};
};
