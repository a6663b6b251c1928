/*
 * Pairs each getter of the source type with the setter of the same-named target attribute, so that
 * copying an object later needs no lookup by name.
 */
#include "neutral/model/make_from.h"

#include "neutral/schema/records.h"

std::vector<ndCommonAttribute> ndCommonAttributes(const xrtti& from, const xrtti& to) {
  std::vector<ndCommonAttribute> common;
  const auto& source = xrttiAs<xrttistruct>(from);
  // Compared by identity below, so only the attribute that ND_Version_L05 declares is left out.
  const auto* version = xrttiAs<xrttistruct>(ND_Version_L05::rtti()).findAttr("ThisVersion", false);
  for (const xrttiattr* attribute : xrttiAs<xrttistruct>(to).attributesWithBases()) {
    const xrttiattr* same = source.findAttr(attribute->name, true);
    if (same && attribute->setter && attribute != version &&
        same->getType().isAssignableFrom(attribute->getType())) {
      common.push_back({same->accessor, attribute->setter});
    }
  }
  return common;
}
