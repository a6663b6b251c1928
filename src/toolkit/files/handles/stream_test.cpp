/*
 * Checks streams from the outside: the tests open real files in a temporary folder, use them
 * through the pfu functions, and compare the statuses and the bytes on disk with what is expected.
 * Many cases run with several buffer sizes, since the size decides whether a text waits in the
 * buffer or goes straight to the system. A stream is closed before its file is compared, because
 * until then some bytes may exist only in the buffer. A few tests also look into the stream
 * record, to learn its state or what is left to write.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <random>

#include "platform/plat/test_folder.h"
#include "platform/win/files.h"
#include "platform/win/handle.h"
#include "platform/win/thread.h"
#include "platform/win/wait.h"
#include "toolkit/editing/text_arrays.h"
#include "toolkit/files/handles/stream_record.h"
#include "toolkit/memory/array.h"

namespace {

constexpr int32_t kBoth = PFU_READ | PFU_WRITE;

struct Opened {
  // Keeps the status instead of checking it, so that tests can also open files that must be
  // refused.
  Opened(std::string name, int32_t access, int32_t mode, int32_t bufferSize) {
    status = pfu_fopen(name.data(), access, mode, bufferSize, &stream);
  }
  pfuOpenStream stream;
  int32_t status;
};

// Reads a whole file in pieces of `step` bytes, and expects that the reading stops at the end of
// the file and not at another failure.
std::string readAll(const std::string& name, int32_t mode, int32_t bufferSize, int32_t step) {
  Opened file(name, PFU_READ, mode, bufferSize);
  std::string text, piece(step, 0);
  int32_t got;
  do {
    file.status = pfu_fread(file.stream, step, &got, piece.data());
    // Append before looking at the status, since the last bytes can arrive together with
    // PFU_END_OF_FILE. With "a\r\nb" and a step of 2, the first read gives "a\n" and success, the
    // second gives "b" and the end.
    text.append(piece, 0, got);
  } while (file.status == PFU_SUCCESS);
  EXPECT_EQ(file.status, PFU_END_OF_FILE);
  return text;
}

}  // namespace

// Does the same random steps on a file and on a string, and compares them after each step. The
// buffer size is also the seed, so a failing run can be repeated.
TEST(HandleStream, BehavesLikeBytesInMemory) {
  const TestFolder folder;
  for (const int32_t bufferSize : {0, 1, 7, 64, 4096}) {
    SCOPED_TRACE(bufferSize);
    std::mt19937 random(bufferSize);
    const auto upTo = [&](int32_t limit) { return static_cast<int32_t>(random() % (limit + 1)); };
    Opened file(folder.path + "bytes", kBoth | PFU_EMPTY, PFU_BINARY, bufferSize);
    std::string model;
    size_t position = 0;
    for (int step = 0; step < 3000; step++) {
      // Three of four pieces have at most 20 bytes and the others up to 300, so that some fit into
      // a buffer of 64 bytes and others have to go around it.
      std::string piece(upTo(upTo(3) ? 20 : 300), 0);
      switch (upTo(3)) {
        case 0:
          position = upTo(static_cast<int32_t>(model.size()));
          ASSERT_EQ(pfu_fseek(file.stream, static_cast<int32_t>(position), 0), PFU_SUCCESS);
          break;
        case 1:
          if (upTo(9) == 0) {
            ASSERT_EQ(pfu_fseek(file.stream, 0, win::FROM_START), PFU_SUCCESS);
            // A longer size is possible too. The string then grows by zero bytes, and the file
            // must do the same.
            model.resize(upTo(2000));
            ASSERT_EQ(pfu_ftruncate(file.stream, static_cast<int32_t>(model.size())), PFU_SUCCESS);
            position = model.size();
          }
          break;
        case 2: {
          // Writing straight after reading is refused until a seek, so this step is left out.
          // Reading after writing is treated alike below.
          if (file.stream->state == pfuState::Reading) break;
          for (char& byte : piece) byte = static_cast<char>(random());
          ASSERT_EQ(pfu_fwrite(file.stream, static_cast<int32_t>(piece.size()), piece.data()),
                    PFU_SUCCESS);
          // Overwrites what is there and grows past the end, as a file does: "xyz" at position 4
          // of "abcdef" gives "abcdxyz", and the position becomes 7.
          model.replace(std::min(position, model.size()), piece.size(), piece);
          position += piece.size();
          break;
        }
        default: {
          if (file.stream->state == pfuState::Writing) break;
          int32_t got;
          const int32_t status =
              pfu_fread(file.stream, static_cast<int32_t>(piece.size()), &got, piece.data());
          ASSERT_EQ(piece.substr(0, got), model.substr(position, got));
          // Only a read that wanted bytes and got none must report the end of the file. In the
          // other cases the status is compared with itself, since a short read may return either
          // status.
          ASSERT_EQ(status, got > 0 || piece.empty() ? status : int32_t{PFU_END_OF_FILE});
          ASSERT_EQ(got, static_cast<int32_t>(std::min(piece.size(), model.size() - position)));
          position += got;
        }
      }
      // The position has to leave out bytes that were read ahead and include those that still wait
      // to be written.
      ASSERT_EQ(pfu_ftell(file.stream), static_cast<int32_t>(position));
    }
    EXPECT_EQ(file.stream.close(), PFU_SUCCESS);
    EXPECT_EQ(folder.read("bytes"), model);
  }
}

TEST(HandleStream, TextHasTheLineEndsOfFiles) {
  const TestFolder folder;
  // Carriage returns in the written text are dropped, and each line feed gets a new one in the
  // file. That is why "a\nb" and "a\r\nb" give the same file, and five carriage returns give an
  // empty one.
  const struct {
    const char *written, *inFile, *read;
  } cases[] = {
      {"a\nb", "a\r\nb", "a\nb"},
      {"a\r\nb", "a\r\nb", "a\nb"},
      {"\r\r\r\r\r", "", ""},
      {"\n\n\n\n\n\n\nabcdefghijk\n\n", "\r\n\r\n\r\n\r\n\r\n\r\n\r\nabcdefghijk\r\n\r\n",
       "\n\n\n\n\n\n\nabcdefghijk\n\n"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.inFile);
    for (const int32_t bufferSize : {0, 1, 2, 3, 16, 64}) {
      const std::string name = folder.path + "text";
      Opened file(name, PFU_WRITE | PFU_EMPTY, PFU_TEXT, bufferSize);
      EXPECT_EQ(pfu_fputs(file.stream, c.written), PFU_SUCCESS);
      EXPECT_EQ(file.stream.close(), PFU_SUCCESS);
      EXPECT_EQ(folder.read("text"), c.inFile);
      for (const int32_t step : {1, 2, 5, 100}) {
        EXPECT_EQ(readAll(name, PFU_TEXT, bufferSize, step), c.read);
      }
    }
  }
  // The conversion may drop all of the last bytes in a file.
  const std::string name = folder.write("returns", "a\r\r\r\r");
  // With 2 bytes the buffer receives "a\r", "\r\r" and "\r". The last two leave nothing after
  // conversion, so pfu_fread has to go on to the end instead of returning success without a byte.
  for (const int32_t bufferSize : {0, 2, 3}) {
    EXPECT_EQ(readAll(name, PFU_TEXT, bufferSize, 1), "a");
  }
}

TEST(HandleStream, LinesFitWithTheirEnd) {
  const TestFolder folder;
  const struct {
    const char *contents, *line;
    int32_t status;
  } cases[] = {
      {"abc\n", "abc\n", PFU_SUCCESS}, {"abcd\n", "abcd", PFU_TOO_LONG},
      {"abc", "abc", PFU_END_OF_FILE}, {"abcd", "abcd", PFU_END_OF_FILE},
      {"", "", PFU_END_OF_FILE},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.contents);
    for (const int32_t bufferSize : {0, 16}) {
      Opened file(folder.write("lines", c.contents), PFU_READ, PFU_TEXT, bufferSize);
      // There is room for four bytes and the closing zero. The dashes show that even an empty file
      // makes pfu_fgets store that zero.
      char line[5] = "----", next;
      EXPECT_EQ(pfu_fgets(file.stream, line, sizeof(line)), c.status);
      EXPECT_STREQ(line, c.line);
      // "abcd" fills the array in both cases, so pfu_fgets must look ahead to tell a long line
      // from the end of the file. The line feed it finds must still be there for the next read.
      if (c.status == PFU_TOO_LONG) { EXPECT_EQ(pfu_fgetc(file.stream, &next), PFU_SUCCESS); }
    }
  }
}

TEST(HandleStream, OpensAsAsked) {
  const TestFolder folder;
  const struct {
    int32_t access;
    // The contents before and after; null: there is no file. "+" is written if the mode allows it.
    const char *old, *afterwards;
    int32_t status;
  } cases[] = {
      {PFU_READ, nullptr, "", PFU_SUCCESS},
      {PFU_WRITE, "old", "+ld", PFU_SUCCESS},
      {PFU_WRITE | PFU_EMPTY, "old", "+", PFU_SUCCESS},
      {kBoth | PFU_APPEND, "old", "old+", PFU_SUCCESS},
      {PFU_ONLY_NEW, nullptr, "", PFU_SUCCESS},
      {PFU_ONLY_NEW, "old", "old", PFU_EXISTS},
      {5, "old", "old", PFU_MISUSE},
      {PFU_APPEND, "old", "old", PFU_MISUSE},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.access);
    // Removes what the row before has left, as rows with a null `old` need a missing file.
    std::filesystem::remove(folder.path + "file");
    if (c.old) folder.write("file", c.old);
    Opened file(folder.path + "file", c.access, PFU_BINARY, 64);
    EXPECT_EQ(file.status, c.status);
    if (c.access & PFU_WRITE) pfu_fputc(file.stream, '+');
    EXPECT_NE(file.stream.close(), PFU_MISUSE);
    EXPECT_EQ(folder.read("file"), c.afterwards);
  }
  EXPECT_EQ(Opened(folder.path + "file", PFU_READ, 3, 0).status, PFU_MISUSE);
  EXPECT_EQ(Opened(folder.path, PFU_READ, PFU_TEXT, 0).status, PFU_IS_FOLDER);
  EXPECT_EQ(Opened(std::string(256, 'x'), PFU_READ, PFU_TEXT, 0).status, PFU_TOO_LONG);
}

TEST(HandleStream, WhoHasAFileOpenHasItAlone) {
  const TestFolder folder;
  Opened file(folder.write("file", "old"), PFU_READ, PFU_BINARY, 64);
  // The refused call asks for an empty file, so the old contents must survive until it is known
  // that nobody else has the file open.
  EXPECT_EQ(Opened(folder.path + "file", PFU_WRITE | PFU_EMPTY, PFU_BINARY, 0).status, PFU_BUSY);
  EXPECT_EQ(folder.read("file"), "old");
}

TEST(HandleStream, RefusesWhatItIsntOpenFor) {
  const TestFolder folder;
  Opened file(folder.write("file", "abc"), kBoth, PFU_BINARY, 64);
  char byte;
  EXPECT_EQ(pfu_fgetc(file.stream, &byte), PFU_SUCCESS);
  EXPECT_EQ(pfu_fputc(file.stream, 'x'), PFU_MISUSE);
  // A seek is what allows the change from reading to writing. It also sets the position to 1,
  // where the 'x' replaces the 'b'.
  EXPECT_EQ(pfu_fseek(file.stream, 1, win::FROM_START), PFU_SUCCESS);
  EXPECT_EQ(pfu_fputc(file.stream, 'x'), PFU_SUCCESS);
  EXPECT_EQ(pfu_fgetc(file.stream, &byte), PFU_MISUSE);
  EXPECT_EQ(file.stream.close(), PFU_SUCCESS);
  EXPECT_EQ(file.stream.close(), PFU_NO_CHANGE);
  EXPECT_EQ(folder.read("file"), "axc");

  Opened reader(folder.path + "file", PFU_READ, PFU_BINARY, 64);
  EXPECT_EQ(pfu_fputc(reader.stream, 'x'), PFU_MISUSE);
  EXPECT_EQ(pfu_fputc(nullptr, 'x'), PFU_MISUSE);
  EXPECT_EQ(pfu_ftell(nullptr), -1);
}

TEST(HandleStream, AFileThatWasCutIsAFailure) {
  const TestFolder folder;
  const FullDisk disk(100);
  Opened file(folder.path + "file", PFU_WRITE, PFU_BINARY, 1024);
  // 150 bytes fit into half of the 1024, so nothing reaches the disk yet and the failure first
  // shows in the flush. That writes 100 bytes and leaves 50.
  EXPECT_EQ(pfu_fputs(file.stream, std::string(150, 'x').c_str()), PFU_SUCCESS);
  EXPECT_EQ(pfu_fflush(file.stream), PFU_TOO_LARGE);
  EXPECT_EQ(file.stream->count - file.stream->position, 50);  // the bytes that weren't written
  EXPECT_EQ(file.stream.close(), PFU_TOO_LARGE);

  Opened direct(folder.path + "direct", PFU_WRITE, PFU_BINARY, 64);  // no room for the text
  EXPECT_EQ(pfu_fputs(direct.stream, std::string(150, 'x').c_str()), PFU_TOO_LARGE);
  EXPECT_EQ(direct.stream.close(), PFU_TOO_LARGE) << "though nothing was left in the buffer";
}

TEST(HandleStream, ARefusedTextCanBeWrittenAgain) {
  const TestFolder folder;
  for (const char* next : {"cdef", "gh"}) {
    Opened file(folder.path + next, PFU_WRITE, PFU_BINARY, 8);
    EXPECT_EQ(pfu_fputs(file.stream, "abcd"), PFU_SUCCESS);
    {
      const FullDisk disk(2);
      // "abcd" fills half of the buffer, which leaves room for two bytes, so "cdef" needs a flush
      // first. That stops after "ab", and nothing of "cdef" is taken.
      EXPECT_EQ(pfu_fputs(file.stream, "cdef"), PFU_TOO_LARGE);
      EXPECT_EQ(pfu_fputs(file.stream, "cdef"), PFU_TOO_LARGE);
    }
    EXPECT_EQ(pfu_fputs(file.stream, next), PFU_SUCCESS);
    // Writing the refused text again makes up for the failure. "gh" is another text, so "cdef"
    // stays lost and closing must report it, although "gh" itself arrives.
    EXPECT_EQ(file.stream.close() == PFU_SUCCESS, std::string(next) == "cdef");
    EXPECT_EQ(folder.read(next), std::string("abcd") + next);
  }
}

TEST(HandleStream, PrintsAndListsWhatIsOpen) {
  const TestFolder folder;
  pfu_set_dbg_list(1);
  Opened file(folder.path + "file", PFU_WRITE, PFU_TEXT, 64);
  char** names = pfu_get_dbg_list();
  pfuPath path;
  pfu_get_path(file.stream, path);
  ASSERT_EQ(xar_count(&names), 1);
  EXPECT_STREQ(names[0], path);
  EXPECT_TRUE(std::string_view(path).ends_with("|file")) << path;
  str_xar_free(&names);
  EXPECT_EQ(pfu_fprintf(file.stream, "%ws %d", u"\u00E9", 7), PFU_SUCCESS);
  // The percent sign before the line feed starts no valid conversion, so the format is refused
  // before anything is printed.
  EXPECT_EQ(pfu_fprintf(file.stream, "%s: 95%\n", "part"), PFU_MISUSE) << "and nothing is written";
  EXPECT_EQ(file.stream.close(), PFU_SUCCESS);
  EXPECT_EQ(folder.read("file"), "\u00E9 7");
  names = pfu_get_dbg_list();
  EXPECT_EQ(xar_count(&names), 0);
  str_xar_free(&names);
  pfu_set_dbg_list(0);
}

TEST(HandleStream, AThreadThatIsEndedWritesItsText) {
  // Static, because a lambda that is passed as a plain function can't capture a local variable.
  static std::atomic<bool> isAsked;
  const TestFolder folder;
  Opened file(folder.path + "file", PFU_WRITE, PFU_BINARY, 64);
  pfu_fputs(file.stream, "text");
  win::Handle thread;
  ASSERT_TRUE(win::CreateThread(
      [](void* opened) -> uint32_t {
        pfuOpenStream stream;
        // Hands the stream over to an object of this thread. The text is still in the buffer and
        // no one closes the stream explicitly, so it reaches the file only if that object is
        // cleaned up when the thread ends.
        std::swap(*&stream, *static_cast<PF_File_Ptr**>(opened));
        while (!isAsked) continue;
        return 0;
      },
      &file.stream, 0, &thread, nullptr));
  // The thread is asked to end while `isAsked` is still false, so it can't have returned by itself
  // before.
  EXPECT_TRUE(win::TerminateThread(thread, 0));
  isAsked = true;
  EXPECT_EQ(win::WaitForSingleObject(thread, 20000), win::WAIT_DONE);
  win::CloseHandle(thread);
  EXPECT_EQ(folder.read("file"), "text");
}

TEST(HandleStream, StatusesHaveTexts) {
  EXPECT_STREQ(pfu_status_to_msg(PFU_NO_FOLDER), "Entry Is Not a Directory");
  EXPECT_STREQ(pfu_status_to_msg(35), "Trans-Bomb Exploded");
  // 36 has no text. The call must still return after it has reported the fatal message.
  EXPECT_STREQ(pfu_status_to_msg(36), "UNDEFINED STATUS");
}
