#include "objects/proxies.h"

xrchandle<xobject> cipForwardTarget(xobject* object) {
  if (!xisobject(object)) return nullptr;
  const xrchandle<cipfwdproxyBase> proxy = dynamic_cast<cipfwdproxyBase*>(object);
  return proxy.isNull() ? nullptr : proxy->get_xobjectPtr();
}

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

xrchandle<xobject> cipCreateDiff(xobject* first, xobject* second, const xrtti& type) {
  auto* factory = static_cast<cipDiffFactory*>(type.getProperty(kDiffFactory));
  return factory ? factory->create(first, second) : nullptr;
}
