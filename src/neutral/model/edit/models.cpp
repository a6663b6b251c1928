#include "neutral/model/edit/models.h"

xrchandle<ND_Model_J03> withDesignatedItems(const xrchandle<ND_Model_J03>& edited,
                                            const xrchandle<ND_Model_J03>& original) {
  auto* const named = xtryNarrow<ND_Model_K01>(original);
  const auto items = xisobject(named) ? named->getDesignatedItems() : nullptr;
  if (!xisobject(items.get())) return edited;
  const auto model = ndMakeFrom<ND_Model_K01>(edited);
  model->setDesignatedItems(items);
  return model;
}

bool setBoundingBox(ND_Model_L01_m& model, const xrchandle<ND_BoundingBoxMatrix>& box) {
  const auto copy = model.getModified();
  if (copy.isNull()) return false;
  copy->BoundingBox = xnew<ND_BoundingBoxMatrix_m>(box);
  return true;
}

void scaleModelL01(ND_Model_L01_m& model, double factor, bool normalise) {
  if (const auto box = model.getBoundingBox(); xisobject(box.get())) {
    xrchandle<ND_BoundingBoxMatrix> scaled;
    if (factor > 0) {
      const auto times = [&](xreal length) { return ndIsSet(length) ? length * factor : length; };
      scaled = xnew<ND_BoundingBoxMatrix_i>(times(box->getB_00()), times(box->getB_01()),
                                            times(box->getB_02()), times(box->getB_10()),
                                            times(box->getB_11()), times(box->getB_12()));
    }
    setBoundingBox(model, scaled);
  }
  convertDependencies(model, ScaleCompMatrixL01{factor, normalise});
}
