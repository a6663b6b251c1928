// The host's neutral data: what it knows about a model, as counted objects (neutral/schema).
//
// The host makes the objects that `receivers` asks for and delivers each before it returns. The
// receivers are called below the host's frames, so nothing may be thrown out of them.
#ifndef ZEM_NEUTRAL_DATA_H
#define ZEM_NEUTRAL_DATA_H

#include "host/interface/common.h"

class ndregistry;

enum : uint32_t { ZEM_RECEIVER_KIND = 1, ZEM_RECEIVER_VERSIONS = 0xFFFF };  // of registered ones

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemMdlNeutralDataGet, (ZemMdl, model), (ndregistry*, receivers))

#endif
