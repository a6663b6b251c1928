// Rays and boxes. A box is its minimum x, y, z and its maximum x, y, z.
#pragma once

// 0: the ray misses; 1: it starts inside and `distance` is where it leaves; 2: it enters at
// `distance`, in lengths of `direction`. `distance` may be null.
int dmRayBoxIntersect(const float box[6], const float origin[3], const float direction[3],
                      float* distance);

// The face through which a ray leaves the box: 0, 1, 2 for the minimum x, y, z faces, 4, 5, 6 for
// the maximum ones; -1 for a direction of zero. `exit` is the point on it.
int dmBoxExitFace(const float box[6], const float point[3], const float direction[3],
                  float exit[3]);
