#include "toolkit/documents/model_file.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <string>

#include "platform/plat/test_folder.h"
#include "toolkit/files/stream.h"

namespace {

constexpr char kHeader[] = "#ZEM part 1 2 3 4 5 6 R1234";

class ModelFile : public testing::Test {
 protected:
  const char* write(const std::string& text) {
    std::ofstream(source_, std::ios::binary) << text;
    return source_.c_str();
  }
  std::string converted() {
    int32_t status = -1;
    if (!convert_model_line_ends(source_.c_str(), target_.c_str(), &status)) return "no";
    EXPECT_EQ(status, 0);
    std::ifstream file(target_, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }

 private:
  TestFolder folder_;
  std::string source_ = std::string(folder_.path) + "/source",
              target_ = std::string(folder_.path) + "/target";
};

TEST_F(ModelFile, NeedsCorrectingByItsHeader) {
  const std::string header = kHeader;
  const struct {
    const char* name;
    std::string text;
    const char* release;
    bool needsCorrecting;
  } cases[] = {
      {"another file", "text\r\n", "", false},
      {"nothing", "", "", false},
      {"the header line", header + "\r\n", "R123", true},
      {"neither", header + "\na\r\n#Tarn\nb\r\n", "R123", false},
      {"the banner", header + "\na\n#Tarn x\r\n", "R123", true},
      {"a long header line", header + std::string(80, ' ') + "\r\n#Tarn\n", "R123", false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const modelHeader found = model_header_check(write(c.text));
    EXPECT_EQ(found.release, c.release);
    EXPECT_EQ(found.needsCorrecting, c.needsCorrecting);
  }
}

TEST_F(ModelFile, LosesOnlyTheReturnsOfLineEnds) {
  const std::string header = kHeader;
  const std::string filler(32768 - header.size() - 3, 'x');  // the chunk ends behind the next '\r'
  write(header + "\r\n" + filler + "\r\na\rb\r\r\n\r");
  EXPECT_EQ(converted(), header + "\n" + filler + "\na\rb\r\n\r");
  write(header + "\n");
  EXPECT_EQ(converted(), "no");
}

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
