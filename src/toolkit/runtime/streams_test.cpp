#include "toolkit/runtime/streams.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <string>

#include "platform/plat/text.h"
#include "toolkit/runtime/print.h"
#include "toolkit/runtime/scan.h"

namespace {

// A temporary file that contains `text`. It is deleted when it is closed.
struct File {
  explicit File(const std::string& text = "") : stream(tmpfile()) {
    fwrite(text.data(), 1, text.size(), stream);
    rewind(stream);
  }
  ~File() { fclose(btk_rtl_stream_reset(stream)); }
  File(const File&) = delete;
  operator FILE*() const { return stream; }
  std::string text() const {
    rewind(stream);
    std::string all;
    for (int byte; (byte = fgetc(stream)) != EOF;) all += static_cast<char>(byte);
    return all;
  }
  FILE* const stream;
};

int calls;

TEST(Streams, EveryWayOutGoesThroughTheOperations) {
  const struct {
    const char* name;
    int (*write)(FILE* stream);
    const char* written;
  } cases[] = {
      {"fwrite", [](FILE* to) { return static_cast<int>(btk_fwrite("a", 1, 1, to)); }, "a"},
      {"fputs", [](FILE* to) { return btk_fputs("a", to); }, "a"},
      {"fputc", [](FILE* to) { return btk_fputc('a', to); }, "a"},
      {"fputws", [](FILE* to) { return btk_fputws(u"\x20AC", to); }, "\u20AC"},
      {"fputwc", [](FILE* to) { return int{btk_fputwc(u'\xE9', to)}; }, "\u00E9"},
      {"fprintf", [](FILE* to) { return btk_fprintf(to, "%d", 1); }, "1"},
      {"fwprintf", [](FILE* to) { return btk_fwprintf(to, u"%d", 1); }, "1"},
      {"puts", [](FILE*) { return btk_puts("a"); }, "a\n"},
      {"putws", [](FILE*) { return btk_putws(u"a"); }, "a\n"},
      {"printf", [](FILE*) { return btk_printf("%s", "a"); }, "a"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const File file, other;
    btkStreamOps& operations = *btk_stream_ops(file);
    operations.fwrite = [](const void* data, size_t size, size_t count, FILE* to) {
      return calls++, fwrite(data, size, count, to);
    };
    operations.fputs = [](const char* text, FILE* to) { return calls++, fputs(text, to); };
    operations.fputc = [](int byte, FILE* to) { return calls++, fputc(byte, to); };
    FILE* const before = btk_stdout();
    btk_stdout_set(file);
    calls = 0;
    EXPECT_GE(c.write(file), 0);
    EXPECT_GT(calls, 0);
    btk_stdout_set(before);
    calls = 0;
    EXPECT_GE(btk_fputs("a", other), 0);
    EXPECT_EQ(calls, 0) << "another stream";
    EXPECT_EQ(file.text(), c.written);
  }
}

TEST(Streams, EveryWayInGoesThroughTheOperations) {
  const struct {
    const char* name;
    int (*read)(FILE* stream);
  } cases[] = {
      {"fgetc", [](FILE* from) { return btk_fgetc(from); }},
      {"fgetwc", [](FILE* from) { return int{btk_fgetwc(from)}; }},
      {"fgetws",
       [](FILE* from) {
         char16_t line[4];
         return btk_fgetws(line, 4, from) ? int{line[0]} : -1;
       }},
      {"fscanf",
       [](FILE* from) {
         char character = 0;
         btk_fscanf(from, "%c", &character);
         return int{character};
       }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const File file("abc\n");
    btkStreamOps& operations = *btk_stream_ops(file);
    operations.fread = [](void* data, size_t size, size_t count, FILE* from) {
      return calls++, fread(data, size, count, from);
    };
    operations.fgetc = [](FILE* from) { return calls++, fgetc(from); };
    calls = 0;
    EXPECT_EQ(c.read(file), 'a');
    EXPECT_GT(calls, 0);
  }
}

TEST(Streams, WideTextComesUnitByUnit) {
  const struct {
    const char* name;
    std::string text;
  } cases[] = {
      {"one to four bytes", "a\u00E9\u20AC\U0001F600\U0010FFFF!"},
      {"damaged",
       "\xC3"
       "a\xE2\x82"
       "b\xFF\x80"
       "c\xE2\x82"},
      {"cut", "\xF0\x9F\x98"},
      {"empty", ""},
  };
  for (const auto& c : cases) {
    for (const size_t buffer : {0, 1, 3, 4096}) {  // characters may cross the end of the buffer
      SCOPED_TRACE(std::string(c.name) + " " + std::to_string(buffer));
      const File file(c.text);
      std::vector<char> space(buffer + 1);
      setvbuf(file, space.data(), buffer ? _IOFBF : _IONBF, buffer);
      std::u16string read;
      for (int32_t unit; (unit = btk_fgetwc(file)) >= 0;) read += static_cast<char16_t>(unit);
      EXPECT_EQ(read, plat::ToUtf16(c.text));
      setvbuf(file, nullptr, _IONBF, 0);
    }
  }
}

TEST(Streams, WideLines) {
  const File file("a\U0001F600\n\nb");
  char16_t line[3];
  std::u16string lines;
  while (btk_fgetws(line, 3, file)) lines += std::u16string(line) + u"|";
  EXPECT_EQ(lines, u"a\xD83D|\xDE00\n|\n|b|");  // reads two units at a time
  errno = 0;
  EXPECT_EQ(btk_fputwc(0xD83D, file), -1) << "half a character";
  EXPECT_EQ(errno, EILSEQ);
}

TEST(Streams, StandardStreams) {
  FILE* const before = btk_stdout();
  EXPECT_FALSE(btk_stdout_set(nullptr));
  EXPECT_EQ(btk_stdout(), before);
  FILE* const full = fopen("/dev/full", "w");
  setvbuf(full, nullptr, _IONBF, 0);
  btk_stdout_set(full);
  EXPECT_LT(btk_puts("a"), 0);
  btk_stdout_set(before);
  fclose(full);
}

}  // namespace
