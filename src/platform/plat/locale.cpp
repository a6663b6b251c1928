#include "platform/plat/locale.h"

#include <langinfo.h>

#include <cstring>

namespace plat {
namespace {

thread_local locale_t current;  // the active plain locale of this thread, or null

// Returns a copy of the host's locale that writes numbers with a decimal point and sorts by byte
// values, or null when memory is short.
locale_t MakePlain(locale_t host) {
  locale_t copy = duplocale(host);
  locale_t plain = copy ? newlocale(LC_NUMERIC_MASK | LC_COLLATE_MASK, "C", copy) : nullptr;
  if (!plain) {
    if (copy) freelocale(copy);
    return nullptr;
  }
  // Also make upper and lower case independent of the language (in Turkish, "I" and "i" are
  // different letters), but only if the host uses UTF-8. With another encoding, the host's
  // functions that run meanwhile need the letters of that encoding.
  if (strcmp(nl_langinfo_l(CODESET, plain), "UTF-8") == 0) {
    if (locale_t neutral = newlocale(LC_CTYPE_MASK, "C.UTF-8", plain)) plain = neutral;
  }
  return plain;
}

}  // namespace

PlainLocale::PlainLocale() : before_(uselocale(nullptr)) {
  if (current && before_ == current) return;
  own_ = MakePlain(before_);
  if (!own_) return;
  uselocale(own_);
  current = own_;
}

PlainLocale::~PlainLocale() {
  if (!own_) return;
  uselocale(before_);
  current = nullptr;
  freelocale(own_);
}

}  // namespace plat
