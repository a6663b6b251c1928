/*
 * Tests reading, writing, positions, encodings and versions, mostly with real files in a temporary
 * folder. The fixture opens files or makes records for names in `folder`, restOf and lineOf read
 * through the public functions, and many results are compared with the bytes that `folder` reads
 * back from the disk. Owners close their file when they let go of it, which some tests need before
 * they look at the disk. A few tests replace state shared by the process, such as the standard
 * input or the listeners, and put it back at the end.
 */
#include "toolkit/files/stream.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <random>
#include <set>
#include <string>

#include "platform/plat/test_folder.h"
#include "platform/win/crt.h"
#include "toolkit/files/host.h"
#include "toolkit/files/listing.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/test_location.h"
#include "toolkit/files/test_reports.h"
#include "toolkit/runtime/streams.h"
#include "toolkit/text/languages.h"
#include "toolkit/unicode/encodings.h"

namespace {

using namespace std::string_literals;

// These 3 bytes are why marked UTF-8 text starts at position 3 below.
const std::string kMark = "\xEF\xBB\xBF";

class Stream : public testing::Test {
 protected:
  pfaOwner open(const std::string& name, const char* mode, int32_t choice = PFA_AS_NAMED) {
    return pfaOwner(pfa_fopen_name((folder.path + name).c_str(), mode, choice));
  }
  pfaOwner named(const std::string& name) {
    return pfaOwner(pfa_alloc_parsed((folder.path + name).c_str()));
  }

  const TestFolder folder;
};

// Reads pieces of 100 bytes, so longer texts take several calls. A failure ends the loop just like
// the end of the file, so an empty result can mean either.
std::string restOf(pfa* file) {
  std::string text;
  char piece[100];
  int32_t got = 0;
  while (pfa_read_file(file, sizeof piece, &got, piece) == 0) text.append(piece, got);
  return text;
}

// `room` is the full size of the buffer, without space for a terminating zero. The result is cut
// to the length reported, so zeros within a line are kept, and both the end and a failure give
// "none".
std::string lineOf(pfa* file, int32_t room = 100) {
  std::string line(room, '#');
  int32_t got = 0;
  if (pfa_read_line(file, room, &got, line.data()) != 0) return "none";
  return line.substr(0, got);
}

}  // namespace

// ---- Which encoding

TEST_F(Stream, FindsTheEncodingOfTextWithoutAMark) {
  // Old German files are usually in ISO 8859-1.
  ASSERT_EQ(btk_language_switch_by_word("german"), 0);
  // 5000 letters that fit both encodings come before the first telling character, so the choice
  // can't be made from the beginning. The 4095 letters put the two bytes of ß on both sides of
  // offset 4096.
  std::string late(5000, 'a'), lateUmlauts = late, acrossBlocks(4095, 'a');
  late += "Maß";
  lateUmlauts += "Ma\xDF";
  acrossBlocks += "ß";
  // 0xDF begins a character of two bytes in UTF-8. A line feed after it rules UTF-8 out, while at
  // the end of the file the second byte might merely be absent, so both cases are needed.
  const struct {
    const char* name;
    std::string bytes, text;
  } cases[] = {
      {"nothing", "", ""},
      {"ASCII", "abc\n", "abc\n"},
      {"UTF-8", "Maß", "Maß"},
      {"the language's", "Ma\xDF\n", "Maß\n"},
      {"cut at its end", "Ma\xDF", "Maß"},
      {"late UTF-8", late, late},
      {"late umlauts", lateUmlauts, late},
      {"UTF-8 across two blocks", acrossBlocks, acrossBlocks},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    folder.write("text", c.bytes);
    EXPECT_EQ(restOf(open("text", "r").get()), c.text);
    EXPECT_EQ(restOf(open("text", "rb").get()), c.bytes);
  }
}

// Appending has to look at the existing bytes first. An empty file gets a mark, but UTF-8 or ISO
// 8859-1 text that has none stays without one.
TEST_F(Stream, GoesOnInTheEncodingOfTheFile) {
  ASSERT_EQ(btk_language_switch_by_word("german"), 0);
  const struct {
    const char* name;
    std::string before, after;
  } cases[] = {
      {"nothing", "", kMark + "ß"},
      {"a mark",
       "\xFF\xFE"
       "a\0"s,
       "\xFF\xFE"
       "a\0\xDF\0"s},
      {"UTF-8", "é", "éß"},
      {"the language's", "\xE9", "\xE9\xDF"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    folder.write("text", c.before);
    EXPECT_EQ(pfa_fputs(open("text", "a").get(), "ß"), 0);
    EXPECT_EQ(folder.read("text"), c.after);
  }
  EXPECT_EQ(pfa_fputs(open("new", "a").get(), "ß"), 0);
  EXPECT_EQ(folder.read("new"), kMark + "ß");

  // The file is empty at the first read and is filled afterwards from outside the stream. After
  // the rewind the stream must examine the beginning again and find the UTF-16 mark.
  folder.write("log", "");
  const pfaOwner log = open("log", "r");
  EXPECT_EQ(lineOf(log.get()), "none");
  folder.write("log",
               "\xFF\xFE"
               "a\0\n\0"s);
  EXPECT_EQ(pfa_rewind(log.get()), 0);
  EXPECT_EQ(lineOf(log.get()), "a\n");

  folder.write("text",
               "\xFF\xFE"
               "a\0b\0c\0"s);
  pfaOwner file = open("text", "r+");
  // Reading one character may take the whole file into the transcoder, yet the position is 4: the
  // mark and `a` have 2 bytes each. The write replaces `b` there, and reading goes on with `c`.
  EXPECT_EQ(lineOf(file.get(), 1), "a");
  EXPECT_EQ(pfa_fputs(file.get(), "ß"), 0);  // written at the position where reading stopped
  EXPECT_EQ(restOf(file.get()), "c");
  EXPECT_EQ(pfa_rewind(file.get()), 0);
  EXPECT_EQ(restOf(file.get()), "aßc");

  folder.write("text", "\xE9\xE9");
  file = open("text", "r+");
  // With this encoding ß is the single byte 0xDF and replaces the first of the two bytes, which
  // leaves one é.
  EXPECT_EQ(pfa_put_encode(file.get(), BTK_ENC_LATIN1), 0);  // before anything is read
  EXPECT_EQ(pfa_fputs(file.get(), "ß"), 0);
  EXPECT_EQ(restOf(file.get()), "é");
}

TEST_F(Stream, TextBeginsWithItsMarkHoweverItIsOpened) {
  pfaOwner file = open("text", "w+");
  EXPECT_EQ(pfa_put_encode(file.get(), ENC_UTF16_LE), 0);
  // A read of the empty file comes before the first write and must not stop the mark from being
  // written.
  EXPECT_EQ(restOf(file.get()), "");
  EXPECT_EQ(pfa_fputs(file.get(), "ab"), 0);
  EXPECT_EQ(pfa_close(file.get()), 0);
  const std::string written =
      "\xFF\xFE"
      "a\0b\0"s;
  EXPECT_EQ(folder.read("text"), written);

  file = named("text");
  // Opening with OPEN_WRITE keeps the old contents. The first text goes behind the mark, so `A`
  // replaces `a` and "Ab" is left.
  ASSERT_EQ(pfa_open(file.get(), PFA_AS_NAMED, win::OPEN_WRITE, 0), 0);
  EXPECT_EQ(pfa_fputs(file.get(), "A"), 0);
  EXPECT_EQ(pfa_close(file.get()), 0);
  EXPECT_EQ(restOf(open("text", "r").get()), "Ab");
}

// A listener may name another file to open in place of the one that is meant.
TEST_F(Stream, GoesOnInTheFileThatAListenerNames) {
  static std::string other;
  other = folder.write("other", "\xFF\xFE\x61\0"s);
  using Listener = int32_t(int32_t, void*, pfa*, const char*, pfa**);
  const auto listen = [](Listener* listener) {
    zem_notification_add(pfa_notification_key(), PFA_OPENS_FILE,
                         reinterpret_cast<btkFunction*>(listener), nullptr, nullptr);
  };
  const auto forget = [](Listener* listener) {
    zem_notification_remove_func(pfa_notification_key(), PFA_OPENS_FILE,
                                 reinterpret_cast<btkFunction*>(listener));
  };
  Listener* const offer = [](int32_t, void*, pfa* file, const char*, pfa** instead) {
    if (pfaPartView(file, PFA_PART_NAME) == u"wanted") *instead = pfa_alloc_parsed(other.c_str());
    return int32_t{PFA_E_NO_ERROR};
  };
  Listener* const refuse = [](int32_t, void*, pfa*, const char*, pfa**) {
    return int32_t{PFA_E_NO_ACCESS};
  };
  listen(offer);
  EXPECT_EQ(pfa_fputs(open("wanted", "a").get(), "b"), 0);
  EXPECT_EQ(folder.read("other"), "\xFF\xFE\x61\0\x62\0"s);
  listen(refuse);  // the file that was offered before is freed
  EXPECT_FALSE(open("wanted", "a"));
  forget(refuse);
  forget(offer);
}

// An encrypted file can't be read as text, since its plain text has no known encoding.
TEST_F(Stream, EncipheredFilesHaveNoText) {
  const std::string bytes =
      "\x1D\x9F\xA5\xA6"
      "abcd";
  folder.write("text", bytes);
  const pfaOwner reader = open("text", "r");
  EXPECT_EQ(lineOf(reader.get()), "none");
  EXPECT_EQ(lineOf(reader.get()), "none");
  // Appending is refused on opening, but "r+" opens and fails with the first write. In both cases
  // the file's bytes stay as they were.
  EXPECT_FALSE(open("text", "a"));
  EXPECT_EQ(pfa_fputs(open("text", "r+").get(), "x"), PFA_E_NOT_ALLOWED);
  EXPECT_EQ(folder.read("text"), bytes);
}

TEST_F(Stream, AnEncodingIsSettledByTheFirstText) {
  pfaOwner file = open("text", "w");
  EXPECT_EQ(pfa_put_encode(file.get(), 999), PFA_E_INVALID_INPUT);
  EXPECT_EQ(pfa_put_encode(file.get(), BTK_ENC_LATIN1), 0);
  EXPECT_EQ(pfa_put_ool_handling(file.get(), '?'), 0);
  // 日 doesn't exist in ISO 8859-1 and becomes the chosen `?`, while é becomes 0xE9. This first
  // text also fixes the encoding and the replacement, so the changes below must fail.
  EXPECT_EQ(pfa_fputs(file.get(), "é日\n"), 0);
  EXPECT_TRUE(pfa_is_text_stream(file.get()));
  EXPECT_TRUE(pfa_is_text_stream(named("closed").get()));
  EXPECT_FALSE(pfa_is_text_stream(open("raw", "wb").get()));
  const auto change = [&] {
    EXPECT_EQ(pfa_put_encode(file.get(), ENC_UTF16_LE), PFA_E_NOT_ALLOWED);
    EXPECT_EQ(pfa_put_ool_handling(file.get(), '!'), PFA_E_NOT_ALLOWED);
  };
  EXPECT_EQ(reportsOf(change),
            "pfa_put_encode:  can't change encoding in mid-stream\n"
            "pfa_put_ool_handling:  can't change handling in mid-stream\n");
  // Disposes of the record and so closes the file, which writes out what was buffered before the
  // folder reads it.
  file = nullptr;
  EXPECT_EQ(folder.read("text"), "\xE9?\n");

  pfa* closed = named("closed").release();
  EXPECT_EQ(pfa_put_ool_handling(closed, '?'), 0);
  // Drops the stream that was made for a closed file, and so do the next lines.
  EXPECT_EQ(pfa_recycle_zem_file(&closed), 0);
  EXPECT_EQ(pfa_put_ool_handling(closed, '?'), 0);
  EXPECT_EQ(pfa_copy_record(named("other").get(), closed), 0);
  EXPECT_EQ(pfa_put_ool_handling(closed, '?'), 0);
  EXPECT_EQ(pfa_dispose(&closed), 0);

  folder.write("text", "a\0\n\0b\0"s);
  file = open("text", "r");
  EXPECT_EQ(pfa_put_encode(file.get(), ENC_UTF16_LE), 0);
  EXPECT_EQ(lineOf(file.get()), "a\n");
  // Switching to raw bytes is allowed in mid-stream, unlike the change above. Reading goes on
  // behind the 4 bytes of the first line, even if the transcoder has read further.
  EXPECT_EQ(pfa_put_encode(file.get(), ENC_T_RAW), 0);
  EXPECT_EQ(restOf(file.get()), "b\0"s);
}

// ---- Pieces

TEST_F(Stream, LinesHaveAnyBytesAndWholeCharacters) {
  folder.write("text", "a\0b\r\n日本語\n"s);
  for (const char* mode : {"r", "rb"}) {
    const pfaOwner file = open("text", mode);
    EXPECT_EQ(lineOf(file.get()), "a\0b\r\n"s);
    // 8 bytes hold two characters of 3 bytes and 2 bytes of the third, which are kept back. The
    // first line has 5 bytes, so the position is 5 + 6 = 11.
    EXPECT_EQ(lineOf(file.get(), 8), "日本");
    int64_t position = 0;
    EXPECT_EQ(pfa_get_file_position(file.get(), &position), 0);
    EXPECT_EQ(position, 11);
    // Even the first character is longer than two bytes.
    EXPECT_EQ(lineOf(file.get(), 2), "\xE8\xAA");
    EXPECT_EQ(lineOf(file.get(), 2), "\x9E\n");
    EXPECT_EQ(lineOf(file.get()), "none");
  }
}

TEST_F(Stream, BytesComeBack) {
  folder.write("text",
               "\xFF\xFE"
               "a\0\n\0b\0"s);
  const pfaOwner file = open("text", "r");
  EXPECT_EQ(pfa_fgetc(file.get()), 'a');
  // The byte equals the last one given, so the position goes back from 4 to 2, just behind the
  // mark.
  EXPECT_EQ(pfa_ungetc('a', file.get()), 0);
  int64_t position = 0;
  EXPECT_EQ(pfa_get_file_position(file.get(), &position), 0);
  EXPECT_EQ(position, 2);
  EXPECT_EQ(lineOf(file.get()), "a\n");
  EXPECT_EQ(pfa_ungetc('x', file.get()), 0);
  EXPECT_EQ(restOf(file.get()), "xb");
  EXPECT_EQ(pfa_fgetc(file.get()), -1);

  folder.write("end",
               "\xFF\xFE"
               "a\0b\0"s);
  const pfaOwner end = open("end", "r+");
  EXPECT_EQ(restOf(end.get()), "ab");
  EXPECT_EQ(pfa_fgetc(end.get()), -1);
  // Putting back `b` moves the position before it, so the write replaces `b` rather than
  // appending.
  EXPECT_EQ(pfa_ungetc('b', end.get()), 0);
  EXPECT_EQ(pfa_fputs(end.get(), "X"), 0);
  EXPECT_EQ(pfa_close(end.get()), 0);
  EXPECT_EQ(folder.read("end"),
            "\xFF\xFE"
            "a\0X\0"s);

  folder.write("bytes", "\xFF");
  const pfaOwner bytes = open("bytes", "rb");
  // 0xFF must come out as 255 and stay distinct from the -1 at the end. Putting back -1 is refused
  // and leaves the stream at its end.
  EXPECT_EQ(pfa_fgetc(bytes.get()), 0xFF);
  EXPECT_EQ(pfa_fgetc(bytes.get()), -1);
  EXPECT_NE(pfa_ungetc(-1, bytes.get()), 0);
  EXPECT_EQ(pfa_fgetc(bytes.get()), -1);
}

TEST_F(Stream, PositionsCountTheFilesBytes) {
  folder.write("text", kMark + "0123456789");
  const pfaOwner file = open("text", "r");
  int64_t position = 0;
  EXPECT_EQ(lineOf(file.get(), 2), "01");
  EXPECT_EQ(pfa_set_file_position(file.get(), 0), 0);
  EXPECT_EQ(pfa_get_file_position(file.get(), &position), 0);
  EXPECT_EQ(position, 3);
  char bytes[3] = {};
  // Position 6 counts the 3 bytes of the mark, so it points at the digit 3. From 12 only one of
  // the 13 bytes is left, and a request for 2 fails.
  EXPECT_EQ(pfa_fseek(file.get(), bytes, 0, 6, 2), 0);
  EXPECT_STREQ(bytes, "34");
  EXPECT_EQ(pfa_fseek(file.get(), bytes, 0, 12, 2), PFA_E_ERROR);
  EXPECT_EQ(pfa_unwind(file.get()), 0);
  EXPECT_EQ(pfa_get_file_position(file.get(), &position), 0);
  EXPECT_EQ(position, 13);
  EXPECT_EQ(pfa_set_file_position(file.get(), -1), PFA_E_INVALID_INPUT);

  int32_t small = 0;
  EXPECT_EQ(pfa_set_file_position(file.get(), 3000000000), 0);
  EXPECT_EQ(pfa_get_file_position_long(file.get(), &small), PFA_E_NO_SPACE);
  // The call returns the previous mode, which the last line puts back because the setting isn't
  // tied to this file.
  const int32_t mode = pfa_set_limit_filesize_mode(4);
  EXPECT_EQ(pfa_get_file_position(file.get(), &position), PFA_E_NOT_ALLOWED);
  EXPECT_EQ(position, 3000000000 - (int64_t{1} << 32));
  EXPECT_EQ(pfa_set_file_position(file.get(), 3000000000), PFA_E_NOT_ALLOWED);
  pfa_set_limit_filesize_mode(mode);
}

// Random operations have the same effect on a file as on a text in memory.
TEST_F(Stream, WorksLikeATextInMemory) {
  // `mark` is the length of the byte order mark and `unit` the number of bytes of a character
  // here. In UTF-16 the character with index 5 is at 2 + 5 * 2 = 12.
  const struct {
    int32_t encoding, mark, unit;
  } cases[] = {{ENC_T_RAW, 0, 1}, {ENC_UTF8, 3, 1}, {ENC_UTF16_BE, 2, 2}, {BTK_ENC_LATIN1, 0, 1}};
  std::mt19937 random(7);
  const auto below = [&random](int32_t limit) { return static_cast<int32_t>(random() % limit); };
  for (int round = 0; round < 40; round++) {
    const auto& c = cases[round % 4];
    SCOPED_TRACE(c.encoding);
    const pfaOwner file = open("text", "w+");
    ASSERT_EQ(pfa_put_encode(file.get(), c.encoding), 0);
    std::string text = "begin\n";
    // `text` is what the file should contain and `at` the index where its position should be. The
    // branches below have to keep both in step with the file.
    size_t at = text.size();
    ASSERT_EQ(pfa_fputs(file.get(), text.c_str()), 0);
    for (int step = 0; step < 300; step++) {
      const int32_t operation = below(8), count = 1 + below(step % 10 == 0 ? 9000 : 20);
      SCOPED_TRACE(std::to_string(step) + ": " + std::to_string(operation));
      std::string piece(count, 0);
      int32_t got = 0;
      int64_t position = 0;
      if (operation < 2) {
        const bool isLine = operation == 1;
        const int32_t status = isLine ? pfa_read_line(file.get(), count, &got, piece.data())
                                      : pfa_read_file(file.get(), count, &got, piece.data());
        // Without another line feed, find() returns npos and adding 1 makes it 0, which stands for
        // no line end. From index 2 of "begin\n" the line end is 6, so up to 4 characters are
        // expected.
        const size_t lineEnd = isLine ? text.find('\n', at) + 1 : 0;
        const std::string expected =
            text.substr(at, std::min<size_t>(count, lineEnd ? lineEnd - at : text.size()));
        ASSERT_EQ(status, expected.empty() ? PFA_E_QUIT : PFA_E_NO_ERROR);
        ASSERT_TRUE(piece.substr(0, got) == expected);
        at += got;
      } else if (operation < 4) {
        // These ASCII characters exist in all four encodings and take one unit each, as the
        // position arithmetic requires.
        for (char& letter : piece) letter = "abc\n"[below(4)];
        ASSERT_EQ(count == 1 ? pfa_fputc(piece[0], file.get())
                             : pfa_write_file(file.get(), count, piece.data()),
                  0);
        // replace() limits the count to what is left of the text, so writing across the end
        // lengthens it as in a file.
        text.replace(at, count, piece);
        at += count;
      } else if (operation == 4) {
        // The text starts with 6 characters and never shrinks, so the limit isn't 0. The result
        // lies before the end; the end itself is reached by the last branch.
        at = below(static_cast<int32_t>(text.size()));
        ASSERT_EQ(pfa_set_file_position(file.get(), c.mark + static_cast<int64_t>(at) * c.unit), 0);
      } else if (operation == 5) {
        ASSERT_EQ(pfa_get_file_position(file.get(), &position), 0);
        ASSERT_EQ(position, c.mark + static_cast<int64_t>(at) * c.unit);
      } else if (operation == 6) {
        const int32_t next = pfa_fgetc(file.get());
        ASSERT_EQ(next, at < text.size() ? text[at] : -1);
        if (next >= 0 && below(2) == 0) {
          ASSERT_EQ(pfa_ungetc(next, file.get()), 0);
        } else if (next >= 0) {
          at++;
        }
      } else {
        const bool isRewound = below(2) == 0;
        ASSERT_EQ(isRewound ? pfa_rewind(file.get()) : pfa_unwind(file.get()), 0);
        at = isRewound ? 0 : text.size();
      }
    }
    ASSERT_EQ(pfa_rewind(file.get()), 0);
    ASSERT_TRUE(restOf(file.get()) == text);
  }
}

// A terminal delivers single lines, and its position can't be changed.
TEST_F(Stream, StandardStreamsDontWaitForMore) {
  ASSERT_EQ(btk_language_switch_by_word("german"), 0);
  for (const std::string line : {"aß\n", "a\xDF\n"}) {
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    FILE* const input = fdopen(ends[0], "r");
    btk_stdin_set(input);
    ASSERT_EQ(write(ends[1], line.data(), line.size()), static_cast<ssize_t>(line.size()));
    pfa* const file = pfa_stdin();
    ASSERT_TRUE(file);
    EXPECT_EQ(lineOf(file, 2), "a");  // the next character needs two bytes
    // The writing end of the pipe is still open, so waiting for a full block would hang the test
    // here.
    EXPECT_EQ(lineOf(file), "ß\n");
    ASSERT_EQ(write(ends[1], "b\n", 2), 2);
    EXPECT_EQ(lineOf(file), "b\n");
    close(ends[1]);
    EXPECT_EQ(lineOf(file), "none");
    EXPECT_EQ(pfa_close(file), 0);  // the next call opens it again
    // The standard input is set back before `input` is closed, so that it doesn't refer to a
    // closed stream.
    btk_stdin_set(stdin);
    fclose(input);
  }
}

TEST_F(Stream, ABytePutBackBeforeTheFirstReadIsKept) {
  int ends[2];
  ASSERT_EQ(pipe(ends), 0);
  FILE* const input = fdopen(ends[0], "r");
  btk_stdin_set(input);
  ASSERT_EQ(write(ends[1], "b\n", 2), 2);
  pfa* const file = pfa_stdin();
  ASSERT_TRUE(file);
  // pfa_ungetc doesn't settle the stream itself, so the following read does that and must still
  // deliver this byte before the `b` from the pipe.
  EXPECT_EQ(pfa_ungetc('a', file), 0);
  EXPECT_EQ(lineOf(file), "ab\n");
  EXPECT_EQ(pfa_close(file), 0);
  btk_stdin_set(stdin);
  fclose(input);
  close(ends[1]);
}

// ---- Failures

TEST_F(Stream, ACutFileIsNoSuccess) {
  const std::string text(100000, 'a');
  const auto write = [&](pfa* file) {
    return pfa_write_file(file, static_cast<int32_t>(text.size()), text.data());
  };
  for (const int32_t encoding : {int32_t{ENC_UTF8}, int32_t{ENC_UTF16_LE}}) {
    // The text has 100000 characters, so even 99999 bytes don't hold it, and the failure can
    // strike in different calls. Results before the close are ignored on purpose: whichever call
    // fails, pfa_close must report it and still leave the record closed.
    for (const int32_t size : {0, 5000, 99999}) {
      SCOPED_TRACE(size);
      const FullDisk disk(size);
      pfaOwner file = open("text", "w");
      ASSERT_EQ(pfa_put_encode(file.get(), encoding), 0);
      static_cast<void>(write(file.get()));
      static_cast<void>(pfa_flush(file.get()));
      static_cast<void>(pfa_rewind(file.get()));
      EXPECT_NE(pfa_close(file.get()), 0);
      EXPECT_FALSE(pfa_is_open(file.get()));
    }
  }
  const FullDisk disk(5);
  const pfaOwner file = open("text", "wb");
  EXPECT_EQ(pfa_fputs(file.get(), "more than that"), 0);  // goes into the buffer, so it succeeds
  EXPECT_NE(pfa_close(file.get()), 0);
}

TEST_F(Stream, AFailedReadIsNoEnd) {
  TestLocation location;
  const pfaOwner file(pfa_alloc_parsed(("test:C:" + folder.write("text", "abc")).c_str()));
  ASSERT_EQ(pfa_fopen_a(file.get(), PFA_AS_NAMED, "rb"), 0);
  location.answer(PfaReadFile, PFA_E_NET_TROUBLE);
  char byte;
  int32_t got;
  // A failure of the location must come through as such and not as PFA_E_QUIT, which a caller
  // would take for the end.
  EXPECT_EQ(pfa_read_file(file.get(), 1, &got, &byte), PFA_E_NET_TROUBLE);
  location.answer(PfaCloseFile, PFA_E_ERROR);
  EXPECT_EQ(pfa_close(file.get()), PFA_E_ERROR);
  EXPECT_FALSE(pfa_is_open(file.get()));
  location.work(PfaCloseFile);
}

// ---- Versions

TEST_F(Stream, EveryNextVersionIsAFileOfItsOwn) {
  constexpr int kProcesses = 8, kVersions = 25;
  for (int process = 0; process < kProcesses; process++) {
    // The parent goes on to start the next child, and each child saves its 25 versions while the
    // others do the same.
    if (fork() != 0) continue;
    bool isSaved = true;
    for (int i = 0; i < kVersions; i++) {
      pfa* file = pfa_fopen_name((folder.path + "bolt.prt").c_str(), "wb", PFA_NEXT);
      isSaved =
          isSaved && file && pfa_printf(file, "%d %d", process, i) == 0 && pfa_dispose(&file) == 0;
    }
    // _exit leaves without running destructors, so the child neither goes on with the remaining
    // tests nor destroys the fixture.
    _exit(isSaved ? 0 : 1);
  }
  for (int process = 0; process < kProcesses; process++) {
    int status = -1;
    wait(&status);
    EXPECT_EQ(status, 0);
  }
  std::set<std::string> contents;
  for (int version = 1; version <= kProcesses * kVersions; version++) {
    // The 8 children write 25 distinct texts each. Two children that got the same number would
    // write to the same file, and a text would be lost from the 200.
    contents.insert(folder.read("bolt.prt." + std::to_string(version)));
  }
  EXPECT_EQ(contents.size(), kProcesses * kVersions);
}

TEST_F(Stream, OpensTheVersionThatIsMeant) {
  for (const char* name : {"a.prt", "b.prt.1", "b.prt.2", "c.prt.3"}) folder.write(name, name);
  // The rows build on each other: "d.prt" isn't found until the append creates version 1, and
  // "c.prt" goes from 3 to 4 in the last row. `version` is what the record must hold afterwards,
  // also after a failure.
  const struct {
    const char* name;
    const char* mode;
    int32_t choice, status;
    int16_t version;
  } cases[] = {
      {"a.prt.1", "rb", PFA_AS_NAMED, 0, 0},  // opens the file without a number
      {"b.prt", "rb", PFA_NEWEST, 0, 2},
      {"b.prt.1", "rb", PFA_AS_NAMED, 0, 1},
      {"c.prt.1", "rb", PFA_AS_NAMED, PFA_E_ERROR, 1},
      {"c.prt", "rb", PFA_NEXT, PFA_E_CANT_OPEN, 0},
      {"d.prt", "rb", PFA_NEWEST, PFA_E_NOT_FOUND, 0},
      {"d.prt", "ab", PFA_NEWEST, 0, 1},
      {"c.prt", "wb", PFA_NEXT, 0, 4},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const pfaOwner file = named(c.name);
    EXPECT_EQ(pfa_fopen_a(file.get(), c.choice, c.mode), c.status);
    EXPECT_EQ(file->version, c.version);
  }
  pfaOwner file = open("c.prt", "rb", PFA_AUTOMATIC);
  EXPECT_EQ(file->version, 4);
  file = open("c.prt", "wb", PFA_AUTOMATIC);
  EXPECT_EQ(file->version, 5);
  // The record is open already.
  EXPECT_EQ(pfa_fopen_a(file.get(), PFA_AS_NAMED, "rb"), PFA_E_CANT_OPEN);
}

// New models get names in lower case, but an existing file keeps its name.
TEST_F(Stream, OpensTheNameAsSpeltFirst) {
  folder.write("Bolt.PRT", "upper");
  folder.write("bolt.prt", "lower");
  folder.write("Nut.PRT", "nut");
  const auto read = [&](const char* name) {
    const pfaOwner file = named(name);
    return pfa_fopen_a(file.get(), PFA_AS_NAMED, "rb") == 0 ? restOf(file.get()) : "none";
  };
  // An exact spelling comes first; a name without one, like "nut.prt", finds the file in another
  // case.
  EXPECT_EQ(read("Bolt.PRT"), "upper");
  EXPECT_EQ(read("bolt.prt"), "lower");
  EXPECT_EQ(read("nut.prt"), "nut");
  for (const char* name : {"Bolt.PRT", "nut.prt", "New.PRT"}) {
    const pfaOwner file = named(name);
    ASSERT_EQ(pfa_fopen_a(file.get(), PFA_AS_NAMED, "ab"), 0);
    EXPECT_EQ(pfa_fputs(file.get(), "!"), 0);
  }
  EXPECT_EQ(folder.read("Bolt.PRT") + folder.read("Nut.PRT") + folder.read("new.prt"),
            "upper!nut!!");

  const pfaOwner emptied = named("NUT.prt");  // emptying a file never replaces one in another case
  ASSERT_EQ(pfa_fopen_a(emptied.get(), PFA_AS_NAMED, "wb"), 0);
  EXPECT_EQ(pfa_fputs(emptied.get(), "new"), 0);
  EXPECT_EQ(pfa_close(emptied.get()), 0);
  EXPECT_EQ(folder.read("Nut.PRT") + folder.read("nut.prt"), "nut!new");
}

TEST_F(Stream, OpensByFlags) {
  const pfaOwner file = named("text");
  EXPECT_EQ(pfa_open(file.get(), PFA_AS_NAMED, win::OPEN_READ, 0), PFA_E_ERROR);
  const int32_t flags = pfa_binary_open_flags(win::OPEN_CREATE | win::OPEN_WRITE);
  ASSERT_EQ(pfa_open(file.get(), PFA_AS_NAMED, flags, 0600), 0);
  EXPECT_EQ(pfa_fputs(file.get(), "abc"), 0);
  EXPECT_EQ(pfa_close(file.get()), 0);
  ASSERT_EQ(pfa_open(file.get(), PFA_AS_NAMED, win::OPEN_BOTH, 0), 0);
  EXPECT_EQ(lineOf(file.get(), 1), "a");
  // The two bytes of ß replace `b` and `c`, since OPEN_BOTH without further flags doesn't empty
  // the file.
  EXPECT_EQ(pfa_fputs(file.get(), "ß"), 0);
  EXPECT_EQ(pfa_close(file.get()), 0);
  EXPECT_EQ(folder.read("text"), "aß");

  for (const int32_t kind : {0, int32_t{win::OPEN_BINARY}}) {
    folder.write("text", "a\nb\n");
    const int32_t appends = win::OPEN_BOTH | win::OPEN_APPEND | kind;
    ASSERT_EQ(pfa_open(file.get(), PFA_AS_NAMED, appends, 0), PFA_E_NO_ERROR);
    EXPECT_EQ(lineOf(file.get()), "a\n");
    EXPECT_EQ(lineOf(file.get()), "b\n");
    // Appending ignores the position, so the text goes to the end even after a rewind.
    EXPECT_EQ(pfa_rewind(file.get()), 0);
    EXPECT_EQ(pfa_fputs(file.get(), "c\n"), 0);
    EXPECT_EQ(folder.read("text"), "a\nb\nc\n");  // visible before the file is closed
    EXPECT_EQ(pfa_close(file.get()), 0);
  }

  const char* const modes[][2] = {{"r+", "rb+"}, {"rt", "rt"}, {"wb", "wb"}, {"a", "ab"}};
  for (const auto& [mode, binary] : modes) EXPECT_STREQ(pfa_binary_mode(mode), binary);
}

TEST_F(Stream, StandardStreamsHaveOneDirection) {
  const struct {
    const char *name, *mode;
    int32_t status;
  } cases[] = {{"stdio://in", "r", 0},
               {"stdio://in", "w", PFA_E_CANT_OPEN},
               {"stdio://out", "r", PFA_E_CANT_OPEN},
               {"stdio://err", "w", 0}};
  for (const auto& c : cases) {
    const pfaOwner file(pfa_alloc_parsed(c.name));
    ASSERT_TRUE(file) << c.name;
    EXPECT_EQ(pfa_fopen_a(file.get(), PFA_AS_NAMED, c.mode), c.status) << c.name;
    // Access 4 for reading and 2 for writing must be granted exactly when the stream opens in that
    // direction.
    EXPECT_EQ(pfa_access(file.get(), *c.mode == 'r' ? 4 : 2) != 0, c.status == 0) << c.name;
  }
  testing::internal::CaptureStdout();
  EXPECT_EQ(pfa_printf(pfa_stdout(), "%d ß\n", 7), 0);
  EXPECT_EQ(pfa_flush(pfa_stdout()), 0);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "7 ß\n");  // without a byte order mark
}

TEST_F(Stream, FoldersAreReadAgain) {
  folder.write("a", "");
  folder.write("b", "");
  const pfaOwner dir(pfa_alloc_dir(folder.path.c_str()));
  EXPECT_EQ(pfa_rewind_dir(dir.get()), PFA_E_INACTIVE);
  ASSERT_EQ(pfa_open_dir(dir.get()), 0);
  // The second pass shows that rewinding starts the entries again. The count of 2 also proves that
  // the folder itself and its parent aren't listed.
  for (int time = 0; time < 2; time++) {
    int entries = 0;
    for (pfaScratch entry; pfa_read_dir_entry(dir.get(), &entry) == 0;) entries++;
    EXPECT_EQ(entries, 2);
    EXPECT_EQ(pfa_rewind_dir(dir.get()), 0);
  }
}

TEST_F(Stream, CountsOpenFilesWhileSomebodyWantsThat) {
  const std::string name = folder.write("a", "");
  EXPECT_EQ(_pfa_open_tracker(nullptr, false), 0);
  const std::string reports = reportsOf([&] {
    // The result is 1 if the call starts the counting and 0 if it was running already.
    EXPECT_EQ(_pfa_open_tracker(nullptr, true), 1);
    EXPECT_EQ(_pfa_open_tracker(nullptr, true), 0);
    const pfaOwner a = open("a", "r"), b = open("a", "r");
    EXPECT_EQ(pfa_close(b.get()), 0);
    EXPECT_EQ(_pfa_open_tracker(nullptr, false), 1);
  });
  std::string shown = "C:" + name + " (INFO MESSAGE)\n_pfa_open_tracker:  ";
  std::replace(shown.begin(), shown.end(), '/', '\\');
  EXPECT_EQ(reports, "_pfa_open_tracker:  (1) adding " + shown + "(2) adding " + shown +
                         "(2) removing " + shown + "stopping with 1 files open (INFO MESSAGE)\n");
}

TEST_F(Stream, RefusesWhatIsntOpen) {
  const pfaOwner closed = named("text"), dir(pfa_alloc_dir(folder.path.c_str()));
  int32_t got = 7;
  char byte;
  EXPECT_EQ(pfa_read_file(closed.get(), 1, &got, &byte), PFA_E_INACTIVE);
  EXPECT_EQ(got, 0);
  EXPECT_EQ(pfa_write_file(closed.get(), 0, &byte), 0);
  EXPECT_EQ(pfa_write_file(closed.get(), 1, &byte), PFA_E_INACTIVE);
  EXPECT_EQ(pfa_close(closed.get()), PFA_E_INACTIVE);
  EXPECT_EQ(pfa_read_file(nullptr, 1, &got, &byte), PFA_E_NOT_VALID);
  EXPECT_EQ(pfa_fopen_a(dir.get(), PFA_AS_NAMED, "r"), PFA_E_NOT_VALID);
  std::filesystem::create_directory(folder.path + "text");
  // The name now belongs to a folder.
  EXPECT_EQ(pfa_fopen_a(closed.get(), PFA_AS_NAMED, "r"), PFA_E_ERROR);
}
