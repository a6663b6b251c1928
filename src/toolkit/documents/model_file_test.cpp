/*
 * Checks how model files with carriage returns are recognized, corrected and reported, and how the
 * start of compressed data is found. The fixture writes the source into a test folder, and the
 * tests compare the results with what is then in that folder. Versions matter throughout: a
 * corrected copy gets the next number at the end of its name, and a failed one must leave none
 * behind.
 */
#include "toolkit/documents/model_file.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/plat/test_folder.h"
#include "toolkit/files/listing.h"
#include "toolkit/files/stream.h"

namespace {

// The release has five characters, but btkModelRelease has room for four and the terminating null,
// so the tests expect "R123".
const std::string kHeader = "#ZEM part 1 2 3 4 5 6 R1234";

class ModelFile : public testing::Test {
 protected:
  // The returned pointer belongs to `source_` and is valid until the next call.
  const char* write(const std::string& text) {
    source_ = folder_.write("source", text);
    return source_.c_str();
  }
  // The status must be 0 even if nothing needed correcting, so "no" stands for a false result
  // without an error. The first copy of "target" becomes version 1.
  std::string converted() {
    int32_t status = -1;
    const bool isDone = convert_model_line_ends_by_name(
        source_.c_str(), (folder_.path + "target").c_str(), &status, nullptr);
    EXPECT_EQ(status, 0);
    return isDone ? folder_.read("target.1") : "no";
  }

  TestFolder folder_;
  std::string source_;
};

// Only the header line and the banner count; a return in a line between them is ignored. The long
// header has 107 characters before its line end, more than the 80 that are read at once, so there
// the banner decides.
TEST_F(ModelFile, NeedsCorrectingByItsHeader) {
  const struct {
    const char* name;
    std::string text;
    const char* release;
    bool needsCorrecting;
  } cases[] = {
      {"another file", "text\r\n", "", false},
      {"nothing", "", "", false},
      {"the header line", kHeader + "\r\n", "R123", true},
      {"neither", kHeader + "\na\r\n#Tarn\nb\r\n", "R123", false},
      {"the banner", kHeader + "\na\n#Tarn x\r\n", "R123", true},
      {"a long header line", kHeader + std::string(80, ' ') + "\r\n#Tarn\n", "R123", false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const pfaOwner file(pfa_fopen_name(write(c.text), "rb", 0));
    btkModelRelease release;
    EXPECT_EQ(model_header_check(file.get(), nullptr, release), c.needsCorrecting);
    EXPECT_STREQ(release, c.release);
    // The check must rewind the file, so the first byte can be read again, or -1 if the file is
    // empty.
    EXPECT_EQ(pfa_fgetc(file.get()), c.text.empty() ? -1 : c.text[0]);
  }
}

TEST_F(ModelFile, LosesOnlyTheReturnsOfLineEnds) {
  // The first chunk ends after the next '\r'.
  const std::string filler(32768 - kHeader.size() - 3, 'x');
  // The header, its line end and the filler take 27 + 2 + 32738 = 32767 bytes, so the return
  // behind them is byte 32768 and its line feed opens the next chunk.
  write(kHeader + "\r\n" + filler + "\r\na\rb\r\r\n\r");
  // Of two returns before a line feed only the second goes. Those before other characters and at
  // the end of the file stay.
  EXPECT_EQ(converted(), kHeader + "\n" + filler + "\na\rb\r\n\r");
  write(kHeader + "\n");
  EXPECT_EQ(converted(), "no");
}

TEST_F(ModelFile, HalfACopyIsNoVersion) {
  folder_.write("a.prt.1", kHeader + "\r\n" + std::string(100000, 'x'));
  const std::string name = folder_.path + "a.prt.1";
  // The limit lies below the size of the file, which is just over 100000 bytes, so the copy fails
  // partway.
  const FullDisk disk(50000);
  int32_t status = 0;
  // Source and target have the same name, so the copy would become a.prt.2.
  EXPECT_FALSE(convert_model_line_ends_by_name(name.c_str(), name.c_str(), &status, nullptr));
  EXPECT_NE(status, 0);
  EXPECT_FALSE(folder_.has("a.prt.2"));
}

TEST_F(ModelFile, PeopleAreToldAndFilesCorrected) {
  const std::string wrong = kHeader + "\r\nx\r\n", right = kHeader + "\nx\n";
  folder_.write("a.prt.1", wrong);
  folder_.write("a.prt.2", wrong);
  folder_.write("sub/b.prt.1", right);
  folder_.write("sub/c.txt", "text");
  const auto check = [this](bool onlyChecks, bool recursive) {
    const pfaOwner dir(pfa_alloc_dir(folder_.path.c_str()));
    testing::internal::CaptureStderr();
    check_convert_model_files(dir.get(), onlyChecks, recursive);
    return testing::internal::GetCapturedStderr();
  };
  const auto needsIt = [](const std::string& name) {
    return name +
           ": Tarn Release R123 file. Invalid file format detected.\n"
           "  File needs to be corrected to allow retrieval into Tarn.\n"
           "  Temporary additional disk space may be needed to correct file.\n";
  };
  const std::string first = needsIt("a.prt.1"), second = needsIt("a.prt.2");
  // This run only reports, so the files are still unchanged for the next one.
  const std::string told = check(true, false);
  // The order in which the folder is listed isn't fixed, so both orders are accepted.
  EXPECT_TRUE(told == first + second || told == second + first) << told;

  const std::string done = check(false, true);
  // The parts are searched for one by one, again because their order may differ. a.prt.1 is only
  // reported, since a.prt.2 is newer.
  for (const std::string& part :
       {first,
        std::string("a.prt.2: Tarn Release R123 file.\n"
                    "  Invalid file format detected. File is being converted.....\n"
                    "  ...File has been converted to a.prt.3\n"),
        std::string("b.prt.1: Tarn Release R123 file.\n"
                    "  File format is correct and does not need to be corrected.\n"),
        std::string("c.txt: Not a recognized Tarn file\n")}) {
    EXPECT_NE(done.find(part), done.npos) << done;
  }
  EXPECT_EQ(folder_.read("a.prt.1"), wrong);
  // The corrected version 3 takes the place of version 2, while the older version 1 stays as it
  // was.
  EXPECT_FALSE(folder_.has("a.prt.2"));
  EXPECT_EQ(folder_.read("a.prt.3"), right);
}

// The offset 11 is the length of both lines, 5 + 6 bytes. Without a banner the search runs to the
// end of the file, and the offset stays 0 even if the two marking bytes follow the first line.
TEST_F(ModelFile, MayHoldCompressedData) {
  const struct {
    std::string text;
    bool isCompressed;
    int32_t offset;
  } cases[] = {
      {"\x1F\x9D\x10", true, 0},
      {"#ZEM\n#Tarn\n\x1F\x9D\x10", true, 11},
      {"#ZEM\n#Tarn\nabc", false, 11},
      {"#ZEM\n\x1F\x9D\x10", false, 0},
      {"", false, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    pfa* file = pfa_fopen_name(write(c.text), "rb", 0);
    int32_t offset = -1;
    EXPECT_EQ(pfa_file_is_compressed(file, &offset), c.isCompressed);
    EXPECT_EQ(offset, c.offset);
    pfa_dispose(&file);
  }
}

}  // namespace
