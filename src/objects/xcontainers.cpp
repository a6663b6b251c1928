#include "objects/xcontainers.h"

// Defines the function rtti() for the sequence and the dictionary whose elements have a basic type.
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

// ---- Elements

void xrotateBytes(void* first, void* middle, void* end) {
  char* const from = static_cast<char*>(first);
  char* const to = static_cast<char*>(end);
  const size_t before = static_cast<char*>(middle) - from, behind = to - from - before;
  if (before == 0 || behind == 0) return;
  // Exchange the bytes before `middle` with those behind it: copy the shorter of these two parts to
  // a buffer, then move the longer one to its new place.
  if (before < behind) {
    const std::vector<char> aside(from, from + before);
    memmove(from, middle, behind);
    memcpy(to - before, aside.data(), before);
  } else {
    const std::vector<char> aside(to - behind, to);
    memmove(from + behind, from, before);
    memcpy(from, aside.data(), behind);
  }
}

// ---- Keys

// Computes the hash of a key, in 32 bits and from signed characters. Don't change this: the order
// of the entries in dictionaries would change, and callers depend on it.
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
