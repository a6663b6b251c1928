// Inside the library: exact integer geometry in the parameter plane of a face.
//
// Places are given in quanta, the smallest steps of a parameter. Two places of one face are less
// than kMostQuanta apart, so that products of three differences fit in 128 bits.
#pragma once

#include <cassert>
#include <cstddef>
#include <cstdint>

using dglWide = __int128;

constexpr int64_t kMostQuanta = int64_t{1} << 40;  // between two places of a face

struct dglPlace {
  int64_t at[2];  // u, v

  int64_t& operator[](int direction) { return at[direction]; }
  int64_t operator[](int direction) const { return at[direction]; }
  bool operator==(const dglPlace&) const = default;
};

struct dglPlaceHash {
  size_t operator()(const dglPlace& place) const {
    const uint64_t mixed = static_cast<uint64_t>(place[0]) * 0x9E3779B97F4A7C15 + place[1];
    return (mixed ^ mixed >> 32) * 0xD6E8FEB86659FD93;
  }
};

inline dglPlace operator-(const dglPlace& a, const dglPlace& b) {
  return {{a[0] - b[0], a[1] - b[1]}};
}

inline int dglSign(dglWide value) { return (value > 0) - (value < 0); }

inline dglWide dglCross(const dglPlace& a, const dglPlace& b) {
  return dglWide{a[0]} * b[1] - dglWide{a[1]} * b[0];
}
inline dglWide dglDot(const dglPlace& a, const dglPlace& b) {
  return dglWide{a[0]} * b[0] + dglWide{a[1]} * b[1];
}

// Returns twice the signed area of the triangle a, b, c: positive when it runs counter-clockwise, 0
// when the three places lie on a line.
inline dglWide dglTurn(const dglPlace& a, const dglPlace& b, const dglPlace& c) {
  return dglCross(b - a, c - a);
}

// Compares two directions, counter-clockwise from straight down: negative when `a` comes before
// `b`, 0 when they are the same.
inline int dglCompareDirections(const dglPlace& a, const dglPlace& b) {
  const auto isRight = [](const dglPlace& d) { return d[0] > 0 || (d[0] == 0 && d[1] < 0); };
  return isRight(a) != isRight(b) ? isRight(b) - isRight(a) : -dglSign(dglCross(a, b));
}

// Returns a / b, rounded to the nearest whole number. `b` must not be 0.
inline int64_t dglDivideRounded(dglWide a, dglWide b) {
  assert(b != 0);
  if (b < 0) {
    a = -a;
    b = -b;
  }
  const dglWide shifted = 2 * a + b;
  return static_cast<int64_t>(shifted / (2 * b) - (shifted % (2 * b) < 0));
}
