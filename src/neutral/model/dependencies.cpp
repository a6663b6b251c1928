/*
 * Reads a component's matrix as twelve numbers, scales the origin, divides the axes if asked, and
 * puts the result into a new dependency. One table of getters sets the order of the numbers for
 * both the check and the array, and the new matrix takes them in that order. The scaling operator
 * calls isPlaced first, because getPlacementArray uses the matrix and its numbers without checking
 * them.
 */
#include "neutral/model/dependencies.h"

#include <algorithm>
#include <cmath>

namespace {

using Element = xreal (ND_CompMatrix::*)();
constexpr Element kElements[12] = {
    &ND_CompMatrix::getE_00, &ND_CompMatrix::getE_01, &ND_CompMatrix::getE_02,
    &ND_CompMatrix::getE_10, &ND_CompMatrix::getE_11, &ND_CompMatrix::getE_12,
    &ND_CompMatrix::getE_20, &ND_CompMatrix::getE_21, &ND_CompMatrix::getE_22,
    &ND_CompMatrix::getE_30, &ND_CompMatrix::getE_31, &ND_CompMatrix::getE_32};
// Index of E_30, the first number of the origin. The nine before it belong to the axes.
constexpr int kOrigin = 9;

bool isPlaced(const xrchandle<ND_Component_J03>& component) {
  const auto matrix = xisobject(component.get()) ? component->getMatrix() : nullptr;
  return xisobject(matrix.get()) &&
         std::all_of(std::begin(kElements), std::end(kElements),
                     [&](Element element) { return ndIsSet((matrix.get()->*element)()); });
}

}  // namespace

void getPlacementArray(const xrchandle<ND_CompMatrix>& matrix, double scale, double result[12],
                       bool normalise) {
  double* next = result;
  for (const Element element : kElements) *next++ = (matrix.get()->*element)();
  for (int i = kOrigin; i < 12; i++) result[i] *= scale;
  const double length = std::hypot(result[0], result[1], result[2]);
  // Written as !(length > 0) so that NaN returns here too, as 0 does, before the division.
  if (!normalise || !(length > 0)) return;
  // One length serves for three axes, so their proportions stay: (2,0,0) and (0,4,0) become
  // (1,0,0) and (0,2,0).
  for (int i = 0; i < kOrigin; i++) result[i] /= length;
}

xrchandle<ND_Dependency_L01> ScaleCompMatrixL01::operator()(
    const xrchandle<ND_Dependency_L01>& dependency) const {
  if (!xisobject(dependency.get()) || !isPlaced(dependency->getComponent())) return dependency;
  const auto component = ndMakeFrom<ND_Component_J03>(dependency->getComponent());
  xrchandle<ND_CompMatrix> matrix;
  if (scale > 0) {
    double e[12];
    getPlacementArray(component->getMatrix(), scale, e, normalise);
    matrix = xnew<ND_CompMatrix_i>(e[0], e[1], e[2], e[3], e[4], e[5], e[6], e[7], e[8], e[9],
                                   e[10], e[11]);
  }
  component->setMatrix(matrix);
  const auto result = convertDependency<ND_Dependency_L01>(dependency);
  result->setComponent(component);
  return result;
}
