// Creates a data object with the values of another object, which may be of another version of the
// type.
//
//   const auto newer = ndMakeFrom<ND_Dependency_L05>(older);
//
// The new object gets every attribute that both types have with the same name and a fitting type,
// except for the version number of an ND_Version_L05, which isn't copied. Objects are shared, not
// copied. Null gives null.
#pragma once

#include "objects/xany.h"
#include "platform/plat/lasting.h"

struct ndCommonAttribute {
  xany (*get)(xobject* from);
  void (*set)(xobject* to, const xany& value);
};

std::vector<ndCommonAttribute> ndCommonAttributes(const xrtti& from, const xrtti& to);

template <class To, class From>
xrchandle<typename To::Data> ndMakeFrom(const xrchandle<From>& from) {
  static plat::Lasting<std::vector<ndCommonAttribute>> attributes(
      [] { return ndCommonAttributes(From::rtti(), To::rtti()); });
  if (!xisobject(from.get())) return nullptr;
  auto to = xnew<typename To::Data>();
  for (const ndCommonAttribute& attribute : *attributes) attribute.set(to, attribute.get(from));
  return to;
}
