// Numbers with a decimal point and letters without a language, whatever the host's user has chosen.
//
// Every way from the host into this system holds one (dpgGuard does), and so does every thread that this
// system starts. Streams of the C++ library keep a locale of their own: imbue those that read or write
// numbers with std::locale::classic().
#pragma once

#include <locale.h>

namespace plat {

// For this thread, as long as it lives. Texts and dates stay in the host's language.
class PlainLocale {
 public:
  PlainLocale();
  ~PlainLocale();
  PlainLocale(const PlainLocale&) = delete;
  PlainLocale& operator=(const PlainLocale&) = delete;

 private:
  const locale_t before_;
  locale_t own_ = nullptr;  // null within another one
};

}  // namespace plat
