// Named views, and designated items: parts of a model to which the user gave names. Only programs
// outside the repository use this header.
#pragma once

#include "neutral/schema/assembly.h"
#include "neutral/schema/views.h"

// Creates a named view, which is a view of a model that was saved under a name. If one of the two
// matrices is null, it becomes the identity.
xrchandle<ND_NamedView_L01> makeNamedView(int id, int type, const xstring& name,
                                          const xrchandle<ND_ViewMatrix>& view,
                                          const xrchandle<ND_PanZoomMatrix>& panZoom);

// Creates a designated item (a part of a model to which the user gave a name) together with its
// descriptor. What the numbers for types and the status mean is defined by the host.
xrchandle<ND_DsgntItem_L05> makeDsgntItemL05(int id, int type, int subType,
                                             const xstring& givenName, const xstring& hostName,
                                             int modelLikeAttr, xbool keyPropsFlag, int ownerId,
                                             int ownerType, int featureStatus,
                                             const xrchandle<ND_ParamSet_K01>& symbols);

// Appends a designated item (a part of a model to which the user gave a name) to the list in
// `data`. The list is created when it is missing.
void addItem(ND_DesignateData_K01_i& data, const xrchandle<ND_DsgntItem_K01>& item);
void addItem(ND_DesignateData_L05_i& data, const xrchandle<ND_DsgntItem_L05>& item);
