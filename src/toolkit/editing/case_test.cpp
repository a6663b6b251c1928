/*
 * Tests case conversion in both text modes. Unicode conversions run directly in this process.
 * Tests that need other process-wide settings are marked as disabled and run in a child process by
 * an ordinary test, which compares what the child printed.
 */
#include "toolkit/editing/case.h"

#include <gtest/gtest.h>

#include "toolkit/memory/memmgr.h"
#include "toolkit/report/errors.h"
#include "toolkit/report/run_mode.h"
#include "toolkit/runtime/text_mode.h"
#include "toolkit/test_child.h"
#include "toolkit/text/language.h"

namespace {

std::string title(const char* text) {
  // A fixed size, so the titles tested here must stay below 40 bytes.
  char result[40];
  zem_cnvrt_to_title(text, result);
  return result;
}

TEST(Case, FollowsUnicode) {
  EXPECT_EQ(btkToCase("stra\u00DFe \u00E9", BTK_CASE_UPPER), "STRA\u00DFE \u00C9");
  EXPECT_EQ(btkToCase("\u0250", BTK_CASE_UPPER), "\u2C6F");  // three bytes instead of two
  char text[] = "\u00C9tude B";
  // Converting in place works here because the capital and the small letter both have two bytes.
  ConvertToLower_BothEncodings(text, text);
  EXPECT_STREQ(text, "\u00E9tude b");
  EXPECT_EQ(title("hELLO wORLD-2nd"), "Hello World-2nd");
  EXPECT_EQ(title("\u00E9TUDE"), "\u00C9tude");
  EXPECT_TRUE(str_has_upper_case("aBc"));
  EXPECT_FALSE(str_has_upper_case("abc\u00E9"));
}

// Changes how errors are handled for the whole process, so this runs only in a child.
void convertDamaged() {
  set_run_mode(2);
  dbg_err_set_crash_out(0);
  dbg_err_set_enabled(1);
  // FF can't occur in UTF-8, so the conversion fails and the text must come back as it was.
  puts(btkToCase("a\xFF", BTK_CASE_UPPER) == "a\xFF" ? "same" : "changed");
  fflush(stdout);
}
TEST(Case, DISABLED_damaged) { convertDamaged(); }
TEST(Case, DamagedTextStaysAndIsReported) {
  const std::string output = runChild("Case.DISABLED_damaged").output;
  EXPECT_NE(output.find("ConvertCase_BothEncodings:  conversion failed"), output.npos) << output;
  EXPECT_NE(output.find("same"), output.npos) << output;
}

// In a session without Unicode. Another test runs this one in child processes, with "ÉE" in Latin-1
// and in UTF-8.
TEST(Case, DISABLED_bytes) {
  btk_unicode_disable();
  lang_set_current(getenv("TEST_IN_FRENCH") ? BTK_FRENCH : BTK_ENGLISH);
  char text[20];
  *str_to_lower_bytes(
      "\xC9"
      "E\xD7",
      text) = 0;
  // Printed as hexadecimal numbers, since these bytes aren't valid UTF-8.
  for (const char* c = text; *c; c++) printf("%02X", static_cast<uint8_t>(*c));
  char* const upper = str_dup_upper("\u00E9stra\u00DFe");
  // The accented letters are UTF-8 here, so only the ASCII letters around them change, even in
  // French.
  printf(" %s %s %s %d", btkToCase("\u00C9E", BTK_CASE_LOWER).c_str(), upper,
         title("hELLO").c_str(), static_cast<uint8_t>(char_to_upper('\xF7')));
  freemem(upper);
}
// Each language needs its own process because latin1_single_byte_mode keeps its first answer. In
// French C9 becomes E9, while in English it stays; D7 is no letter in either case.
TEST(Case, BytesOfLatin1FollowTheLanguage) {
  EXPECT_EQ(runChild("Case.DISABLED_bytes", {"TEST_IN_FRENCH=1"}).output,
            "E965D7 \u00C9e \u00E9STRA\u00DFE Hello 247");
  EXPECT_EQ(runChild("Case.DISABLED_bytes").output, "C965D7 \u00C9e \u00E9STRA\u00DFE Hello 247");
}

TEST(Case, ComparesAsCapitals) {
  EXPECT_EQ(ascii_stricmp("Bolt", "bOLT"), 0);
  // Compared as "A", which is 65 and comes before "_" with 95. As a small letter, 97, it would
  // come after it.
  EXPECT_LT(ascii_stricmp("a", "_"), 0);
  EXPECT_GT(ascii_stricmp("ab", "a"), 0);
  EXPECT_LT(ascii_stricmp("\xE9", "a"), 0);
  EXPECT_EQ(ascii_strnicmp("ab", "Ac", 1), 0);
  EXPECT_EQ(ascii_strnicmp("a", "b", 0), 0);
}

}  // namespace
