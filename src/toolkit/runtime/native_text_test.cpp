#include <gtest/gtest.h>

#include <string>

#include "toolkit/runtime/table.h"
#include "toolkit/runtime/text_mode.h"
#include "toolkit/test_child.h"
#include "toolkit/unicode/encodings.h"

namespace {

// Simulates a system whose narrow text is ISO 8859-1.
void useLatin1() {
  btkRtlFuncs functions;
  functions.set(btk_nat_mbs_to_wcs,
                [](char16_t* to, size_t room, size_t* length, const char* from, int64_t count) {
                  return mbs_to_u16_enc_buf(to, room, length, from, count, BTK_ENC_LATIN1);
                });
  functions.set(btk_nat_mbs_to_wcs_alloc,
                [](char16_t** to, size_t* length, const char* from, int64_t count) {
                  return mbs_to_u16_enc_alloc(to, length, from, count, BTK_ENC_LATIN1);
                });
  functions.set(btk_nat_wcs_to_mbs,
                [](char* to, size_t room, size_t* length, const char16_t* from, int64_t count) {
                  return u16_to_mbs_enc_buf(to, room, length, BTK_ENC_LATIN1, from, count,
                                            BTK_SUBST_STOP, nullptr);
                });
  functions.set(btk_nat_wcs_to_mbs_alloc, [](char** to, size_t* length, const char16_t* from,
                                             int64_t count) {
    return u16_to_mbs_enc_alloc(to, length, BTK_ENC_LATIN1, from, count, BTK_SUBST_STOP, nullptr);
  });
  btk_rtl_install_layer(functions);
}

// Converts a text of two bytes and one of one character with every function, and returns the
// lengths of the results.
std::string lengths() {
  const char* const narrow = "\xC3\xA9";
  const char16_t* const wide = u"\xE9";
  size_t length[6];
  char16_t units[3], *newUnits;
  char bytes[3], *newBytes;
  btk_mbs_to_wcs(units, 3, &length[0], narrow, -1);
  btk_cur_mbs_to_wcs_flags(units, 2, &length[1], narrow, -1, BTK_TEXT_NO_TERMINATOR);
  btk_mbs_to_wcs_alloc(&newUnits, &length[2], narrow, -1);
  btk_wcs_to_mbs(bytes, 3, &length[3], wide, -1);
  btk_cur_wcs_to_mbs_flags(bytes, 1, &length[4], wide, -1, BTK_TEXT_WHOLE_LENGTH);
  btk_wcs_to_mbs_alloc(&newBytes, &length[5], wide, -1);
  btk_dealloc(newUnits);
  btk_dealloc(newBytes);
  std::string all;
  for (const size_t each : length) all += std::to_string(each);
  return all;
}

TEST(NativeText, DISABLED_switch) {
  printf("%s", lengths().c_str());
  useLatin1();
  printf(" %s", lengths().c_str());
  btk_unicode_disable();
  printf(" %s", lengths().c_str());
}
TEST(NativeText, OneSwitchChangesAllConversions) {
  EXPECT_EQ(runChild("NativeText.DISABLED_switch").output, "111222 111222 222111");
  EXPECT_EQ(runChild("NativeText.DISABLED_switch", {"BTK_UNICODE_DISABLED=1"}).output,
            "111222 222111 222111");
}

// The results must be the same as those of the functions for UTF-8, which support
// the flags themselves.
TEST(NativeText, DISABLED_flags) {
  btk_unicode_disable();
  for (const char* text : {"", "a", "a\u00E9\u20AC", "\U0001F600b"}) {
    for (size_t room = 1; room < 6; room++) {
      for (const uint32_t flags : {0u, 1u, 2u, 3u}) {
        char16_t units[6] = {}, expectedUnits[6] = {};
        size_t length = 0, expectedLength = 0;
        const btkStatus status = btk_cur_mbs_to_wcs_flags(units, room, &length, text, -1, flags);
        ASSERT_EQ(status,
                  utf8_to_wcs_buf_flags(expectedUnits, room, &expectedLength, text, -1, flags));
        ASSERT_EQ(length, expectedLength) << text << room << flags;
        ASSERT_TRUE(std::equal(units, units + 6, expectedUnits)) << text << room << flags;
      }
    }
  }
}
TEST(NativeText, TakesTheFlags) {
  const ChildResult child = runChild("NativeText.DISABLED_flags");
  EXPECT_EQ(child.status, 0) << child.output;
}

}  // namespace
