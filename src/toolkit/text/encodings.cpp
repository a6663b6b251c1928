/*
 * Converts between narrow text, 16-bit codes and Unicode with one shared loop, eachCharacter. A
 * small reader (Decode, Encode, ReadCodes or WriteCodes) turns the next character into Units, and
 * the loop hands them to a target, which is the caller's buffer or a new block. The public
 * functions, many of them generated by macros, look up the tables at each call and fall back to a
 * conversion without tables if there are none. The functions that report errors in errno are
 * wrappers around these and take zero-terminated text.
 */
#include "toolkit/text/encodings.h"

#include <algorithm>
#include <cerrno>
#include <vector>

#include "toolkit/text/code_tables.h"
#include "toolkit/text/languages.h"
#include "toolkit/unicode/escape.h"
#include "toolkit/unicode/text_target.h"

namespace {

// Is needed only without tables, since tables already contain the legacy encoding that they were
// built for.
int32_t legacyEncoding() { return btk_language_legacy_encoding(0); }

// ---- Conversion by tables, one character at a time

constexpr uint32_t kEscape = 0xFFFF;  // value of `substitute`

// The result of converting one character: its code units in the target encoding. `count` stays 0 if
// the character can't be converted.
template <class Unit>
struct Units {
  // Must hold a whole escape, which WriteCodes copies into it.
  Unit at[BTK_ESCAPE_LENGTH];
  int count = 0;
  // Stays null if nothing is lost or if the caller passed no pointer.
  int32_t* isLossy = nullptr;  // is set to 1 when the units are written

  // Appends, so that an escape standing for several units or characters can be collected by
  // repeated calls.
  void add(char32_t character) { count += utf::write(character, at + count); }
};

// Reads one character of narrow text. Like the other readers, it moves *from past what it has read
// and reports failure by leaving the count at 0. For \x93\xFA in Shift-JIS, it moves by two bytes
// and stores the single code 0x93FA.
struct Decode {
  static constexpr bool hasByteRuns = true;
  const cnvtab& table;

  void operator()(const char** from, const char* end, Units<char16_t>* units) const {
    const char byte = **from;
    // ASCII bytes are their own codes and skip the search. A zero byte depends on this, too,
    // because the tables don't contain it and decode would reject it.
    const bool isAscii = static_cast<uint8_t>(byte) < 0x80;
    const int length = isAscii ? 1 : table.decode(units->at, *from, end);
    if (isAscii) *units->at = byte;
    // One code results, however many bytes were read; a length of 0 means invalid bytes.
    units->count = length > 0;
    *from += length;
  }
};

// Reverses Decode: one code becomes up to four bytes. If the table has no bytes for the code,
// encode returns 0 and the conversion ends there.
struct Encode {
  static constexpr bool hasByteRuns = true;
  const cnvtab& table;

  void operator()(const char16_t** from, const char16_t*, Units<char>* units) const {
    const char16_t code = *(*from)++;
    if (code >= 0x80) {
      units->count = table.encode(units->at, code);
    } else {
      units->add(code);
    }
  }
};

// Converts codes to UTF-8, UTF-16 or UTF-32, depending on To. It also turns the escapes that
// WriteCodes makes back into the characters they stand for.
template <class To>
struct ReadCodes {
  static constexpr bool hasByteRuns = false;
  const btkCodeTables& tables;

  void operator()(const char16_t** from, const char16_t* end, Units<To>* units) const {
    char16_t escaped[BTK_ESCAPE_UNITS];
    int count;
    bool isCut;
    // "=" is also an ordinary character. If no escape begins here, `next` is null and the sign is
    // converted like other ASCII text.
    const char16_t* const next =
        **from == '=' ? escape_decode(*from, end, escaped, &count, &isCut) : nullptr;
    if (next) {
      char32_t character = 0;
      // The escape yields UTF-16, so a character may take two of its units. Each one is read whole
      // and then written in the target encoding.
      for (const char16_t* at = escaped; at < escaped + count; units->add(character)) {
        at += utf::read(at, escaped + count, &character);
      }
      *from = next;
      return;
    }
    const char16_t code = *(*from)++;
    // characterOf returns 0 for a code without a character, such as 0xFFFE in Shift-JIS. Then
    // nothing is added, which the loop takes as invalid text.
    const char32_t character = code < 0x80 ? code : tables.characterOf(code);
    if (character != 0) units->add(character);
  }
};

// Converts Unicode to codes. If a character has none, `substitute` decides: 0 ends the conversion,
// kEscape writes an escape, and another value is written in place of the character. This reader is
// used only with tables; without them, the public functions ignore `substitute` and leave *isLossy
// at 0.
template <class From>
struct WriteCodes {
  static constexpr bool hasByteRuns = false;
  const btkCodeTables& tables;
  const uint32_t substitute;
  int32_t* const isLossy;

  void operator()(const From** from, const From* end, Units<char16_t>* units) const {
    char32_t character = **from;
    // A result of 0 means invalid text. Where that is replaced rather than refused, the position
    // must still move by one unit, or the loop would read the same number forever.
    const int read = utf::read(*from, end, &character);
    // Invalid text ends the conversion. The exception is a number in UTF-32 text that is too large
    // for Unicode: it is replaced, like a character that can't be converted. But if characters are
    // replaced by escapes (kEscape), such a number ends the conversion, too, because no escape can
    // represent it.
    if (read == 0 && (sizeof(From) < sizeof(character) || substitute == kEscape)) return;
    *from += std::max(read, 1);
    // In Shift-JIS, "é" has no code, so codeOf returns 0 and the lines below handle it.
    const char16_t code = character < 0x80 ? character : tables.codeOf(character);
    if (code != 0) return units->add(code);
    if (substitute == 0) return;
    // Only the pointer is stored here. The loop sets the flag once the replacement has been
    // written.
    units->isLossy = isLossy;
    // The substitute is already a 16-bit code, so it isn't looked up in the tables.
    if (substitute != kEscape) return units->add(static_cast<char16_t>(substitute));
    char16_t wide[2];
    char escape[BTK_ESCAPE_LENGTH];
    // Escapes are made from UTF-16: "é" is one unit and gives the 9 characters "=%%%-68%=", while
    // an emoji is a surrogate pair and gives a longer escape.
    const auto length = escape_encode(escape, wide, utf::write(character, wide)) - escape;
    units->count = static_cast<int>(std::copy_n(escape, length, units->at) - units->at);
  }
};

// Copies one unit or character of a run without using the tables. In narrow text and its codes, a
// run consists of single bytes, so \x85 becomes 0x85 and back. In Unicode text the value is
// encoded as usual: UTF-8 has \xC2\x85 for the same 0x85.
template <class Unit, class From>
void readOfRun(const From** from, const From* end, bool hasByteRuns, Units<Unit>* units) {
  char32_t unit = static_cast<std::make_unsigned_t<From>>(**from);
  if (hasByteRuns) {
    units->at[units->count++] = static_cast<Unit>(unit);
    ++*from;
  } else {
    *from += utf::read(*from, end, &unit);
    units->add(unit);
  }
}

// Returns the loop that the functions of text_target.h run on their target. It holds `read` by
// reference, so the reader must outlive it. *from moves on only after a character has been
// written; on an error or overflow, it still points to the first character that wasn't converted.
template <class To, class From, class Read>
auto eachCharacter(const Read& read) {
  return [&read](auto* target, const From** from, const From* end) {
    const From* runEnd = nullptr;
    while (*from < end) {
      // Looks for a run only outside of one. If runAt finds none, runEnd stays null and the start
      // mark is converted like another character.
      if (!runEnd && **from == BTK_RUN_START) runEnd = utf::runAt(*from, end, Read::hasByteRuns);
      Units<To> units;
      // Works on a copy, because the readers move their pointer even if the result is then
      // rejected.
      const From* next = *from;
      runEnd ? readOfRun(&next, end, Read::hasByteRuns, &units) : read(&next, end, &units);
      if (units.count == 0) return BTK_UTF_ILLEGAL;
      // All units are passed in one call, so that a character is never written in part when room
      // runs out.
      const btkUtfResult result = target->put(units.at, units.count);
      if (result != BTK_UTF_DONE) return result;
      // Comes after the writing: a replacement that didn't fit isn't reported as a loss.
      if (units.isLossy) *units.isLossy = 1;
      *from = next;
      // The run is over; the tables apply again from the next character.
      if (next == runEnd) runEnd = nullptr;
    }
    return BTK_UTF_DONE;
  };
}

template <class Read, class To, class From>
btkStatus toBuffer(const Read& read, To* to, size_t room, size_t* length, const From* from,
                   int64_t count, uint32_t flags = 0) {
  return utf::toBuffer(to, room, length, from, count, flags, Read::hasByteRuns,
                       eachCharacter<To, From>(read));
}
template <class Read, class To, class From>
btkStatus toBlock(const Read& read, To** to, size_t* length, const From* from, int64_t count) {
  // Without a destination, the call only measures the text, so nothing is allocated.
  if (!to) return toBuffer(read, static_cast<To*>(nullptr), 0, length, from, count);
  return utf::toNewText(to, length, from, count, eachCharacter<To, From>(read));
}

// ---- With errno

int errnoOf(btkStatus status) {
  // Errors other than lack of memory become EILSEQ. convertWhole handles an overflow before it
  // gets here.
  return status == BTK_E_OK ? 0 : status == BTK_E_NO_MEMORY ? ENOMEM : EILSEQ;
}

// Converts a text like mbstowcs, which may fill the destination without a terminating zero.
// `convert` always needs room for that zero, so it writes to a temporary buffer.
template <class To, class From>
int64_t convertWhole(To* to, const From* from, size_t room, btkTextToBuffer<To, From>* convert) {
  // Nothing can be stored, so the text isn't even checked.
  if (to && room == 0) return 0;
  size_t length = 0;
  // Measures first. With a null `to`, this is the whole job, as with mbstowcs.
  btkStatus status = convert(nullptr, 0, &length, from, -1);
  if (to) {
    // The smaller of both sizes keeps a huge `room` from causing a huge allocation. For six codes
    // and room 6, the buffer has 7 places, the conversion succeeds, and six codes are copied
    // without the zero. With room 9, the zero is copied as well.
    std::vector<To> text(std::min(room, length) + 1);
    status = convert(text.data(), text.size(), &length, from, -1);
    std::copy_n(text.begin(), std::min(room, length + 1), to);
  }
  // The buffer had one place more than `room`, so an overflow means that the text itself is longer
  // than `room`. That isn't an error here.
  if (status == BTK_E_BUFFER_OVERFLOW) return static_cast<int64_t>(room);
  if (status == BTK_E_OK) return static_cast<int64_t>(length);
  errno = errnoOf(status);
  return -1;
}

template <class To, class From>
To* convertToBlock(const From* from, btkTextToBlock<To, From>* convert) {
  To* text = nullptr;
  // Also sets errno to 0 on success. This matters because invalid text may still give a block with
  // the part before the error, which the caller must free.
  errno = errnoOf(convert(&text, nullptr, from, -1));
  return text;
}

}  // namespace

// ---- The public functions. They use the tables if there are any, or else the conversion `other`

#define BUFFER(name, To, From, read, other)                                              \
  btkStatus name(To* to, size_t room, size_t* length, const From* from, int64_t count) { \
    const btkCodeTables* const tables = btkCodeTablesInUse();                            \
    if (tables) return toBuffer(read, to, room, length, from, count);                    \
    return other;                                                                        \
  }
// `read` is pasted in as an expression that uses the local variable `tables`, and it's evaluated
// only if that isn't null. It must not contain a comma outside parentheses, since braces don't
// keep the preprocessor from splitting an argument there.
#define BLOCK(name, To, From, read, other)                                   \
  btkStatus name(To** to, size_t* length, const From* from, int64_t count) { \
    const btkCodeTables* const tables = btkCodeTablesInUse();                \
    if (tables) return toBlock(read, to, length, from, count);               \
    return other;                                                            \
  }
#define TO_UNICODE(bufferName, blockName, To, otherBuffer, otherBlock) \
  BUFFER(bufferName, To, char16_t, ReadCodes<To>{*tables},             \
         otherBuffer(to, room, length, from, count))                   \
  BLOCK(blockName, To, char16_t, ReadCodes<To>{*tables}, otherBlock(to, length, from, count))

// Without tables, the codes are UTF-16 already, so the fallback of the first pair has the same
// type on both sides.
TO_UNICODE(native_wcs_to_unicode, native_wcs_to_unicode_alloc, char16_t, conv_wcs_copy_buf,
           conv_wcs_copy_alloc)
TO_UNICODE(native_wcs_to_u32_buf, native_wcs_to_u32_alloc, char32_t, wcs_to_u32_buf_builtin,
           wcs_to_u32_alloc_builtin)
TO_UNICODE(native_wcs_to_u8_buf, native_wcs_to_u8_alloc, char, wcs_to_utf8_builtin,
           wcs_to_utf8_alloc_builtin)

#define FROM_UNICODE(bufferName, blockName, From, otherBuffer, otherBlock)                         \
  btkStatus bufferName(char16_t* to, size_t room, size_t* length, const From* from, int64_t count, \
                       uint32_t substitute, int32_t* isLossy) {                                    \
    if (isLossy) *isLossy = 0;                                                                     \
    const btkCodeTables* const tables = btkCodeTablesInUse();                                      \
    if (!tables) return otherBuffer(to, room, length, from, count);                                \
    return toBuffer(WriteCodes<From>{*tables, substitute, isLossy}, to, room, length, from,        \
                    count);                                                                        \
  }                                                                                                \
  btkStatus blockName(char16_t** to, size_t* length, const From* from, int64_t count,              \
                      uint32_t substitute, int32_t* isLossy) {                                     \
    if (isLossy) *isLossy = 0;                                                                     \
    const btkCodeTables* const tables = btkCodeTablesInUse();                                      \
    if (!tables) return otherBlock(to, length, from, count);                                       \
    return toBlock(WriteCodes<From>{*tables, substitute, isLossy}, to, length, from, count);       \
  }
FROM_UNICODE(unicode_to_native_wcs, unicode_to_native_wcs_alloc, char16_t, conv_wcs_copy_buf,
             conv_wcs_copy_alloc)
FROM_UNICODE(u32_to_native_wcs_buf, u32_to_native_wcs_alloc, char32_t, u32_to_wcs_buf_builtin,
             u32_to_wcs_alloc_builtin)
FROM_UNICODE(u8_to_native_wcs_buf, u8_to_native_wcs_alloc, char, utf8_to_wcs_buf_builtin,
             utf8_to_wcs_builtin)

BUFFER(cnvtab_native_to_wcs_buf, char16_t, char, Decode{tables->native},
       utf8_to_wcs_buf_builtin(to, room, length, from, count))
BLOCK(cnvtab_native_to_wcs_alloc, char16_t, char, Decode{tables->native},
      utf8_to_wcs_builtin(to, length, from, count))
BUFFER(cnvtab_wcs_to_native_buf, char, char16_t, Encode{tables->native},
       wcs_to_utf8_builtin(to, room, length, from, count))
BLOCK(cnvtab_wcs_to_native_alloc, char, char16_t, Encode{tables->native},
      wcs_to_utf8_alloc_builtin(to, length, from, count))

BUFFER(cnvtab_legacy_to_wcs_buf, char16_t, char, Decode{tables->legacy},
       mbs_to_u16_enc_buf(to, room, length, from, count, legacyEncoding()))
BLOCK(cnvtab_legacy_to_wcs_alloc, char16_t, char, Decode{tables->legacy},
      mbs_to_u16_enc_alloc(to, length, from, count, legacyEncoding()))
BUFFER(cnvtab_wcs_to_legacy_buf, char, char16_t, Encode{tables->legacy},
       u16_to_mbs_enc_buf(to, room, length, legacyEncoding(), from, count, BTK_SUBST_STOP, nullptr))
BLOCK(cnvtab_wcs_to_legacy_alloc, char, char16_t, Encode{tables->legacy},
      u16_to_mbs_enc_alloc(to, length, legacyEncoding(), from, count, BTK_SUBST_STOP, nullptr))

btkStatus cnvtab_native_to_wcs_flags(char16_t* to, size_t room, size_t* length, const char* from,
                                     int64_t count, uint32_t flags) {
  // Written out because BUFFER has no parameter for flags and leaves them at 0.
  const btkCodeTables* const tables = btkCodeTablesInUse();
  if (tables) return toBuffer(Decode{tables->native}, to, room, length, from, count, flags);
  return utf8_to_wcs_buf_flags(to, room, length, from, count, flags);
}
btkStatus cnvtab_wcs_to_native_flags(char* to, size_t room, size_t* length, const char16_t* from,
                                     int64_t count, uint32_t flags) {
  const btkCodeTables* const tables = btkCodeTablesInUse();
  // With BTK_TEXT_WHOLE_LENGTH, for example, *length is the length of the whole text even if the
  // buffer is too small.
  if (tables) return toBuffer(Encode{tables->native}, to, room, length, from, count, flags);
  return wcs_to_utf8_buf_flags(to, room, length, from, count, flags);
}

int64_t cnvtab_mbstowcs(char16_t* to, const char* from, size_t room) {
  return convertWhole(to, from, room, cnvtab_native_to_wcs_buf);
}
int64_t cnvtab_wcstombs(char* to, const char16_t* from, size_t room) {
  return convertWhole(to, from, room, cnvtab_wcs_to_native_buf);
}
char16_t* cnvtab_native_to_wcs_dup(const char* from) {
  return convertToBlock(from, cnvtab_native_to_wcs_alloc);
}
char* cnvtab_wcs_to_native_dup(const char16_t* from) {
  return convertToBlock(from, cnvtab_wcs_to_native_alloc);
}
// Gives the same codes as the native functions: with Shift-JIS as the system's encoding, the EUC
// bytes \xC6\xFC become 0x93FA.
int64_t cnvtab_legacy_mbstowcs(char16_t* to, const char* from, size_t room) {
  return convertWhole(to, from, room, cnvtab_legacy_to_wcs_buf);
}
// A code that the legacy encoding lacks isn't replaced: the result is -1, with EILSEQ in errno.
int64_t cnvtab_wcstolegacy(char* to, const char16_t* from, size_t room) {
  return convertWhole(to, from, room, cnvtab_wcs_to_legacy_buf);
}
char16_t* cnvtab_legacy_to_wcs_dup(const char* from) {
  return convertToBlock(from, cnvtab_legacy_to_wcs_alloc);
}
char* cnvtab_wcs_to_legacy_dup(const char16_t* from) {
  return convertToBlock(from, cnvtab_wcs_to_legacy_alloc);
}
