// Inside the library: single characters of the code pages that languages had before Unicode.
#pragma once

#include <unicode/ucnv.h>

#include <cstdint>
#include <memory>

struct btkPageCharacter {
  char bytes[4] = {};
  int32_t count = 0;  // 0: the page has none
};

class btkCodePage {
 public:
  // `number`: as lang_code_page answers; 0 is UTF-8. `isEuc`: characters of page 932 have the bytes of EUC.
  explicit btkCodePage(int32_t number, bool isEuc = false);
  static btkCodePage ofSession();  // Japanese is EUC

  // Bytes of the character that begins here; never beyond the text's end.
  int32_t length(const char* at) const;
  // False when the page has no such character, or when it takes two units.
  bool read(char16_t* unit, const char* bytes, int32_t count) const;
  btkPageCharacter write(char16_t unit) const;

 private:
  const int32_t number_;
  const bool isEuc_;
  std::unique_ptr<UConverter, decltype(&ucnv_close)> converter_{nullptr, ucnv_close};
};
