/*
 * Converts curves of the geometry kernel to the form that the file stores, and numbers those to
 * which records refer. CurveTable::numberOf() enters a curve after its members, and curveForm()
 * looks up the members of a composite in the same table. So a composite that comes from the table
 * finds its members there, and converting it adds nothing to the list through which writeCurves()
 * is walking.
 */
#include "foundation/dpg/error.h"
#include "geometry/dgl/curve.h"
#include "geometry/dnrb/curve.h"
#include "writers/ol/context.h"

namespace ol {
namespace {

constexpr struct {
  dglCurveFlag flag;
  uint8_t bit;
} kFlags[] = {{DGL_CURVE_CLOSED, CurveForm::CLOSED},
              {DGL_CURVE_BACKWARD, CurveForm::BACKWARD},
              {DGL_CURVE_TRIMMED, CurveForm::RANGE}};

void setEllipse(CurveForm* form, const dglCurveEllipse* ellipse) {
  form->point = std::to_array(ellipse->point);
  form->axisX = std::to_array(ellipse->axisX);
  form->axisY = std::to_array(ellipse->axisY);
}

void setLine(CurveForm* form, const dglCurveLine* line) {
  form->point = std::to_array(line->point);
  form->direction = std::to_array(line->direction);
}

// Makes a line start and end at the limits of `range`. This is for lines in a parameter plane,
// since the file stores no range for them.
void cutToRange(CurveForm* line, const double range[2]) {
  // The start must move before the direction is scaled, as it needs the old direction. Afterwards
  // the parameters 0 to 1 cover the old range: point 1, direction 2 and range 3 to 5 become point
  // 7 and direction 4, which ends at 11, the same as 1 + 5 * 2.
  for (int i = 0; i < 3; i++) {
    line->point[i] += range[0] * line->direction[i];
    line->direction[i] *= range[1] - range[0];
  }
  // The limits are now part of the point and direction, so the range must not be applied again.
  line->flags &= ~CurveForm::RANGE;
}

void setNurb(CurveForm* form, const dnrbCurve* nurb, bool flat) {
  const dnrbKnotVector* knots = nurb->knotVector;
  const dnrbControlPolygon* polygon = nurb->polygon;
  form->rational = nurb->rational;
  form->order = static_cast<int32_t>(knots->order);
  form->knots.assign(knots->knots, knots->knots + knots->knotCount);
  for (int32_t i = 0; i < polygon->controlPointCount; i++) {
    const double* point = polygon->controlPoints[i];
    // The fourth number of a control point is kept even if the curve isn't rational; only the
    // third is dropped in a parameter plane. (1, 2, 0, 1) becomes 1, 2, 1 if `flat` is set.
    form->points.insert(form->points.end(), point, point + (flat ? 2 : 3));
    form->points.push_back(point[3]);
  }
}

void setPolyline(CurveForm* form, const dglCurvePolyline* polyline, bool flat) {
  for (int32_t i = 0; i < polyline->pointCount; i++) {
    const double* point = polyline->points[i];
    form->points.insert(form->points.end(), point, point + (flat ? 2 : 3));
  }
}

void setMembers(CurveForm* form, CurveTable* table, const dglCurveComposite* composite) {
  for (int32_t i = 0; i < composite->curveCount; i++) {
    form->members.push_back(table->numberOf(composite->curves[i]));
  }
}

template <class Data>
const Data* as(const dglCurve* curve) {
  // The cast is unchecked, so the caller must have tested the type of the curve.
  return static_cast<const Data*>(curve->data);
}

}  // namespace

int32_t CurveTable::numberOf(const dglCurve* curve) {
  if (!curve) return -1;
  const auto known = numbers_.find(curve);
  if (known != numbers_.end()) return known->second;
  if (curve->type == DGL_CURVE_COMPOSITE) {
    const auto* composite = as<dglCurveComposite>(curve);
    for (int32_t i = 0; i < composite->curveCount; i++) numberOf(composite->curves[i]);
  }
  // The number is taken after the loop because the members have made the list longer. In an empty
  // table, a composite of two different lines gets 2, and the lines get 0 and 1.
  const auto number = static_cast<int32_t>(curves_.size());
  numbers_.emplace(curve, number);
  curves_.push_back(curve);
  return number;
}

CurveForm curveForm(CurveTable* table, const dglCurve* curve, bool flat) {
  CurveForm form;
  for (const auto& [flag, bit] : kFlags) form.flags |= curve->flags & flag ? bit : 0;
  form.range = std::to_array(curve->range);
  switch (curve->type) {
    case DGL_CURVE_CIRCLE:
    case DGL_CURVE_ELLIPSE:
      form.type = curve->type == DGL_CURVE_CIRCLE ? CurveForm::CIRCLE : CurveForm::ELLIPSE;
      setEllipse(&form, as<dglCurveEllipse>(curve));
      break;
    case DGL_CURVE_COMPOSITE:
      form.type = CurveForm::COMPOSITE;
      setMembers(&form, table, as<dglCurveComposite>(curve));
      break;
    case DGL_CURVE_DEGENERATE:
      form.type = CurveForm::DEGENERATE;
      form.point = std::to_array(as<dglCurvePoint>(curve)->point);
      break;
    case DGL_CURVE_LINE:
      form.type = CurveForm::LINE;
      setLine(&form, as<dglCurveLine>(curve));
      if (flat && form.flags & CurveForm::RANGE) cutToRange(&form, curve->range);
      break;
    case DGL_CURVE_NURB:
      form.type = CurveForm::NURB;
      setNurb(&form, as<dnrbCurve>(curve), flat);
      break;
    case DGL_CURVE_POLYLINE:
    case DGL_CURVE_PSLIST:
      form.type = CurveForm::POLYLINE;
      setPolyline(&form, as<dglCurvePolyline>(curve), flat);
      break;
    default:
      dpgError(flat ? 11145 : 11147, 1, "Unknown curve type %d\n", curve->type);
  }
  return form;
}

}  // namespace ol
