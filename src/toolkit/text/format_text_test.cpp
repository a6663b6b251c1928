#include "toolkit/text/format_text.h"

#include <gtest/gtest.h>

#include <string>
#include <thread>

#include "toolkit/core/abort.h"
#include "toolkit/core/thread_context.h"
#include "toolkit/memory/array.h"
#include "toolkit/runtime/message_format.h"
#include "toolkit/text/ring.h"

TEST(FormatText, StaysForTenMore) {
  const char* first = str_printf_alloc(nullptr, "%d", 0);
  for (int i = 1; i < 10; i++) EXPECT_NE(str_printf_alloc(nullptr, "%d", i), first);
  EXPECT_STREQ(first, "0");
  EXPECT_STREQ(str_printf_alloc(nullptr, "%s%400d", first, 1),
               ("0" + std::string(399, ' ') + "1").c_str());
  EXPECT_EQ(str_printf_alloc(nullptr, "%ws", u"\xE9"), first);
  EXPECT_STREQ(first, "\xC3\xA9");
  const std::string large(5000000, 'x');
  EXPECT_EQ(str_printf_alloc(nullptr, "%s%d", large.c_str(), 7), large + "7");
  std::thread([&] {
    btkThreadContext* context = btk_thread_context_create(nullptr);
    EXPECT_NE(str_printf_alloc(nullptr, "other"), first);
    btk_thread_context_delete(context);  // also frees the thread's texts
  }).join();
  EXPECT_STREQ(first, "\xC3\xA9");
}

namespace {
char* ringPrint(char* to, int32_t size, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  char* text = btk_ring_vprintf(to, size, format, arguments);
  va_end(arguments);
  return text;
}
}  // namespace

TEST(FormatText, IntoABuffer) {
  char text[10] = "abc";
  EXPECT_EQ(str_printf_alloc(text, "%s%s", text, text), text);  // the arguments are the target
  EXPECT_STREQ(text, "abcabc");
  EXPECT_EQ(ringPrint(text, 0, "x"), text);
  EXPECT_STREQ(text, "abcabc");
  EXPECT_STREQ(ringPrint(text, 4, "%d", 12345), "123");
  EXPECT_STREQ(ringPrint(text, 4, "ab\xC3\xA9"), "ab");  // no character is cut in half
  EXPECT_STREQ(ringPrint(text, 5, "ab\xC3\xA9"), "ab\xC3\xA9");
}

TEST(FormatText, Wide) {
  char16_t text[700];
  std::string format(600, 'x');
  format += "%d \xC3\xA9";
  EXPECT_EQ(wstr_sprintf(text, format.c_str(), 42), 604);
  EXPECT_TRUE(text == std::u16string(600, 'x') + u"42 \xE9");
  EXPECT_TRUE(int_to_wstr_static(INT32_MIN) == std::u16string(u"-2147483648"));

  char16_t* array = nullptr;
  EXPECT_EQ(zem_wprintf_xar(&array, u"a%dz", 42), 4);
  EXPECT_TRUE(array == std::u16string(u"a42z"));
  EXPECT_EQ(zem_wprintf_xar(&array, u"%s%c%ws%wc%x%d%%%", "\xC3\xA9", 'b', u"cd", 'e', 7), 6);
  EXPECT_TRUE(array == std::u16string(u"\xE9"
                                      u"bcde7"));
  xar_free(&array);
}

TEST(FormatText, ReadsTextsAndLines) {
  int a = 0, b = 0;
  char16_t word[10];
  EXPECT_EQ(wstr_sscanf(u" \xE9t\xE9 5", "%ws%d", word, &a), 2);
  EXPECT_TRUE(word == std::u16string(u"\xE9t\xE9"));
  EXPECT_EQ(a, 5);

  FILE* stream = tmpfile();
  EXPECT_EQ(str_fprintf(stream, "%d\n%s\n", 7, std::string(510, 'x').c_str()), 513);
  EXPECT_EQ(str_fprintf(stream, "%s: 95%\n", "part"), 0) << "and nothing is written";
  EXPECT_EQ(str_fputs_len("8 9", stream), 3);
  rewind(stream);
  char text[600];
  EXPECT_EQ(str_fscanf_line(stream, "%d %d", &a, &b), 1);
  EXPECT_EQ(a, 7);
  EXPECT_EQ(str_fscanf_line(stream, "%s", text), 1);
  EXPECT_EQ(str_fscanf_line(stream, "%d %d", &a, &b), 2);
  EXPECT_EQ(a + b, 17);
  EXPECT_EQ(str_fscanf_line(stream, "%d", &a), -1);
  fclose(stream);
}

TEST(MessageFormat, Specifications) {
  btk_set_abort_hook([](const char*, const char*, int, const char*) { return 0; });
  const struct {
    const char* format;
    const char* spec;
    btkPrintfType type;
    int stars;
  } cases[] = {
      {"%-08.3lf x", "%-08.3lf", BTK_PRINTF_DOUBLE, 0},
      {"%*.*s", "%*.*s", BTK_PRINTF_TEXT, 2},
      {"%lld", "%I64d", BTK_PRINTF_INT64, 0},
      {"%ws", "%s", BTK_PRINTF_WIDE_TEXT, 0},
      {"%5S", "%5s", BTK_PRINTF_WIDE_TEXT, 0},
      {"%X", "%X", BTK_PRINTF_INT, 0},
      {"%pd", "%s", BTK_PRINTF_PATH, 0},
      {"%p", "%p", BTK_PRINTF_POINTER, 0},
      {"%n", "%", BTK_PRINTF_INVALID, 0},
      {"%ls", "%", BTK_PRINTF_INVALID, 0},
      {"%5.", "%5.", BTK_PRINTF_INVALID, 0},
  };
  for (const auto& c : cases) {
    const char* at = c.format;
    btkPrintfType type;
    std::string spec;
    EXPECT_EQ(parse_conver_spec(&at, &type, &spec), c.stars) << c.format;
    EXPECT_EQ(type, c.type) << c.format;
    EXPECT_EQ(spec, c.spec);
  }
  btk_set_abort_hook(nullptr);
}

TEST(MessageFormat, ArgumentsOfAMessage) {
  btkMessageArguments arguments;
  EXPECT_EQ(msg_format_scan_args("%CModel %0s has %1d parts, 5%%%Q", &arguments), 0);
  EXPECT_EQ(arguments.count, 2);
  EXPECT_EQ(arguments.at[0].type, BTK_MESSAGE_TEXT);
  EXPECT_EQ(arguments.at[1].type, BTK_MESSAGE_INT);
  EXPECT_EQ(msg_format_scan_args("%9w %2.3f %1q", &arguments), 0);
  EXPECT_EQ(arguments.count, 10);
  EXPECT_EQ(arguments.at[2].type, BTK_MESSAGE_DOUBLE);
  for (const char* wrong : {"%a", "%", "%0", "%0x", "%1 "}) {
    EXPECT_EQ(msg_format_scan_args(wrong, &arguments), BTK_MESSAGE_WRONG) << wrong;
  }
}
