#include "toolkit/runtime/sink.h"

#include <gtest/gtest.h>

#include <cstring>

#include "toolkit/runtime/scan.h"

namespace {
int scan(btkSinkContext* source, const btkSinkOps& operations, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const int count = btk_scanf_stream_low(source, &operations, format, arguments, nullptr);
  va_end(arguments);
  return count;
}
}  // namespace

TEST(Sink, WritesThroughABuffer) {
  FILE* stream = tmpfile();
  char buffer[4];
  btkSinkContext sink = {stream, buffer, buffer, buffer + 4};
  for (const char* text : {"ab", "cd", "e", "fghijk", "l"}) {
    EXPECT_EQ(btk_stream_sink_ops.write(&sink, text, strlen(text)), strlen(text));
  }
  EXPECT_EQ(btk_stream_sink_ops.finish(&sink), 0);
  EXPECT_EQ(btk_stream_sink_ops.finish(&sink), 0);  // writes nothing a second time
  rewind(stream);
  char text[20] = "";
  EXPECT_STREQ(fgets(text, sizeof(text), stream), "abcdefghijkl");
  fclose(stream);
}

TEST(Sink, ReadsThroughABufferOfAnySize) {
  for (int size = 1; size < 8; size++) {
    FILE* stream = tmpfile();
    fputs("12 1e+z 7", stream);
    rewind(stream);
    char buffer[8];
    btkSinkContext source = {stream, buffer, buffer + size, buffer + size};
    int number = 0;
    float real = 0;
    char text[10];
    EXPECT_EQ(scan(&source, btk_stream_sink_ops, "%d%f", &number, &real), 2);
    EXPECT_EQ(number + real, 13);
    EXPECT_EQ(scan(&source, btk_stream_sink_ops, "%s%d", text, &number), 2);
    EXPECT_STREQ(text, "e+z") << size;
    EXPECT_EQ(number, 7);
    EXPECT_EQ(scan(&source, btk_stream_sink_ops, "%d", &number), -1);
    fclose(stream);
  }
}

TEST(Sink, MemoryTakesWhatFits) {
  char bytes[4] = "";
  btkSinkContext sink = {nullptr, bytes, bytes, bytes + 3};
  EXPECT_EQ(btk_memory_sink_ops.write(&sink, "ab", 2), 2);
  EXPECT_EQ(btk_memory_sink_ops.write(&sink, "cd", 2), 1);
  EXPECT_EQ(btk_memory_sink_ops.write(&sink, "e", 1), 0);
  EXPECT_STREQ(bytes, "abc");
  EXPECT_EQ(btk_memory_sink_ops.refill(&sink), -1);
}

TEST(Sink, MemoryIsReadOn) {
  char text[] = "1e+z";
  btkSinkContext source = {nullptr, text, text, text + 4};
  double real = 0;
  char rest[5];
  scan(&source, btk_memory_sink_ops, "%lf", &real);
  scan(&source, btk_memory_sink_ops, "%s", rest);
  EXPECT_STREQ(rest, "e+z");
}
