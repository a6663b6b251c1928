// Numbers with a decimal point and letters independent of any language, whatever
// locale the host uses.
//
// Every function that the host calls holds a PlainLocale (dpgGuard does that), and so does every
// thread that this system starts. Streams of the C++ library keep a locale of their own: imbue
// those that read or write numbers with std::locale::classic().
#pragma once

#include <locale.h>

namespace plat {

// While this object exists, numbers and letters in this thread don't depend on a language. Messages
// and dates stay in the host's language.
class PlainLocale {
 public:
  PlainLocale();
  ~PlainLocale();
  PlainLocale(const PlainLocale&) = delete;
  PlainLocale& operator=(const PlainLocale&) = delete;

 private:
  const locale_t before_;
  locale_t own_ = nullptr;  // null when an outer PlainLocale is already active
};

}  // namespace plat
