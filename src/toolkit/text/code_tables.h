// Inside the library: the 16-bit codes of a session without Unicode whose system has another narrow encoding than
// UTF-8. A character's code is what the system's mbtowc makes of its bytes; ASCII is itself.
//
// Tables pair the codes with bytes and with Unicode. Where the system uses UTF-8 there are none, and codes are UTF-16.
// That is so on every system that we run on: only tests build them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

// Pairs in the order of their first half.
template <class Key, class Value>
using btkPairs = std::vector<std::pair<Key, Value>>;

// The characters of one encoding.
struct cnvtab {
  // The bytes of the first character before `end`, or of `wide`: 0 when there is none.
  int decode(char16_t* wide, const char* at, const char* end) const;
  int encode(char bytes[4], char16_t wide) const;

  // Bytes are a number, the first one on top and zeros behind the last.
  btkPairs<uint32_t, char16_t> byCode;
  btkPairs<char16_t, uint32_t> byWide;
};

struct btkCodeTables {
  char16_t codeOf(char32_t character) const;  // 0: it has none
  char32_t characterOf(char16_t wide) const;  // 0: no character has it

  cnvtab native;  // the system's encoding
  cnvtab legacy;  // that of the session's language
  btkPairs<char32_t, char16_t> byCharacter;
  btkPairs<char16_t, char32_t> byWide;
};

// How the system sees the native encoding: as mbtowc and wctomb, -1 for what is none.
struct btkSystemCodes {
  int (*mbtowc)(char16_t* wide, const char* bytes, size_t count);
  int (*wctomb)(char bytes[4], char16_t wide);
};

// Both are rows of unicode/encodings.h. No thread may convert text meanwhile.
void btkBuildCodeTables(int32_t nativeEncoding, int32_t legacyEncoding,
                        const btkSystemCodes& system);
void btkFreeCodeTables();
const btkCodeTables* btkCodeTablesInUse();  // null: the system uses UTF-8
