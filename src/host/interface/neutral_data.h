// Neutral data: the CAD program describes a model by reference-counted objects, whose types are
// defined in neutral/schema.
//
// A receiver is an object of the plug-in that takes neutral data of one type. ZemMdlNeutralDataGet
// makes only data for which `receivers` has a receiver, and calls the receivers before it returns.
// The CAD program's own functions are on the call stack then, so a receiver must not throw.
#ifndef ZEM_NEUTRAL_DATA_H
#define ZEM_NEUTRAL_DATA_H

#include "host/interface/common.h"

class ndregistry;

// Neutral data are objects by which the CAD program describes a model. The plug-in registers an
// object that receives them with ndregistry::addPropagator. These are the first two arguments of
// that function: the key under which the CAD program looks for receivers, and a mask that accepts
// all versions of the data.
enum : uint32_t { ZEM_RECEIVER_KIND = 1, ZEM_RECEIVER_VERSIONS = 0xFFFF };

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemMdlNeutralDataGet, (ZemMdl, model), (ndregistry*, receivers))

#endif
