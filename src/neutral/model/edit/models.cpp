#include "neutral/model/edit/models.h"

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
      scaled = xnew<ND_BoundingBoxMatrix_i>(box->getB_00() * factor, box->getB_01() * factor,
                                            box->getB_02() * factor, box->getB_10() * factor,
                                            box->getB_11() * factor, box->getB_12() * factor);
    }
    setBoundingBox(model, scaled);
  }
  convertDependencies(model, ScaleCompMatrixL01{factor, normalise});
}
