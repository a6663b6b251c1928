// Compares text in every encoding with the results of iconv, reading and writing it in pieces of
// many sizes.

#include "toolkit/files/encoding.h"

#include <gtest/gtest.h>
#include <iconv.h>

#include <string>

#include "platform/plat/test_folder.h"
#include "toolkit/files/stream.h"
#include "toolkit/files/streams/transcoder.h"
#include "toolkit/unicode/encodings.h"

namespace {

using namespace std::string_literals;

// `letters` is UTF-8 text that iconv must convert to `iconvName` without loss, because encoded()
// expects no inexact conversions.
struct Sample {
  int32_t encoding;
  const char* iconvName;
  const char* letters;
};
// Each text begins with a one-byte letter, since textOf takes the first byte alone and would
// otherwise split a character.
constexpr Sample kSamples[] = {
    {1, "UTF-8", "aé€日本😀"},       {2, "UTF-16LE", "aé€日本😀"},
    {3, "UTF-16BE", "aé€日本😀"},    {4, "UTF-32LE", "aé€日本😀"},
    {5, "UTF-32BE", "aé€日本😀"},    {11, "ISO-8859-1", "aéßÿ"},
    {12, "ISO-8859-2", "ačłű"},     {13, "ISO-8859-3", "aĥġ"},
    {14, "ISO-8859-4", "aąķ"},      {15, "ISO-8859-5", "aбЖ"},
    {16, "ISO-8859-6", "aبت"},      {17, "ISO-8859-7", "aβΩ"},
    {18, "ISO-8859-8", "aבת"},      {19, "ISO-8859-9", "ağş"},
    {25, "ISO-8859-15", "aœŽ"},     {30, "CP874", "aกข"},
    {35, "CP1250", "ačł"},          {36, "CP1251", "aбЖ"},
    {37, "CP1252", "aéœ"},          {38, "CP1253", "aβΩ"},
    {39, "CP1254", "ağş"},          {45, "GB2312", "a中文"},
    {46, "BIG5", "a中文"},          {47, "SJIS", "a日本語ｶﾅ表"},
    {48, "EUC-KR", "a한국"},        {49, "EUC-JP", "a日本語ｶﾅ"},
    {50, "EUC-JP", "a日本語"},      {51, "GBK", "a中文臺"},
    {55, "KOI8-R", "aбЖ"},          {60, "ISO-2022-JP", "a日本語"},
    {61, "ISO-2022-JP", "a日本語"}, {62, "ISO-2022-JP-2", "a日本語"},
};

std::string encoded(const char* name, std::string text) {
  const iconv_t converter = iconv_open(name, "UTF-8");
  std::string result(text.size() * 8 + 16, 0);
  char* from = text.data();
  char* to = result.data();
  size_t left = text.size(), room = result.size();
  // The result counts inexact conversions, so zero means that each character has an exact
  // counterpart.
  EXPECT_EQ(iconv(converter, &from, &left, &to, &room), 0u) << name;
  // Returns to ASCII in encodings with shift sequences.
  iconv(converter, nullptr, nullptr, &to, &room);
  iconv_close(converter);
  // `room` is what iconv left over. For "é", 2 bytes long, there are 32 bytes; ISO-8859-1 uses one
  // and leaves 31, so the length becomes 1.
  result.resize(result.size() - room);
  return result;
}

// Lines of many lengths, one of them longer than any buffer, and a last line without a line feed.
std::string textOf(const std::string& letters) {
  std::string text;
  for (int line = 0; line < 30; line++) {
    const int repeats = line == 20 ? 1000 : line % 9;
    // Every third repeat is just the first letter. This shifts the characters after it, so pieces
    // end at different places within them.
    for (int i = 0; i < repeats; i++) text += letters.substr(0, i % 3 == 0 ? 1 : letters.size());
    text += '\n';
  }
  return text + letters;
}

std::string markOf(int32_t encoding) {
  // The index is the encoding's number, so each number up to ENC_UTF32_BE needs an entry here.
  constexpr const char* kNames[] = {"", "UTF-8", "UTF-16LE", "UTF-16BE", "UTF-32LE", "UTF-32BE"};
  // U+FEFF becomes FF FE in UTF-16LE and FE FF in UTF-16BE. An empty result means that the
  // encoding has no mark.
  return encoding <= ENC_UTF32_BE ? encoded(kNames[encoding], "\uFEFF") : "";
}

class Encoding : public testing::Test {
 protected:
  pfaOwner open(const char* mode, int32_t encoding) {
    pfaOwner file(pfa_fopen_name((folder.path + "text.txt").c_str(), mode, PFA_AS_NAMED));
    EXPECT_TRUE(file);
    EXPECT_EQ(pfa_put_encode(file.get(), encoding), 0);
    return file;
  }

  const TestFolder folder;
};

// "😀" takes four bytes in UTF-8, so the sizes 1 to 3 can't hold it in one piece.
constexpr int32_t kRooms[] = {1,  2,  3,  4,  5,  6,  7,  8,  9,  10,   11,
                              12, 13, 14, 15, 16, 17, 18, 19, 20, 1024, 5000};

// Returns a message instead of the text if a successful read gives no bytes or too many; the
// caller's comparison then fails. Stopping there also prevents an endless loop when `got` stays 0.
std::string blocksOf(pfa* file, int32_t room) {
  std::string text, piece(room, 0);
  int32_t got, status;
  while ((status = pfa_read_file(file, room, &got, piece.data())) == 0) {
    if (got <= 0 || got > room) return "nothing was read";
    text.append(piece, 0, got);
  }
  EXPECT_EQ(status, PFA_E_QUIT);
  EXPECT_EQ(got, 0);
  return text;
}

// Reads all lines. After each line, gets the position and sets it again; for one size also within
// lines, if the encoding has no shift sequences.
std::string linesOf(pfa* file, int32_t room, bool hasShifts) {
  std::string text, piece(room, 0);
  int32_t got, status;
  while ((status = pfa_read_line(file, room, &got, piece.data())) == 0) {
    if (got <= 0 || got > room) return "nothing was read";
    text.append(piece, 0, got);
    // A line feed may only be the last byte read. Without one, find returns npos, which is greater
    // than any length. Bytes left from earlier reads lie beyond `got` and don't matter.
    if (piece.find('\n') < static_cast<size_t>(got - 1)) return "more than a line";
    // A piece that fills the whole room has no place for a final zero.
    if (got < room && piece[got] != 0) return "no zero";
    if (text.back() != '\n' && (hasShifts || room != 7)) continue;
    int64_t position = -1;
    EXPECT_EQ(pfa_get_file_position(file, &position), 0);
    // Setting the position just obtained must change nothing; a wrong one would repeat or lose
    // text, which the caller notices.
    EXPECT_EQ(pfa_set_file_position(file, position), 0);
  }
  EXPECT_EQ(status, PFA_E_QUIT);
  return text;
}

}  // namespace

TEST_F(Encoding, ReadsInPiecesOfAnySize) {
  for (const Sample& sample : kSamples) {
    SCOPED_TRACE(sample.iconvName);
    const std::string text = textOf(sample.letters);
    const std::string bytes = encoded(sample.iconvName, text);
    const std::string mark = markOf(sample.encoding);
    const bool hasShifts = btk_encoding_row(sample.encoding)->is_stateful;
    for (const bool hasMark : {false, true}) {
      if (hasMark && mark.empty()) continue;
      // With a mark, the encoding isn't given, so reading must find it from the mark and leave the
      // mark out of the text.
      const int32_t given = hasMark ? int32_t{ENC_T_UNKNOWN} : sample.encoding;
      folder.write("text.txt", (hasMark ? mark : "") + bytes);
      for (const int32_t room : kRooms) {
        SCOPED_TRACE(room);
        ASSERT_TRUE(blocksOf(open("r", given).get(), room) == text);
        const pfaOwner file = open("r", given);
        ASSERT_TRUE(linesOf(file.get(), room, hasShifts) == text);
        EXPECT_EQ(pfa_get_encode(file.get()), sample.encoding);
        // The file is at its end here. Reading it again must give the same text, again without the
        // mark.
        ASSERT_EQ(pfa_rewind(file.get()), 0);
        ASSERT_TRUE(blocksOf(file.get(), 1024) == text);
      }
    }
  }
}

// Hands over the bytes in two parts, cut at every possible place. Stateful encodings are left out
// because encoded() adds a return to ASCII, so the length of a beginning wouldn't be its position.
TEST_F(Encoding, KnowsWhereEachCharacterLies) {
  for (const Sample& sample : kSamples) {
    if (btk_encoding_row(sample.encoding)->is_stateful) continue;
    SCOPED_TRACE(sample.iconvName);
    const std::string text = std::string(sample.letters) + "\n" + sample.letters;
    const std::string bytes = encoded(sample.iconvName, text);
    for (size_t cut = 0; cut <= bytes.size(); cut++) {
      pfaTranscoder transcoder(sample.encoding, '?');
      transcoder.restart(100);
      transcoder.take(bytes.substr(0, cut), false);
      for (std::string before; before.size() < text.size(); before += transcoder.giveCharacter()) {
        const auto expected = static_cast<int64_t>(100 + encoded(sample.iconvName, before).size());
        ASSERT_EQ(transcoder.position(), expected) << cut;
        // If the cut is after the first byte of "é" in "aé" as UTF-8, the position after "a" must
        // be 101 both before and after the rest arrives.
        if (transcoder.isEmpty()) transcoder.take(bytes.substr(cut), true);
        ASSERT_EQ(transcoder.position(), expected) << cut;
      }
    }
  }
}

// This happens when two processes begin a log file.
TEST_F(Encoding, TwoWhoAppendToANewFileWriteOneMark) {
  for (const char* mode : {"a", "a+"}) {
    SCOPED_TRACE(mode);
    // The previous mode's file would otherwise still be there, and the file must be new.
    unlink((folder.path + "text.txt").c_str());
    const pfaOwner first = open(mode, ENC_UTF8);
    // Both are open before either writes, so neither finds a mark in the file when it is opened.
    const pfaOwner second = open(mode, ENC_UTF8);
    EXPECT_EQ(pfa_fputs(first.get(), "one\n"), 0);
    EXPECT_EQ(pfa_fputs(second.get(), "two\n"), 0);
    EXPECT_EQ(pfa_close(first.get()), 0);
    EXPECT_EQ(pfa_close(second.get()), 0);
    EXPECT_EQ(folder.read("text.txt"), markOf(ENC_UTF8) + "one\ntwo\n");
  }
}

TEST_F(Encoding, WritesInPiecesOfAnySize) {
  for (const Sample& sample : kSamples) {
    SCOPED_TRACE(sample.iconvName);
    const std::string text = textOf(sample.letters);
    const std::string bytes = markOf(sample.encoding) + encoded(sample.iconvName, text);
    // Pieces are counted in bytes of UTF-8, so small ones split characters between calls. The
    // largest takes the whole text at once.
    for (const int32_t piece : {1, 2, 3, 7, 5000, 1 << 20}) {
      // Released from its owner because pfa_dispose below ends the file's use and its status is
      // checked.
      pfa* file = open("w", sample.encoding).release();
      for (size_t at = 0; at < text.size(); at += piece) {
        const auto count = static_cast<int32_t>(std::min<size_t>(piece, text.size() - at));
        ASSERT_EQ(pfa_write_file(file, count, text.data() + at), 0);
      }
      ASSERT_EQ(pfa_dispose(&file), 0);
      // Compared only after disposal: the text ends in letters, so encodings with shift sequences
      // must also have written their return to ASCII.
      ASSERT_TRUE(folder.read("text.txt") == bytes) << piece;
    }
  }
}
