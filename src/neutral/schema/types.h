// Every type of the neutral data. Only programs outside the repository use this header.
//
// The classes are made from the schema files beside this header: views.nds gives
// "neutral/schema/views.h". ndgen/schema.h explains their language. All types are registered when
// the program or library is loaded, so xrtti::Find and xrtti::create know them by name.
//
// A generated header only declares the types of other headers. When the compiler reports "invalid
// static_cast to xobject*", include the header of the type that it names.
#pragma once

#include <span>
#include <vector>

#include "objects/xany.h"

struct ndType {
  xrttigetter type;
  xmaker maker;  // makes a blank object; null for an interface that others implement
};

template <class Data>
xobject* ndBlank() {
  return Data::createBlank();
}

std::vector<ndType> ndTypes();
