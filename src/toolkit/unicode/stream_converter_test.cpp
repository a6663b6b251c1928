/*
 * Tests the stream converter mainly by comparison: a text converted in one call must equal the
 * same text converted in pieces, with targets so small that calls have to be repeated. Two helpers
 * do the cutting and the repeating, and take the direction as a lambda around a handle. Other
 * tests use tables of cases for offsets, for characters or bytes without a counterpart, and for
 * the way from bytes to UTF-16 and back. The last ones join two handles through a pivot and pass
 * null handles.
 */
#include "toolkit/unicode/stream_converter.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "toolkit/unicode/encodings.h"

namespace {

// Holds things that are easily lost on the way: the spelling of an escape as plain text, escape
// runs, a surrogate pair, and both characters of each pair in which ICU and Windows differ for
// EUC-JP. If the two of a pair were merged, the text wouldn't come back unchanged.
constexpr char16_t kText[] =
    u"ab\xE9=%%%-68%= \x65E5\x672C\x8A9E\1run\x85\2\xD83D\xDE00 =%%x\1y\x42F\x20AC,"
    u"\xA6\xFFE4\x2014\x2015\x2016\x2225\x2212\xFF0D\x301C\xFF5E.";

// Owns the handle and closes it at the end of the scope. A copy would close the same handle twice,
// so pass it by reference.
struct Converter {
  btkUConverter* handle = nullptr;

  Converter(int32_t encoding, int32_t substitute = -1) {
    EXPECT_EQ(btk_uconv_open(&handle, encoding, substitute), 0);
  }
  ~Converter() { btk_uconv_close(&handle); }
};

// Converts `text` in pieces that end at `cuts`, into buffers of `room` units.
template <class To, class From, class Convert>
std::basic_string<To> inPieces(Convert convert, const std::basic_string<From>& text,
                               std::vector<size_t> cuts, size_t room) {
  std::basic_string<To> result;
  const From* from = text.data();
  // The end of the text is the last cut, so an empty `cuts` means one piece.
  cuts.push_back(text.size());
  for (size_t i = 0; i < cuts.size(); i++) {
    // A block of its own, so that the sanitizer notices access behind the piece.
    const std::vector<From> piece(from, text.data() + cuts[i]);
    const From* at = piece.data();
    btkStatus status = BTK_E_BUFFER_OVERFLOW;
    // The limit turns a converter that makes no progress into a failed check of `status` instead
    // of an endless loop.
    for (size_t calls = 0; status == BTK_E_BUFFER_OVERFLOW && calls < 1000; calls++) {
      const std::unique_ptr<To[]> target(new To[room]);
      To* to = target.get();
      status = convert(&to, to + room, &at, piece.data() + piece.size(), i + 1 == cuts.size());
      result.append(target.get(), to);
    }
    EXPECT_EQ(status, 0);
    // Holds even if the piece ends within a character: the converter has to take its first bytes
    // and keep them for the next call.
    EXPECT_EQ(at, piece.data() + piece.size());
    from += piece.size();
  }
  return result;
}

// Cuts the text once at each position, then at all of them together, with room for one to five
// units. The same handle serves for every run without a reset, so a call with `isLast` must leave
// no state behind that changes the next run.
template <class To, class From, class Convert>
void expectTheSameInPieces(Convert convert, const std::basic_string<From>& text,
                           const std::basic_string<To>& whole) {
  for (size_t room = 1; room <= 5; room++) {
    std::vector<size_t> all;
    // Position 0 makes an empty first piece, and the last position an empty last piece, where
    // `isLast` comes without any text.
    for (size_t cut = 0; cut <= text.size(); cut++) {
      EXPECT_TRUE((inPieces<To>(convert, text, {cut}, room)) == whole) << cut << ", " << room;
      all.push_back(cut);
    }
    // For a text of three units the cuts are 0, 1, 2, 3 and 3, which gives pieces of 0, 1, 1, 1
    // and 0 units.
    EXPECT_TRUE((inPieces<To>(convert, text, all, room)) == whole) << "all, " << room;
  }
}

}  // namespace

TEST(StreamConverter, PiecesOfEverySize) {
  for (int32_t encoding = 0; encoding < BTK_ENC_ROWS; encoding++) {
    if (!btk_encoding_name(encoding)) continue;
    SCOPED_TRACE(btk_encoding_name(encoding));
    const Converter file(encoding);
    const auto write = [&](auto... arguments) {
      return btk_uconv_from_unicode(file.handle, arguments...);
    };
    const auto read = [&](auto... arguments) {
      return btk_uconv_to_unicode(file.handle, arguments...);
    };
    const std::u16string text = kText;
    // One call with ample room gives the result that the pieces are measured against.
    const std::string narrow = inPieces<char>(write, text, {}, 1000);
    expectTheSameInPieces(write, text, narrow);
    const std::u16string back = inPieces<char16_t>(read, narrow, {}, 1000);
    expectTheSameInPieces(read, narrow, back);
    EXPECT_TRUE(back == text);
    EXPECT_EQ(btk_uconv_to_pending(file.handle), 0);
    EXPECT_EQ(btk_uconv_from_pending(file.handle), 0);
  }
}

TEST(StreamConverter, ACutCharacterLeavesNothingBehind) {
  const Converter file(BTK_ENC_EUC_JP);
  const auto read = [&](auto... arguments) {
    return btk_uconv_to_unicode(file.handle, arguments...);
  };
  // In EUC-JP 8F begins a character of three bytes, but 80 can't be its last. The two bytes
  // already held must come out as characters of their own, and 80 must then be read afresh. The
  // same goes for A4 before the equals sign.
  const std::string text = "\x8F\xD8\x80\xA4=";
  expectTheSameInPieces(read, text, std::u16string(u"\x8F\xD8\x20AC\xA4="));
}

TEST(StreamConverter, OffsetsSayWhereACharacterBegins) {
  for (const int32_t encoding : {+BTK_ENC_SJIS, +BTK_ENC_LATIN1, +BTK_ENC_EUC_KR, +BTK_ENC_UTF8}) {
    SCOPED_TRACE(btk_encoding_name(encoding));
    char narrow[400];
    size_t length;
    u16_to_mbs_enc_buf(narrow, 400, &length, encoding, kText, -1, BTK_SUBST_ESCAPE, nullptr);
    const Converter file(encoding);
    char16_t units[100];
    int32_t offsets[100];
    char16_t* to = units;
    const char* from = narrow;
    EXPECT_EQ(btk_uconv_to_unicode_offsets(file.handle, &to, std::end(units), &from,
                                           narrow + length, offsets, true),
              0);
    // Checks an offset by converting the bytes in front of it: they must give exactly the `i`
    // units that precede this one. An offset within a character would leave a cut character at the
    // end, and the count would be wrong.
    for (ptrdiff_t i = 0; i < to - units; i++) {
      // The second half of a surrogate pair has no beginning of its own in the bytes, so no prefix
      // ends right before it.
      if ((units[i] & 0xFC00) == 0xDC00) continue;
      const Converter other(encoding);
      char16_t before[100];
      char16_t* end = before;
      from = narrow;
      btk_uconv_to_unicode(other.handle, &end, std::end(before), &from, narrow + offsets[i], true);
      EXPECT_EQ(end - before, i);
    }
  }
}

TEST(StreamConverter, BytesOfAnEarlierCallHaveNoOffset) {
  const Converter file(BTK_ENC_LATIN1);
  char16_t units[10];
  int32_t offsets[10];
  char16_t* to = units;
  const char *first = "a=%%", *second = "%-68%=b";
  EXPECT_EQ(
      btk_uconv_to_unicode_offsets(file.handle, &to, units + 10, &first, first + 4, offsets, false),
      0);
  EXPECT_EQ(to - units, 1);
  // The three bytes behind "a" may be the start of an escape, so they wait for the next call.
  EXPECT_EQ(btk_uconv_to_pending(file.handle), 3);
  EXPECT_EQ(btk_uconv_to_unicode_offsets(file.handle, &to, units + 10, &second, second + 7,
                                         offsets + 1, false),
            0);
  EXPECT_TRUE(std::u16string(units, to) ==
              u"a\xE9"
              u"b");
  EXPECT_EQ(offsets[0], 0);
  // The escape began in the first call, so no position in `second` fits. The "b" is at index 6 of
  // the second piece, not at 10 of the whole text.
  EXPECT_EQ(offsets[1], -1);
  EXPECT_EQ(offsets[2], 6);
}

TEST(StreamConverter, OffsetsAreRightBehindACharacterInTwoPieces) {
  // The first character is cut, hence -1. The others count from the start of the second piece: in
  // the UTF-8 case this is the byte AC, so "b" is at 1 and "c" at 2.
  const struct {
    int32_t encoding;
    std::string text;
    size_t cut;
    std::vector<int32_t> offsets;
  } cases[] = {
      {BTK_ENC_UTF8,
       "\xE2\x82\xAC"
       "bc",
       2,
       {-1, 1, 2}},
      {BTK_ENC_UTF16LE, std::string("a\0b\0c\0", 6), 1, {-1, 1, 3}},
      {BTK_ENC_UTF32LE, std::string("a\0\0\0b\0\0\0", 8), 2, {-1, 2}},
      {BTK_ENC_SJIS, "\x93\xFAx", 1, {-1, 1}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(btk_encoding_name(c.encoding));
    const Converter file(c.encoding);
    char16_t units[10];
    int32_t offsets[10];
    char16_t* to = units;
    const char* from = c.text.data();
    const char* const cut = from + c.cut;
    btk_uconv_to_unicode_offsets(file.handle, &to, units + 10, &from, cut, offsets, false);
    // A cut character must not yield units before its rest has arrived.
    EXPECT_EQ(to, units);
    from = cut;
    btk_uconv_to_unicode_offsets(file.handle, &to, units + 10, &from, c.text.data() + c.text.size(),
                                 offsets, false);
    EXPECT_EQ(std::vector<int32_t>(offsets, offsets + (to - units)), c.offsets);
  }
}

TEST(StreamConverter, WhatHasNoCounterpart) {
  // The substitute decides: 0 stops with status 368 after writing what came before, a byte
  // replaces each character, and -2 writes a run. U+6161 is used for UTF-16 because neither of its
  // bytes is zero, which would end the comparison of strings early.
  const struct {
    const char* name;
    int32_t encoding, substitute;
    const char16_t* text;
    const char* expected;
    int status;
  } cases[] = {
      {"stop", BTK_ENC_LATIN1, 0, u"a\x65E5", "a", 368},
      {"a byte", BTK_ENC_LATIN1, '?', u"a\x65E5\xD800.", "a??.", 0},
      {"a run", BTK_ENC_LATIN1, -2, u"a\x65E5.", "a\1o\2.", 0},
      {"half a pair in UTF-8", BTK_ENC_UTF8, -1, u"a\xD800.", "a\xEF\xBF\xBD.", 0},
      {"half a pair in UTF-8, a byte", BTK_ENC_UTF8, '?', u"a\xD800.", "a?.", 0},
      {"half a pair in UTF-16", BTK_ENC_UTF16BE, '?', u"\x6161\xD800", "aa\xFF\xFD", 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const Converter file(c.encoding, c.substitute);
    char narrow[20] = {};
    char* to = narrow;
    const char16_t* from = c.text;
    EXPECT_EQ(btk_uconv_from_unicode(file.handle, &to, narrow + 20, &from,
                                     from + std::u16string_view(from).size(), true),
              c.status);
    EXPECT_STREQ(narrow, c.expected);
  }
}

TEST(StreamConverter, WhatFilesHoldStays) {
  // Bytes that are no valid text come back as characters of the same value, except in UTF-16,
  // where half a pair becomes U+FFFD.
  const struct {
    int32_t encoding;
    std::string text;
    const char16_t* expected;
  } cases[] = {
      {BTK_ENC_UTF8, "a\xFF\xE9.", u"a\xFF\xE9."},            // invalid UTF-8
      {BTK_ENC_SJIS, "a\x83", u"a\x83"},                      // incomplete character
      {BTK_ENC_LATIN1, "\x80\xA4", u"\x20AC\x20AC"},          // Euro signs
      {BTK_ENC_EUC_JP, "\xA1\xC1\xAD\xA1", u"\xFF5E\x2460"},  // converted like on Windows
      {BTK_ENC_UTF16LE,
       std::string("\0\xD8"
                   "a\0",
                   4),
       u"\xFFFD"
       u"a"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(btk_encoding_name(c.encoding));
    const Converter file(c.encoding);
    char16_t units[20] = {};
    char16_t* to = units;
    const char* from = c.text.data();
    EXPECT_EQ(btk_uconv_to_unicode(file.handle, &to, units + 20, &from, from + c.text.size(), true),
              0);
    EXPECT_TRUE(units == std::u16string(c.expected));
  }
}

TEST(StreamConverter, AFileIsWrittenAsItWasRead) {
  const struct {
    const char* name;
    int32_t encoding;
    const char* text;
  } cases[] = {
      {"a dash", BTK_ENC_GB2312, "\xA1\xAA"},
      {"signs with two places in Unicode", BTK_ENC_EUC_JP_OLD, "\xA1\xBD\xA1\xC2\xA1\xDD"},
      {"what only Windows has", BTK_ENC_EUC_JP_OLD, "\xAD\xA1\xAD\xEA\xAD\xB7"},
      {"the same in Chinese", BTK_ENC_GB2312, "\xE9\x46\x81\x80"},
      {"the same in Korean", BTK_ENC_EUC_KR, "\x8C\x63"},
      {"Euro signs", BTK_ENC_GB2312, "\x80"},
      {"a byte without a meaning", BTK_ENC_LATIN1 + 7, "\xE0\xD9"},
      {"Hebrew marks that only Windows has", BTK_ENC_LATIN1 + 7, "\xE0\xD7\xE1\xAA\xC0"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // With '?' as the substitute, a character that finds no way back to its bytes shows up in the
    // result.
    const Converter file(c.encoding, '?');
    char16_t units[10];
    char16_t* end = units;
    const char* from = c.text;
    btk_uconv_to_unicode(file.handle, &end, units + 10, &from, from + strlen(from), true);
    char narrow[10] = {};
    char* to = narrow;
    const char16_t* unit = units;
    EXPECT_EQ(btk_uconv_from_unicode(file.handle, &to, narrow + 10, &unit, end, true), 0);
    EXPECT_STREQ(narrow, c.text);
  }
}

TEST(StreamConverter, FromOneEncodingIntoAnother) {
  std::string japanese, utf8;
  // Each round adds two units of UTF-16, 1400 in all, so the pivot of 512 has to be filled three
  // times.
  for (int i = 0; i < 700; i++) {  // longer than the pivot buffer
    japanese += "\x93\xFAx";
    utf8 += "\xE6\x97\xA5x";
  }
  const Converter source(BTK_ENC_SJIS), target(BTK_ENC_UTF8);
  std::string result(utf8.size() + 1, '.');
  char* to = result.data();
  const char* from = japanese.c_str();
  // The null for `fromEnd` makes the converter look for the terminating zero of `japanese`.
  EXPECT_EQ(btk_uconv_convert_ex(target.handle, &to, to + result.size(), source.handle, &from,
                                 nullptr, nullptr, true, true, true),
            0);
  // `to` ends before the terminating zero, though this was written, as the next check shows.
  EXPECT_EQ(to, result.data() + utf8.size());
  EXPECT_EQ(result, utf8 + '\0');

  // Pieces, target and pivot are all smaller than the text.
  char16_t units[3];
  btkPivot pivot = {units, units, units, std::end(units)};
  result.clear();
  from = japanese.data();
  // The source grows by one byte per round, and `from` moves on by itself. `isFirst` is set for
  // the very first call alone, because a later reset would lose the bytes and units still waiting.
  for (size_t end = 1; end <= japanese.size(); end++) {
    btkStatus status;
    do {
      char part[5];
      to = part;
      status = btk_uconv_convert_ex(
          target.handle, &to, std::end(part), source.handle, &from, japanese.data() + end, &pivot,
          end == 1 && from == japanese.data(), end == japanese.size(), false);
      result.append(part, to);
    } while (status == BTK_E_BUFFER_OVERFLOW);
    EXPECT_EQ(status, 0);
  }
  EXPECT_EQ(result, utf8);
}

TEST(StreamConverter, HandlesThatAreNone) {
  btkUConverter* none = nullptr;
  EXPECT_EQ(btk_uconv_open(nullptr, 1, 0), 35);
  // The handle is checked before the other arguments are used, so they may be null here too.
  EXPECT_EQ(btk_uconv_to_unicode(nullptr, nullptr, nullptr, nullptr, nullptr, true), 35);
  EXPECT_EQ(btk_uconv_to_pending(nullptr), 0);
  EXPECT_EQ(btk_uconv_clone(nullptr), nullptr);
  btk_uconv_reset(nullptr);
  btk_uconv_close(nullptr);
  btk_uconv_close(&none);
}
