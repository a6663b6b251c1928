#include "toolkit/files/streams/wide_io.h"

#include <gtest/gtest.h>
#include <pty.h>
#include <sys/wait.h>
#include <termios.h>
#include <unistd.h>

#include <random>
#include <string>

#include "platform/plat/test_folder.h"
#include "platform/plat/text.h"
#include "toolkit/files/stream.h"
#include "toolkit/test_child.h"

namespace {

pfaOwner openFile(const std::string& name, const char* mode) {
  return pfaOwner(pfa_fopen_name(name.c_str(), mode, PFA_AS_NAMED));
}

TEST(WideIo, LinesOfAFileInAnyRoom) {
  const TestFolder folder;
  const std::u16string text = u"a\ndéjà vu €\n\n日本😀語\n😀😀 and the last one";
  ASSERT_EQ(pfa_fputws(text.c_str(), openFile(folder.path + "text", "w").get()), 0);
  for (int32_t room = 3; room < 30; room++) {
    SCOPED_TRACE(room);
    const pfaOwner file = openFile(folder.path + "text", "r");
    std::u16string all, line(room, u'#');
    while (pfa_fgetws(line.data(), room, file.get())) {
      const std::u16string piece = line.c_str();
      ASSERT_FALSE(piece.empty());
      ASSERT_LE(piece.find(u'\n') + 1, piece.size() * (piece.find(u'\n') != piece.npos));
      ASSERT_FALSE(piece.back() >= 0xD800 && piece.back() < 0xDC00);
      if (room == 29) { EXPECT_TRUE(piece.ends_with(u'\n') || piece.ends_with(u"one")); }
      all += piece;
    }
    EXPECT_EQ(all, text);
  }
  const pfaOwner file = openFile(folder.write("other", "é😀\xC3\n\xFF"), "rb");
  char16_t line[9];
  EXPECT_EQ(pfa_fgetws(line, 1, file.get()), line);
  EXPECT_EQ(std::u16string(line), u"");
  for (const char16_t* expected : {u"é", u"\xFFFD"}) {
    EXPECT_EQ(pfa_fgetws(line, 2, file.get()), line);
    EXPECT_EQ(std::u16string(line), expected);
  }
  for (const char16_t* expected : {u"\xDCC3\n", u"\xDCFF"}) {  // invalid bytes are preserved
    EXPECT_EQ(pfa_fgetws(line, 9, file.get()), line);
    EXPECT_EQ(std::u16string(line), expected);
  }
  EXPECT_EQ(pfa_fgetws(line, 9, file.get()), nullptr);

  const pfaOwner whole = openFile(folder.write("short", "four\n"), "r");
  EXPECT_EQ(pfa_fgetws(line, 6, whole.get()), line);
  EXPECT_EQ(std::u16string(line), u"four\n") << "it just fits";
}

// A file with arbitrary bytes must be read without losing any.
TEST(WideIo, LinesOfAFileThatIsNoText) {
  const TestFolder folder;
  std::mt19937 random(5);
  for (int round = 0; round < 200; round++) {
    std::string bytes(random() % 30, 0);
    for (char& byte : bytes) byte = "a\n\xC3\xA9\xF0\x9F\x98\x80"[random() % 8];
    const pfaOwner file = openFile(folder.write("text", bytes), "rb");
    const int32_t room = 5 + static_cast<int32_t>(random() % 9);
    std::u16string all, line(room, u'#');
    while (pfa_fgetws(line.data(), room, file.get())) all += line.c_str();
    ASSERT_EQ(plat::ToUtf8(all), bytes) << room;
  }
}

TEST(WideIo, SingleCharacters) {
  const TestFolder folder;
  {
    const pfaOwner file = openFile(folder.path + "text", "w");
    for (const char16_t unit : u"aé\xD800€") {
      pfa_put_unicode_wc(unit, file.get());
      pfa_putwc(unit, file.get());
    }
  }
  using namespace std::string_literals;
  EXPECT_EQ(folder.read("text"),
            "\xEF\xBB\xBF"
            "aaéé €€\0\0"s);

  folder.write("text", "aé€😀\x80\xC3");
  const pfaOwner file = openFile(folder.path + "text", "rb");
  for (const int32_t unit : {0x61, 0xE9, 0x20AC, 0xFFFD, 0xFFFD, 0xFFFD, -1}) {
    EXPECT_EQ(pfa_getwc(file.get()), unit);
  }
  EXPECT_EQ(pfa_get_unicode_wc(file.get()), 0xFFFF);
}

TEST(WideIo, Lengths) {
  const struct {
    char lead;
    int32_t length;
  } cases[] = {{'A', 1}, {'\xC3', 2}, {'\xE3', 3}, {'\xF0', 4}, {'\x80', 2}};
  for (const auto& c : cases) EXPECT_EQ(mb_char_len(c.lead), c.length);
  EXPECT_EQ(wchar_mb_len(u'€'), 3);
  EXPECT_EQ(wchar_mb_len(0xD800), -1);
  EXPECT_EQ(wchar_native_len(0xD800), 1);

  char16_t unit = 0;
  EXPECT_EQ(zem_mbtowc(&unit, "é", 1), -1);
  EXPECT_EQ(zem_mbtowc(&unit, "é", -1), 2);
  EXPECT_EQ(unit, u'é');
  EXPECT_EQ(zem_mbtowc(&unit, "", 1), 1);
  EXPECT_EQ(unit, 0);
  EXPECT_EQ(zem_mbtowc(&unit, nullptr, 1), -1);
}

TEST(WideIo, DISABLED_password) {
  int terminal = -1;
  const pid_t reader = forkpty(&terminal, nullptr, nullptr, nullptr);
  if (reader == 0) {
    char16_t line[20];
    const bool isRead = console_read_line_no_echo(line, 20);
    _exit(isRead && std::u16string(line).starts_with(u"géheim") ? 7 : 1);
  }
  int status = 0;
  for (termios state; waitpid(reader, &status, WNOHANG) == 0;) {
    ASSERT_EQ(tcgetattr(terminal, &state), 0);
    if (state.c_lflag & ECHO) continue;
    ASSERT_EQ(write(terminal, "gé\x1Aheim\n", 9), 9);
    waitpid(reader, &status, 0);
    break;
  }
  printf("%d", WEXITSTATUS(status));
}
TEST(WideIo, ReadsALineThatNobodySees) {
  if (!hasTerminals()) GTEST_SKIP() << "no pseudo-terminals here";
  EXPECT_EQ(runChild("WideIo.DISABLED_password").output, "7");
}

// An invalid byte must not affect the following characters.
TEST(WideIo, GoesOnBehindWhatIsNoText) {
  const TestFolder folder;
  const std::string name = folder.write("old", "caf\xE9\nrest\xF0");
  const std::u16string expected = u"caf\xFFFD\nrest\xFFFD";
  FILE* const stream = fopen(name.c_str(), "r");
  const pfaOwner file = openFile(name, "rb");
  const auto readAll = [](const auto& next) {
    std::u16string text;
    for (int32_t unit; (unit = next()) >= 0;) text += static_cast<char16_t>(unit);
    return text;
  };
  EXPECT_EQ(readAll([&] { return stream_getwc(stream); }), expected);
  EXPECT_EQ(readAll([&] { return pfa_getwc(file.get()); }), expected);
  rewind(stream);
  const auto byte = [](void* from) { return fgetc(static_cast<FILE*>(from)); };
  EXPECT_EQ(readAll([&] { return getwc_by_language(byte, stream); }), u"caf\nrest\xFFFD");
  fclose(stream);
}

TEST(WideIo, DISABLED_interrupted) {
  int terminal;
  const pid_t reader = forkpty(&terminal, nullptr, nullptr, nullptr);
  if (reader == 0) {
    char16_t line[20];
    console_read_line_no_echo(line, 20);
    _exit(1);
  }
  termios state;
  do { ASSERT_EQ(tcgetattr(terminal, &state), 0); } while (state.c_lflag & ECHO);
  ASSERT_EQ(write(terminal, "x\3", 2), 2);
  int status = 0;
  waitpid(reader, &status, 0);
  ASSERT_EQ(tcgetattr(terminal, &state), 0);
  printf("%d %d", WTERMSIG(status), (state.c_lflag & ECHO) != 0);
}
TEST(WideIo, AnInterruptLeavesTheTerminalAsItWas) {
  if (!hasTerminals()) GTEST_SKIP() << "no pseudo-terminals here";
  EXPECT_EQ(runChild("WideIo.DISABLED_interrupted").output, "2 1");
}

}  // namespace
