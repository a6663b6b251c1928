// The model editor changes parameters in a batch, in models that a client's storage has. Only
// programs outside the repository use this header.
//
// A request is checked against the model that comes with it and is recorded, also for the variants
// below that model in its family table. applyAssignments then gets the models by their keys
// (makeModelKey), changes overlays of them, marks them as not verified and gives them back to the
// storage. It returns whether a request was carried out and the storage accepted the models. A
// request that doesn't completely fit a stored model isn't carried out, but the others are. The
// records remain until reset.
//
// One editor serves models of all versions. The access level chooses an entry of each parameter's
// access table; see ParameAccessTbl in neutral/schema/parameters.h.
#pragma once

#include "neutral/schema/records.h"

xrchandle<ND_ModelEditor_L05> makeModelEditor(uint32_t accessLevel);

// Returns true when a list, such as the result of canModifyParameters, has elements and all of them
// are true.
bool allTrue(const xrchandle<xboolsequence>& answers);
