#include "platform/plat/locale.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <cstdio>
#include <thread>

#include "platform/plat/test_locale.h"

namespace {

std::string Half() {
  char text[20];
  snprintf(text, sizeof text, "%.1f %g", 0.5, strtod("0.5", nullptr));
  return text;
}

TEST(PlainLocale, NumbersHaveAPointWhileItLives) {
  const TestFolder folder;
  writeCommaLocale(folder);
  setenv("LOCPATH", folder.path.c_str(), 1);
  const bool known = setlocale(LC_NUMERIC, "comma");
  unsetenv("LOCPATH");
  ASSERT_TRUE(known) << "the C library has another form for locales now";
  ASSERT_EQ(Half(), "0,5 0");
  {
    const plat::PlainLocale outer;
    EXPECT_EQ(Half(), "0.5 0.5");
    {
      const plat::PlainLocale inner;
      EXPECT_EQ(Half(), "0.5 0.5");
    }
    EXPECT_EQ(Half(), "0.5 0.5");
    std::thread([] { EXPECT_EQ(Half(), "0,5 0"); }).join();  // a thread of the host

    // The host sets a locale for a moment and calls into this system from there.
    const locale_t ours = uselocale(LC_GLOBAL_LOCALE);
    {
      const plat::PlainLocale again;
      EXPECT_EQ(Half(), "0.5 0.5");
    }
    EXPECT_EQ(Half(), "0,5 0");
    uselocale(ours);
  }
  EXPECT_EQ(Half(), "0,5 0");
  EXPECT_EQ(uselocale(nullptr), LC_GLOBAL_LOCALE);
  setlocale(LC_NUMERIC, "C");
}

}  // namespace
