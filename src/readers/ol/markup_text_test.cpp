/*
 * Runs a table of old annotation texts through markupTextConvert() and compares each result with
 * the expected markup.
 */
#include "readers/ol/markup_text.h"

#include <gtest/gtest.h>

namespace {

TEST(OlMarkupText, FromOldCodes) {
  const struct {
    const char* name;
    // Script codes start with two real backslashes, which raw strings keep as written; the case
    // with a line break must escape both.
    const char* old;
    const char* text;
  } cases[] = {
      {"superscript", R"(x\\S2^;y)", "x%+2%#y"},
      {"subscript", R"(\\S^i;)", "%-i%#"},
      {"both", R"(\\S1^2;)", "%+1%-2%#"},
      {"up to the line's end", "\\\\S^i\nx", "%-i%#x"},
      {"without an end", R"(a\\Sb)", "a%+b%#"},
      {"caret and semicolon elsewhere", "a^b;", "a^b;"},
      {"symbol and bar", "%%SA%%v", "%1SA%|"},
      {"symbol without its name", "%%S", "%%S"},
      {"no code", R"(c:\\%%Ztemp\\)", R"(c:\\temp\\)"},
      {"percent", "10% or 20%%", "10%% or 20%%"},
  };
  // A mismatch doesn't end the loop, so the name tells which cases failed.
  for (const auto& c : cases) EXPECT_EQ(ol::markupTextConvert(c.old), c.text) << c.name;
}

}  // namespace
