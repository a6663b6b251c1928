/*
 * Checks the file streams of dfu from outside, by writing data, reading them back and comparing
 * them with the same data in memory. The fixture supplies a folder for the files, and the helpers
 * noise, writeText and readText supply repeatable contents and turn a failed read into a text that
 * can be compared. The tests go from plain and gzip items over sections, seeking and damaged data
 * to full disks, and then to streams, pipes and memory that the caller supplies. Reading normally
 * gets no compression flag, so the stream has to recognize gzip data by itself.
 */
#include "foundation/dfu/file.h"

#include <gtest/gtest.h>
#include <unistd.h>
#include <zlib.h>

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <random>
#include <string>

#include "platform/plat/file.h"
#include "platform/plat/test_folder.h"

namespace {

// GoogleTest creates a new fixture object for each test, so no test sees the files of another one.
class dfuFileTest : public testing::Test {
 protected:
  // Adds no separator, so folder.path must already end with one.
  std::string pathOf(const char* name) const { return folder.path + name; }

  TestFolder folder;
};

// Returns data that compress to about half their size, so sections span several buffers both
// compressed and uncompressed.
std::string noise(size_t size, int seed) {
  // The seed fixes the sequence: equal seeds and sizes give equal text, so a test can create the
  // expected data again instead of keeping them. One of 16 digits carries 4 bits but takes 8,
  // hence the compression to half.
  std::mt19937 random(seed);
  std::string text(size, '\0');
  for (char& c : text) c = "0123456789abcdef"[random() % 16];
  return text;
}

int writeText(dfuFile* file, const std::string& text) {
  // An item size of 1 keeps DFU_SWAP from changing the text, because only items of several bytes
  // have a byte order.
  return dfuFileWrite(file, text.size(), 1, text.data());
}

std::string readText(dfuFile* file, size_t size) {
  std::string text(size, '\0');
  // No text from noise contains '<', so this result can't be mistaken for data. It also hides how
  // many bytes arrived before the failure.
  if (dfuFileRead(file, size, 1, text.data()) != 0) return "<short>";
  return text;
}

TEST_F(dfuFileTest, ItemsInBothByteOrders) {
  const struct {
    const char* name;
    uint32_t flags;
    // The expected bytes assume a little-endian machine, where flags 0 leave the items as they are
    // in memory. The length 22 must be given because the bytes contain zeros, at which a string
    // constructed from the literal alone would end. It is 4 + 2 + 1 + 4 + 7 + 4.
    std::string bytes;
  } cases[] = {
      {"little-endian", 0, {"\x01\0\0\0\x02\x01\x07\x04\x03\x06\x05text 12\0\0\x80\x3f", 22}},
      {"big-endian", DFU_SWAP, {"\0\0\0\x01\x01\x02\x07\x03\x04\x05\x06text 12\x3f\x80\0\0", 22}},
  };
  for (const auto& c : cases) {
    for (uint32_t compressed : {0u, uint32_t{DFU_COMPRESSED}}) {
      SCOPED_TRACE(std::string(c.name) + (compressed ? " gzip" : " plain"));
      // The test doesn't create these folders itself; opening the file for writing has to do it.
      const std::string path = pathOf("new/folder/items");
      const uint16_t pair[] = {0x0304, 0x0506};
      dfuFile* file = dfuFileOpenWrite(path.c_str(), c.flags | compressed);
      ASSERT_NE(file, nullptr);
      EXPECT_EQ(dfuFileWriteInt(file, 1), 0);
      EXPECT_EQ(dfuFileWriteUShort(file, 0x0102), 0);
      EXPECT_EQ(dfuFileWriteByte(file, 7), 0);
      EXPECT_EQ(dfuFileWrite(file, 2, 2, pair), 0);
      // Strings are written without their terminating zero: in the expected bytes, the space from
      // dfuFilePrintf directly follows "text". An empty string therefore adds nothing and still
      // succeeds.
      EXPECT_EQ(dfuFileWriteString(file, "text"), 0);
      EXPECT_EQ(dfuFileWriteString(file, ""), 0);
      EXPECT_EQ(dfuFilePrintf(file, " %d", 12), 0);
      EXPECT_EQ(dfuFileWriteFloat(file, 1.0f), 0);
      // Counts the bytes before compression, so the gzip case gives 22 too.
      EXPECT_EQ(file->written, 22);
      EXPECT_EQ(dfuFileClose(file), 0);
      if (!compressed) { EXPECT_EQ(folder.read("new/folder/items"), c.bytes); }

      file = dfuFileOpenRead(path.c_str(), nullptr, c.flags);
      ASSERT_NE(file, nullptr);
      int32_t one = 0;
      uint16_t read[3];
      EXPECT_EQ(dfuFileRead(file, 1, 4, &one), 0);
      EXPECT_EQ(one, 1);
      EXPECT_EQ(dfuFileRead(file, 1, 2, read), 0);
      EXPECT_EQ(dfuFileReadChar(file), 7);
      EXPECT_EQ(dfuFileRead(file, 2, 2, read + 1), 0);
      EXPECT_EQ(read[0], 0x0102);
      EXPECT_EQ(read[2], 0x0506);
      // Finding the size moves to the end and back. The next read must continue at byte 11, after
      // the 4 + 2 + 1 + 4 bytes read so far.
      EXPECT_EQ(dfuFileSize(file), 22);
      EXPECT_EQ(readText(file, 7), "text 12");
      // The text ended at byte 18 of 22. A read that can't deliver all its items fails as a whole,
      // even if some bytes were copied.
      EXPECT_EQ(dfuFileRead(file, 5, 1, read), -1) << "4 bytes are left";
      EXPECT_EQ(dfuFileClose(file), 0);
    }
  }
}

TEST_F(dfuFileTest, LongFormattedTextIsNotCut) {
  // With 20000 characters the text is longer than the stream's buffer of 8192 bytes, so formatting
  // mustn't depend on a fixed buffer of that size.
  const std::string text = noise(20000, 1);
  dfuFile* file = dfuFileOpenWrite(pathOf("long").c_str(), 0);
  EXPECT_EQ(dfuFilePrintf(file, "<%s>", text.c_str()), 0);
  EXPECT_EQ(dfuFilePrintf(file, "%s", ""), 0);
  EXPECT_EQ(dfuFileClose(file), 0);
  EXPECT_EQ(folder.read("long"), "<" + text + ">");
}

// Writes a file like a small shape file: a plain header, then compressed members, and at last the
// contents of the header.
TEST_F(dfuFileTest, SectionsAreWrittenAndFoundAgain) {
  for (auto reopen : {dfuFileWriteReopen, dfuFileWriteReopenSection}) {
    SCOPED_TRACE(reopen == dfuFileWriteReopen ? "file closed between" : "file kept open");
    const std::string path = pathOf("sections");
    // The sizes cover several buffers, a small part of one, and slightly more than one (9000
    // against 8192 bytes).
    const std::string members[] = {noise(50000, 1), noise(10, 2), noise(9000, 3)};
    int64_t offsets[4];
    dfuFile* file = dfuFileOpenWrite(path.c_str(), 0);
    writeText(file, "HEADER--");
    for (int i = 0; i < 3; i++) {
      // The position -1 appends at the end of the file. The place where the section starts comes
      // back in offsets[i], the only way to find it again later.
      ASSERT_EQ(reopen(file, DFU_COMPRESSED, -1, &offsets[i]), 0);
      EXPECT_EQ(writeText(file, members[i]), 0);
    }
    ASSERT_EQ(reopen(file, 0, -1, &offsets[3]), 0);
    EXPECT_EQ(writeText(file, "TRAILER"), 0);
    // Position 6 lies inside the header, so "OK" replaces the two dashes and the sections behind
    // it must stay untouched.
    ASSERT_EQ(reopen(file, 0, 6, nullptr), 0);
    EXPECT_EQ(writeText(file, "OK"), 0);
    EXPECT_EQ(dfuFileClose(file), 0);

    EXPECT_EQ(offsets[0], 8);
    EXPECT_EQ(folder.read("sections").substr(0, 8), "HEADEROK");
    EXPECT_EQ(folder.read("sections").substr(offsets[3]), "TRAILER");

    file = dfuFileOpenRead(path.c_str(), nullptr, 0);
    EXPECT_EQ(readText(file, 8), "HEADEROK");
    // Neither file order nor reverse order, so reopening has to work both forwards and backwards.
    for (int i : {2, 0, 1}) {
      SCOPED_TRACE(i);
      ASSERT_EQ(dfuFileReadReopen(file, 0, offsets[i], 0), 0);
      EXPECT_EQ(readText(file, members[i].size()), members[i]);
      // After 50000 bytes the buffer starts at 49152, so going back to 3 must restart the
      // decompression. After the 10 bytes of member 1 the buffer still starts at 0 and only the
      // cursor moves.
      EXPECT_EQ(dfuFileSeek(file, 3, SEEK_SET), 0);
      EXPECT_EQ(readText(file, 5), members[i].substr(3, 5));
    }
    // Without a read source this call also works on the file itself, and it must recognize that
    // this section is plain.
    ASSERT_EQ(dfuFileReadReopenSource(file, 0, offsets[3], 0), 0);
    EXPECT_EQ(readText(file, 7), "TRAILER");
    EXPECT_EQ(dfuFileClose(file), 0);
  }
}

TEST_F(dfuFileTest, SeekingInCompressedDataAgreesWithMemory) {
  const std::string text = noise(40000, 4);
  std::string packed(compressBound(text.size()), '\0');
  // Holds the capacity before the call to compress and the length of the result after it.
  uLongf packedSize = packed.size();
  compress(reinterpret_cast<Bytef*>(packed.data()), &packedSize,
           reinterpret_cast<const Bytef*>(text.data()), text.size());
  packed.resize(packedSize);
  // The section starts at offset 4, and noise follows it. Only the limit passed to
  // dfuFileReadReopen keeps those bytes from being taken for compressed data.
  folder.write("zlib", "0123" + packed + noise(100, 5));
  dfuFile* gzip = dfuFileOpenWrite(pathOf("gzip").c_str(), DFU_COMPRESSED);
  writeText(gzip, text);
  dfuFileClose(gzip);

  for (bool zlib : {true, false}) {
    SCOPED_TRACE(zlib ? "zlib section" : "gzip file");
    dfuFile* file = dfuFileOpenRead(pathOf(zlib ? "zlib" : "gzip").c_str(), nullptr, 0);
    if (zlib) { ASSERT_EQ(dfuFileReadReopen(file, 1, 4, packedSize), 0); }
    EXPECT_EQ(dfuFileUngetChar(file, 'x'), -1) << "nothing was read";
    // For a compressed section the result is 1 whether or not a read has failed.
    EXPECT_EQ(dfuFileError(file), 1);

    std::mt19937 random(6);
    for (int i = 0; i < 300; i++) {
      const int64_t target = random() % text.size();
      const int64_t size = std::min<int64_t>(random() % 10000, text.size() - target);
      // A character put back in the previous round lowers this position by one. If 500 bytes were
      // passed, it is 499, and a relative seek to 700 needs 201.
      const int64_t here = dfuFileTell(file);
      switch (random() % 3) {
        case 0:
          ASSERT_EQ(dfuFileSeek(file, target, SEEK_SET), 0);
          break;
        case 1:
          ASSERT_EQ(dfuFileSeek(file, target - here, SEEK_CUR), 0);
          break;
        case 2:
          // The first seek from the end has to decompress everything to learn the size, which the
          // stream then remembers. Target 39990 becomes the offset -10.
          ASSERT_EQ(dfuFileSeek(file, target - 40000, SEEK_END), 0);
          break;
      }
      ASSERT_EQ(dfuFileTell(file), target);
      ASSERT_EQ(readText(file, size), text.substr(target, size));
      // Without a read the position may be 0, where putting back a character fails.
      if (size == 0) continue;
      ASSERT_EQ(dfuFileUngetChar(file, 'x'), 0);
      // There is room for one held character only.
      ASSERT_EQ(dfuFileUngetChar(file, 'y'), -1);
      // In about half of the rounds 'x' stays held, and the next seek must drop it. The noise has
      // no 'x', so a leftover would show up in the comparison.
      if (random() % 2) { ASSERT_EQ(dfuFileReadChar(file), 'x'); }
    }
    EXPECT_EQ(dfuFileSeek(file, 0, SEEK_END), 0);
    EXPECT_EQ(dfuFileTell(file), 40000);
    EXPECT_EQ(dfuFileReadChar(file), -1);
    EXPECT_EQ(dfuFileSeek(file, 40001, SEEK_SET), -1);
    EXPECT_EQ(dfuFileSeek(file, -1, SEEK_SET), -1);
    // The failed seeks leave the last buffer in place, so the stream is still usable and this only
    // moves the cursor.
    EXPECT_EQ(dfuFileSeek(file, 39999, SEEK_SET), 0);
    EXPECT_EQ(dfuFileReadChar(file), text.back());
    EXPECT_EQ(dfuFileClose(file), 0);
  }
}

TEST_F(dfuFileTest, DamagedAndCutDataFail) {
  dfuFile* file = dfuFileOpenWrite(pathOf("whole").c_str(), DFU_COMPRESSED);
  writeText(file, noise(40000, 7));
  dfuFileClose(file);
  std::string bytes = folder.read("whole");
  // Half of the compressed bytes hold roughly 20000 characters, so the first 100 can still be read
  // and the error appears only later.
  folder.write("cut", bytes.substr(0, bytes.size() / 2));
  memset(&bytes[bytes.size() / 2], 0xff, 100);
  folder.write("damaged", bytes);
  folder.write("tiny", "x");

  for (const char* name : {"cut", "damaged"}) {
    SCOPED_TRACE(name);
    file = dfuFileOpenRead(pathOf(name).c_str(), nullptr, 0);
    ASSERT_NE(file, nullptr);
    EXPECT_NE(readText(file, 100), "<short>");
    EXPECT_EQ(readText(file, 39900), "<short>");
    // The failure is remembered: later reads fail too instead of continuing with wrong data.
    EXPECT_EQ(dfuFileReadChar(file), -1);
    dfuFileClose(file);
  }
  // Recognizing gzip takes two bytes, so a file of one byte can't be opened.
  EXPECT_EQ(dfuFileOpenRead(pathOf("tiny").c_str(), nullptr, 0), nullptr);
  EXPECT_EQ(dfuFileOpenRead(pathOf("absent").c_str(), nullptr, 0), nullptr);
}

TEST_F(dfuFileTest, AFullDiskIsReportedHoweverLittleWasWritten) {
  for (uint32_t flags : {0u, uint32_t{DFU_COMPRESSED}}) {
    for (size_t size : {10, 300000}) {
      SCOPED_TRACE(std::to_string(flags) + " " + std::to_string(size));
      dfuFile* file = dfuFileOpenWrite("/dev/full", flags);
      ASSERT_NE(file, nullptr);
      int status = writeText(file, noise(size, 8));
      // Ten bytes may still wait in a buffer and seem to be written, while 300000 can't. Either
      // way the stored error must agree with the returned status.
      EXPECT_EQ(dfuFileWriteError(file), status == 0 ? 0 : ENOSPC);
      // Starting a new section forces out what was buffered, so the full disk shows up here at the
      // latest.
      EXPECT_EQ(dfuFileWriteReopen(file, flags, -1, nullptr), -1);
      EXPECT_EQ(dfuFileWriteError(file), ENOSPC);
      EXPECT_FALSE(dfuFileFinish(file, true));
      EXPECT_TRUE(std::filesystem::exists("/dev/full")) << "a device isn't removed";

      file = dfuFileOpenWrite("/dev/full", flags);
      writeText(file, noise(size, 8));
      // Without a reopen before it, closing is the last chance to report the lost bytes.
      EXPECT_EQ(dfuFileClose(file), -1);
    }
  }
}

TEST_F(dfuFileTest, AFileThatIsNotWholeIsRemoved) {
  const struct {
    const char* name;
    size_t size;
    bool good;
    bool whole;
  } cases[] = {{"whole", 15000, true, true},
               {"disk full", 30000, true, false},
               {"failed", 10, false, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    dfuFile* file = dfuFileOpenWrite(pathOf(c.name).c_str(), 0);
    bool finished;
    {
      const FullDisk disk(20000);
      writeText(file, noise(c.size, 9));
      // Must happen while the limit is in force, since buffered bytes may reach the disk only now.
      finished = dfuFileFinish(file, c.good);
    }
    EXPECT_EQ(finished, c.whole);
    EXPECT_EQ(folder.has(c.name), c.whole);
  }
}

TEST_F(dfuFileTest, Lines) {
  folder.write("lines", "ab\r\n\nlonger\ncd");
  dfuFile* file = dfuFileOpenRead(pathOf("lines").c_str(), nullptr, 0);
  char line[5];
  // Five bytes leave room for four characters and the terminating zero, so "longer" arrives in two
  // pieces. "\r\n" shrinks to "\n": the '\r' at index 2 is overwritten.
  const char* expected[] = {"ab\n", "\n", "long", "er\n"};
  for (const char* text : expected) {
    EXPECT_EQ(dfuFileReadLine(file, sizeof line, line), static_cast<int>(strlen(text)));
    EXPECT_STREQ(line, text);
  }
  // The file ends after "cd", before a line end or a full buffer, and that counts as failure.
  EXPECT_EQ(dfuFileReadLine(file, sizeof line, line), -1);
  dfuFileClose(file);
}

TEST_F(dfuFileTest, CompressMove) {
  const std::string text = noise(10000, 10);
  folder.write("from", text);
  // The target comes first. Moving a file onto itself must be refused, or opening the target would
  // destroy the source.
  EXPECT_EQ(dfuFileCompressMove(pathOf("from").c_str(), pathOf("from").c_str()), -1);
  EXPECT_EQ(dfuFileCompressMove("/dev/full", pathOf("from").c_str()), -1);
  EXPECT_EQ(folder.read("from"), text) << "the source is kept";
  EXPECT_EQ(dfuFileCompressMove(pathOf("to").c_str(), pathOf("from").c_str()), 0);
  EXPECT_FALSE(folder.has("from"));
  EXPECT_LT(folder.read("to").size(), text.size());
  dfuFile* file = dfuFileOpenRead(pathOf("to").c_str(), nullptr, 0);
  EXPECT_EQ(readText(file, text.size()), text);
  dfuFileClose(file);
  EXPECT_EQ(dfuFileCompressMove(pathOf("x").c_str(), pathOf("absent").c_str()), -1);
}

TEST_F(dfuFileTest, ACallersStreamStaysOpen) {
  for (uint32_t flags : {0u, uint32_t{DFU_COMPRESSED}}) {
    FILE* stream = fopen(pathOf("stream").c_str(), "wb+");
    dfuFile* file = dfuFileOpen(nullptr, stream, DFU_WRITE | flags);
    EXPECT_STREQ(file->name, "<pipe>");
    EXPECT_EQ(writeText(file, "mine"), 0);
    EXPECT_EQ(dfuFileClose(file), 0);
    fseek(stream, 0, SEEK_END);
    // Succeeds only if dfuFileClose left the caller's stream open.
    EXPECT_EQ(fputs("yours", stream) < 0, false);
    fclose(stream);
    std::string bytes = folder.read("stream");
    EXPECT_EQ(bytes.substr(bytes.size() - 5), "yours");
    EXPECT_EQ(bytes.substr(0, 4) == "mine", flags == 0);
  }
}

TEST_F(dfuFileTest, ACallersStreamKeepsItsPlace) {
  std::string tail;
  // The pattern repeats after 23 letters. As 8192 isn't a multiple of 23, a position that is wrong
  // by one buffer gives different text.
  for (int i = 0; i < 20000; i++) tail += static_cast<char>('a' + i % 23);
  FILE* stream = plat::Fopen(pathOf("stream").c_str(), "wb");
  fputs("before", stream);
  dfuFile* file = dfuFileOpen(nullptr, stream, DFU_WRITE | DFU_COMPRESSED);
  EXPECT_EQ(writeText(file, "packed"), 0);
  EXPECT_EQ(dfuFileClose(file), 0);
  // The stream's position must now be behind the compressed member; otherwise the tail would
  // overwrite it or leave a gap.
  const int64_t end = ftell(stream);
  fputs(tail.c_str(), stream);
  fclose(stream);
  EXPECT_EQ(folder.read("stream").substr(0, 6), "before");
  EXPECT_TRUE(folder.read("stream").substr(end) == tail);

  stream = plat::Fopen(pathOf("stream").c_str(), "rb");
  file = dfuFileOpenRead(nullptr, stream, 0);
  std::string packed(6, 0), plain(tail.size(), 0);
  EXPECT_EQ(dfuFileReadReopen(file, 0, 6, 0), 0);
  EXPECT_EQ(dfuFileRead(file, 6, 1, packed.data()), 0);
  EXPECT_EQ(packed, "packed");
  // Decompression may read beyond the member, so this section is found only because the stream is
  // positioned anew.
  EXPECT_EQ(dfuFileReadReopen(file, 0, end, 0), 0);
  EXPECT_EQ(dfuFileRead(file, static_cast<int64_t>(plain.size()), 1, plain.data()), 0);
  EXPECT_TRUE(plain == tail);
  dfuFileClose(file);
  fclose(stream);
}

TEST_F(dfuFileTest, ACallersPipeIsRead) {
  dfuFile* packed = dfuFileOpenWrite(pathOf("packed").c_str(), DFU_COMPRESSED);
  EXPECT_EQ(writeText(packed, "one\ntwo\n"), 0);
  EXPECT_EQ(dfuFileClose(packed), 0);
  for (const std::string& bytes : {std::string("one\ntwo\n"), folder.read("packed")}) {
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    ASSERT_EQ(write(ends[1], bytes.data(), bytes.size()), std::ssize(bytes));
    // Without this, reading a full buffer of compressed bytes would wait for more data instead of
    // finding the end.
    close(ends[1]);
    FILE* stream = fdopen(ends[0], "rb");
    dfuFile* file = dfuFileOpenRead(nullptr, stream, 0);
    ASSERT_TRUE(file);
    char line[10];
    EXPECT_EQ(dfuFileReadLine(file, sizeof line, line), 4);
    EXPECT_STREQ(line, "one\n");
    EXPECT_EQ(dfuFileReadLine(file, sizeof line, line), 4);
    EXPECT_STREQ(line, "two\n");
    dfuFileClose(file);
    fclose(stream);
  }
}

// A file in memory, for the read-source hooks.
struct Memory {
  std::string bytes;
  int64_t position = 0;
};

TEST_F(dfuFileTest, ReadsThroughTheReadSource) {
  dfuFile* file = dfuFileOpenWrite(pathOf("member").c_str(), DFU_COMPRESSED);
  const std::string text = noise(20000, 11);
  writeText(file, text);
  dfuFileClose(file);
  Memory memory{"HEAD" + folder.read("member")};

  dfuReadSourceHooks hooks = {};
  hooks.read = [](void* source, void* buffer, int64_t count) -> int64_t {
    Memory* from = static_cast<Memory*>(source);
    // At the end this gives 0, which the stream takes as the end of the data.
    count = std::min<int64_t>(count, from->bytes.size() - from->position);
    memcpy(buffer, from->bytes.data() + from->position, count);
    from->position += count;
    return count;
  };
  hooks.seek = [](void* source, int64_t offset, int whence) {
    Memory* from = static_cast<Memory*>(source);
    int64_t base = whence == SEEK_SET   ? 0
                   : whence == SEEK_CUR ? from->position
                                        : from->bytes.size();
    from->position = base + offset;
    return 0;
  };
  hooks.tell = [](void* source) { return static_cast<Memory*>(source)->position; };
  dfuReadSourceSetHooks(&hooks);
  dfuReadSourceSet(&memory);
  file = dfuFileOpenRead("in memory", nullptr, 0);
  // The open file keeps its own pointer to the memory, so the global source can be cleared at
  // once.
  dfuReadSourceSet(nullptr);

  ASSERT_NE(file, nullptr);
  EXPECT_EQ(readText(file, 4), "HEAD");
  // The member starts at 4 and its header takes 10 bytes, so decompression starts at 14, without a
  // header.
  ASSERT_EQ(dfuFileReadReopenSource(file, 0, 4, 0), 0);
  EXPECT_EQ(readText(file, text.size()), text);
  // Goes back through the seek hook to byte 14 and decompresses again from there.
  EXPECT_EQ(dfuFileSeek(file, 5, SEEK_SET), 0);
  EXPECT_EQ(readText(file, 9000), text.substr(5, 9000));
  dfuFileClose(file);
  // The stream looks up the hooks whenever it reads or seeks, so they must stay set until it is
  // closed.
  dfuReadSourceSetHooks(nullptr);
}

}  // namespace
