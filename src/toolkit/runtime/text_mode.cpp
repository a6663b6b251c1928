/*
 * Holds one flag for the encoding of narrow text. btkStartTextMode sets it from the environment,
 * and btkUseNativeText is called when it is or becomes false. wstr_dup_n doesn't depend on it.
 */
#include "toolkit/runtime/text_mode.h"

#include <algorithm>
#include <atomic>

#include "platform/plat/env.h"
#include "toolkit/memory/alloc.h"
#include "toolkit/runtime/native_text.h"

namespace {

constinit std::atomic<bool> isUnicode{false};

char16_t* newText(const char16_t* source, size_t length) {
  auto* text = static_cast<char16_t*>(btk_alloc((length + 1) * sizeof(char16_t)));
  if (text) *std::copy_n(source, length, text) = 0;
  return text;
}

}  // namespace

bool btk_unicode_mode() { return isUnicode; }
void btk_unicode_disable() {
  // The exchange returns true to one caller only, so repeated or simultaneous calls don't switch
  // twice.
  if (isUnicode.exchange(false)) btkUseNativeText();
}
void btkStartTextMode() {
  isUnicode = !plat::GetEnv("BTK_UNICODE_DISABLED");
  if (!isUnicode) btkUseNativeText();
}

btkStatus wstr_dup_n(char16_t** copy, size_t* length, const char16_t* source, size_t most) {
  // `count` is compared before the unit is read, so `source` needs no terminating zero within
  // `most` units.
  size_t count = 0;
  while (source && count < most && source[count]) count++;
  btkStatus status = BTK_E_OK;
  if (copy) {
    *copy = source ? newText(source, count) : nullptr;
    if (source && !*copy) {
      count = 0;
      *copy = newText(u"", 0);
      status = BTK_E_NO_MEMORY;
    }
  }
  if (length) *length = count;
  return status;
}
