/*
 * Checks the XML tokenizer by writing small files to a test folder, reading them back and
 * comparing what comes out. A helper turns a whole token stream into one string, so that a table
 * of inputs can state its expected results compactly. Further tests cover the line and wording of
 * error messages, a gzip file that stops halfway, and the refusal to work without a table of names
 * or on an output file. They share one table of names, whose ids the error test relies on.
 */
#include "foundation/dfu/xml.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/dpg/error.h"
#include "platform/plat/test_folder.h"

namespace {

// The entry with the id 0 ends the table. The names b and y are absent, and the cases that expect
// <UNKNOWN> depend on that.
dfuKeyword names[] = {{1, 0, "a"}, {2, 0, "x"}, {3, 0, "part"}, {0, 0, ""}};

// Returns all tokens as text: "1a" starts the element a, "2a" ends it, "3x=v" is an attribute,
// "4text" a text; the last one is the end or the error.
std::string tokensOf(dfuFile* file) {
  std::string tokens;
  // For the first case below, the types 1, 3, 2 and -2 come in turn, and the string grows from "1a
  // " to "1a 3x=1 " and "1a 3x=1 2a ", then gets its final dot.
  for (;;) {
    const int32_t type = dfuXmlTokenRead(file);
    // Tokens read before the error stay in the result, so a case also shows how far the tokenizer
    // got.
    if (type == DFU_XML_ERROR) return tokens + "E" + std::to_string(dpgErrorGetLastCode());
    if (type == DFU_XML_END_OF_INPUT) return tokens + ".";
    tokens += std::to_string(type);
    if (type != DFU_XML_TEXT) tokens += dfuXmlTokenName(file);
    if (type == DFU_XML_ATTRIBUTE) tokens += "=";
    // Attributes (3) and texts (4) are the types with a text to show; it is copied before the next
    // read changes file->token.
    if (type >= DFU_XML_ATTRIBUTE) tokens += file->token.text;
    tokens += " ";
  }
}

// A start token comes before its attributes are read, so an error in an attribute still leaves
// "1a" in the result, while a name cut short gives the error alone. Elements left open at the end
// of input are no error, but text that no tag follows is.
TEST(dfuXml, Tokens) {
  const struct {
    const char* name;
    std::string text;
    const char* tokens;
  } cases[] = {
      {"element with an attribute", "<a x=\"1\"/>", "1a 3x=1 2a ."},
      {"empty element", "<a />", "1a 2a ."},
      {"empty element without a blank", "<a/><b/>", "1a 2a 1<UNKNOWN> 2<UNKNOWN> ."},
      {"nested, text trimmed", "<part>\n <a> two  words\n</a></part>",
       "1part 1a 4two  words 2a 2part ."},
      {"attributes without quotes", "<a x=1 x= 2 x=>t</a>", "1a 3x=1 3x= 2 3x= 4t 2a ."},
      {"value over two lines", "<a x=\"1\n2\"\n x=3>", "1a 3x=1\n2 3x=3 ."},
      {"references in values", "<a x=\"&#65;&lt;&apos;&quot;&amp;gt;&\">", "1a 3x=A<'\"&gt;& ."},
      {"numbers of characters", "<a x=\"&#233&#8364;&#128512;&#;&#x41;&#x1F600&#xy;&#55296;&#0;\">",
       "1a 3x=é€😀&#;A😀&#xy;&#55296;&#0; ."},
      {"single quotes", "<a x='a \"b\"' x='&#xE9;'>", "1a 3x=a \"b\" 3x=é ."},
      {"references in text", "<a>&amp;lt; &#32;it&apos;s &AT&T</a>", "1a 4&lt;  it's &AT&T 2a ."},
      {"text round comments", "<a>M8<!-- < -->x<?b?>20<!-- --></a>", "1a 4M8x20 2a ."},
      {"character data", "<a> <![CDATA[<b>&lt;]]]> c<![CDATA[]]></a>", "1a 4<b>&lt;] c 2a ."},
      {"empty character data", "<a><![CDATA[]]></a>", "1a 2a ."},
      {"text with >", "<a>> 1 -> 2</a>", "1a 4> 1 -> 2 2a ."},
      {"text in quotes", "<a> \"<&lt;b> \" </a>", "1a 4<<b> 2a ."},
      {"text that begins in quotes", "<a>\"A\" grade</a><a>\"A\" or \"B\"</a>",
       "1a 4\"A\" grade 2a 1a 4\"A\" or \"B\" 2a ."},
      {"quotes that don't belong together", "<a>\"5</a><part>\"see <a>it</a>\" there</part>",
       "1a 4\"5 2a 1part 4\"see 1a 4it 2a 4\" there 2part ."},
      {"comments and declarations", "<?xml a?><!DOCTYPE a><!-- > <a> -- > --->\n<!-a><a></a>",
       "1a 2a ."},
      {"document type with declarations",
       "<!DOCTYPE a [<!ENTITY b \"]>\"> <!-- it's > --> <?c ' > ?> <!ELEMENT a (x)>]><a>&b;</a>",
       "1a 4&b; 2a ."},
      {"declared Latin-1",
       "<?xml version=\"1.0\" encoding='ISO-8859-1'?><a x=\"Gr\xF6\xDF"
       "e &#233;\">\xFC</a>",
       "1a 3x=Größe é 4ü 2a ."},
      {"declared UTF-8", "<?xml encoding=\"UTF-8\"?><a x=\"ö\">", "1a 3x=ö ."},
      {"byte-order mark", "\xEF\xBB\xBF<a></a>", "1a 2a ."},
      {"unknown names", "<b x=\"1\" y=2/><b y=\"1\">t</b>",
       "1<UNKNOWN> 3x=1 3<UNKNOWN>=2 2<UNKNOWN> 1<UNKNOWN> 3<UNKNOWN>=1 4t 2<UNKNOWN> ."},
      {"blanks round =", "<a x = \"1\" x=\n '2' x =3>", "1a 3x=1 3x=2 3x=3 ."},
      {"blank in an end tag", "<a></a\n >", "1a 2a ."},
      {"instruction with >", "<?go a > b ?><a>M<?go ->?>8</a>", "1a 4M8 2a ."},
      {"declaration that ends with > alone", "<?xml version=\"1.0\"><a/>", "1a 2a ."},
      {"no value", "<a x x=\"1\">", "1a E2027"},
      {"open tag", "<a <", "1a E2020"},
      {"open slash", "<a / >", "1a E2026"},
      {"attribute in an end tag", "<a></a x>", "1a E2023"},
      {"cut in a comment", "<!-- --", "E2021"},
      {"cut in a declaration", "<?xml ", "E2022"},
      {"cut in a document type", "<!DOCTYPE a [<!ENTITY b \"c\">", "E2022"},
      {"UTF-16", std::string("\xFF\xFE<\0a\0>\0", 8), "E2035"},
      {"UTF-16, other byte order", std::string("\xFE\xFF\0<\0a\0>", 8), "E2035"},
      {"cut in an end tag", "<a></a", "1a E2023"},
      {"cut in a start tag", "<a>\n<", "1a E2024"},
      {"cut in a name", "<part", "E2024"},
      {"cut in a value", "<a x=\"1", "1a E2028"},
      {"cut in an attribute", "<a x=1", "1a E2028"},
      {"cut in text", "<a>text", "1a E2029"},
  };
  const TestFolder folder;
  for (const auto& c : cases) {
    // The reader gets the flags 0 in both rounds, so it has to recognize gzip by itself and give
    // the same tokens.
    for (uint32_t compressed : {0u, uint32_t{DFU_COMPRESSED}}) {
      SCOPED_TRACE(std::string(c.name) + (compressed ? ", gzip" : ""));
      const std::string path = folder.path + "tokens.xml";
      dfuFile* output = dfuFileOpenWrite(path.c_str(), compressed);
      dfuFileWriteString(output, c.text.c_str());
      // The file must be closed before it is opened again for reading, since output may still be
      // buffered until then.
      ASSERT_EQ(dfuFileClose(output), 0);
      dfuFile* file = dfuXmlFileOpen(path.c_str(), nullptr, 0, names);
      ASSERT_NE(file, nullptr);
      EXPECT_EQ(tokensOf(file), c.tokens);
      dfuFileClose(file);
    }
  }
}

TEST(dfuXml, ErrorsNameTheLineAndWhatWasExpected) {
  const TestFolder folder;
  const std::string path = folder.write("a.xml", "<part>\n<a x=\"\n1\">\n");
  dfuFile* file = dfuXmlFileOpen(path.c_str(), nullptr, 0, names);
  ASSERT_NE(file, nullptr);
  const struct {
    int32_t type;
    int32_t expectedType;
    const char* message;
  } cases[] = {
      {1, 2, "Unexpected token <part> in file F on line 1 - expected token </part>\n"},
      {1, 4, "Unexpected token <a> in file F on line 2 - expected a value\n"},
      {3, 1, "Unexpected attribute x in file F on line 3 - expected token <part>\n"},
      {-2, 3, "Unexpected [EOF] in file F on line 4 - expected attribute part\n"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(dfuXmlTokenRead(file), c.type);
    // The id 3 stands for "part" in the table. When a text is expected, the message shows no name.
    EXPECT_EQ(dfuXmlError(file, c.expectedType, 3), -1);
    std::string message = dpgErrorGetLastText();
    // The folder's path differs between runs, so it is replaced by F before the comparison.
    const size_t at = message.find(path);
    ASSERT_NE(at, std::string::npos) << message;
    EXPECT_EQ(message.replace(at, path.size(), "F"), c.message);
  }
  dfuFileClose(file);
}

TEST(dfuXml, CutCompressedInputIsNoEnd) {
  const TestFolder folder;
  const std::string path = folder.path + "cut.xml";
  dfuFile* output = dfuFileOpenWrite(path.c_str(), DFU_COMPRESSED);
  // The factor scatters the numbers (0, 7919, 5831, ...), and none recurs within 10007 lines. This
  // keeps the compressed file long enough for the cut below to remove something.
  for (int i = 0; i < 20000; i++) dfuFilePrintf(output, "<a x=\"%d\"/>\n", i * 7919 % 10007);
  ASSERT_EQ(dfuFileClose(output), 0);
  folder.write("cut.xml", folder.read("cut.xml").substr(0, 20000));

  dfuFile* file = dfuXmlFileOpen(path.c_str(), nullptr, 0, names);
  ASSERT_NE(file, nullptr);
  const std::string tokens = tokensOf(file);
  // How many tokens precede the cut depends on the compression, so just the end of the string is
  // compared. A cut taken for a normal end would give a dot here.
  EXPECT_EQ(tokens.substr(tokens.size() - 5), "E2013");
  dfuFileClose(file);
}

TEST(dfuXml, OnlyForReadingWithATable) {
  const TestFolder folder;
  const std::string path = folder.write("a.xml", "<a>");
  EXPECT_EQ(dfuXmlFileOpen(path.c_str(), nullptr, 0, nullptr), nullptr);
  // Opening for writing succeeds although no tokenizer is attached, so the stream must be closed
  // like any other.
  dfuFile* output = dfuXmlFileOpen(path.c_str(), nullptr, DFU_WRITE, names);
  ASSERT_NE(output, nullptr);
  EXPECT_EQ(dfuXmlAttach(output, 0, names), -1);
  dfuFileClose(output);
}

}  // namespace
