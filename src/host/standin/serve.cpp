#include "host/standin/serve.h"

#include <cstring>

#include "platform/plat/text.h"

namespace host {

const Feature* featureOf(const ZemModelitem* item) {
  const bool isFeature = item->type == ZEM_ITEM_FEATURE && item->owner;
  return isFeature ? modelOf(item->owner)->findFeature(item->id) : nullptr;
}

const Component* componentOf(const ZemModelitem* item) {
  const Feature* feature = featureOf(item);
  return feature ? feature->component.get() : nullptr;
}

int copyText(const std::string& text, char16_t* buffer, size_t size) {
  std::u16string wide = plat::ToUtf16(text);
  if (wide.size() >= size) return ZEM_TK_LINE_TOO_LONG;
  memcpy(buffer, wide.c_str(), (wide.size() + 1) * sizeof(char16_t));
  return ZEM_TK_NO_ERROR;
}

}  // namespace host
