// The context of a serialization: the object that is being processed, and named values. Also lists
// of names, which are texts with ";" between the names.
#pragma once

#include "objects/xcontainers.h"

class cipS11nContext {
 public:
  void setObject(xobject* object) { object_ = object; }
  xrchandle<xobject> getObject() const { return object_; }

  // A value that is set without a name has the name "". getProperty returns nil when there is no
  // value with the name.
  void setProperty(const char* name, const xany& value) { properties_->put(name, value); }
  void setProperty(const xany& value) { setProperty("", value); }
  xany getProperty(const char* name = "") const;

 private:
  xrchandle<xobject> object_;
  xrchandle<xanydictionary> properties_ = xnew<xanydictionary>();
};

// Base class of objects that use the context. Its type isn't registered.
class cipS11nContextSensitive : public virtual xobject {
 public:
  static const xrtti& rtti();
};

void cipNameListAppend(xstring* list, const xstring& name);
void cipNameListAddToSet(const xstring& list, xbooldictionary& set);
xrchandle<xbooldictionary> cipNameListToSet(const xstring& list);

// Accepts the names in a list. A list without text accepts all names, an empty list none.
class cipNameFilter {
 public:
  explicit cipNameFilter(const xstring& list) : all_(list.IsNull()), set_(cipNameListToSet(list)) {}
  bool contains(const xstring& name) const;

 private:
  bool all_;
  xrchandle<xbooldictionary> set_;
};
