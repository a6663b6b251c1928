// The context of a serialization: the object that is being processed, and named values. Also lists
// of names, which are texts with ";" between the names. Only programs outside the repository use
// this header.
#pragma once

#include "objects/xcontainers.h"

class cipS11nContext {
 public:
  void setObject(xobject* object) { object_ = object; }
  xrchandle<xobject> getObject() const { return object_; }

  // Store a value under a name, or under "" when no name is given. getProperty returns nil when
  // there is no value with that name.
  void setProperty(const char* name, const xany& value) { properties_->put(name, value); }
  void setProperty(const xany& value) { setProperty("", value); }
  xany getProperty(const char* name = "") const;

 private:
  xrchandle<xobject> object_;
  xrchandle<xanydictionary> properties_ = xnew<xanydictionary>();
};

// Base class of objects that use a cipS11nContext when they are written or read. This context tells
// them which object is being processed, and has further values. The type of this class can't be
// found by name (xrtti::Find).
class cipS11nContextSensitive : public virtual xobject {
 public:
  static const xrtti& rtti();
};

void cipNameListAppend(xstring* list, const xstring& name);
void cipNameListAddToSet(const xstring& list, xbooldictionary& set);
xrchandle<xbooldictionary> cipNameListToSet(const xstring& list);

// Tells whether a name is in a list, which is a text with ";" between the names. When the list is
// nil or uninit (a string without text), every name is accepted; when it is an empty text, none is.
class cipNameFilter {
 public:
  explicit cipNameFilter(const xstring& list) : all_(list.IsNull()), set_(cipNameListToSet(list)) {}
  bool contains(const xstring& name) const;

 private:
  bool all_;
  xrchandle<xbooldictionary> set_;
};
