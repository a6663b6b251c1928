#include "objects/context.h"

#include <algorithm>
#include <string>
#include <string_view>

xany cipS11nContext::getProperty(const char* name) const {
  xany value;
  return properties_->get(name, &value) ? value : xany::nil();
}

const xrtti& cipS11nContextSensitive::rtti() {
  static constexpr xrttistruct type("cipS11nContextSensitive", {}, {}, false);
  return type;
}

void cipNameListAppend(xstring* list, const xstring& name) {
  if (!list->IsEmpty() && !name.IsEmpty()) *list += ';';
  *list += name;
}

void cipNameListAddToSet(const xstring& list, xbooldictionary& set) {
  for (std::string_view rest = list.c_str(); !rest.empty();) {
    const std::string name(rest.substr(0, rest.find(';')));
    if (!name.empty()) set.put(name.c_str(), false);
    rest.remove_prefix(std::min(name.size() + 1, rest.size()));
  }
}

xrchandle<xbooldictionary> cipNameListToSet(const xstring& list) {
  auto set = xnew<xbooldictionary>();
  cipNameListAddToSet(list, *set);
  return set;
}

bool cipNameFilter::contains(const xstring& name) const {
  return all_ || set_->get(name.c_str(), nullptr);
}
