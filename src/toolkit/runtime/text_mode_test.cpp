/*
 * Checks the mode switch in child processes, the copying of 16-bit text with a table, and the
 * conversions that the "i18n" module hook hands out.
 */
#include "toolkit/runtime/text_mode.h"

#include <gtest/gtest.h>

#include <string>

#include "toolkit/core/registry.h"
#include "toolkit/memory/alloc.h"
#include "toolkit/test_child.h"
#include "toolkit/text/i18n_layer.h"

namespace {

// Prints the mode before and after the switch as two digits. Switching lasts for the rest of the
// process, so it's left to a child; the prefix DISABLED_ keeps gtest from running this in a normal
// run.
TEST(TextMode, DISABLED_switch) {
  printf("%d", btk_unicode_mode());
  btk_unicode_disable();
  printf("%d", btk_unicode_mode());
}
TEST(TextMode, IsUnicodeUnlessSomebodyObjects) {
  EXPECT_EQ(runChild("TextMode.DISABLED_switch").output, "10");
  // With the variable set, the mode is false from the start and the switch changes nothing.
  EXPECT_EQ(runChild("TextMode.DISABLED_switch", {"BTK_UNICODE_DISABLED=1"}).output, "00");
}

TEST(TextMode, CopiesTheBeginning) {
  const struct {
    const char16_t* source;
    size_t most;
    const char16_t* copy;
  } cases[] = {{u"abc", 2, u"ab"},
               {u"abc", 10, u"abc"},
               {u"abc", 0, u""},
               {u"", 5, u""},
               {nullptr, 5, nullptr}};
  for (const auto& each : cases) {
    const size_t expected = each.copy ? std::u16string(each.copy).size() : 0;
    char16_t* copy = nullptr;
    // No case expects 99, so a length that was never set is noticed.
    size_t length = 99;
    EXPECT_EQ(wstr_dup_n(&copy, &length, each.source, each.most), BTK_E_OK);
    EXPECT_EQ(length, expected);
    if (each.copy) {
      EXPECT_EQ(copy, std::u16string(each.copy));
    } else {
      EXPECT_EQ(copy, nullptr);
    }
    btk_dealloc(copy);
    wstr_dup_n(nullptr, &length, each.source, each.most);
    EXPECT_EQ(length, expected);
  }
}

TEST(I18nLayer, IsThereForWhoeverAsks) {
  const btkI18nLayer* layer = nullptr;
  const auto keep = [](const char*, const void*, void* data, void* place) {
    *static_cast<const btkI18nLayer**>(place) = static_cast<btkI18nLayer*>(data);
  };
  btk_register_module_hook("i18n", keep, &layer, nullptr, nullptr);
  // The hook has to be called during the registration itself, since the layer is used right below.
  ASSERT_NE(layer, nullptr);
  char text[4] = "";
  EXPECT_EQ(layer->hasConversions, 1);
  EXPECT_EQ(layer->wcsToMbs(text, 4, nullptr, u"\u00DC", -1), BTK_E_OK);
  EXPECT_STREQ(text, "\xC3\x9C");
  EXPECT_EQ(layer->narrow.lower(text, 4, nullptr, "\xC3\x9C", -1), BTK_E_OK);
  EXPECT_STREQ(text, "\xC3\xBC");
}

}  // namespace
