#include "objects/xcontainers.h"

// The type getters of the two collections of one basic type.
#define X_COLLECTIONS(element, sequenceName, dictionaryName)                                      \
  template <>                                                                                     \
  const xrtti& xbasicsequence<element>::rtti() {                                                  \
    static constexpr xrttisequence type(sequenceName, xrttiOf<element>, false,                    \
                                        xseqLength<xbasicsequence>, xseqElement<xbasicsequence>); \
    return type;                                                                                  \
  }                                                                                               \
  template <>                                                                                     \
  const xrtti& xbasicdictionary<element>::rtti() {                                                \
    static constexpr xrttidictionary type(dictionaryName, xrttiOf<element>, false,                \
                                          xdictAccess<xbasicdictionary>);                         \
    return type;                                                                                  \
  }

X_COLLECTIONS(xbool, "booleanseq", "booleandict")
X_COLLECTIONS(xint, "intseq", "intdict")
X_COLLECTIONS(xlong, "longseq", "longdict")
X_COLLECTIONS(xbyte, "byteseq", "bytedict")
X_COLLECTIONS(xshort, "shortseq", "shortdict")
X_COLLECTIONS(xreal, "realseq", "realdict")
X_COLLECTIONS(xstring, "stringseq", "stringdict")
X_COLLECTIONS(xany, "anyseq", "anydict")

// ---- Keys

// All in 32 bits; characters count as signed.
xdictHash::xdictHash(const char* key) : home(0) {
  const auto at = [key](size_t i) { return static_cast<signed char>(key[i]); };
  size_t length = 0;
  for (; key[length]; length++) home = home * 31 + static_cast<uint32_t>(at(length));
  home += ~(home << 9);
  home ^= home >> 14;
  home *= 17;
  home ^= home >> 10;
  const int mixed = length <= 2 ? at(0) : at(length / 2 + 1) ^ at(length - 2) ^ at(1);
  step = 2 * static_cast<uint32_t>(mixed) + 1;
}
