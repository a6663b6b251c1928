#include "toolkit/documents/tolerance.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "platform/plat/test_folder.h"

namespace {

class Tolerance : public testing::Test {
 protected:
  Tolerance() { std::filesystem::current_path(folder_.path); }
  ~Tolerance() override { std::filesystem::current_path(before_); }

  static compareResult compared(decltype(compare_files_tol)* compare, const std::string& text1,
                                const std::string& text2, const compareRules& rules) {
    std::ofstream("1") << text1;
    std::ofstream("2") << text2;
    std::filesystem::remove("dbgfile.dat");
    return compare("1", "2", rules);
  }
  static std::string log() {
    std::ifstream file("dbgfile.dat");
    return {std::istreambuf_iterator<char>(file), {}};
  }

 private:
  TestFolder folder_;
  std::filesystem::path before_ = std::filesystem::current_path();
};

TEST_F(Tolerance, ComparesLineByLine) {
  const compareRules plain{false, false, 1e-5, 1e-6}, blanks{true, false, 1e-5, 1e-6},
      mixed{false, true, 1e-5, 1e-6};
  const struct {
    const char* name;
    std::string text1, text2;
    compareRules rules;
    compareResult result;
  } cases[] = {
      {"rounding", "x 1.0000001", "x 1.0", plain, COMPARE_SAME},
      {"more than rounding", "100.01", "100.0", plain, COMPARE_DIFFERENT},
      {"exponents", "1.5D+03 2d-3", "1500.0 0.002", plain, COMPARE_SAME},
      {"numbers without a blank", "1.5-2.5", "1.5 -2.50", plain, COMPARE_SAME},
      {"integers", "12", "13", plain, COMPARE_DIFFERENT},
      {"signs and zeros of integers", "+012 -0", "12 0", plain, COMPARE_SAME},
      {"integers with many digits", "12345678901234567", "12345678901234568", plain,
       COMPARE_DIFFERENT},
      {"a number beyond all limits", "1.0e+400", "0.0", plain, COMPARE_DIFFERENT},
      {"one next to nothing", "1.0e-400", "0.0", plain, COMPARE_SAME},
      {"an integer and a real number", "1", "1.0", plain, COMPARE_DIFFERENT},
      {"the same when they may mix", "1", "1.0", mixed, COMPARE_SAME},
      {"a number is no text", "0", "abc", mixed, COMPARE_DIFFERENT},
      {"a label that looks like an exponent", "D-12", "D-13", plain, COMPARE_DIFFERENT},
      {"the same at its end", "12E-", "12E+", plain, COMPARE_DIFFERENT},
      {"patterns", "a abcdef", "* abc*", plain, COMPARE_SAME},
      {"blanks", "a,b", "a , b", plain, COMPARE_SAME},
      {"blanks that count", "a,b", "a , b", blanks, COMPARE_DIFFERENT},
      {"more tokens", "a b", "a", plain, COMPARE_DIFFERENT},
      {"a continuation", "a\n &", "a\nb", plain, COMPARE_SAME},
      {"lines that don't count", "!x\n\n  \na", "a\n<x", plain, COMPARE_SAME},
      {"another line", "a\nb", "a", plain, COMPARE_DIFFERENT},
      {"line ends of Windows", "a 1.5\r\n", "a 1.50\n", plain, COMPARE_SAME},
      {"a directive", "<< ABS_EPS = 0.1 REL_EPS = 0.1\n1.0", "1.05", plain, COMPARE_SAME},
      {"a directive with an integer", "<< ABS_EPS 1\n1.0", "1.05", plain, COMPARE_DIFFERENT},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(compared(compare_files_tol, c.text1, c.text2, c.rules), c.result);
    EXPECT_EQ(std::filesystem::exists("dbgfile.dat"), c.result == COMPARE_DIFFERENT);
  }
  EXPECT_EQ(compare_files_tol("1", "missing", plain), COMPARE_NOT_OPENED);
}

TEST_F(Tolerance, ComparesLongLinesWhole) {
  const std::string start(3000, 'a');
  const auto result = [&](const char* end1, const char* end2) {
    return compared(compare_files_tol, start + end1, start + end2, {false, false, 1e-5, 1e-6});
  };
  EXPECT_EQ(result(" 1.5", " 1.50"), COMPARE_SAME);
  EXPECT_EQ(result(" !1", " !2"), COMPARE_DIFFERENT);
}

TEST_F(Tolerance, LogsWhatDiffers) {
  compared(compare_files_tol, "a\nb 1.5\nc", "a\nb 1.7", {false, false, 0.1, 0.1});
  EXPECT_EQ(log(),
            "\xEF\xBB\xBF\n\n\n      ***** Tolerance Compare File *****\n\n"
            "  File_1: 1     File_2: 2\n\nLine: 2    Differ: 1.5   1.7\n\n\n      "
            "**********************************\n"
            "     !!! Line Counts Are Different !!!\n     File_1 : 3    File_2 = 2\n"
            "     Total num of diff lines: 1\n");
}

TEST_F(Tolerance, KnowsTheLinesOfAReport) {
  const struct {
    const char* name;
    int line;  // all other lines are equal
    const char *text1, *text2;
    compareResult result;
  } cases[] = {
      {"text", 1, "a", "b", COMPARE_DIFFERENT},
      {"text beside numbers", 1, "a 1.5", "b 1.5", COMPARE_SAME},
      {"a length in a volume of 1000", 7, "0.00001", "0.0001", COMPARE_SAME},
      {"the same elsewhere", 8, "0.00001", "0.0001", COMPARE_DIFFERENT},
      {"a row of a matrix", 11, "0.0 100.0 0.0", "0.0005 100.0 0.0", COMPARE_SAME},
      {"the same elsewhere", 13, "0.0 100.0 0.0", "0.0005 100.0 0.0", COMPARE_DIFFERENT},
      {"a larger difference in a row", 11, "0.0 100.0 0.0", "0.002 100.0 0.0", COMPARE_DIFFERENT},
      {"an angle", 26, "0.001", "0.0025", COMPARE_SAME},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::string texts[2];
    for (int line = 1; line <= 26; line++) {
      const std::string common = line == 2    ? "1000.0"
                                 : line == 10 ? "100.0 0.0 0.0"
                                              : "0.0 0.0 0.0";
      texts[0] += (line == c.line ? c.text1 : common) + "\n";
      texts[1] += (line == c.line ? c.text2 : common) + "\n";
    }
    std::ofstream("1") << texts[0];
    std::ofstream("2") << texts[1];
    EXPECT_EQ(compare_fixed_report_files("1", "2"), c.result);
  }
}

TEST_F(Tolerance, SearchesAFileForALine) {
  std::ofstream("lines") << "!1.5\n<< ABS_EPS 0.1 REL_EPS 0.1\na 1.5\n";
  EXPECT_EQ(file_has_matching_line("lines", "a 1.55", {}), 1);
  EXPECT_EQ(file_has_matching_line("lines", "a 1.75", {}), 0);
  EXPECT_EQ(file_has_matching_line("missing", "a", {}), COMPARE_NOT_OPENED);
  EXPECT_TRUE(compare_lines_tol("a 1.5", "a 1.55", {}));
  EXPECT_FALSE(compare_lines_tol("a b", "a  b", {}));
  EXPECT_TRUE(compare_lines_tol("a b", "a  b", {.hasBlankCounts = true}));
}

TEST_F(Tolerance, TakesLinesInAnyOrder) {
  const compareRules rules{false, false, 0.1, 0.1};
  EXPECT_EQ(compared(compare_files_any_order, "a\nb 1.5\n", "b 1.55\na\n", rules), COMPARE_SAME);
  EXPECT_EQ(compared(compare_files_any_order, "a\n&\nb\n", "b\n &\na\n", rules), COMPARE_SAME);
  EXPECT_EQ(compared(compare_files_any_order, "a\n&\n", "b\n&\n", rules), COMPARE_DIFFERENT);
  EXPECT_EQ(compared(compare_files_any_order, "a\nc\n", "b\na\n", rules), COMPARE_DIFFERENT);
  EXPECT_NE(log().find("\nLine: 2    Differ: <   c"), std::string::npos);
  EXPECT_NE(log().find("\nLine: 1    Differ: >   b"), std::string::npos);
}

}  // namespace
