// The handles, records, codes and callbacks of the whole interface between the CAD program (the
// host) and the plug-in. The CAD program and the plug-in are compiled separately with these
// definitions, so the layout of a record must not change.
//
// functions.inc lists the topics of the interface and tells how to add one. common.h holds what all
// topics share.
#pragma once

#include "host/interface/common.h"
#include "host/interface/functions.inc"
