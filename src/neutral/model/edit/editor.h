// The model editor: parameters are changed in a batch, in models that a client's storage has.
//
// Requests are checked against the model that comes with them, and recorded, also for the instances below.
// applyAssignments then gets the models by their keys (makeModelKey), changes overlays of them, marks them
// as not verified and gives them back. It answers whether a request was carried out and the storage took
// the models. A request that a stored model can't take wholly isn't carried out, the others are. The
// records stay until reset.
//
// One editor serves models of all versions. The access level chooses an entry of each parameter's access
// table; see ParameAccessTbl in neutral/schema/parameters.h.
#pragma once

#include "neutral/schema/records.h"

xrchandle<ND_ModelEditor_L05> makeModelEditor(uint32_t accessLevel);
