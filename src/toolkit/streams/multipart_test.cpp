#include "toolkit/streams/multipart.h"

#include <gtest/gtest.h>

#include <random>
#include <sstream>
#include <vector>

namespace {

// All parts of a message; the first element is the text before them.
std::vector<std::string> partsOf(const std::string& body, std::string* behind = nullptr) {
  std::stringbuf source(body);
  btkIMPStreamBuf buffer(&source, "xyz");
  std::vector<std::string> parts;
  do {
    parts.emplace_back(std::istreambuf_iterator<char>(&buffer), std::istreambuf_iterator<char>());
  } while (buffer.NextPart());
  if (behind) behind->assign(std::istreambuf_iterator<char>(&source), {});
  return parts;
}

using Parts = std::vector<std::string>;

TEST(Multipart, PartsEndInFrontOfTheBoundary) {
  const struct {
    const char* name;
    const char* body;
    Parts parts;
  } cases[] = {
      {"two", "--xyz\r\nfirst\r\n--xyz\r\nsecond\r\n--xyz--\r\n", {"", "first", "second"}},
      {"line feeds alone", "--xyz\nfirst\n--xyz\nsecond\n--xyz--\n", {"", "first", "second"}},
      {"preamble", "old reader!\r\n--xyz\r\na\r\n--xyz--", {"old reader!", "a"}},
      {"empty lines", "--xyz\r\n\r\n\r\n--xyz\r\n\r\na\r\n\r\n--xyz--", {"", "\r\n", "\r\na\r\n"}},
      {"empty parts", "--xyz\r\n--xyz\r\n\r\n--xyz--", {"", "", ""}},
      {"boundary within a line", "--xyz\r\na --xyz\r\nb\r\n--xyz--", {"", "a --xyz\r\nb"}},
      {"boundary of an inner part", "--xyz\r\n--xyz2\r\n--xyz--", {"", "--xyz2"}},
      {"blanks behind", "--xyz \t\r\na\r\n--xyz--", {"", "a"}},
      {"cut in a part", "--xyz\r\nfirst\r\n--xyz\r\nsec\r\n", {"", "first", "sec\r\n"}},
      {"cut in a boundary", "--xyz\r\nfirst\r\n--xy", {"", "first\r\n--xy"}},
      {"nothing", "", {""}},
  };
  for (const auto& c : cases) EXPECT_EQ(partsOf(c.body), c.parts) << c.name;
}

TEST(Multipart, NothingIsTakenBehindTheEnd) {
  std::string behind;
  partsOf("--xyz\r\na\r\n--xyz--\r\nnext", &behind);
  EXPECT_EQ(behind, "next");
}

TEST(Multipart, APartThatIsntReadIsLeftOut) {
  std::stringbuf source("--xyz\r\nfirst\r\nline\r\n--xyz\r\nsecond\r\n--xyz--");
  btkIMPStreamBuf buffer(&source, "xyz");
  EXPECT_TRUE(buffer.NextPart());
  EXPECT_EQ(buffer.sbumpc(), 'f');
  EXPECT_TRUE(buffer.NextPart());
  EXPECT_EQ(buffer.sbumpc(), 's');
  EXPECT_FALSE(buffer.NextPart());
}

// Long lines are read in pieces, which may end at any byte.
TEST(Multipart, AnyBytesComeBack) {
  std::mt19937 random(1);
  for (int round = 0; round < 200; round++) {
    Parts parts = {""};
    std::string body;
    for (int i = 0; i < 3; i++) {
      std::string part(4000 + random() % 200, 'a');
      for (int changes = 0; changes < 50; changes++) {
        part[changes < 25 ? random() % part.size() : part.size() - 1 - random() % 100] =
            "\r\n-"[random() % 3];
      }
      body += (i ? "\r\n--xyz\r\n" : "--xyz\r\n") + part;
      parts.push_back(part);
    }
    ASSERT_TRUE(partsOf(body + "\r\n--xyz--") == parts) << round;
  }
}

}  // namespace
