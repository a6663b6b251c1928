/*
 * Converts text by way of UTF-16: toWide reads the source set, fromWide writes the target set, and
 * both handle a few sets themselves before they turn to a table file and then to the system's
 * converter. The functions that return a pointer place a converted result in one of the rotating
 * buffers, which are shared by the whole process, or hand back the caller's text when there is
 * nothing to convert. The Dup functions copy such a result at once. When a set can't be converted,
 * the caller still gets a substitute text, and the error is reported once for a run of failures
 * with the same set.
 */
#include "foundation/dpg/convert.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>

#include "foundation/dpg/charset.h"
#include "foundation/dpg/codetable.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "platform/plat/lasting.h"
#include "platform/plat/text.h"

namespace {

// The characters for the bytes 0x80 to 0x9F of Windows-1252.
constexpr char16_t kCp1252[32] = {
    0x20AC, '?',    0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, '?',    0x017D, '?',    '?',    0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, '?',    0x017E, 0x0178,
};

// Holds the results of conversions in ten buffers that are used in turn, so a result stays valid
// during the next nine conversions of the same kind.
template <class Text>
class RotatingBuffers {
 public:
  // Stores the result of a conversion in the next of the ten buffers, which are used in turn, and
  // returns its address there. `result` is a separate text, since it may have been converted from
  // the old text in that buffer.
  const typename Text::value_type* keep(Text result, size_t* length) {
    Text& buffer = buffers_[next_];
    // The index runs from 0 to 9 and back to 0, so the tenth call after this one takes the same
    // buffer again.
    next_ = (next_ + 1) % std::size(buffers_);
    // This may free or overwrite the storage to which the pointer from ten calls ago refers.
    buffer = std::move(result);
    if (length) *length = buffer.size();
    return buffer.c_str();
  }

 private:
  Text buffers_[10];
  size_t next_ = 0;
};

// All conversions to bytes take turns in the narrow buffers, whatever their sets. Wide results
// have buffers of their own, so they don't shorten the life of narrow ones.
plat::Lasting<RotatingBuffers<std::string>> narrowBuffers;
plat::Lasting<RotatingBuffers<std::u16string>> wideBuffers;

// Hands the caller's own pointer back, so the result lives as long as that text and uses up no
// buffer. Null stays null, with length 0.
const char* unchanged(const char* text, size_t* length) {
  if (length) *length = text ? strlen(text) : 0;
  return text;
}

// Copies the terminating zero as well, so `output` needs room for one element more than the
// returned length: "€" in UTF-8 writes 4 bytes and returns 3.
template <class Character>
size_t put(const std::basic_string<Character>& text, Character* output) {
  std::copy_n(text.c_str(), text.size() + 1, output);
  return text.size();
}

// Remembers the last character set for which a conversion failed, so that many failures in a row
// are reported once.
class OncePerSet {
 public:
  // Holds just the latest failure: the sets 36, 36, 37, 36 give true, false, true, true.
  // Successful conversions in between don't reset it.
  bool isNew(int32_t set) {
    const bool isNew = set != last_;
    last_ = set;
    return isNew;
  }

 private:
  int32_t last_ = -1;
};

OncePerSet toUtf8Failure;   // error 1030
OncePerSet convertFailure;  // error 1031
OncePerSet toWideFailure;   // error 1032

std::u16string latin1ToWide(std::string_view text) {
  std::u16string wide;
  // Latin-1 bytes equal the first 256 code points. Without the cast, a signed char would turn 0xE9
  // into 0xFFE9.
  for (const char c : text) wide += static_cast<unsigned char>(c);
  return wide;
}

// The five bytes without a character, such as 0x81, are marked '?' in kCp1252. `keepUnassigned`
// decides whether they become '?' or vanish: "\x80\x81" gives "€?" or just "€".
std::u16string cp1252ToWide(std::string_view text, bool keepUnassigned) {
  std::u16string wide;
  for (const char c : text) {
    const auto byte = static_cast<unsigned char>(c);
    const char16_t character = byte >= 0x80 && byte < 0xA0 ? kCp1252[byte - 0x80] : byte;
    // The test of `byte` keeps a real question mark, which would otherwise look like an unassigned
    // byte.
    if (character != '?' || byte == '?' || keepUnassigned) wide += character;
  }
  return wide;
}

std::string toAscii(std::string_view text) {
  std::string ascii(text);
  std::replace_if(
      ascii.begin(), ascii.end(), [](char c) { return (c & 0x80) != 0; }, '?');
  return ascii;
}

// Returns the name by which the system's iconv function knows a character set.
std::string codePage(int32_t set) {
  const std::string name = dpgCharSetGetName(set);
  return name.starts_with("WIN-") ? name.substr(4) : name;
}

// Converts `text` from the character set `source` to wide characters. Returns false when the system
// can't convert from that set.
bool toWide(int32_t source, std::string_view text, std::u16string* wide) {
  switch (source) {
    // The text is judged as a whole: a single byte that isn't valid UTF-8 makes all of it Latin-1.
    // Both "\xC3\xA9" and "\xE9" thus become "é".
    case DPG_CHARSET_DEFAULT:
      *wide = plat::IsUtf8(text) ? plat::ToUtf16(text) : latin1ToWide(text);
      return true;
    case DPG_CHARSET_UTF8:
      *wide = plat::ToUtf16(text);
      return true;
    case DPG_CHARSET_ASCII:
      *wide = latin1ToWide(toAscii(text));
      return true;
    case DPG_CHARSET_LATIN1:
      *wide = latin1ToWide(text);
      return true;
    case DPG_CHARSET_CP1252:
      *wide = cp1252ToWide(text, false);
      return true;
  }
  // A table file of the installation takes precedence over the system's converter.
  if (dpgCodeTableToWide(source, text, wide)) return true;
  std::string utf8;
  const bool complete = plat::FromCodePage(codePage(source).c_str(), text, &utf8);
  // An incomplete conversion that has delivered something counts as success. Only one without any
  // output makes the caller use its substitute.
  if (!complete && utf8.empty()) return false;
  *wide = plat::ToUtf16(utf8);
  return true;
}

// Converts wide characters to a character set with one byte for each. `byteOf` returns the byte of
// a character, or a negative number when the set doesn't have it; the character then becomes '?'.
template <class ByteOf>
std::string encodeBytes(std::u16string_view wide, ByteOf byteOf) {
  std::string text;
  for (size_t i = 0; i < wide.size(); i++) {
    const char16_t c = wide[i];
    if (c == kByteOrderMark) continue;
    // A character beyond U+FFFF takes two units, the first from 0xD800 to 0xDBFF. Skipping the
    // second one gives "😀" a single '?' rather than two.
    const bool isPair = (c & 0xFC00) == 0xD800 && i + 1 < wide.size();
    const int byte = byteOf(c);
    text += byte < 0 ? '?' : static_cast<char>(byte);
    if (isPair) i++;
  }
  return text;
}

int latin1Byte(char16_t c) { return c < 0x100 ? c : -1; }

// Characters below 0x100 keep their value as the byte. Others are searched in kCp1252, where the
// position gives the byte: U+20AC is at 0 and becomes 0x80, U+0178 is at 31 and becomes 0x9F. The
// '?' entries can't match here, since `c` is at least 0x100 by then.
int cp1252Byte(char16_t c) {
  if (c < 0x100) return c;
  const auto* found = std::find(std::begin(kCp1252), std::end(kCp1252), c);
  return found == std::end(kCp1252) ? -1 : static_cast<int>(0x80 + (found - kCp1252));
}

// Converts wide characters to the character set `target`. Returns false when the system can't
// convert to that set.
bool fromWide(int32_t target, std::u16string wide, std::string* text) {
  switch (target) {
    // As a target, the default set is written as UTF-8; only reading it involves a guess.
    case DPG_CHARSET_DEFAULT:
    case DPG_CHARSET_UTF8:
      *text = plat::ToUtf8(wide);
      return true;
    case DPG_CHARSET_ASCII:
      *text = encodeBytes(wide, [](char16_t c) { return c < 0x80 ? c : -1; });
      return true;
    case DPG_CHARSET_LATIN1:
      *text = encodeBytes(wide, latin1Byte);
      return true;
    case DPG_CHARSET_CP1252:
      *text = encodeBytes(wide, cp1252Byte);
      return true;
  }
  if (dpgCodeTableFromWide(target, wide, text)) return true;
  // The system's converter would treat the mark as a character, so it is taken out first.
  // encodeBytes skips it by itself.
  std::erase(wide, kByteOrderMark);
  if (plat::ToCodePage(codePage(target).c_str(), plat::ToUtf8(wide), text)) return true;
  // Partial output is accepted, and a text that is empty without its marks has nothing to convert.
  if (!text->empty() || wide.empty()) return true;
  *text = encodeBytes(wide, latin1Byte);
  // `text` is filled even so, with Latin-1 bytes and '?' for the rest. dpgStringConvert returns
  // that after reporting the error.
  return false;
}

// Returns a copy of a converted text, which the caller frees. `lengthOut`, unless it is null,
// receives the length.
char* duplicate(const char* text, size_t length, size_t* lengthOut) {
  if (lengthOut) *lengthOut = length;
  if (!text) return nullptr;
  char* copy = static_cast<char*>(dpgMalloc(length + 1));
  memcpy(copy, text, length + 1);
  return copy;
}

}  // namespace

const char* dpgStringConvert(int32_t target, int32_t source, const char* text, size_t* length) {
  // UTF-8 has its own function, which differs in the error code, the treatment of unassigned
  // CP1252 bytes and the substitute text.
  if (target == DPG_CHARSET_UTF8) return dpgStringToUtf8(source, text, length);
  // Text of ASCII bytes alone is taken to be the same in both sets, so it is returned without a
  // copy.
  if (!text || target == source || !dpgStringHasHighBytes(text)) return unchanged(text, length);

  std::u16string wide;
  std::string result;
  const bool isRead = toWide(source, text, &wide);
  // Bytes of an unreadable set have no known meaning, so only the ASCII ones are kept: "a\xE9"
  // becomes "a?".
  if (!isRead) result = toAscii(text);
  const bool isWritten = isRead && fromWide(target, wide, &result);
  // The set that failed is the one remembered: the source when reading failed, otherwise the
  // target. isNew is asked only after a failure, since asking changes its state.
  if (!isWritten && convertFailure.isNew(isRead ? target : source)) {
    dpgError(1031, 1, "Cannot convert %s string to %s string\n", dpgCharSetGetName(source),
             dpgCharSetGetName(target));
  }
  return narrowBuffers->keep(std::move(result), length);
}

const char* dpgStringToUtf8(int32_t source, const char* text, size_t* length) {
  if (!text || source == DPG_CHARSET_UTF8 || !dpgStringHasHighBytes(text)) {
    return unchanged(text, length);
  }
  std::u16string wide;
  if (source == DPG_CHARSET_CP1252) {
    // Differs from toWide in keeping a '?' for each unassigned byte.
    wide = cp1252ToWide(text, true);
  } else if (!toWide(source, text, &wide)) {
    if (toUtf8Failure.isNew(source)) {
      dpgError(1030, 1, "Cannot convert %s string to UTF-8\n", dpgCharSetGetName(source));
    }
    // Reading the bytes as Latin-1 can't fail, so the caller gets a text in any case.
    wide = latin1ToWide(text);
  }
  return narrowBuffers->keep(plat::ToUtf8(wide), length);
}

// Has no shortcut for ASCII, because the result is of another type than the input and needs a
// buffer anyway.
const char16_t* dpgStringToWide(int32_t source, const char* text, size_t* length) {
  if (length) *length = 0;
  if (!text) return nullptr;
  std::u16string wide;
  if (!toWide(source, text, &wide)) {
    if (toWideFailure.isNew(source)) {
      dpgError(1032, 1, "Cannot convert %s string to a Wide string\n", dpgCharSetGetName(source));
    }
    wide = latin1ToWide(text);
  }
  return wideBuffers->keep(std::move(wide), length);
}

std::string dpgUtf8Mend(std::string_view text) {
  std::string result(text);
  if (!plat::IsUtf8(text)) {
    const auto isHigh = [](char c) { return static_cast<uint8_t>(c) >= 0x80; };
    std::replace_if(result.begin(), result.end(), isHigh, '?');
  }
  return result;
}

const char* dpgStringWideToUtf8(const char16_t* text, size_t* length) {
  if (length) *length = 0;
  return text ? narrowBuffers->keep(plat::ToUtf8(text), length) : nullptr;
}

// Copies even a text that was returned unchanged, so the caller owns the result in each case.
// `size` is set on every path of dpgStringConvert, also for null, which stays null.
char* dpgStringConvertDup(int32_t target, int32_t source, const char* text, size_t* length) {
  size_t size;
  const char* result = dpgStringConvert(target, source, text, &size);
  return duplicate(result, size, length);
}

char* dpgStringToUtf8Dup(int32_t source, const char* text, size_t* length) {
  return dpgStringConvertDup(DPG_CHARSET_UTF8, source, text, length);
}

char* dpgStringWideToUtf8Dup(const char16_t* text, size_t* length) {
  size_t size;
  const char* result = dpgStringWideToUtf8(text, &size);
  return duplicate(result, size, length);
}

// Goes through UTF-8, since dpgStringConvert reads bytes. Null passes through both steps.
char* dpgStringFromWide(const char16_t* text, size_t* length) {
  const char* utf8 = dpgStringWideToUtf8(text);
  return dpgStringConvertDup(dpgCharSetGetSystem(), DPG_CHARSET_UTF8, utf8, length);
}

const char* dpgStringSystemToDapi(const char* text, size_t* length) {
  return dpgStringConvert(dpgCharSetGetDapi(), dpgCharSetGetSystem(), text, length);
}

const char* dpgStringDapiToSystem(const char* text, size_t* length) {
  return dpgStringConvert(dpgCharSetGetSystem(), dpgCharSetGetDapi(), text, length);
}

const char* dpgStringUtf8ToSystem(const char* text, size_t* length) {
  return dpgStringConvert(dpgCharSetGetSystem(), DPG_CHARSET_UTF8, text, length);
}

const char* dpgStringUtf8ToDapi(const char* text, size_t* length) {
  return dpgStringConvert(dpgCharSetGetDapi(), DPG_CHARSET_UTF8, text, length);
}

const char* dpgStringDapiToUtf8(const char* text, size_t* length) {
  return dpgStringToUtf8(dpgCharSetGetDapi(), text, length);
}

const char* dpgStringSystemToUtf8(const char* text, size_t* length) {
  return dpgStringToUtf8(dpgCharSetGetSystem(), text, length);
}

const char16_t* dpgStringDapiToWide(const char* text, size_t* length) {
  return dpgStringToWide(dpgCharSetGetDapi(), text, length);
}

const char16_t* dpgStringSystemToWide(const char* text, size_t* length) {
  return dpgStringToWide(dpgCharSetGetSystem(), text, length);
}

char* dpgStringSystemToDapiDup(const char* text, size_t* length) {
  return dpgStringConvertDup(dpgCharSetGetDapi(), dpgCharSetGetSystem(), text, length);
}

char* dpgStringDapiToSystemDup(const char* text, size_t* length) {
  return dpgStringConvertDup(dpgCharSetGetSystem(), dpgCharSetGetDapi(), text, length);
}

char* dpgStringUtf8ToSystemDup(const char* text, size_t* length) {
  return dpgStringConvertDup(dpgCharSetGetSystem(), DPG_CHARSET_UTF8, text, length);
}

char* dpgStringDapiToUtf8Dup(const char* text, size_t* length) {
  return dpgStringToUtf8Dup(dpgCharSetGetDapi(), text, length);
}

char* dpgStringSystemToUtf8Dup(const char* text, size_t* length) {
  return dpgStringToUtf8Dup(dpgCharSetGetSystem(), text, length);
}

int dpgCharToCharSet(int32_t set, char16_t character, char* output) {
  // Returns 0, which is neither a failure nor a character: nothing is written.
  if (character == 0 || character == kByteOrderMark) return 0;
  int byte = character < 0x80 ? character : -1;
  if (byte < 0 && set == DPG_CHARSET_LATIN1) byte = latin1Byte(character);
  if (byte < 0 && set == DPG_CHARSET_CP1252) byte = cp1252Byte(character);
  if (byte >= 0) {
    *output = static_cast<char>(byte);
    return 1;
  }
  const bool isSurrogate = (character & 0xF800) == 0xD800;
  // Half of a surrogate pair is no character. The three sets named here have been tried above, and
  // fromWide would only offer a '?'.
  if (isSurrogate || set == DPG_CHARSET_ASCII || set == DPG_CHARSET_LATIN1 ||
      set == DPG_CHARSET_CP1252) {
    return -1;
  }
  std::string text;
  // A real question mark has already returned above, so "?" can only be a substitute. The limit of
  // 4 bytes protects `output`, which gets no terminating zero.
  if (!fromWide(set, {character}, &text) || text == "?" || text.size() > 4) return -1;
  memcpy(output, text.data(), text.size());
  return static_cast<int>(text.size());
}

size_t dpgLatin1ToUtf8(const char* text, char* output) {
  return put(plat::ToUtf8(latin1ToWide(text)), output);
}

// Keeps a '?' for each unassigned byte, whereas dpgCp1252ToWide below leaves such bytes out and
// may return less than the length of the input.
size_t dpgCp1252ToUtf8(const char* text, char* output) {
  return put(plat::ToUtf8(cp1252ToWide(text, true)), output);
}

size_t dpgWideToUtf8(const char16_t* text, char* output) { return put(plat::ToUtf8(text), output); }

size_t dpgUtf8ToWide(const char* text, char16_t* output) {
  return put(plat::ToUtf16(text), output);
}

size_t dpgCp1252ToWide(const char* text, char16_t* output) {
  return put(cp1252ToWide(text, false), output);
}

// The text is copied before anything is written, so `output` may be `text` itself.
size_t dpgStringToAscii(const char* text, char* output) { return put(toAscii(text), output); }
