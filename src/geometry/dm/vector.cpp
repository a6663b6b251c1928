/*
 * Compares and measures float vectors of a given length, where the comparisons return 0 for equal
 * and -1 otherwise, also for null or an empty vector.
 */
#include "geometry/dm/vector.h"

#include <algorithm>
#include <cmath>

int dmVectorEqualAbs(const float* a, const float* b, int count, float tolerance) {
  if (!a || !b || count < 1 || tolerance == 0) return -1;
  for (int i = 0; i < count; i++) {
    // The negated test also rejects a NaN difference, for which any comparison is false.
    if (!(std::abs(a[i] - b[i]) <= tolerance)) return -1;
  }
  return 0;
}

int dmVectorEqualRel(const float* a, const float* b, int count, float tolerance) {
  if (!a || !b || count < 1) return -1;
  float square = 0;
  for (int i = 0; i < count; i++) square += (a[i] - b[i]) * (a[i] - b[i]);
  // For lengths 3 and 5 and a tolerance of 0.01, the distance may be up to 0.05.
  const float size = std::max({dmVectorLength(a, count), dmVectorLength(b, count), 1.0f});
  return std::sqrt(square) <= tolerance * size ? 0 : -1;
}

float dmVectorLength(const float* vector, int count) {
  return std::sqrt(dmVectorLengthSquared(vector, count));
}

float dmVectorLengthSquared(const float* vector, int count) {
  float square = 0;
  for (int i = 0; vector && i < count; i++) square += vector[i] * vector[i];
  return square;
}

float dmMax2(float a, float b) { return a > b ? a : b; }

float dmMax3(float a, float b, float c) { return dmMax2(a, dmMax2(b, c)); }

int dmMaxIndex3(const float values[3]) {
  // For three equal values, both comparisons are false and the index is 1.
  const int i = values[0] > values[1] ? 0 : 1;
  return values[2] > values[i] ? 2 : i;
}
