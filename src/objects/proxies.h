// Forward proxies: objects that stand for another object, and the factories that make them.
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
  // For an object that isn't a proxy, narrow throws cipXTypeMismatch, and tryNarrow returns null.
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

// cipGetForwardTarget and cipForwardTarget return the object that a proxy stands for, or null when
// `object` isn't a proxy. cipGetForwardTarget doesn't add a reference.
xobject* cipGetForwardTarget(xobject* object);
xrchandle<xobject> cipForwardTarget(xobject* object);
// Returns a proxy of `object`. Returns null when neither the type of the object nor a base type has
// a factory, or when two unrelated base types have one.
xrchandle<xobject> cipWrapForward(xobject* object);

// Like cipForwardTarget and cipWrapForward, for an object in an xany. A value that isn't an object
// is returned unchanged; a null result becomes nil.
xany cipUnwrapForward(const xany& value);
xany cipWrapForward(const xany& value);
// Like cipForwardTarget and cipWrapForward, for an exception. Throws cipXTypeMismatch when the
// result isn't an exception.
xrchandle<xthrowable> cipUnwrapForward(const xrchandle<xthrowable>& exception);
xrchandle<xthrowable> cipWrapForward(const xrchandle<xthrowable>& exception);

// The factory for a type, and the type for which it is set.
struct cipProxyCarrier {
  cipProxyFactory* factory = nullptr;
  const xrttiobject* type = nullptr;
};
// Finds the factory of `type` or of its nearest base type. Sets both members of `result` to null
// when there is none. Returns false when two unrelated base types have a factory.
bool cipFindProxyFactory(const xrttiobject& type, cipProxyCarrier* result);

// Returns an object that describes the difference between two objects. The factory of `type` makes
// it; returns null when the type has none.
xrchandle<xobject> cipCreateDiff(xobject* first, xobject* second, const xrtti& type);
