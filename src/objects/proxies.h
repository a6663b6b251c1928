// Forward proxies: objects that stand for another object, and the factories that make them. Only
// programs outside the repository use this header.
//
// A factory is set for a type, and also serves the types derived from it. It is stored as a
// property of the type, as a pointer to the base class of the factory:
//
//   type.setProperty(kProxyFactory, static_cast<cipProxyFactory*>(&factory));
#pragma once

#include "objects/exceptions.h"

inline constexpr char kProxyFactory[] = "cipfwdproxyObjectFactory";
inline constexpr char kDiffFactory[] = "cipdiffObjectFactory";

class cipfwdproxyBase : public virtual xobject {
 public:
  // Return the object as a proxy, which is an object that stands for another one. For an object
  // that isn't a proxy, narrow throws cipXTypeMismatch, and tryNarrow returns null.
  static xrchandle<cipfwdproxyBase> narrow(xobject* object);
  static xrchandle<cipfwdproxyBase> tryNarrow(xobject* object);

  virtual xobject* get_xobjectPtr() = 0;  // the object that the proxy stands for
};

class cipProxyFactory {
 public:
  virtual ~cipProxyFactory() = default;
  virtual xrchandle<xobject> create(xobject* object) = 0;
};

class cipDiffFactory {
 public:
  virtual ~cipDiffFactory() = default;
  virtual xrchandle<xobject> create(xobject* first, xobject* second) = 0;
};

// Return the object that a proxy stands for, or null when `object` isn't a proxy.
// cipGetForwardTarget doesn't add a reference.
xobject* cipGetForwardTarget(xobject* object);
xrchandle<xobject> cipForwardTarget(xobject* object);
// Returns a new proxy, an object that stands for `object`. Proxies are made by the factory that was
// set for the object's type or a base type. Returns null when there is no factory, or when two
// unrelated base types have one.
xrchandle<xobject> cipWrapForward(xobject* object);

// Replace a proxy in an xany by the object that it stands for, or an object by a proxy. A value
// that isn't an object is returned unchanged; when there is no result, nil is returned.
xany cipUnwrapForward(const xany& value);
xany cipWrapForward(const xany& value);
// Replace an exception that is a proxy by the exception that it stands for, or an exception by a
// proxy. They throw cipXTypeMismatch when the result isn't an exception.
xrchandle<xthrowable> cipUnwrapForward(const xrchandle<xthrowable>& exception);
xrchandle<xthrowable> cipWrapForward(const xrchandle<xthrowable>& exception);

// A factory that makes proxies (objects that stand for another object), and the type of objects for
// which it was set.
struct cipProxyCarrier {
  cipProxyFactory* factory = nullptr;
  const xrttiobject* type = nullptr;
};
// Finds the factory that makes proxies for objects of `type`: that of the type itself or of its
// nearest base type. When there is none, sets both members of `result` to null. Returns false when
// two unrelated base types have a factory.
bool cipFindProxyFactory(const xrttiobject& type, cipProxyCarrier* result);

// Returns an object that describes the difference between two objects. The factory for differences
// that was set for `type` (property kDiffFactory) makes it; returns null when there is none.
xrchandle<xobject> cipCreateDiff(xobject* first, xobject* second, const xrtti& type);
