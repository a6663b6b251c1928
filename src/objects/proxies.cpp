/*
 * Puts objects behind proxies and gets them back. Wrapping searches the object's type and then its
 * bases for a factory, and lets that factory make the proxy; unwrapping asks the proxy for its
 * target. The forms for xany and for exceptions are built on those for plain objects.
 */
#include "objects/proxies.h"

xrchandle<cipfwdproxyBase> cipfwdproxyBase::tryNarrow(xobject* object) {
  return xisobject(object) ? dynamic_cast<cipfwdproxyBase*>(object) : nullptr;
}

xrchandle<cipfwdproxyBase> cipfwdproxyBase::narrow(xobject* object) {
  auto proxy = tryNarrow(object);
  // A null or uninit pointer gives null here, not an exception.
  if (proxy.isNull() && xisobject(object)) cipXTypeMismatch::Throw("cipfwdproxyBase", xany(object));
  return proxy;
}

xobject* cipGetForwardTarget(xobject* object) {
  const auto proxy = cipfwdproxyBase::tryNarrow(object);
  return proxy.isNull() ? nullptr : proxy->get_xobjectPtr();
}

xrchandle<xobject> cipForwardTarget(xobject* object) { return cipGetForwardTarget(object); }

bool cipFindProxyFactory(const xrttiobject& type, cipProxyCarrier* result) {
  *result = {};
  if (void* factory = type.getProperty(kProxyFactory)) {
    *result = {static_cast<cipProxyFactory*>(factory), &type};
    return true;
  }
  cipProxyCarrier best;
  for (int i = 0; i < type.getBaseCount(); i++) {
    cipProxyCarrier found;
    if (!cipFindProxyFactory(*type.getBase(i), &found)) return false;
    if (!found.factory) continue;
    // A base type reached along two paths is found twice with the same type. That counts as
    // related, not as a conflict.
    if (!best.factory || found.type->isAssignableFrom(*best.type)) {
      best = found;
    } else if (!best.type->isAssignableFrom(*found.type)) {
      return false;
    }
  }
  *result = best;
  return true;
}

xrchandle<xobject> cipWrapForward(xobject* object) {
  if (!xisobject(object)) return nullptr;
  // Keeps the object alive while the factory works on it.
  const xrchandle<xobject> held = object;
  cipProxyCarrier carrier;
  const auto& type = static_cast<const xrttiobject&>(object->getRtti());
  if (!cipFindProxyFactory(type, &carrier) || !carrier.factory) return nullptr;
  return object->castTo(*carrier.type) ? carrier.factory->create(object) : nullptr;
}

xany cipUnwrapForward(const xany& value) {
  return value.isObject() ? xany(cipForwardTarget(static_cast<xobject*>(value))) : value;
}

xany cipWrapForward(const xany& value) {
  return value.isObject() ? xany(cipWrapForward(static_cast<xobject*>(value))) : value;
}

xrchandle<xthrowable> cipUnwrapForward(const xrchandle<xthrowable>& exception) {
  return xnarrow<xthrowable>(cipForwardTarget(exception));
}

xrchandle<xthrowable> cipWrapForward(const xrchandle<xthrowable>& exception) {
  // Passing the plain pointer selects the overload for objects; with the handle, this function
  // would call itself without end.
  return xnarrow<xthrowable>(cipWrapForward(exception.get()));
}

xrchandle<xobject> cipCreateDiff(xobject* first, xobject* second, const xrtti& type) {
  auto* factory = static_cast<cipDiffFactory*>(type.getProperty(kDiffFactory));
  return factory ? factory->create(first, second) : nullptr;
}
