// Smart pointers to NURB records for use inside functions. Interfaces pass plain pointers.
#pragma once

#include <memory>

#include "geometry/dnrb/surface.h"

struct dnrbDelete {
  void operator()(dnrbKnotVector* vector) const { dnrbKnotVectorDelete(vector); }
  void operator()(dnrbControlPolygon* polygon) const { dnrbControlPolygonDelete(polygon); }
  void operator()(dnrbCurve* curve) const { dnrbCurveDelete(curve); }
  void operator()(dnrbSurface* surface) const { dnrbSurfaceDelete(surface); }
};

// A smart pointer to a NURB record such as a curve, which it deletes at the end of the scope:
// dnrbOwned<dnrbCurve> line(dnrbCurveCreateLine(a, b)).
template <class T>
using dnrbOwned = std::unique_ptr<T, dnrbDelete>;
