/*
 * Holds raw attributes by index until they are converted, and maps names to such indices. When
 * xabort returns, as it does under a hook, a read gives null and a store drops its argument.
 */
#include "neutral/runtime/lazy_attributes.h"

#include "objects/abort.h"

xrchandle<LazyAttribute> LazyAttributes::getAttribute(int index) const {
  if (handles_.empty()) return nullptr;
  if (index >= 0 && size_t(index) < handles_.size()) return handles_[index];
  xabort("attribute index out of range", "LazyAttributes::getAttribute");
  return nullptr;
}

void LazyAttributes::setAttribute(int index, xrchandle<LazyAttribute> attribute) {
  if (index >= 0 && size_t(index) < handles_.size())
    handles_[index].swap(attribute);  // releases the old attribute after the entry has changed
  else
    xabort("attribute index out of range", "LazyAttributes::setAttribute");
}

xrchandle<xintdictionary> makeAttributeIndex(std::span<const char* const> names) {
  auto index = xnew<xintdictionary>();
  // A later put replaces an earlier one under the same name.
  for (size_t i = 0; i < names.size(); i++) index->put(names[i], static_cast<xint>(i));
  return index;
}
