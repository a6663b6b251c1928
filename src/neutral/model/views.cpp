/*
 * Creates named views and designated items, and appends such items to the lists of their data. A
 * view gets both matrices through one helper, which replaces a null one. The two addItem overloads
 * share another helper, which works for both versions because their data classes have the same
 * getter and setter names.
 */
#include "neutral/model/views.h"

#include "neutral/model/elements.h"
#include "neutral/schema/parameters.h"

namespace {

template <class Matrix>
xrchandle<Matrix> orIdentity(const xrchandle<Matrix>& matrix) {
  // The caller's own matrix is passed on here, not a copy.
  if (xisobject(matrix.get())) return matrix;
  return xnew<typename Matrix::Data>(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1);
}

template <class Data, class Item>
void append(Data& data, const xrchandle<Item>& item) {
  // The setter is passed too, so that a newly created list gets stored in the data.
  ndFillable(data, &Data::getDesignatedItems, &Data::setDesignatedItems)->append(item);
}

}  // namespace

xrchandle<ND_NamedView_L01> makeNamedView(int id, int type, const xstring& name,
                                          const xrchandle<ND_ViewMatrix>& view,
                                          const xrchandle<ND_PanZoomMatrix>& panZoom) {
  return xnew<ND_NamedView_L01_i>(id, type, name, orIdentity(view), orIdentity(panZoom));
}

xrchandle<ND_DsgntItem_L05> makeDsgntItemL05(int id, int type, int subType,
                                             const xstring& givenName, const xstring& hostName,
                                             int modelLikeAttr, xbool keyPropsFlag, int ownerId,
                                             int ownerType, int featureStatus,
                                             const xrchandle<ND_ParamSet_K01>& symbols) {
  // Everything but the symbols goes into the descriptor.
  const auto descriptor =
      xnew<ND_DsgntItemDescriptor_Tarn_L05_i>(id, type, subType, givenName, hostName, modelLikeAttr,
                                              keyPropsFlag, ownerId, ownerType, featureStatus);
  return xnew<ND_DsgntItem_L05_i>(descriptor, symbols);
}

void addItem(ND_DesignateData_K01_i& data, const xrchandle<ND_DsgntItem_K01>& item) {
  append(data, item);
}
void addItem(ND_DesignateData_L05_i& data, const xrchandle<ND_DsgntItem_L05>& item) {
  append(data, item);
}
