#include "structure/dvf/units.h"

#include <cmath>
#include <iterator>

namespace {

// Length of each unit in metres, and weight of each unit in kilograms. The first value belongs to
// the unit code 3, the next one to 4 and so on.
const double kMetres[] = {1000,     1,      0.1,    0.01,   0.001,   1e-6,    1e-9,
                          1609.344, 0.9144, 0.3048, 0.0254, 2.54e-5, 2.54e-8, 0.0254 / 72};
const double kKilograms[] = {1000,      1,          0.001,          1e-6,
                             907.18474, 0.45359237, 0.028349523125, 14.593903591998501};

// Returns the code of the unit whose size in `factors` is `value`, or 0 if there is none. A
// difference of a thousandth is allowed because values from models are rounded.
template <class Table>
uint8_t findUnit(const Table& factors, double value) {
  for (uint8_t i = 0; i < std::size(factors); i++) {
    if (std::fabs(value - factors[i]) < 0.001 * factors[i]) return i + 3;
  }
  return 0;
}

}  // namespace

uint8_t dvfLengthUnitCode(double metres) { return findUnit(kMetres, metres); }

uint8_t dvfMassUnitCode(double kilograms) { return findUnit(kKilograms, kilograms); }

double dvfLengthUnitMetres(uint8_t code) {
  if (code == 1 || code == 2) return 1;
  return code >= 3 && code - 3u < std::size(kMetres) ? kMetres[code - 3] : 0;
}
