#include "toolkit/text/language.h"

#include <atomic>

#include "toolkit/text/languages.h"

namespace {

constinit std::atomic<int32_t> current{BTK_LANGUAGE_UNKNOWN};

}  // namespace

int32_t lang_get_current() {
  int32_t code = current;
  if (code != BTK_LANGUAGE_UNKNOWN) return code;
  const int32_t found = btk_language_lang_code(btk_get_language_id());
  return current.compare_exchange_strong(code, found) ? found : code;
}
int32_t lang_set_current(int32_t code) { return current.exchange(code); }
int32_t lang_get_determined() { return current; }
bool lang_is_japanese() { return current == BTK_JAPANESE; }
