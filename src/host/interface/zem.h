// The handles, records, codes and callbacks of all topics of the host's interface. Both sides are
// built with them, so their layouts are the contract.
//
// functions.inc lists the topics and tells how to add one. What they share is in common.h.
#pragma once

#include "host/interface/common.h"
#include "host/interface/functions.inc"
