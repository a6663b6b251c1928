#include "toolkit/streams/memory.h"

#include <gtest/gtest.h>

#include <random>

namespace {
constexpr auto kIn = std::ios_base::in, kOut = std::ios_base::out;
}  // namespace

TEST(MemoryBuf, IsAByteArrayWithTwoPositions) {
  std::mt19937 random(1);
  for (int round = 0; round < 300; round++) {
    btkMemoryBuf buffer;
    ASSERT_TRUE(buffer.Open(1 + random() % 9, random() % 20));
    std::string model;
    size_t readAt = 0, writeAt = 0;
    for (int step = 0; step < 200; step++) {
      const size_t number = random() % 30;
      switch (random() % 8) {
        case 0:
        case 1: {
          std::string bytes;
          for (size_t i = 0; i < number; i++) bytes += static_cast<char>(random());
          ASSERT_EQ(buffer.sputn(bytes.data(), number), ssize_t(number));
          if (number > 0) model.resize(std::max(model.size(), writeAt + number));
          model.replace(writeAt > model.size() ? model.size() : writeAt, number, bytes);
          writeAt += number;
          break;
        }
        case 2:
        case 3: {
          char bytes[30];
          const std::string expected =
              readAt < model.size() ? model.substr(readAt, number) : std::string();
          ASSERT_EQ(std::string(bytes, buffer.sgetn(bytes, number)), expected);
          readAt += expected.size();
          break;
        }
        case 4:
          readAt = number;
          ASSERT_EQ(buffer.pubseekpos(number, kIn), std::streampos(number));
          break;
        case 5:
          writeAt = model.size() + number;
          ASSERT_EQ(buffer.pubseekoff(number, std::ios_base::end, kOut), std::streampos(writeAt));
          break;
        case 6:
          if (readAt == 0 || readAt > model.size()) break;
          ASSERT_EQ(buffer.sungetc(), static_cast<unsigned char>(model[--readAt]));
          break;
        default:
          ASSERT_TRUE(buffer.Truncate(number));
          model.resize(number);
      }
      ASSERT_EQ(buffer.GetPosition(), int64_t(readAt));
      ASSERT_EQ(buffer.PutPosition(), int64_t(writeAt));
    }
  }
}

TEST(MemoryBuf, MayHaveOnePositionForBoth) {
  struct Tied : btkMemoryBuf {
    Tied() { tiedPositions = true; }
  } buffer;
  ASSERT_TRUE(buffer.Open(4, 0));
  buffer.sputn("abcdef", 6);
  buffer.pubseekpos(2, kIn);
  buffer.sputc('X');
  buffer.pubseekpos(1, kOut);
  char text[3];
  EXPECT_EQ(std::string(text, buffer.sgetn(text, 3)), "bXd");
}

TEST(MemStream, TextIsWhatWasFlushed) {
  btkMemStream stream;
  ASSERT_TRUE(stream.Open(4, btkAsciiSerializer::Instance()));
  stream.Write("abcdefghij", 10);
  stream.Flush();
  EXPECT_STREQ(stream.GetText().c_str(), "abcdefghij");
  stream.Write("k", 1);
  EXPECT_STREQ(stream.GetText().c_str(), "abcdefghij");
  EXPECT_EQ(stream.Size(), 11);
  EXPECT_STREQ(stream.GetText().c_str(), "abcdefghijk");
  EXPECT_EQ(stream.Tell(kIn), 0);
  EXPECT_EQ(stream.Tell(kOut), 11);
}

TEST(MemStream, ASeekForgetsTheEndButNoFailure) {
  btkMemStream stream;
  ASSERT_TRUE(stream.Open());
  int32_t value = 0;
  stream >> value;
  EXPECT_EQ(stream.State(), BTK_STREAM_END);
  EXPECT_TRUE(stream.SeekPos(0, kIn));
  stream << 7;
  stream >> value;
  EXPECT_EQ(value, 7);
  stream.Seek(0, std::ios_base::cur, kIn | kOut);
  stream.SeekPos(0, kIn);
  EXPECT_EQ(stream.State(), BTK_STREAM_BAD);
}

TEST(MemStream, AGapTakesNoMemory) {
  btkMemStream stream;
  ASSERT_TRUE(stream.Open());
  stream.SeekPos(int64_t{200} << 30, kOut);
  stream << 'x';
  stream.SeekPos(int64_t{200} << 30, kIn);
  char c = 0;
  stream >> c;
  EXPECT_EQ(c, 'x');
}

TEST(MemStream, RefusesPagesWithoutSize) {
  btkMemStream stream;
  EXPECT_FALSE(stream.Open(0, nullptr));
  EXPECT_FALSE(stream);
  EXPECT_EQ(stream.Size(), 0);
}

TEST(MemoryArray, AByteHasItsPageAndPlace) {
  struct Numbered : btkMemoryArray {
    ~Numbered() override { Clear(); }
    void PageCreated(uint32_t index, char*, uint64_t* header) override { *header = 100 + index; }
    void PageFreed(uint32_t, char*, uint64_t header) override { freed = header; }
    uint64_t freed = 0;
  } pages;
  ASSERT_TRUE(pages.Init(10, 0));
  uint32_t index;
  int64_t place, left;
  char* bytes;
  uint64_t header;
  EXPECT_FALSE(pages.Find(25, &index, &place) || pages.PageHeader(2, &header));
  ASSERT_TRUE(pages.LocatePtr(25, &bytes, &left));
  EXPECT_EQ(left, 5);
  *bytes = 'x';
  ASSERT_TRUE(pages.Find(25, &index, &place));
  EXPECT_EQ(pages.PageData(index)[place], 'x');
  EXPECT_TRUE(pages.PageHeader(index, &header));
  EXPECT_EQ(header, 102u);
  pages.Resize(2);
  EXPECT_EQ(pages.freed, 102u);
  EXPECT_FALSE(pages.FindPtr(25, &bytes, &left));
}

TEST(MemoryArray, RotateRecyclesWhatWasRead) {
  btkMemoryArray pages;
  ASSERT_TRUE(pages.Init(4, 4));
  for (uint32_t i = 0; i < 4; i++) *pages.GetPage(i) = static_cast<char>('a' + i);
  int64_t offset = 10;
  pages.Rotate(&offset);
  EXPECT_EQ(offset, 2);
  std::string order;
  for (uint32_t i = 0; i < 4; i++) order += *pages.PageData(i);
  EXPECT_EQ(order, "cdab");
}
