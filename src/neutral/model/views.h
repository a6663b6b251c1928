// Named views and designated items.
#pragma once

#include "neutral/schema/assembly.h"
#include "neutral/schema/views.h"

// A null matrix becomes the identity.
xrchandle<ND_NamedView_L01> makeNamedView(int id, int type, const xstring& name,
                                          const xrchandle<ND_ViewMatrix>& view,
                                          const xrchandle<ND_PanZoomMatrix>& panZoom);

// Creates an item with a new descriptor.
xrchandle<ND_DsgntItem_L05> makeDsgntItemL05(int id, int type, int subType,
                                             const xstring& givenName, const xstring& hostName,
                                             int modelLikeAttr, xbool keyPropsFlag, int ownerId,
                                             int ownerType, int featureStatus,
                                             const xrchandle<ND_ParamSet_K01>& symbols);

// Appends to the list, which is created when it is missing.
void addItem(ND_DesignateData_K01_i& data, const xrchandle<ND_DsgntItem_K01>& item);
void addItem(ND_DesignateData_L05_i& data, const xrchandle<ND_DsgntItem_L05>& item);
