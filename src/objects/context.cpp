#include "objects/context.h"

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
  const int count = list.GetNWords(";");
  for (int i = 0; i < count; i++) set.put(list.GetWord(i, ";"), false);
}

xrchandle<xbooldictionary> cipNameListToSet(const xstring& list) {
  auto set = xnew<xbooldictionary>();
  cipNameListAddToSet(list, *set);
  return set;
}

bool cipNameFilter::contains(const xstring& name) const {
  return all_ || set_->get(name.c_str(), nullptr);
}
