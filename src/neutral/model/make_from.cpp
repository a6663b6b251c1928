#include "neutral/model/make_from.h"

std::vector<ndCommonAttribute> ndCommonAttributes(const xrtti& from, const xrtti& to) {
  std::vector<ndCommonAttribute> common;
  const auto& source = xrttiAs<xrttistruct>(from);
  for (const xrttiattr* attribute : xrttiAs<xrttistruct>(to).getAllAttrs(true)) {
    const xrttiattr* same = source.findAttr(attribute->name, true);
    if (same && attribute->setter && same->getType().isAssignableFrom(attribute->getType())) {
      common.push_back({same->accessor, attribute->setter});
    }
  }
  return common;
}
