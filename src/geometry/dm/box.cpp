#include "geometry/dm/box.h"

#include <limits>

// The ray has to cross up to three planes before it is inside the box. The one that it crosses last
// decides whether it hits the box (A. Woo, Fast Ray-Box Intersection, 1990).
int dmRayBoxIntersect(const float box[6], const float origin[3], const float direction[3],
                      float* distance) {
  float leave = std::numeric_limits<float>::max();
  float enter = -1;
  int enterAxis = -1;  // -1 while the origin is inside all slabs so far
  for (int k = 0; k < 3; k++) {
    const float o = origin[k];
    const float d = direction[k];
    const float low = box[k];
    const float high = box[3 + k];
    if (o < low || o > high) {
      const bool below = o < low;
      if (below ? d <= 0 : d >= 0) return 0;
      const float t = ((below ? low : high) - o) / d;
      if (enterAxis < 0 || t > enter) {
        enter = t;
        enterAxis = k;
      }
    } else if (o == low || o == high) {
      leave = 0;
    } else if (enterAxis < 0 && d != 0) {
      const float t = ((d > 0 ? high : low) - o) / d;
      if (t < leave) leave = t;
    }
  }
  if (enterAxis < 0) {
    if (distance) *distance = leave;
    return 1;
  }
  for (int k = 0; k < 3; k++) {
    if (k == enterAxis) continue;
    const float at = origin[k] + enter * direction[k];
    if (at < box[k] || at > box[3 + k]) return 0;
  }
  if (distance) *distance = enter;
  return 2;
}

int dmBoxExitFace(const float box[6], const float point[3], const float direction[3],
                  float exit[3]) {
  int face = -1;
  float nearest = 0;
  for (int k = 2; k >= 0; k--) {
    if (direction[k] == 0) continue;
    const bool up = direction[k] > 0;
    const float t = (box[up ? 3 + k : k] - point[k]) / direction[k];
    if (face >= 0 && t >= nearest) continue;
    nearest = t;
    face = up ? 4 + k : k;
  }
  if (face < 0) return -1;
  for (int k = 0; k < 3; k++) exit[k] = point[k] + nearest * direction[k];
  return face;
}
