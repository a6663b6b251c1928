// Neutral data: the host describes a model by reference-counted objects, whose types are defined in
// neutral/schema.
//
// ZemMdlNeutralDataGet makes the objects for which `receivers` has receivers, and calls these
// before it returns. The host's own functions are on the call stack then, so a receiver must not
// throw.
#ifndef ZEM_NEUTRAL_DATA_H
#define ZEM_NEUTRAL_DATA_H

#include "host/interface/common.h"

class ndregistry;

// Arguments for ndregistry::addPropagator when receivers are registered.
enum : uint32_t { ZEM_RECEIVER_KIND = 1, ZEM_RECEIVER_VERSIONS = 0xFFFF };

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemMdlNeutralDataGet, (ZemMdl, model), (ndregistry*, receivers))

#endif
