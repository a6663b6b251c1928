// Inside the library: tables of the 16-bit codes that are used in a session without Unicode if the
// system's narrow encoding isn't UTF-8. The code of a character is what the system's mbtowc returns
// for its bytes; ASCII characters are their own codes.
//
// The tables relate these codes to bytes and to Unicode. If the system uses UTF-8, there are no
// tables and the codes are UTF-16. That is always so in this version, so only tests build tables.
#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

// Pairs that are sorted by their first member.
template <class Key, class Value>
using btkPairs = std::vector<std::pair<Key, Value>>;

// The codes of the characters in one encoding.
struct cnvtab {
  // The following two functions return the number of bytes of the character, or 0 if there is none.
  // decode reads the first character before `end`.
  int decode(char16_t* wide, const char* at, const char* end) const;
  int encode(char bytes[4], char16_t wide) const;

  // The bytes of a character are stored as a number, with the first byte on top and zeros after the
  // last one.
  btkPairs<uint32_t, char16_t> byCode;
  btkPairs<char16_t, uint32_t> byWide;
};

struct btkCodeTables {
  char16_t codeOf(char32_t character) const;  // 0 if the character has no code
  char32_t characterOf(char16_t wide) const;  // 0 if the code belongs to no character

  cnvtab native;  // the system's encoding
  cnvtab legacy;  // the encoding that the session's language used before Unicode
  btkPairs<char32_t, char16_t> byCharacter;
  btkPairs<char16_t, char32_t> byWide;
};

// The system's conversions of its narrow encoding. Like mbtowc and wctomb, they return -1 on
// failure.
struct btkSystemCodes {
  int (*mbtowc)(char16_t* wide, const char* bytes, size_t count);
  int (*wctomb)(char bytes[4], char16_t wide);
};

// Builds the tables. The encodings are rows of unicode/encodings.h. No other thread may convert
// text meanwhile.
void btkBuildCodeTables(int32_t nativeEncoding, int32_t legacyEncoding,
                        const btkSystemCodes& system);
void btkFreeCodeTables();
const btkCodeTables* btkCodeTablesInUse();  // null if the system uses UTF-8
