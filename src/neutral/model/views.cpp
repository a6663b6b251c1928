#include "neutral/model/views.h"

namespace {

template <class Matrix>
xrchandle<Matrix> identity() {
  return xnew<typename Matrix::Data>(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1);
}

template <class Data, class Item>
void append(Data& data, const xrchandle<Item>& item) {
  using List = typename decltype(data.getDesignatedItems())::element_type;
  if (data.getDesignatedItems().isNull()) data.setDesignatedItems(xnew<List>());
  data.getDesignatedItems()->append(item);
}

}  // namespace

xrchandle<ND_NamedView_L01> makeNamedView(int id, int type, const xstring& name,
                                          const xrchandle<ND_ViewMatrix>& view,
                                          const xrchandle<ND_PanZoomMatrix>& panZoom) {
  return xnew<ND_NamedView_L01_i>(id, type, name, view.isNull() ? identity<ND_ViewMatrix>() : view,
                                  panZoom.isNull() ? identity<ND_PanZoomMatrix>() : panZoom);
}

void addItem(ND_DesignateData_K01_i& data, const xrchandle<ND_DsgntItem_K01>& item) {
  append(data, item);
}
void addItem(ND_DesignateData_L05_i& data, const xrchandle<ND_DsgntItem_L05>& item) {
  append(data, item);
}
