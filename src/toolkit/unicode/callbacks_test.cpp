/*
 * Runs EUC-JP bytes that ICU can't read through a converter, with one callback at a time, and
 * checks text, status and loss flag together. A second test checks how the bytes of a character
 * are packed into a number.
 */
#include "toolkit/unicode/callbacks.h"

#include <gtest/gtest.h>

#include "toolkit/unicode/converters.h"

// ICU hands over AD A1 and A9 A1 as two pairs, so substituting gives two question marks, but
// keeping bytes gives four characters.
TEST(Callbacks, BytesThatAreNoCharacter) {
  const char text[] = "a\xAD\xA1\xA9\xA1z";  // A1 after AD is a character in code page 932
  const struct {
    const char* name;
    btkToUnicodeCallback* callback;
    const char16_t* expected;
    int32_t isLossy;
    bool isWhole;
  } cases[] = {
      {"stop", tou_cb_stop, u"a", 1, false},
      {"keep bytes", tou_cb_keep_bytes, u"a\xAD\xA1\xA9\xA1z", 1, true},
      {"substitute", tou_cb_subst, u"a??z", 0, true},
      {"substitute and say so", tou_cb_subst_lossy, u"a??z", 1, true},
      {"Japanese, stop", tou_cb_eucjp_stop, u"a\x2460", 1, false},
      {"Japanese, keep bytes", tou_cb_eucjp_keep, u"a\x2460\xA9\xA1z", 1, true},
      {"Japanese, substitute", tou_cb_eucjp_subst, u"a\x2460?z", 1, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    int32_t isLossy = 0;
    const btkToUSubstContext context = {{u'?'}, 1, &isLossy};
    const btkConverter converter(BTK_ENC_EUC_JP_OLD);
    UErrorCode error = U_ZERO_ERROR;
    ucnv_setToUCallBack(converter, c.callback, &context, nullptr, nullptr, &error);
    // The zeros end the output for the comparison below, even if the conversion stops early.
    char16_t units[20] = {};
    char16_t* to = units;
    const char* from = text;
    ucnv_toUnicode(converter, &to, units + 20, &from, text + 6, nullptr, true, &error);
    EXPECT_EQ(U_SUCCESS(error), c.isWhole);
    EXPECT_TRUE(units == std::u16string(c.expected));
    EXPECT_EQ(isLossy, c.isLossy);
  }
}

// The prefix 8E is dropped. 8F is dropped too, but the last byte then loses its high bit (A1
// becomes 21), which keeps B021 apart from the two-byte B0A1.
TEST(Callbacks, CodesOfEucJp) {
  EXPECT_EQ(euc_pack_code("A", 1), 0x41);
  EXPECT_EQ(euc_pack_code("\xB0\xA1", 2), 0xB0A1);
  EXPECT_EQ(euc_pack_code("\x8E\xB1", 2), 0xB1);
  EXPECT_EQ(euc_pack_code("\x8F\xB0\xA1", 3), 0xB021);
}
