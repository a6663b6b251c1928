// Inside the library: tables of the 16-bit codes that are used when Unicode mode is off
// (runtime/text_mode.h) and the system's narrow encoding isn't UTF-8. The code of a character is
// what the system's mbtowc returns for its bytes; ASCII characters are their own codes.
//
// The tables relate these codes to bytes and to Unicode. If the system uses UTF-8, there are no
// tables and the codes are UTF-16. That is always so in this version, so only tests build tables.
#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

// A table of pairs, sorted by their first member.
template <class Key, class Value>
using btkPairs = std::vector<std::pair<Key, Value>>;

// Converts characters from the bytes that they have in one encoding to 16-bit codes, and back. The
// toolkit uses these codes instead of UTF-16 when Unicode mode is off.
struct cnvtab {
  // decode reads the character that begins at `at` and stores its 16-bit code, which the toolkit
  // uses when Unicode mode is off, in `wide`. Returns the number of the character's bytes, or 0 if
  // there is no valid character before `end`. encode converts such a code to the bytes and returns
  // the same number.
  int decode(char16_t* wide, const char* at, const char* end) const;
  int encode(char bytes[4], char16_t wide) const;

  // In these tables, the bytes of a character are stored as a 32-bit number. The first byte is the
  // highest one, and unused bytes are 0.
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

// The system's functions that convert a character from its narrow encoding to a 16-bit code, and
// back. Like mbtowc and wctomb of the C library, they return -1 on failure.
struct btkSystemCodes {
  int (*mbtowc)(char16_t* wide, const char* bytes, size_t count);
  int (*wctomb)(char bytes[4], char16_t wide);
};

// Builds the tables that btkCodeTablesInUse returns. Both encodings are numbers of
// unicode/encodings.h: `nativeEncoding` is that of the system, `legacyEncoding` the one that the
// language used before Unicode. No other thread may convert text during the call.
void btkBuildCodeTables(int32_t nativeEncoding, int32_t legacyEncoding,
                        const btkSystemCodes& system);
void btkFreeCodeTables();
const btkCodeTables* btkCodeTablesInUse();  // null if the system uses UTF-8
