/*
 * Checks file streams, their buffers and lock files. The fixture gives each test an empty file,
 * whose bytes are read through a separate ifstream and compared with what should have been
 * written. Bytes still held in a stream's buffer are invisible to that comparison, so their
 * flushing matters. The random tests use a fixed seed, so a failure can be repeated.
 */
#include "toolkit/streams/file.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <random>
#include <sstream>
#include <thread>

#include "platform/plat/test_folder.h"
#include "platform/win/handle.h"
#include "toolkit/streams/file_lock.h"

namespace {

constexpr auto kBoth = std::ios_base::in | std::ios_base::out;

class Files : public testing::Test {
 protected:
  Files() {
    std::string name = testing::TempDir() + "streamsXXXXXX";
    // mkstemp replaces the X's in place and creates the file, so it exists and is empty when a
    // test opens it.
    close(mkstemp(name.data()));
    path = name;
  }
  ~Files() override { std::filesystem::remove(path); }

  std::string content() const {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  void fill(const std::string& bytes) const { std::ofstream(path, std::ios::binary) << bytes; }

  std::string path;
};

// A file stream with a buffer of a chosen size; 0: unbuffered.
class SmallFileStream : public btkFileStream {
 public:
  explicit SmallFileStream(int64_t size) : area_(size, 0) {}
  // Closes here, while area_ still exists. The base class owns the buffer object and would
  // otherwise write from area_ after its destruction.
  ~SmallFileStream() override { Close(); }

 protected:
  std::unique_ptr<btkFileBuf> CreateFileBuf() override {
    return std::make_unique<btkFileBuf>(area_.data(), std::ssize(area_));
  }

 private:
  std::string area_;
};

}  // namespace

TEST_F(Files, ABinaryFileIsAByteArray) {
  std::mt19937 random(1);
  for (int round = 0; round < 20; round++) {
    std::string area(std::vector<size_t>{0, 1, 3, 100, 65536}[round % 5], 0);
    btkFileBuf buffer(area.data(), std::ssize(area));
    ASSERT_TRUE(buffer.Open(path.c_str(), 19 | BTK_FILE_BINARY));
    std::string model;
    size_t at = 0;
    for (int step = 0; step < 200; step++) {
      const size_t number = random() % (step % 10 == 0 ? 9000 : 50);
      switch (random() % 6) {
        case 0:
        case 1: {
          const std::string bytes(number, static_cast<char>(random()));
          ASSERT_EQ(buffer.sputn(bytes.data(), number), ssize_t(number));
          // A write behind the end leaves a gap of zeros: with 5 bytes and `at` 9, writing 3 bytes
          // makes the model 12 long, with zeros at 5 to 8. Writing nothing doesn't extend the
          // file.
          if (number > 0) model.resize(std::max(model.size(), at + number));
          if (number > 0) model.replace(at, number, bytes);
          at += number;
          break;
        }
        case 2:
        case 3: {
          std::string bytes(number, 0);
          bytes.resize(buffer.sgetn(bytes.data(), number));
          ASSERT_EQ(bytes, at < model.size() ? model.substr(at, number) : "");
          at += bytes.size();
          break;
        }
        case 4:
          at = random() % (model.size() + 10);
          ASSERT_EQ(buffer.pubseekpos(at, kBoth), std::streampos(at));
          break;
        default:
          if (random() % 4 > 0) break;
          ASSERT_TRUE(buffer.SetLength(number));
          model.resize(number);
      }
      ASSERT_EQ(buffer.pubseekoff(0, std::ios_base::cur, kBoth), std::streampos(at));
    }
    ASSERT_TRUE(buffer.Close());
    ASSERT_EQ(content(), model);
  }
}

TEST_F(Files, LargePiecesGoOutAtOnce) {
  btkFileStream stream;
  ASSERT_TRUE(stream.OpenCreate(path.c_str(), btkBinarySerializer::Instance()));
  const std::string large(100000, 'x');
  // These 100002 bytes are more than the default buffer of 65536 holds, and "ab" has to go out
  // before the large piece.
  stream.Write("ab", 2).Write(large.data(), std::ssize(large));
  EXPECT_EQ(content(), "ab" + large) << "without waiting for more";
  stream.Write("cd", 2);
  EXPECT_EQ(stream.Tell(), 100004);
  EXPECT_TRUE(stream.Close());
  EXPECT_EQ(content(), "ab" + large + "cd");
}

TEST_F(Files, ATextLineEndsWithTwoBytes) {
  btkFileStream stream;
  ASSERT_TRUE(stream.OpenCreate(path.c_str()));
  stream << "one\ntwo" << btkEndl;
  EXPECT_EQ(content(), "one\r\ntwo\r\n");
  EXPECT_EQ(stream.Tell(), 10);
  stream.SeekPos(0);
  char bytes[20];
  EXPECT_EQ(std::string(bytes, stream.Read(bytes, 4)), "one\n");
  // Four characters were read but five bytes passed, since the line end takes two. So the T lands
  // on byte 5, the t of "two".
  EXPECT_EQ(stream.Tell(), 5);
  stream << "T";
  EXPECT_TRUE(stream.Close());
  EXPECT_EQ(content(), "one\r\nTwo\r\n");
}

TEST_F(Files, ATextIsReadFromAnyPlaceThatWasTold) {
  std::mt19937 random(1);
  for (const int64_t size : {0, 1, 2, 3, 100, 65536}) {
    SCOPED_TRACE(size);
    SmallFileStream stream(size);
    ASSERT_TRUE(stream.OpenCreate(path.c_str()));
    std::string text;
    std::vector<int64_t> places = {0};
    for (int i = 0; i < 3000; i++) {
      // A CR in the text can stand right before a line feed: "\r\n" goes out as CR CR LF, so the
      // places advance from 0 to 1 and then to 3.
      text += "x\r\n"[random() % 3];
      stream << text.back();
      places.push_back(stream.Tell());
    }
    for (int i = 0; i < 100; i++) {
      const size_t from = random() % text.size(), count = 1 + random() % 2000;
      std::string got(count, 0);
      stream.SeekPos(places[from]);
      got.resize(stream.Read(got.data(), count));
      // Near the end, Read and substr both return less than `count`. `places` has one entry more
      // than `text`, so the index below is valid even there.
      ASSERT_EQ(got, text.substr(from, count));
      ASSERT_EQ(stream.Tell(), places[from + got.size()]);
    }
  }
}

TEST_F(Files, LinesOfSeveralWritersAreAllThere) {
  std::vector<std::thread> writers;
  for (int i = 0; i < 4; i++) {
    writers.emplace_back([&] {
      btkFileStream stream;
      EXPECT_TRUE(stream.Open(path.c_str(), BTK_FILE_WRITE | BTK_FILE_APPEND));
      // btkEndl flushes after each line, so the writers interleave whole lines. The lines are all
      // equal, hence their order doesn't matter.
      for (int line = 0; line < 500; line++) stream << "line" << btkEndl;
      EXPECT_TRUE(stream && stream.Close());
    });
  }
  for (std::thread& writer : writers) writer.join();
  std::string all;
  for (int i = 0; i < 2000; i++) all += "line\r\n";
  EXPECT_EQ(content(), all);
}

TEST_F(Files, WhatAFullDiskHasTakenIsntWrittenAgain) {
  for (btkIOSerializer* serializer :
       {btkAsciiSerializer::Instance(), btkBinarySerializer::Instance()}) {
    btkFileStream stream;
    ASSERT_TRUE(stream.OpenCreate(path.c_str(), serializer));
    stream.Write("0123456789", 10);
    {
      // The disk is full only within this block. The digits it refused can be written afterwards,
      // but Close must still fail because the x was lost.
      const FullDisk full(6);
      stream.Flush();
    }
    stream.Write("x", 1);
    EXPECT_EQ(stream.State(), BTK_STREAM_BAD);
    EXPECT_FALSE(stream.Close()) << "the last byte isn't there";
    EXPECT_EQ(content(), "0123456789");
  }
}

TEST_F(Files, AReadThatFailsIsNoEnd) {
  btkFileStream stream;
  ASSERT_TRUE(stream.OpenRead("/proc/self/mem"));  // address 0 can't be read
  char byte;
  EXPECT_EQ(stream.Read(&byte, 1), 0);
  EXPECT_EQ(stream.State(), BTK_STREAM_BAD);
}

TEST_F(Files, ABufferOfTheCallerStaysOpen) {
  btkFileBuf buffer;
  ASSERT_TRUE(buffer.Open(path.c_str(), 19));
  {
    btkFileStream stream(&buffer, btkBinarySerializer::Instance());
    stream << '\n' << '2' << '3';
    stream.SeekPos(1);
    char second = 0;
    stream >> second;
    EXPECT_EQ(second, '2');
    EXPECT_TRUE(stream.Truncate(2));
    EXPECT_EQ(stream.Handle(BTK_FILE_WRITE), buffer.Handle());
  }
  // The file now has two bytes and the position is 2. The discarded ! still moves it to 3, so the
  // ? goes there and byte 2 becomes a zero.
  buffer.sputc('!');
  buffer.DiscardBuffer();
  EXPECT_EQ(buffer.sputc('?'), '?');
  const win::Handle file = buffer.Detach();
  EXPECT_EQ(content(), std::string("\n2\0?", 4)) << "the discarded byte keeps its place";
  EXPECT_TRUE(win::CloseHandle(file));
}

TEST_F(Files, Modes) {
  // Of the modes that open, 1 can't write, 3 overwrites from the start, 2, 18 and 19 empty the
  // file first, and 7, 10 and 11 write at its end.
  const struct {
    uint32_t mode;
    bool opens;
    const char* after;  // the contents after writing "X" to a file with "abc"
  } cases[] = {{1, true, "abc"},   {2, true, "X"},     {3, true, "Xbc"},  {7, true, "abcX"},
               {10, true, "abcX"}, {11, true, "abcX"}, {18, true, "X"},   {19, true, "X"},
               {0, false, "abc"},  {8, false, "abc"},  {9, false, "abc"}, {17, false, "abc"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.mode);
    fill("abc");
    btkFileStream stream;
    EXPECT_EQ(stream.Open(path.c_str(), c.mode), c.opens);
    stream << 'X';
    stream.Close();
    EXPECT_EQ(content(), c.after);
  }
  btkFileStream stream;
  EXPECT_FALSE(stream.OpenRead((path + "-missing").c_str()));
}

TEST_F(Files, AnotherSerializerGoesOnAtTheSamePlace) {
  btkFileStream stream;
  ASSERT_TRUE(stream.OpenCreate(path.c_str()));
  stream << "a\n";
  stream.ApplySettings(btkBinarySerializer::Instance());
  stream << '\n';
  stream.Close();
  EXPECT_EQ(content(), "a\r\n\n");
}

TEST_F(Files, ATemporaryFileCanBeReadToItsEndAndWritten) {
  btkFileStream stream;
  ASSERT_TRUE(stream.OpenTemporary(btkBinarySerializer::Instance()));
  EXPECT_STREQ(stream.Name().c_str(), "$dummy$");
  int32_t value = 0;
  stream >> value;
  EXPECT_EQ(stream.State(), BTK_STREAM_END);
  // The failed read has left the stream in its end state. BeforeOutput clears that, so writing
  // works.
  stream << 7;
  stream.SeekPos(0);
  stream >> value;
  EXPECT_EQ(value, 7);
}

TEST_F(Files, OneThatWasReadToItsEndTakesAnotherStreamAndIsOpenedAgain) {
  fill("first\n");
  btkFileStream stream;
  ASSERT_TRUE(stream.Open(path.c_str(), BTK_FILE_BOTH | BTK_FILE_BINARY));
  for (btkString line; stream.ReadString(line, '\n');) continue;
  std::stringbuf rest("second\n");
  btkIStream from;
  from.Attach(&rest, btkAsciiSerializer::Instance());
  stream << from;
  // The name passed here belongs to the stream itself, which replaces it while opening. Open also
  // has to write out "second\n" when it closes the first file.
  EXPECT_TRUE(stream.OpenRead(stream.Name()));
  EXPECT_EQ(content(), "first\nsecond\n");
}

TEST_F(Files, ABufferOfTheCallerTakesNumbersAsTheyAre) {
  btkFileBuf buffer;
  // The buffer has no file yet. Its binary setting has to carry over to both files opened below;
  // as text, the byte 10 would become CR LF and Tell would return 5.
  btkFileStream stream(&buffer, btkBinarySerializer::Instance());
  for (int i = 0; i < 2; i++) {
    ASSERT_TRUE(buffer.Open(path.c_str(), BTK_FILE_BOTH | BTK_FILE_TRUNCATE));
    stream << 10;  // the number of a line feed
    EXPECT_EQ(stream.Tell(), 4);
  }
}

TEST_F(Files, ALostWriteToABufferOfTheCallerIsReported) {
  btkFileBuf buffer;
  ASSERT_TRUE(buffer.Open(path.c_str(), BTK_FILE_WRITE | BTK_FILE_BINARY));
  btkFileStream stream(&buffer, btkBinarySerializer::Instance());
  const std::string large(100000, 'x');
  const FullDisk full(6);
  stream.Write(large.data(), std::ssize(large));
  EXPECT_FALSE(stream.Close());
}

TEST_F(Files, RangesExclude) {
  btkFileStream one, two;
  ASSERT_TRUE(one.Open(path.c_str(), 3));
  ASSERT_TRUE(two.Open(path.c_str(), 3));
  EXPECT_TRUE(one.Lock(2, 10, -1, false));
  // Bytes 0 to 9 end just before the other range, so both locks fit. Position 2^33 lies in the
  // range that reaches to the end, and needs more than 32 bits.
  EXPECT_TRUE(two.Lock(2, 0, 10, false));
  EXPECT_FALSE(two.Lock(1, int64_t{1} << 33, 1, false));
  one.Close();
  EXPECT_TRUE(two.Lock(1, int64_t{1} << 33, 1, false));
}

TEST_F(Files, NoUpdateUnderALockIsLost) {
  btkFileStream streams[2];
  for (btkFileStream& stream : streams) {
    ASSERT_TRUE(stream.Open(path.c_str(), 3, btkBinarySerializer::Instance()));
  }
  streams[0] << 0;
  ASSERT_TRUE(streams[0].Lock(2, 0, -1, false));
  streams[0].Unlock();
  int32_t value = 0;
  for (int i = 0; i < 6; i++) {
    btkFileStream& stream = streams[i % 2];
    ASSERT_TRUE(stream.Lock(2, 0, -1, false));
    stream.SeekPos(0);
    stream >> value;
    // From i = 2 on, the stream last saw the file two rounds ago. At i = 2, streams[0] had written
    // 1 and streams[1] has made it 2 since, so Lock must drop what streams[0] had buffered.
    EXPECT_EQ(value, i);
    stream.SeekPos(0);
    stream << value + 1;
    stream.Unlock();
  }
}

TEST_F(Files, ALockFileExcludes) {
  btkFileLock one(path.c_str()), two(path.c_str());
  EXPECT_NE(one.Unlock(), btkIOStatus::Success);
  EXPECT_EQ(one.Lock(), btkIOStatus::Success);
  EXPECT_EQ(content(), "lock");
  EXPECT_EQ(two.TryLock(), btkIOStatus{23});
  EXPECT_EQ(one.TryLock(), btkIOStatus::Success);
  EXPECT_EQ(one.Unlock(), btkIOStatus::Success);
  EXPECT_EQ(two.TryLock(), btkIOStatus{23}) << "the other one was locked twice";
  EXPECT_EQ(one.Unlock(), btkIOStatus::Success);
  EXPECT_NE(one.Unlock(), btkIOStatus::Success);
  // The temporary object is destroyed at the end of this statement, which closes its file and
  // frees the lock for `two`.
  EXPECT_EQ(btkFileLock::Create(path.c_str())->TryLock(), btkIOStatus::Success);
  EXPECT_EQ(two.TryLock(), btkIOStatus::Success);

  // `path` is a file and can't contain a folder. Opening fails with an error other than a file in
  // use, so Lock returns instead of retrying.
  btkFileLock nowhere((path + "/no/lock").c_str());
  EXPECT_NE(nowhere.Lock(), btkIOStatus::Success);
}
