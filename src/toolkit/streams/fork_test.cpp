/*
 * Tests streams that copy what passes through them into a second stream, pipes, and files that
 * compare their last bytes with the disk when they are closed. String buffers and a limited buffer
 * serve as the ends of a fork, so a test can inspect what arrived. The pipe tests write and read
 * in one thread, so output has to be flushed or closed before the matching read. Random data comes
 * from a fixed seed, so a failure can be repeated.
 */
#include "toolkit/streams/fork.h"

#include <gtest/gtest.h>

#include <random>
#include <sstream>

#include "platform/plat/test_folder.h"
#include "toolkit/streams/pipe_stream.h"
#include "toolkit/streams/process.h"
#include "toolkit/streams/verified_file.h"

namespace {

// The stream is a member and the buffer a base class, so the stream is destroyed first, while its
// buffer still exists.
struct Text : std::stringbuf {
  using std::stringbuf::stringbuf;
  btkOStream& stream() {
    output.Attach(this, btkAsciiSerializer::Instance());
    return output;
  }
  btkOStream output;
};

// A stream that accepts a limited number of bytes.
struct Full : std::streambuf {
  explicit Full(std::streamsize room) : room(room) {}
  std::streamsize xsputn(const char* bytes, std::streamsize count) override {
    // With room for 3 bytes, "abcd" is cut to "abc" and 3 is returned. After that the room is 0,
    // and so is the result of later writes.
    count = std::min(count, room);
    room -= count;
    taken.append(bytes, count);
    return count;
  }
  std::streamsize room;
  std::string taken;
};

}  // namespace

TEST(Fork, OutputReachesBoth) {
  Text first, second;
  {
    btkForkOStream fork(&first.stream(), &second.stream());
    fork << "number " << 42 << ' ' << 1.5;
    EXPECT_EQ(first.str(), "number 42 1.5") << "at once";
  }
  // Compared after the fork's scope has ended, so the copy may arrive as late as the fork's
  // destruction.
  EXPECT_EQ(second.str(), first.str());
}

TEST(Fork, OnlyTheFirstCounts) {
  Text good;
  Full full(3);
  btkOStream fullStream, closed;
  fullStream.Attach(&full, btkAsciiSerializer::Instance());
  // One second stream is full after 3 bytes, the other was never attached. Closing has to succeed
  // with both, and `good` gets eight characters per round.
  for (btkOStream* second : {&fullStream, &closed}) {
    btkForkOStream fork(&good.stream(), second);
    fork << "abcd"
         << "efgh";
    EXPECT_TRUE(fork.Close());
  }
  EXPECT_EQ(good.str(), "abcdefghabcdefgh");
  EXPECT_EQ(full.taken, "abc");
  full.room = 100;
  btkForkOStream fork(&fullStream, &good.stream());
  // Now the stream that fails is the first. It takes two of the three bytes, so the copy gets "xy"
  // without the "z".
  full.room = 2;
  fork << "xyz";
  EXPECT_EQ(fork.State(), BTK_STREAM_BAD);
  EXPECT_EQ(good.str(), "abcdefghabcdefghxy");
  EXPECT_FALSE(fork.Close());
}

TEST(Fork, InputIsCopiedAsItIsRead) {
  btkPipeStream pipe;
  ASSERT_TRUE(pipe.Open());
  Text copy;
  btkForkIStream fork(&pipe.Input(), &copy.stream());
  std::mt19937 random(1);
  std::string sent, got;
  for (int round = 0; round < 300; round++) {
    std::string piece(1 + random() % 9000, 0);
    for (char& byte : piece) byte = static_cast<char>(random());
    pipe.Output().Write(piece.data(), piece.size()).Flush();
    sent += piece;
    // Available bytes can be read at once, even if there are fewer than requested.
    while (got.size() < sent.size()) {
      char bytes[700];
      // Asks for 1 to 700 bytes, but not for more than are outstanding: with 1000 sent and 900
      // read, at most 100.
      const size_t count = std::min<size_t>(1 + random() % 700, sent.size() - got.size());
      got.append(bytes, fork.Read(bytes, count));
    }
  }
  // EXPECT_EQ would print both strings on failure, up to 2.7 million random bytes each.
  EXPECT_TRUE(got == sent);
  EXPECT_TRUE(copy.str() == sent);
  // The pipe is empty and its output still open, so without a timeout the next read could wait
  // forever.
  pipe.Input().SetTimeout(btkTimeVal(0, 1000));
  char none;
  EXPECT_EQ(fork.Read(&none, 1), 0);
  EXPECT_EQ(fork.State(), BTK_STREAM_BAD) << "silence is no end";
}

TEST(PipeStream, ValuesAndTheEnd) {
  btkPipeStream pipe;
  ASSERT_TRUE(pipe.Open());
  int32_t value = 0;
  (pipe.Output() << 4711).Flush();
  pipe.Input() >> value;
  EXPECT_EQ(value, 4711);
  btkOPipeStream other(pipe.Output().Detach());
  EXPECT_FALSE(pipe.Output().IsOpen());
  other << 1;
  EXPECT_TRUE(other.Close());
  // The first read gets the 1. The second meets the end, because the detached output was closed,
  // and must leave `value` as it was.
  pipe.Input() >> value >> value;
  EXPECT_EQ(value, 1);
  EXPECT_EQ(pipe.Input().State(), BTK_STREAM_END);
  ASSERT_TRUE(pipe.Open()) << "again";
  pipe.Input().Close();
  pipe.Output() << 2;
  EXPECT_FALSE(pipe.Output().Close()) << "nobody reads";
  ASSERT_TRUE(pipe.Open());
  pipe.Input().Close();
  pipe.Output() << std::string(100000, 'x').c_str();  // too long for the buffer
  EXPECT_FALSE(pipe.Output().Close()) << "nobody has read";
}

// ---- Files whose last bytes are read back

TEST(VerifiedFile, TheLastBytes) {
  std::mt19937 random(1);
  for (int round = 0; round < 200; round++) {
    // Sizes of 1 to 9 bytes meet pieces of 0 to 11, so a piece can be empty or longer than what is
    // kept.
    btkMemoryControlOStreamBuf last(1 + round % 9);
    std::string all;
    for (int i = 0; i < 20; i++) {
      const std::string piece(random() % 12, static_cast<char>('a' + i));
      last.sputn(piece.data(), piece.size());
      all += piece;
      // If 9 bytes are kept, a total of 4 is expected whole, and a total of 30 from position 21
      // on.
      const std::string expected =
          all.substr(all.size() - std::min<size_t>(all.size(), 1 + round % 9));
      ASSERT_EQ(last.Count(), std::ssize(expected));
      ASSERT_TRUE(last.Matches(expected.data()));
    }
  }
}

TEST(VerifiedFile, CloseTellsWhetherTheDiskHasIt) {
  const TestFolder folder;
  const std::string path = folder.path + "file";
  const struct {
    const char* name;
    btkIOSerializer* serializer;
    std::function<void(btkVerifiedFileStream&)> write;
    bool isGood;
  } cases[] = {
      {"nothing", nullptr, [](auto&) {}, true},
      {"lines", nullptr,
       [](auto& file) {
         for (int i = 0; i < 300; i++) file << i << '\n';
       },
       true},
      {"bytes", btkBinarySerializer::Instance(),
       [](auto& file) {
         for (int i = 0; i < 5000; i++) file << i;
       },
       true},
      {"bytes behind a text", nullptr,
       [](auto& file) {
         file << "line\nline\n";
         file.ApplySettings(btkBinarySerializer::Instance());
         file << "line\n";
       },
       true},
      {"moved", nullptr,
       [](btkFileStream& file) { (file << "abc").Flush(), file.SeekPos(1) << "x"; }, true},
      {"changed by others", nullptr,
       [&](auto& file) {
         (file << "abcdef").Flush();
         // Opening this way doesn't truncate, so the file becomes "Xbcdef": the length stays and
         // only the content differs. The temporary closes the file at the end of the statement,
         // before the stream's Close.
         std::fstream(path) << "X";
       },
       false},
      {"cut by others", nullptr,
       [&](auto& file) {
         (file << "abcdef").Flush();
         std::filesystem::resize_file(path, 3);
       },
       false},
      {"cut by itself", nullptr,
       [](btkFileStream& file) { (file << "abcdef").Flush(), file.Truncate(0), file << "x"; },
       true},
      {"continued by a child", nullptr,
       [](btkFileStream& file) {
         btkProcess child;
         file << "parent ";
         child.Create("echo child", nullptr, btkProcess::StdStream, file, btkProcess::StdStream, 0);
         // The file may be closed only after the child has finished writing behind "parent ".
         child.Wait(btkTimeVal::Infinite());
       },
       true},
      {"gone", nullptr, [&](auto& file) { file << "abc", std::filesystem::remove(path); }, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    btkVerifiedFileStream file;
    ASSERT_TRUE(file.OpenCreate(path.c_str(), c.serializer));
    c.write(file);
    EXPECT_EQ(file.Close(), c.isGood);
  }
  btkVerifiedFileStream file;
  const std::filesystem::path before = std::filesystem::current_path();
  // The file is opened by a relative name that no longer leads to it at the time of Close. The
  // current folder belongs to the whole process, so later tests need it restored, too.
  std::filesystem::current_path(folder.path);
  ASSERT_TRUE(file.OpenCreate("file"));
  file << "abc";
  std::filesystem::current_path(before);
  EXPECT_TRUE(file.Close()) << "the program is in another folder";

  folder.write("file", "0123456789");
  ASSERT_TRUE(file.Open(path.c_str(), BTK_FILE_READ | BTK_FILE_WRITE));
  // Replaces two of ten bytes. Eight old ones remain behind them, so the last bytes written aren't
  // the last bytes of the file.
  file << "ab";
  EXPECT_TRUE(file.Close());
  EXPECT_EQ(folder.read("file"), "ab23456789");
}
