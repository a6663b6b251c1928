/*
 * Checks which annotation codes stand for symbols of the host's font and for Unicode symbols, how
 * UTF-16 is narrowed, and which codes dtarnTextPropsFormatCodes puts in front of a text.
 */
#include "converter/annotations/text_symbols.h"

#include <gtest/gtest.h>

#include "converter/annotations/text_props.h"

// A literal is split after \x02 where a hex digit follows, because C++ would otherwise read that
// digit as part of the escape. In "50%\n" the percent sign is doubled and the line feed becomes
// "%n", which gives "50%%%n".
TEST(TextSymbols, BecomeThoseOfAnnotationTexts) {
  const struct {
    const char* name;
    const char* text;
    const char* converted;
  } cases[] = {
      {"nothing", "", ""},
      {"the symbol font",
       "1\x01#$\x02"
       "2",
       "1%1SP%1SD2"},
      {"a run that nobody ends", "\x01j|", "%1Sj%|"},
      {"its characters beyond ASCII", "\x01\u0095\u0096\u0097\x02", "%1SU%1ST%1SR"},
      {"one that it doesn't have", "\x01Q\u00e4\x02", "Q\u00e4"},
      {"of Unicode by letter", "45\u00b0 \u2300", "45%1SD %1Sn"},
      {"of Unicode by code", "\u2192",
       "%1S\x02"
       "2192"},
      {"codes", "50%\n", "50%%%n"},
      {"other characters", "\u00c4\u4e2d\U0001f600\U0001f030", "\u00c4\u4e2d\U0001f600\U0001f030"},
      {"damaged ones", "\xc3(\xe4\xb8", "\xc3(\xe4\xb8"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(dtarnTextConvertSymbolCodes(c.text), c.converted);
  }
  EXPECT_EQ(dtarnWstringConvertSymbols(u"\x01n\x02"
                                       u"0.1 \u2300"),
            "%1Sn0.1 %1Sn");
}

TEST(TextSymbols, AreTakenOneByOne) {
  std::string output;
  std::string_view text = "\u00b1x";
  EXPECT_TRUE(dtarnTextSymbolCharConvert(&text, &output));
  EXPECT_FALSE(dtarnTextSymbolCharConvert(&text, &output));
  EXPECT_EQ(text, "x");
  EXPECT_EQ(output, "%1SP");
}

// 0xd83d and 0xde00 form one character. The lone 0xdc80 becomes U+FFFD, and so does the last
// 0xd83d, which is followed by the terminating zero.
TEST(TextSymbols, HalvesOfCharactersAreNoText) {
  const char16_t text[] = {'a', 0xd83d, 0xde00, 0xdc80, 'b', 0xd83d, 0};
  EXPECT_EQ(dtarnTextNarrow(text), "a\U0001f600\ufffdb\ufffd");
}

// A lineSpacing of 0 and a horizontal of 'l' add no code.
TEST(TextProps, StandInFrontOfTheText) {
  const struct {
    dtarnTextProps props;
    const char* text;
  } cases[] = {
      {{.horizontal = 'c', .styleCodes = "%U"}, "%f%1Fp%LS{0.32}%1jc%Ux"},
      {{.lineSpacing = 0, .horizontal = 'l', .styleCodes = ""}, "%f%1Fpx"},
      {{.lineSpacing = 20, .styleCodes = ""}, "%f%1Fp%LS{13.0}x"},
  };
  for (const auto& c : cases) EXPECT_EQ(dtarnTextPropsFormatCodes(c.props, "x"), c.text);
}
