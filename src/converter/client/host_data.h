// Owns exact geometry that the host has allocated, and frees it at the end of the scope:
//
//   dtarnHostData<ZemGeomitemdata> data;
//   if (ZemEdgeDataGet(edge, &data.record) == 0 && data.record) ...
#pragma once

#include "converter/client/host.h"

inline void dtarnGiveBack(ZemGeomitemdata* data) { ZemGeomitemdataFree(&data); }
inline void dtarnGiveBack(ZemCurvedata* data) { ZemCurvedataFree(data); }
inline void dtarnGiveBack(ZemSurfacedata* data) { ZemSurfacedataFree(data); }

template <class T>
struct dtarnHostData {
  T* record = nullptr;  // pass its address to the host's function

  dtarnHostData() = default;
  dtarnHostData(const dtarnHostData&) = delete;
  dtarnHostData& operator=(const dtarnHostData&) = delete;
  ~dtarnHostData() {
    if (record) dtarnGiveBack(record);
  }
};
