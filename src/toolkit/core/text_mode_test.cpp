#include "toolkit/core/text_mode.h"

#include <gtest/gtest.h>

#include <string>

#include "toolkit/core/i18n_layer.h"
#include "toolkit/core/registry.h"
#include "toolkit/memory/alloc.h"
#include "toolkit/test_child.h"

namespace {

TEST(TextMode, DISABLED_switch) {
  printf("%d", btk_unicode_mode());
  btk_unicode_disable();
  printf("%d", btk_unicode_mode());
}
TEST(TextMode, IsUnicodeUnlessSomebodyObjects) {
  EXPECT_EQ(runChild("TextMode.DISABLED_switch").output, "10");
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

// A module follows the layer once.
// The toolkit follows the first such layer of a process.
TEST(I18nLayer, DISABLED_serves) {
  btkI18nLayer layer = {};
  layer.hasConversions = 1;
  layer.wcsToMbs = [](char*, size_t, size_t*, const char16_t*, int64_t) { return BTK_E_TIMEDOUT; };
  layer.wcsToMbsAlloc = wcs_to_utf8_alloc_builtin;
  layer.mbsToWcs = utf8_to_wcs_buf_builtin;
  layer.mbsToWcsAlloc = utf8_to_wcs_builtin;
  char text[4];
  const int32_t notifier = btk_register_module_notifier("i18n", &layer, &layer, nullptr, nullptr);
  EXPECT_EQ(btk_i18n_wcs_to_mbs(text, 4, nullptr, u"a", -1), BTK_E_TIMEDOUT);
  EXPECT_EQ(btk_wcs_to_mbs(text, 4, nullptr, u"a", -1), BTK_E_OK);  // not the layer's
  btk_unregister_module_notifier(notifier);
  EXPECT_EQ(btk_i18n_wcs_to_mbs(text, 4, nullptr, u"a", -1), BTK_E_OK);
}
TEST(I18nLayer, ItsConversionsServeUntilItLeaves) {
  EXPECT_EQ(runChild("I18nLayer.DISABLED_serves").output, "");
}

}  // namespace
