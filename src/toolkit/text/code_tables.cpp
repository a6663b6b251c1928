#include "toolkit/text/code_tables.h"

#include <unicode/ucnv.h>
#include <unicode/uset.h>
#include <unicode/utf16.h>

#include <algorithm>
#include <map>
#include <string_view>

#include "toolkit/unicode/converters.h"
#include "toolkit/unicode/encodings.h"

namespace {

constexpr char16_t kEuro = 0x20AC, kCurrency = 0xA4;
constexpr uint32_t kCurrencyByte = 0xA4u << 24;

const btkCodeTables* inUse = nullptr;

uint32_t codeOfBytes(std::string_view bytes) {
  uint32_t code = 0;
  for (size_t i = 0; i < 4; i++) {
    code = code << 8 | (i < bytes.size() ? static_cast<uint8_t>(bytes[i]) : 0);
  }
  return code;
}

template <class Key, class Value>
Value find(const btkPairs<Key, Value>& pairs, Key key) {
  const auto found = std::lower_bound(pairs.begin(), pairs.end(), std::pair<Key, Value>(key, 0));
  return found != pairs.end() && found->first == key ? found->second : 0;
}

// ---- Building the tables. If several characters have the same code, it belongs to the first one

struct Rows {
  std::map<uint32_t, char16_t> byCode;
  std::map<char16_t, uint32_t> byWide;

  void add(uint32_t code, char16_t wide) {
    byCode[code] = wide;
    byWide.emplace(wide, code);
  }
  cnvtab table() const { return {{byCode.begin(), byCode.end()}, {byWide.begin(), byWide.end()}}; }
};

class Builder {
 public:
  Builder(int32_t native, int32_t legacy, const btkSystemCodes& system)
      : native_(native), legacy_(legacy), nativeConverter_(native), system_(system) {}

  btkCodeTables* build() {
    const bool hasLegacy = native_ != legacy_;
    const Rows native = readNative(!hasLegacy);
    const Rows legacy = hasLegacy ? readLegacy() : native;
    return new btkCodeTables{native.table(),
                             legacy.table(),
                             {byCharacter_.begin(), byCharacter_.end()},
                             {byWide_.begin(), byWide_.end()}};
  }

 private:
  // Calls use(character, bytes) for each character that the encoding contains. Leaves out
  // characters whose bytes would be converted back to another character.
  template <class Use>
  void forEach(int32_t encoding, const Use& use) {
    const btkConverter converter(encoding);
    const USet* const set = btk_encoding_unicode_set(encoding);
    for (int32_t i = 0; converter && set && i < uset_getRangeCount(set); i++) {
      UChar32 first, last;
      UErrorCode error = U_ZERO_ERROR;
      // ICU's set of the characters in an encoding may also contain strings. Skip these; all other
      // items are ranges of characters.
      if (uset_getItem(set, i, &first, &last, nullptr, 0, &error) != 0) continue;
      for (UChar32 character = std::max(first, 1); character <= last; character++) {
        char bytes[8];
        const std::string_view code(bytes, encode(converter, character, bytes));
        if (!code.empty() && code.size() <= 4) use(static_cast<char32_t>(character), code);
      }
    }
  }
  static size_t encode(UConverter* converter, UChar32 character, char bytes[8]) {
    UChar units[2];
    int32_t count = 0;
    U16_APPEND_UNSAFE(units, count, character);
    UErrorCode error = U_ZERO_ERROR;
    const int32_t length = ucnv_fromUChars(converter, bytes, 8, units, count, &error);
    return U_FAILURE(error) ? 0 : length;
  }

  // Returns the 16-bit code to which the system's own function mbtowc converts a character of
  // narrow text. Returns 0 if that function doesn't read exactly these bytes as one character.
  char16_t wideOf(std::string_view bytes) const {
    char16_t wide = 0;
    const int count = system_.mbtowc(&wide, bytes.data(), bytes.size());
    return count == static_cast<int>(bytes.size()) ? wide : 0;
  }

  void pair(char32_t character, char16_t wide) {
    byCharacter_.emplace(character, wide);
    byWide_.emplace(wide, character);
  }

  Rows readNative(bool pairsCharacters) {
    Rows rows;
    forEach(native_, [&](char32_t character, std::string_view bytes) {
      const char16_t wide = wideOf(bytes);
      if (wide == 0) return;
      rows.add(codeOfBytes(bytes), wide);
      if (pairsCharacters) pair(character, wide);
    });
    char euro[4];
    const bool hasEuro = system_.wctomb(euro, kEuro) == 1;
    addEuro(native_, hasEuro ? *euro : '\x80', pairsCharacters, &rows);
    return rows;
  }

  // Gives a 16-bit code to each character of two encodings: the one that the language used before
  // Unicode, and that of the system. Returns a table with the codes and bytes of the characters in
  // the first one.
  Rows readLegacy() {
    Rows rows;
    const USet* const own = btk_encoding_unicode_set(legacy_);
    const USet* const native = btk_encoding_unicode_set(native_);
    forEach(legacy_, [&](char32_t character, std::string_view bytes) {
      if (character > 0xFFFF) return;
      char nativeBytes[8];
      const size_t count = encode(nativeConverter_, character, nativeBytes);
      const char16_t wide = character < 0x80 || count == 0 ? 0 : wideOf({nativeBytes, count});
      const auto unit = static_cast<char16_t>(character);
      const char16_t code = wide ? wide : unit;
      rows.add(codeOfBytes(bytes), code);
      byCharacter_.emplace(character, code);
      // The 16-bit code of this character may also be the Unicode number of another character. Then
      // the code is always converted to that other character, so don't add this one to the table
      // from codes to characters.
      const bool isTaken =
          code != unit && (uset_contains(own, code) || (native && uset_contains(native, code)));
      if (!isTaken) byWide_.emplace(code, character);
    });
    addEuro(legacy_, '\x80', true, &rows);
    forEach(native_, [&](char32_t character, std::string_view bytes) {
      const char16_t wide = wideOf(bytes);
      if (wide != 0 && character <= 0xFFFF && !byCharacter_.contains(character)) {
        pair(character, wide);
      }
    });
    return rows;
  }

  // Adds the Euro sign to `rows`, the table of an encoding. The encoding is older than this sign,
  // but later texts use a byte for it that had another meaning, such as the general currency sign,
  // or none. With `pairsCharacters`, the Euro sign is also added to the tables that convert between
  // 16-bit codes and Unicode.
  void addEuro(int32_t encoding, char byte, bool pairsCharacters, Rows* rows) {
    const btkEncodingRow* const row = btk_encoding_row(encoding);
    if (!row->is_multibyte && row->currency_byte != 0) {
      const auto known = rows->byCode.find(kCurrencyByte);
      const char16_t wide = known == rows->byCode.end() ? kCurrency : known->second;
      rows->add(kCurrencyByte, wide);
      if (pairsCharacters) byWide_[wide] = kEuro;
    }
    if (row->euro_byte == 0) return;
    const uint32_t code = codeOfBytes({&byte, 1});
    const auto known = rows->byCode.find(code);
    if (known != rows->byCode.end() && known->second != kEuro) {
      const char16_t control = known->second;
      rows->byWide.erase(control);
      if (pairsCharacters) {
        byCharacter_.erase(byWide_[control]);
        byWide_.erase(control);
      }
    }
    rows->add(code, kEuro);
    if (pairsCharacters) pair(kEuro, kEuro);
  }

  const int32_t native_, legacy_;
  const btkConverter nativeConverter_;
  const btkSystemCodes& system_;
  std::map<char32_t, char16_t> byCharacter_;
  std::map<char16_t, char32_t> byWide_;
};

}  // namespace

// Reads the first character and returns the number of its bytes, or 0 if there is no valid one. The
// length isn't known in advance, so the function tries one byte, then two, up to four. The first
// match is right, because no character begins with the bytes of another one.
int cnvtab::decode(char16_t* wide, const char* at, const char* end) const {
  const auto most = std::min<ptrdiff_t>(end - at, 4);
  for (int count = 1; count <= most && at[count - 1] != 0; count++) {
    *wide = find(byCode, codeOfBytes({at, static_cast<size_t>(count)}));
    if (*wide != 0) return count;
  }
  return 0;
}
int cnvtab::encode(char bytes[4], char16_t wide) const {
  int count = 0;
  for (uint32_t code = find(byWide, wide); code != 0; code <<= 8) {
    bytes[count++] = static_cast<char>(code >> 24);
  }
  return count;
}

char16_t btkCodeTables::codeOf(char32_t character) const { return find(byCharacter, character); }
char32_t btkCodeTables::characterOf(char16_t wide) const { return find(byWide, wide); }

void btkBuildCodeTables(int32_t nativeEncoding, int32_t legacyEncoding,
                        const btkSystemCodes& system) {
  btkFreeCodeTables();
  inUse = Builder(nativeEncoding, legacyEncoding, system).build();
}
void btkFreeCodeTables() {
  delete inUse;
  inUse = nullptr;
}
const btkCodeTables* btkCodeTablesInUse() { return inUse; }
