// Rays and boxes. A box is its minimum x, y, z and its maximum x, y, z. Only programs outside the
// repository use this header.
#pragma once

// Returns 0 when the ray misses the box, 1 when it starts inside and leaves the box at `distance`,
// and 2 when it starts outside and enters the box at `distance`. Distances are multiples of the
// length of `direction`. `distance` may be null.
int dmRayBoxIntersect(const float box[6], const float origin[3], const float direction[3],
                      float* distance);

// Returns the face through which a ray from `point` leaves the box, and sets `exit` to the point on
// that face. Faces are 0, 1, 2 at the minimum x, y, z and 4, 5, 6 at the maximum. Returns -1 when
// `direction` is zero.
int dmBoxExitFace(const float box[6], const float point[3], const float direction[3],
                  float exit[3]);
