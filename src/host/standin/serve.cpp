/*
 * Defines the shared helpers that need more than a line: they check file names, look up the
 * feature or component behind an item, and copy boxes and texts into the caller's buffers.
 */
#include "host/standin/serve.h"

#include <cstring>

#include "platform/plat/letters.h"
#include "platform/plat/text.h"

namespace host {

std::string readFileName(JsonObject& json, const char* key) {
  auto name = json.get<std::string>(key);
  // Both kinds of slash are refused, whatever the platform.
  if (name.find_first_of("/\\") != std::string::npos) {
    json.fail(key, "names a file outside the model's folder");
  }
  return name;
}

std::string lowered(std::string text) { return plat::Lowered(text); }

const Feature* featureOf(const ZemModelitem* item) {
  const bool isFeature = item->type == ZEM_ITEM_FEATURE && item->owner;
  return isFeature ? modelOf(item->owner)->findFeature(item->id) : nullptr;
}

const Component* componentOf(const ZemModelitem* item) {
  const Feature* feature = featureOf(item);
  return feature ? feature->component.get() : nullptr;
}

ZemStatus answer(const Box& box, ZemPoint3d* corners) {
  if (box.isEmpty()) return ZEM_TK_E_NOT_FOUND;
  answer(box.low, corners[0]);
  return answer(box.high, corners[1]);
}

ZemStatus copyText(const std::string& text, char16_t* buffer, size_t size) {
  std::u16string wide = plat::ToUtf16(text);
  // The terminating zero needs a place as well: a buffer of 32 holds at most 31 UTF-16 units.
  if (wide.size() >= size) return ZEM_TK_LINE_TOO_LONG;
  memcpy(buffer, wide.c_str(), (wide.size() + 1) * sizeof(char16_t));
  return ZEM_TK_NO_ERROR;
}

}  // namespace host
