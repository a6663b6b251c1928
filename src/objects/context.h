// What a serialization passes along: the object at hand and named values. And lists of names, which
// are texts with ";" between the names.
#pragma once

#include "objects/xcontainers.h"

class cipS11nContext {
 public:
  void setObject(xobject* object) { object_ = object; }
  xrchandle<xobject> getObject() const { return object_; }

  // The value without a name has the name "". One that isn't there is nil.
  void setProperty(const char* name, const xany& value) { properties_->put(name, value); }
  void setProperty(const xany& value) { setProperty("", value); }
  xany getProperty(const char* name = "") const;

 private:
  xrchandle<xobject> object_;
  xrchandle<xanydictionary> properties_ = xnew<xanydictionary>();
};

// For objects that want to know the context. It isn't registered.
class cipS11nContextSensitive : public virtual xobject {
 public:
  static const xrtti& rtti();
};

void cipNameListAppend(xstring* list, const xstring& name);
void cipNameListAddToSet(const xstring& list, xbooldictionary& set);
xrchandle<xbooldictionary> cipNameListToSet(const xstring& list);

// Lets the names of a list pass; all of them without a list, none with an empty one.
class cipNameFilter {
 public:
  explicit cipNameFilter(const xstring& list) : all_(list.IsNull()), set_(cipNameListToSet(list)) {}
  bool contains(const xstring& name) const;

 private:
  bool all_;
  xrchandle<xbooldictionary> set_;
};
