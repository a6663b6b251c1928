/*
 * Fills curve and surface records from plain arguments and takes them apart again. A function for
 * curves passes its type and a lambda to `make`, one for surfaces checks its arguments and calls
 * `makeSurface`; both build a zeroed record on the stack and assign it to the caller's only when
 * it is complete. `valueCount`, `curveCount` and `hasBlock` sort the surface types by what
 * describes them: numbers, generating curves or an opaque block. The functions for surfaces use
 * them to refuse a type of another sort.
 */
#include "converter/client/geometry_records.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <initializer_list>
#include <iterator>
#include <utility>

#include "toolkit/text/wide.h"

namespace {

// Copies 3D vectors, each from the first to the second pointer of its pair. Returns false and
// copies nothing if one of the sources is null.
bool copyVectors(std::initializer_list<std::pair<const double*, double*>> pairs) {
  // A first pass over the sources, so that a null in the last pair is found before the first pair
  // has been copied.
  for (const auto& [from, to] : pairs) {
    if (!from) return false;
  }
  for (const auto& [from, to] : pairs) std::copy_n(from, 3, to);
  return true;
}

// Sets `curve` to a new curve of this type. `fill` must set its data, and return false if an
// argument is missing.
template <class Fill>
ZemStatus make(int type, ZemCurvedata* curve, Fill fill) {
  if (!curve) return ZEM_TK_BAD_INPUTS;
  // `fill` works on a local record. If it fails halfway, `*curve` keeps its earlier content, and
  // the arguments may even point into `*curve`, since they are read before it is overwritten.
  ZemCurvedata made = {};
  made.type = type;
  if (!fill(&made)) return ZEM_TK_BAD_INPUTS;
  *curve = made;
  return ZEM_TK_NO_ERROR;
}

// Lines and arrows differ only in their type: both keep their ends in `line`.
ZemStatus makeEnds(int type, const double end1[3], const double end2[3], ZemCurvedata* curve) {
  return make(type, curve, [=](ZemCurvedata* made) {
    return copyVectors({{end1, made->line.end1}, {end2, made->line.end2}});
  });
}

// Only the low 8 bits tell the kind of curve, so a type of 0x102 counts as 2. A null curve has the
// kind ZEM_CURVE_NONE, which spares callers a check of their own.
int typeOf(const ZemCurvedata* curve) { return curve ? curve->type & 0xFF : ZEM_CURVE_NONE; }

// Tells whether a surface can be generated from this curve. Circles, arrows and texts can't
// generate one, although arcs and ellipses can. A point counts only if `mayBePoint` is set, which
// is the case for ruled surfaces.
bool generatesSurface(const ZemCurvedata* curve, bool mayBePoint) {
  switch (typeOf(curve)) {
    case ZEM_CURVE_LINE:
    case ZEM_CURVE_ARC:
    case ZEM_CURVE_SPLINE:
    case ZEM_CURVE_B_SPLINE:
    case ZEM_CURVE_ELLIPSE:
      return true;
    default:
      return mayBePoint && typeOf(curve) == ZEM_CURVE_POINT;
  }
}

// Returns how many numbers describe a surface of this type, such as 1 for the radius of a cylinder.
// Returns -1 if the type isn't described by numbers.
int valueCount(int type) {
  switch (type) {
    case ZEM_SURFACE_PLANE:
      return 0;
    case ZEM_SURFACE_CYLINDER:
    case ZEM_SURFACE_CONE:
      return 1;
    case ZEM_SURFACE_TORUS:
      return 2;
    default:
      return -1;
  }
}

// Returns how many curves generate a surface of this type, or -1 if it isn't made from curves.
int curveCount(int type) {
  switch (type) {
    case ZEM_SURFACE_REVOLVED:
    case ZEM_SURFACE_TABULATED_CYLINDER:
      return 1;
    case ZEM_SURFACE_RULED:
      return 2;
    default:
      return -1;
  }
}

// Defined by exclusion: a type that the two functions above don't know has a block, even a number
// that has no name here. A type added to one of them therefore loses its block.
bool hasBlock(int type) {
  return valueCount(type) < 0 && curveCount(type) < 0 && type != ZEM_SURFACE_NURBS;
}

// Sets `surface` to a new surface of this type. `fill` sets its data except for the frame. Both may
// come from the earlier record in `surface`.
template <class Fill>
void makeSurface(int type, const ZemSurfaceFrame& frame, ZemSurfacedata* surface, Fill fill) {
  ZemSurfacedata made = {};
  made.type = type;
  const std::pair<const double*, double*> vectors[] = {{frame.e1, made.frame.e1},
                                                       {frame.e2, made.frame.e2},
                                                       {frame.e3, made.frame.e3},
                                                       {frame.origin, made.frame.origin}};
  // A null vector is skipped and keeps the zeros of the new record.
  for (const auto& [from, to] : vectors) {
    if (from) std::copy_n(from, 3, to);
  }
  // The result of `fill` isn't looked at, so callers must have checked their arguments before they
  // come here.
  fill(&made);
  *surface = made;
}

// Hands out pointers into the record, not copies. They are valid only as long as the record is,
// and show its new content once it is filled again.
void getFrame(const ZemSurfacedata* surface, ZemSurfaceFrame* frame) {
  const auto& data = surface->frame;
  if (frame) *frame = {data.e1, data.e2, data.e3, data.origin};
}

}  // namespace

// ---- Curves

int ZemPointdataInit(const double point[3], ZemCurvedata* curve) {
  return make(ZEM_CURVE_POINT, curve, [=](ZemCurvedata* made) {
    return copyVectors({{point, made->point}});
  });
}

int ZemLinedataInit(const double end1[3], const double end2[3], ZemCurvedata* curve) {
  return makeEnds(ZEM_CURVE_LINE, end1, end2, curve);
}

int ZemArrowdataInit(const double end1[3], const double end2[3], ZemCurvedata* curve) {
  return makeEnds(ZEM_CURVE_ARROW, end1, end2, curve);
}

int ZemArcdataInit(const double vector1[3], const double vector2[3], const double origin[3],
                   double startAngle, double endAngle, double radius, ZemCurvedata* curve) {
  return make(ZEM_CURVE_ARC, curve, [=](ZemCurvedata* made) {
    auto& arc = made->arc;
    // The numbers may be set before the vectors are checked: if `copyVectors` fails, `make` drops
    // the whole record.
    arc.startAngle = startAngle;
    arc.endAngle = endAngle;
    arc.radius = radius;
    return copyVectors({{vector1, arc.vector1}, {vector2, arc.vector2}, {origin, arc.origin}});
  });
}

int ZemCircledataInit(const double centre[3], const double axis[3], double radius,
                      ZemCurvedata* curve) {
  return make(ZEM_CURVE_CIRCLE, curve, [=](ZemCurvedata* made) {
    made->circle.radius = radius;
    return copyVectors({{centre, made->circle.centre}, {axis, made->circle.axis}});
  });
}

int ZemEllipsedataInit(const double centre[3], const double xAxis[3], const double normal[3],
                       double xRadius, double yRadius, double startAngle, double endAngle,
                       ZemCurvedata* curve) {
  return make(ZEM_CURVE_ELLIPSE, curve, [=](ZemCurvedata* made) {
    auto& ellipse = made->ellipse;
    ellipse.xRadius = xRadius;
    ellipse.yRadius = yRadius;
    ellipse.startAngle = startAngle;
    ellipse.endAngle = endAngle;
    return copyVectors(
        {{centre, ellipse.centre}, {xAxis, ellipse.xAxis}, {normal, ellipse.normal}});
  });
}

int ZemTextdataInit(const char16_t* text, const double point[3], double angle, int font,
                    const int* attributes, ZemCurvedata* curve) {
  return make(ZEM_CURVE_TEXT, curve, [=](ZemCurvedata* made) {
    if (!text || !attributes) return false;
    auto& data = made->text;
    // Longer text is cut. The last character of the array isn't written here and stays 0 from the
    // zeroed record, which ends the text.
    wstrncpy(data.text, text, std::size(data.text) - 1);
    data.angle = angle;
    data.font = font;
    std::copy_n(attributes, std::size(data.attributes), data.attributes);
    return copyVectors({{point, data.point}});
  });
}

int ZemTextdataGet(const ZemCurvedata* curve, char16_t* text, double point[3], double* angle,
                   int* font, int* attributes) {
  // Null needs its own check, as `typeOf` would make it a curve of another kind and the answer
  // would be ZEM_TK_INVALID_TYPE.
  if (!curve) return ZEM_TK_BAD_INPUTS;
  if (typeOf(curve) != ZEM_CURVE_TEXT) return ZEM_TK_INVALID_TYPE;
  const auto& data = curve->text;
  // Copies up to the terminator without a limit, so `text` must have room for the longest text
  // that the record can hold.
  if (text) wstrcpy(text, data.text);
  if (point) std::copy_n(data.point, 3, point);
  if (angle) *angle = data.angle;
  if (font) *font = data.font;
  if (attributes) std::copy_n(data.attributes, std::size(data.attributes), attributes);
  return ZEM_TK_NO_ERROR;
}

int ZemBsplinedataCheck(const ZemCurvedata* curve) {
  // Also catches a null curve, whose kind is ZEM_CURVE_NONE.
  if (typeOf(curve) != ZEM_CURVE_B_SPLINE) return ZEM_TK_BAD_INPUTS;
  const int degree = curve->degree, count = curve->bspline.knotCount;
  const double* knots = curve->bspline.knots;
  // The two ends take `degree` + 1 knots each: a spline of degree 2 needs at least 6. This check
  // must precede the next line, which reads the first and last knot.
  if (!knots || degree < 0 || count < 2 * degree + 2) return ZEM_TK_BAD_INPUTS;
  // The tolerance grows with the range of the knots: for knots from 0 to 1 it is 1e-9, for 0 to
  // 1000 it is 1e-6.
  const double least = 1e-9 * std::abs(knots[count - 1] - knots[0]);
  // Starts at the last of the equal knots at the beginning, which may coincide. With degree 1 and
  // the knots 0, 0, 0.5, 0.5, 1, 1, `i` runs from 1 to 2: 0 and 0.5 differ, then 0.5 and 0.5 fail.
  // With degree 2 and six knots, the loop has nothing to compare.
  for (int i = degree; i <= count - degree - 3; i++) {
    // Written as a negated comparison so that a NaN among the compared knots is refused too.
    if (!(std::abs(knots[i + 1] - knots[i]) >= least)) return ZEM_TK_BAD_INPUTS;
  }
  return ZEM_TK_NO_ERROR;
}

// The copy is shallow: a B-spline's copy points to the same knots as the original and must not be
// used after they are gone. Whatever the check finds, even a null knot array, is answered with the
// one status for B-splines.
int ZemCurvedataCopy(const ZemCurvedata* from, ZemCurvedata* to) {
  if (!from || !to) return ZEM_TK_BAD_INPUTS;
  *to = *from;
  const bool isSound =
      typeOf(from) != ZEM_CURVE_B_SPLINE || ZemBsplinedataCheck(from) == ZEM_TK_NO_ERROR;
  return isSound ? ZEM_TK_NO_ERROR : ZEM_TK_BSPL_MULTI_INNER_KNOTS;
}

// ---- Surfaces

int ZemSurfacedataInit(int type, const ZemSurfaceFrame& frame, const double* values,
                       ZemSurfacedata* surface) {
  const int count = valueCount(type);
  if (count < 0) return ZEM_TK_BAD_INPUTS;
  // A plane has no numbers, so `values` may be null for it; the copy below then has a length of 0.
  if (!surface || (!values && count > 0)) return ZEM_TK_BAD_INPUTS;
  makeSurface(type, frame, surface,
              [=](ZemSurfacedata* made) { std::copy_n(values, count, made->frame.values); });
  return ZEM_TK_NO_ERROR;
}

int ZemSurfacedataFromCurvesInit(int type, const ZemSurfaceFrame& frame, const ZemCurvedata* curve1,
                                 const ZemCurvedata* curve2, ZemSurfacedata* surface) {
  const bool isRuled = type == ZEM_SURFACE_RULED;
  // These errors leave `*surface` as it was, unlike an unsuitable curve, which is reported only
  // after the record has been filled.
  if (curveCount(type) < 0 || !surface || !curve1 || (isRuled && !curve2)) return ZEM_TK_BAD_INPUTS;
  // Whether the curves can generate a surface. For a ruled surface, one of them may be a point, but
  // not both.
  const bool suits =
      generatesSurface(curve1, isRuled) &&
      (!isRuled || (generatesSurface(curve2, true) &&
                    (typeOf(curve1) != ZEM_CURVE_POINT || typeOf(curve2) != ZEM_CURVE_POINT)));
  // `fill` returns nothing to `makeSurface`, so the lambda captures by reference and leaves its
  // results here.
  int status1 = ZEM_TK_NO_ERROR, status2 = ZEM_TK_NO_ERROR;
  makeSurface(type, frame, surface, [&](ZemSurfacedata* made) {
    status1 = ZemCurvedataCopy(curve1, &made->frame.curves[0]);
    if (isRuled) status2 = ZemCurvedataCopy(curve2, &made->frame.curves[1]);
  });
  // An unsuitable kind of curve takes precedence over a B-spline that fails its check, and the
  // first curve over the second.
  if (!suits) return ZEM_TK_BAD_SRF_CRV;
  return status1 != ZEM_TK_NO_ERROR ? status1 : status2;
}

int ZemSurfacedataGet(const ZemSurfacedata* surface, int type, ZemSurfaceFrame* frame,
                      double* values, ZemCurvedata* curves) {
  if (!surface) return ZEM_TK_BAD_INPUTS;
  const int numbers = valueCount(type), generators = curveCount(type);
  // A record of the requested type is still refused if it is kept as a block or is a NURBS
  // surface: this function could return only its frame.
  if (surface->type != type || (numbers < 0 && generators < 0)) return ZEM_TK_INVALID_TYPE;
  const auto& data = surface->frame;
  getFrame(surface, frame);
  // Outputs that don't apply to the type are left alone: for a torus, two numbers are written and
  // `curves` isn't touched.
  if (values && numbers > 0) std::copy_n(data.values, numbers, values);
  if (curves && generators > 0) std::copy_n(data.curves, generators, curves);
  return ZEM_TK_NO_ERROR;
}

int ZemSurfacedataBlockInit(int type, const ZemSurfaceFrame& frame, const void* block,
                            ZemSurfacedata* surface) {
  if (!hasBlock(type) || !block || !surface) return ZEM_TK_BAD_INPUTS;
  makeSurface(type, frame, surface, [=](ZemSurfacedata* made) {
    // The bytes are stored uninterpreted, where other types have their curves. `block` must have
    // all 56 of them, as many as seven doubles.
    memcpy(made->frame.curves, block, ZEM_SURFACE_BLOCK_SIZE);
  });
  return ZEM_TK_NO_ERROR;
}

int ZemSurfacedataBlockGet(const ZemSurfacedata* surface, int type, ZemSurfaceFrame* frame,
                           void* block) {
  if (!surface) return ZEM_TK_BAD_INPUTS;
  // `type` must be the record's own and one with a block; a cylinder, say, is refused even if the
  // record is one.
  if (surface->type != type || !hasBlock(type)) return ZEM_TK_INVALID_TYPE;
  getFrame(surface, frame);
  if (block) memcpy(block, surface->frame.curves, ZEM_SURFACE_BLOCK_SIZE);
  return ZEM_TK_NO_ERROR;
}
