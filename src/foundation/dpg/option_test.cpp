#include "foundation/dpg/option.h"

#include <gtest/gtest.h>

#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/system.h"
#include "platform/plat/test_folder.h"

namespace {

constexpr dpgOption kOptions[] = {
    {"any", DPG_OPTION_ANY, 11}, {"both", DPG_OPTION_JOINED_AND_NEXT, 10},
    {"o", DPG_OPTION_VALUE, 2},  {"q", DPG_OPTION_FLAG, 3},
    {"v", DPG_OPTION_FLAG, 1},   {"", DPG_OPTION_END, 0},
};

// Returns the options and files of a command line as "CODE(first,second) … | file …"; the
// code -1 is an error.
std::string parse(std::vector<std::string> arguments) {
  std::vector<char*> vector;
  for (std::string& argument : arguments) vector.push_back(argument.data());
  int fileCount;
  char** files;
  std::string result;
  int code;
  do {
    const char* first;
    const char* second;
    code = dpgOptionNext(static_cast<int>(vector.size()), vector.data(), nullptr, kOptions,
                         &fileCount, &files, &first, &second);
    if (code == 0) break;
    result += std::to_string(code);
    if (code > 0 && first)
      result += std::string("(") + first + (second ? "," : "") + (second ? second : "") + ")";
    result += " ";
  } while (code > 0);
  result += "|";
  for (int i = 0; i < fileCount; i++) result += std::string(" ") + files[i];
  EXPECT_EQ(files[fileCount], nullptr);
  dpgArgsFree(fileCount, files);
  dpgOptionNext(0, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
  return result;
}

class dpgOptionTest : public testing::Test {
 protected:
  dpgOptionTest() { dpgProgramNameSet("opttest"); }
  TestFolder folder;
};

TEST_F(dpgOptionTest, CommandLine) {
  const struct {
    const char* name;
    std::vector<std::string> arguments;
    const char* result;
  } cases[] = {
      {"value next", {"p", "-o", "file"}, "2(file) |"},
      {"value joined", {"p", "-ofile", "x"}, "2(file) | x"},
      {"value missing", {"p", "-o"}, "-1 |"},
      {"combined flags", {"p", "-vq", "-v"}, "1 3 1 |"},
      {"combined with a value", {"p", "-vofile"}, "1 2(file) |"},
      {"joined and next", {"p", "-botha", "-b"}, "10(a,-b) |"},
      {"next missing", {"p", "-botha"}, "-1 |"},
      {"any, joined", {"p", "-anya", "b"}, "11(a,b) |"},
      {"any, alone", {"p", "-any", "b", "c"}, "11(b) | c"},
      {"unknown", {"p", "-x"}, "-1 |"},
      {"only files", {"p", "-v", "--", "-v", "@x"}, "1 | -v @x"},
      {"no arguments", {"p"}, "|"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(parse(c.arguments), c.result);
  }
}

TEST_F(dpgOptionTest, ResponseFilesNest) {
  const std::string inner = folder.write("inner", "\xEF\xBB\xBF-v inner.prt");
  const std::string outer =
      folder.write("outer", "-o \"out \\\"dir\" @" + inner + "\n outer.prt\n");
  EXPECT_EQ(parse({"p", "@" + outer, "last.prt"}), "2(out \"dir) 1 | inner.prt outer.prt last.prt");
  EXPECT_EQ(parse({"p", "@" + folder.path + "none"}), "-1 |");
  EXPECT_EQ(dpgErrorGetLastCode(), 1001);

  const std::string endless = folder.path + "endless";
  folder.write("endless", "@" + endless);
  EXPECT_EQ(parse({"p", "@" + endless}), "-1 |");
  EXPECT_EQ(dpgErrorGetLastCode(), 1002);
}

TEST_F(dpgOptionTest, TheEnvironmentComesFirstAndMayHoldWhatOthersUnderstand) {
  dpgPutenv("KSTEL_OPTTEST=-x -v ignored.prt");
  EXPECT_EQ(parse({"p", "-q"}), "1 3 |");
  dpgOptionsEnvironmentClear(nullptr);
  EXPECT_EQ(parse({"p", "-q"}), "3 |");
}

TEST_F(dpgOptionTest, PatternsAreExpanded) {
  folder.write("b.prt", "");
  folder.write("A.PRT", "");
  folder.write("a.prt", "");
  const std::string& at = folder.path;
  EXPECT_EQ(parse({"p", at + "*.prt"}), "| " + at + "A.PRT " + at + "a.prt " + at + "b.prt");
  EXPECT_EQ(parse({"p", at + "a.prt"}), "| " + at + "a.prt");
  EXPECT_EQ(parse({"p", "x\\*.none"}), "| x/*.none");
}

TEST(dpgKeyValueList, Parse) {
  const struct {
    const char* text;
    int count;
    const char* pairs;
    char separator = ',';
  } cases[] = {
      {"a=b, 'c d'='e\\x41'", 2, "[a][b][c d][eA]"},
      {"a=b  c = d ", 2, "[a][b][c][d]", ' '},
      {"a=b \n'c\nd'=e\n", 2, "[a][b][c\nd][e]", '\n'},
      {"a = \"b,\\\"c\" , d=\\n", 2, "[a][b,\"c][d][\n]"},
      {"a=,b=c", 2, "[a][][b][c]"},
      {"", 0, ""},
      {"a", -1, ""},
      {"a=b,c", -1, ""},
      {"a='b", -1, ""},
      {"a=b c", -1, ""},
      {"a=\\x4", -1, ""},
      {"a=\\", -1, ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    char** keys;
    char** values;
    const int count = dpgKeyValueListParse(c.text, &keys, &values, c.separator);
    ASSERT_EQ(count, c.count);
    std::string pairs;
    for (int i = 0; i < count; i++) pairs += std::string("[") + keys[i] + "][" + values[i] + "]";
    EXPECT_EQ(pairs, c.pairs);
    EXPECT_EQ(!keys, count < 1);
    dpgArgsFree(count, keys);
    dpgArgsFree(count, values);
  }
}

}  // namespace
