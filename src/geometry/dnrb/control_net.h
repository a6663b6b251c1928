// Control nets of NURB surfaces, with one row for each index in u.
//
// Points, frames and return values are as in control_polygon.h.
#pragma once

#include <cstdint>

struct dnrbControlPolygon;

struct dnrbControlNet {
  int32_t controlPointCountU;
  int32_t controlPointCountV;
  double (**rows)[4];  // rows[u][v], all in one block that begins at rows[0]
};

dnrbControlNet* dnrbControlNetCreate(int32_t countU, int32_t countV);  // points not set
dnrbControlNet* dnrbControlNetCopy(const dnrbControlNet* net);         // null for null
void dnrbControlNetDelete(dnrbControlNet* net);                        // null is ignored
int dnrbControlNetCheck(const dnrbControlNet* net);                    // 0, or -1 without points

bool dnrbControlNetIsRational(const int32_t counts[2], const double (*points)[4]);

dnrbControlPolygon* dnrbControlNetGetRow(const dnrbControlNet* net, int32_t u);
dnrbControlPolygon* dnrbControlNetGetColumn(const dnrbControlNet* net, int32_t v);

void dnrbControlNetTransformFromLocal(dnrbControlNet* net, const double origin[3],
                                      const double x[3], const double y[3], const double z[3]);
int dnrbControlNetTransformLocal(dnrbControlNet* net, const double origin[3], const double x[3],
                                 const double y[3], const double z[3]);
int dnrbControlNetTransform(dnrbControlNet* net, const double targetOrigin[3],
                            const double targetX[3], const double targetY[3],
                            const double targetZ[3], const double sourceOrigin[3],
                            const double sourceX[3], const double sourceY[3],
                            const double sourceZ[3]);
