// Edges of faces, and curves that belong to no face.
#ifndef ZEM_CURVES_H
#define ZEM_CURVES_H

#include "host/interface/common.h"

using ZemEdge = struct ZemEdgeObject*;
using ZemCurve = struct ZemCurveObject*;

// The values have gaps, and a value can't serve as an array index. The fixed underlying type `int`
// matches the `int*` through which ZemCurveTypeGet returns a type.
enum ZemCurveType : int {
  ZEM_CURVE_NONE = -1,
  ZEM_CURVE_POINT = 1,
  ZEM_CURVE_LINE = 2,
  ZEM_CURVE_ARC = 3,
  ZEM_CURVE_TEXT = 6,
  ZEM_CURVE_ARROW = 8,
  ZEM_CURVE_CIRCLE = 10,
  ZEM_CURVE_SPLINE = 12,
  ZEM_CURVE_B_SPLINE = 19,
  ZEM_CURVE_ELLIPSE = 30,
  ZEM_CURVE_POLYGON = 40,
  ZEM_CURVE_COMPOSITE = 41,
  ZEM_CURVE_ON_SURFACE = 56,
};

// The exact form of a curve. The low byte of `type` is a ZemCurveType, which tells the member of
// the union that holds the data.
struct ZemCurvedata {
  // Mask this before comparing it: 0x0113 & 0xFF is 0x13, or 19, a B-spline. ZEM_CURVE_NONE can't
  // be found this way, since the low byte of -1 is 255.
  int32_t type;
  int32_t degree;  // only of a B-spline
  union {
    ZemPoint3d point;
    struct {
      ZemPoint3d end1, end2;
    } line;  // also for an arrow
    struct {
      ZemPoint3d vector1, vector2, origin;
      double startAngle, endAngle, radius;
    } arc;
    struct {
      ZemPoint3d centre, axis;
      double radius;
    } circle;
    // The second axis isn't stored. It is perpendicular to both `normal` and `xAxis`.
    struct {
      ZemPoint3d centre, xAxis, normal;
      double xRadius, yRadius, startAngle, endAngle;
    } ellipse;
    // The arrays lie outside the struct, so a plain copy of a ZemCurvedata shares them with the
    // original.
    struct {
      double* knots;
      double* weights;  // null for a curve without weights
      ZemPoint3d* points;
      int32_t knotCount, pointCount;
    } bspline;
    // `points` comes first here but third in `bspline`, so reading it through the wrong member
    // yields another pointer, such as `knots`.
    struct {
      ZemPoint3d* points;
      int32_t pointCount;
    } polygon;  // a filled polygon
    struct {
      char16_t text[ZEM_PATH_SIZE];
      ZemPoint3d point;
      double angle;
      int32_t font;
      int32_t attributes[16];
      // These 32 bytes count towards the size that is asserted below.
      uint64_t reserved[4];
    } text;
  };
};

// `text` is the largest member and sets the size: 8 bytes for `type` and `degree`, then 656 for
// the union. Reordering fields of equal size would still pass this check.
static_assert(sizeof(ZemCurvedata) == 664);

using ZemCurveFilter = int (*)(ZemCurve curve, void* data);
using ZemCurveAction = int (*)(ZemCurve curve, int status, void* data);

#endif
#ifdef ZEM_FUNCTION

// This list stands outside the include guard, so the header can be included again with another
// definition of ZEM_FUNCTION.
ZEM_FUNCTION(ZemEdgeInit, (ZemMdl, model), (int, id), (ZemEdge*, edge))
ZEM_FUNCTION(ZemEdgeDirGet, (ZemEdge, edge), (ZemSurface, surface), (int*, direction))
ZEM_FUNCTION(ZemEdgeDataGet, (ZemEdge, edge), (ZemGeomitemdata**, data))
ZEM_FUNCTION(ZemEdgeToNURBS, (ZemEdge, edge), (ZemCurvedata**, data))
ZEM_FUNCTION(ZemEdgeTessellationGet, (ZemEdge, edge), (const void*, unused1),
             (ZemSurface*, surface1), (ZemSurface*, surface2), (ZemPoint2d**, parameters1),
             (ZemPoint2d**, parameters2), (void*, unused2))
ZEM_FUNCTION(ZemEdgeToGeomitem, (ZemMdl, model), (ZemEdge, edge), (ZemModelitem*, item))
ZEM_FUNCTION(ZemCurveInit, (ZemMdl, model), (int, id), (ZemCurve*, curve))
ZEM_FUNCTION(ZemCurveIdGet, (ZemCurve, curve), (int*, id))
ZEM_FUNCTION(ZemCurveToGeomitem, (ZemMdl, model), (ZemCurve, curve), (ZemModelitem*, item))
ZEM_FUNCTION(ZemCurveTypeGet, (ZemCurve, curve), (int*, type))
ZEM_FUNCTION(ZemCurveCompVisit, (ZemCurve, curve), (ZemCurveAction, action),
             (ZemCurveFilter, filter), (void*, data))
ZEM_FUNCTION(ZemCurveDataGet, (ZemCurve, curve), (ZemGeomitemdata**, data))
ZEM_FUNCTION(ZemCurveToNURBS, (ZemCurve, curve), (ZemCurvedata**, data))
ZEM_FUNCTION(ZemCurvedataFree, (ZemCurvedata*, data))
ZEM_FUNCTION(ZemCurveColorGet, (ZemCurve, curve), (ZemColor*, color))

#endif
