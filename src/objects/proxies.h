// Forward proxies: objects that stand for another one, and the factories that make them.
//
// A factory belongs to a type and serves the types below it too. It is a property of the descriptor,
// stored as a pointer to the class named here:
//
//   type.setProperty(kProxyFactory, static_cast<cipProxyFactory*>(&factory));
#pragma once

#include "objects/exceptions.h"

inline constexpr char kProxyFactory[] = "cipfwdproxyObjectFactory";
inline constexpr char kDiffFactory[] = "cipdiffObjectFactory";

class cipfwdproxyBase : public virtual xobject {
 public:
  // The object as a proxy. Any other object throws cipXTypeMismatch, or gives null.
  static xrchandle<cipfwdproxyBase> narrow(xobject* object);
  static xrchandle<cipfwdproxyBase> tryNarrow(xobject* object);

  virtual xobject* get_xobjectPtr() = 0;  // what it stands for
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

// What a proxy stands for; null for any other object. The first one adds no reference.
xobject* cipGetForwardTarget(xobject* object);
xrchandle<xobject> cipForwardTarget(xobject* object);
// A proxy of `object`; null when its types have no factory, or unrelated ones.
xrchandle<xobject> cipWrapForward(xobject* object);

// The same for values. Numbers and texts come back as they are; an object without an answer, as nil.
xany cipUnwrapForward(const xany& value);
xany cipWrapForward(const xany& value);
// And for exceptions. An answer that is no exception throws cipXTypeMismatch.
xrchandle<xthrowable> cipUnwrapForward(const xrchandle<xthrowable>& exception);
xrchandle<xthrowable> cipWrapForward(const xrchandle<xthrowable>& exception);

// The factory nearest to `type`, and the type that has it; both null when there is none. False when
// two unrelated bases have one.
struct cipProxyCarrier {
  cipProxyFactory* factory = nullptr;
  const xrttiobject* type = nullptr;
};
bool cipFindProxyFactory(const xrttiobject& type, cipProxyCarrier* result);

// The difference between two objects, from the factory of `type`; null when it has none.
xrchandle<xobject> cipCreateDiff(xobject* first, xobject* second, const xrtti& type);
