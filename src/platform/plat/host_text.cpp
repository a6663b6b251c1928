/*
 * Keeps text that is already valid UTF-8, whatever character set the locale names, and converts
 * other text from that set.
 */
#include "platform/plat/host_text.h"

#include "platform/plat/text.h"

namespace plat {

std::string FromLocale(std::string_view text, nl_item codeSet) {
  std::string utf8(text);
  if (!IsUtf8(text)) FromCodePage(nl_langinfo(codeSet), text, &utf8);
  return utf8;
}

}  // namespace plat
