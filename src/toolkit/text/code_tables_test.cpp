/*
 * Checks the conversions between narrow text, 16-bit codes and Unicode while code tables are in
 * use. For this, a Tables object simulates a system whose narrow encoding isn't UTF-8: it builds
 * the tables with the small functions below and frees them in its destructor. In between, the
 * tests call the public functions, which look up the tables themselves. As there is one set of
 * tables for the whole process, two Tables objects can't be used at once.
 */
#include "toolkit/text/code_tables.h"

#include <gtest/gtest.h>
#include <unicode/ucnv.h>

#include <cerrno>
#include <string>

#include "toolkit/memory/alloc.h"
#include "toolkit/text/encodings.h"
#include "toolkit/unicode/converters.h"

namespace {

// mbtowc and wctomb are passed as plain function pointers and can't carry data, so they find the
// encoding here.
int32_t encoding;

// A system whose codes are those of Unicode.
int mbtowc(char16_t* wide, const char* bytes, size_t count) {
  const btkConverter converter(encoding);
  char16_t units[3];
  UErrorCode error = U_ZERO_ERROR;
  // A character beyond U+FFFF has a length of 2 here and counts as a failure, because a code has
  // just 16 bits.
  const int32_t length = ucnv_toUChars(converter, units, 3, bytes, static_cast<int>(count), &error);
  *wide = *units;
  return U_SUCCESS(error) && length == 1 ? static_cast<int>(count) : -1;
}
int wctomb(char bytes[4], char16_t wide) {
  const btkConverter converter(encoding);
  UErrorCode error = U_ZERO_ERROR;
  const int32_t length = ucnv_fromUChars(converter, bytes, 4, &wide, 1, &error);
  return U_SUCCESS(error) ? length : -1;
}
// A system whose codes are the bytes of the characters.
int packBytes(char16_t* wide, const char* bytes, size_t count) {
  *wide = 0;
  // \x93\xFA becomes 0x93FA. A third byte would push out the first, but characters in Shift-JIS
  // have at most two.
  for (size_t i = 0; i < count; i++) {
    *wide = static_cast<char16_t>(*wide << 8 | static_cast<uint8_t>(bytes[i]));
  }
  return static_cast<int>(count);
}

struct Tables {
  Tables(int32_t native, int32_t legacy, decltype(&mbtowc) codes = mbtowc) {
    // Must come before the build, which already calls these functions.
    encoding = native;
    btkBuildCodeTables(native, legacy, {codes, wctomb});
  }
  // From here on, the public functions convert as on a UTF-8 system again.
  ~Tables() { btkFreeCodeTables(); }
};

struct Japanese : testing::Test {
  const Tables tables{BTK_ENC_SJIS, BTK_ENC_SJIS, packBytes};
};

TEST_F(Japanese, TextInAnyRoom) {
  // From \1 to \2 is a run, whose bytes are converted singly. Elsewhere, \x85 would be the first
  // byte of a two-byte character.
  const std::string bytes = "a\x93\xFA\1\x85\2\x96\x7B";
  const std::u16string codes = u"a\x93FA\1\x85\2\x967B";
  // Where the last whole character or run ends within so many bytes.
  const size_t ends[] = {0, 1, 1, 3, 3, 3, 6, 6, 8};
  // With room 3, "a", the next two bytes and the zero don't fit, so only "a" is written. Room 4 is
  // enough for them.
  for (size_t room = 1; room < 10; room++) {
    SCOPED_TRACE(room);
    std::string narrow(room, '#');
    size_t length = 0;
    EXPECT_EQ(cnvtab_wcs_to_native_buf(narrow.data(), room, &length, codes.data(), -1),
              room > bytes.size() ? BTK_E_OK : BTK_E_BUFFER_OVERFLOW);
    if (room != 6) { EXPECT_EQ(narrow.c_str(), bytes.substr(0, ends[room - 1])); }
    EXPECT_EQ(cnvtab_wcs_to_native_flags(narrow.data(), room, &length, codes.data(), -1,
                                         BTK_TEXT_WHOLE_LENGTH),
              room > bytes.size() ? BTK_E_OK : BTK_E_BUFFER_OVERFLOW);
    EXPECT_EQ(length, bytes.size());
    std::u16string wide(room, u'#');
    // No zero is needed here: with room 6, all six codes fit and the result is 6.
    const auto whole = static_cast<int64_t>(std::min(room, codes.size()));
    EXPECT_EQ(cnvtab_mbstowcs(wide.data(), bytes.c_str(), room), whole);
  }
  // The added byte lacks its second half. The text before it is returned all the same, so a caller
  // must look at errno, not just for null.
  char16_t* wide = cnvtab_native_to_wcs_dup((bytes + "\x93").c_str());
  EXPECT_EQ(errno, EILSEQ);
  EXPECT_EQ(wide, codes);
  btk_dealloc(wide);
}

TEST(CodeTables, TheLanguagesOwnEncodingHasTheSameCodes) {
  const Tables tables(BTK_ENC_SJIS, BTK_ENC_EUC_JP_OLD, packBytes);
  char16_t codes[9];
  // \xC6\xFC is the EUC form of the character that Shift-JIS writes as \x93\xFA. Codes come from
  // the system's encoding, hence 0x93FA.
  EXPECT_EQ(cnvtab_legacy_mbstowcs(codes, "a\xC6\xFC\x80", 9), 3);
  EXPECT_EQ(codes, std::u16string(u"a\x93FA€"));
  char bytes[9];
  EXPECT_EQ(cnvtab_wcstolegacy(bytes, codes, 9), 4);
  EXPECT_STREQ(bytes, "a\xC6\xFC\x80");
}

TEST_F(Japanese, CharactersWithoutACode) {
  const struct {
    const char* text;
    uint32_t substitute;
    btkStatus status;
    std::u16string codes;
    int32_t isLossy;
  } cases[] = {
      {"a日", 0, BTK_E_OK, u"a\x93FA", 0},
      {"aéb", 0, BTK_E_INVALID_CHAR_SEQUENCE, u"a", 0},
      {"aéb", '?', BTK_E_OK, u"a?b", 1},
      {"aéb", 0xFFFF, BTK_E_OK, u"a=%%%-68%=b", 1},
      {"😀", 0xFFFF, BTK_E_OK, u"=%%%q0SrF-%=", 1},
      {"éé", 0xFFFF, BTK_E_BUFFER_OVERFLOW, u"=%%%-68%=", 1},
      {"é\xC3", '?', BTK_E_INVALID_CHAR_SEQUENCE, u"?", 1},
      {"\1\xC2\x85\2", 0, BTK_E_OK, u"\1\x85\2", 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    // The escape of "é" has 9 units. Two of them and the zero need 19, so "éé" overflows after the
    // first.
    char16_t codes[18];
    size_t length = 0;
    // Neither 0 nor 1, to show that the function sets it in each case.
    int32_t isLossy = 7;
    EXPECT_EQ(u8_to_native_wcs_buf(codes, 18, &length, c.text, -1, c.substitute, &isLossy),
              c.status);
    EXPECT_EQ(codes, c.codes);
    EXPECT_EQ(length, c.codes.size());
    EXPECT_EQ(isLossy, c.isLossy);
    // An escape can be converted back, but "?" no longer tells which character it replaced.
    if (c.status != BTK_E_OK || c.substitute == '?') continue;
    char text[18];
    EXPECT_EQ(native_wcs_to_u8_buf(text, 18, &length, codes, -1), BTK_E_OK);
    EXPECT_STREQ(text, c.text);
  }
  char16_t text[9];
  EXPECT_EQ(u32_to_native_wcs_buf(text, 9, nullptr, U"\x110000", -1, '?', nullptr), BTK_E_OK);
  EXPECT_EQ(text, std::u16string(u"?"));
  EXPECT_EQ(native_wcs_to_unicode(text, 9, nullptr, u"a\xFFFE", -1), BTK_E_INVALID_CHAR_SEQUENCE);
  EXPECT_EQ(text, std::u16string(u"a"));
}

// The Euro sign takes places that the encoding doesn't need.
TEST(CodeTables, EuroSigns) {
  const struct {
    int32_t encoding;
    char byte;
    char16_t character;
  } cases[] = {
      {BTK_ENC_LATIN1, '\x80', u'€'},     {BTK_ENC_LATIN1, '\xA4', u'€'},
      {BTK_ENC_LATIN9, '\xA4', u'€'},     {BTK_ENC_LATIN1 + 4, '\xA4', u'Є'},
      {BTK_ENC_CP1250 + 1, '\x80', u'Ђ'}, {BTK_ENC_CP1250 + 1, '\x88', u'€'},
      {BTK_ENC_CP1250 + 2, '\x80', u'€'}, {BTK_ENC_KOI8_R, '\xC1', u'а'},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.encoding << " " << (c.byte & 0xFF));
    const Tables tables(c.encoding, c.encoding);
    char16_t code[2], text[2];
    const char bytes[] = {c.byte, 0};
    EXPECT_EQ(cnvtab_mbstowcs(code, bytes, 2), 1);
    EXPECT_EQ(native_wcs_to_unicode(text, 2, nullptr, code, -1), BTK_E_OK);
    EXPECT_EQ(*text, c.character);
    EXPECT_EQ(unicode_to_native_wcs(code, 2, nullptr, text, -1, 0, nullptr), BTK_E_OK);
    char back[2];
    // The byte may differ from the first one: in Latin-1, \xA4 is read as the Euro sign, which is
    // written as \x80.
    EXPECT_EQ(cnvtab_wcstombs(back, code, 2), 1);
  }
}

}  // namespace
