/*
 * Turns curves of the host into curves of the structure file and adds them to the current model's
 * node. dtarnFileConvertCurve is the way in: it splits composite curves into their members, which
 * come back to it one by one, and sends any other curve through dtarnFileConvertCurveForm. That
 * tries the exact form first and asks the host for a NURBS form if this fails. The result gets its
 * colour, then its placement and id. The ids in the model's datumCurves keep a member from being
 * converted twice.
 */
#include "converter/models/curve.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "converter/client/host.h"
#include "converter/client/host_data.h"
#include "converter/client/visit_action.h"
#include "converter/entry/appearance.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/models/finite.h"
#include "converter/models/item_id.h"
#include "converter/models/passes.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/error.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/transform.h"
#include "geometry/dmd/vector.h"
#include "geometry/dnrb/curve.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape_add.h"

namespace {

// A vector of length 0 is finite but points nowhere, so it can't serve as an axis.
bool isDirection(const ZemPoint3d& v) { return dtarnIsFinite(v) && length(v) > 0; }

// Limits a circle or ellipse to the angles from `first` to `last`, in radians, and returns it. If
// `first` is greater, the curve is reversed.
dglCurve* trimmed(dglCurve* curve, double first, double last) {
  // The range must ascend, so the direction is expressed separately. Angles from 3 to 1 give the
  // range 1 to 3 and a reversed curve.
  const double range[2] = {std::min(first, last), std::max(first, last)};
  dglCurveCalculateInfo(curve, range);
  if (first > last) dglCurveFlipSense(curve);
  return curve;
}

dglCurve* convertLine(const ZemCurvedata* data) {
  const auto& line = data->line;
  if (!dtarnAreFinite(line.end1, line.end2)) return nullptr;
  // The direction isn't scaled to length 1, so it also carries the length of the line: from (1, 0,
  // 0) to (4, 0, 0) it is (3, 0, 0).
  double direction[3];
  (dmdVector(line.end2) - line.end1).store(direction);
  return dglCurveCreateLine(line.end1, direction);
}

dglCurve* convertArc(const ZemCurvedata* data) {
  const auto& arc = data->arc;
  // Unusable numbers give null instead of a broken curve. dtarnFileConvertCurveForm then still
  // tries the host's NURBS form.
  if (!dtarnAreFinite(arc.origin, arc.startAngle, arc.endAngle, arc.radius) ||
      !isDirection(arc.vector1) || !isDirection(arc.vector2) || !(arc.radius > 0)) {
    return nullptr;
  }
  return trimmed(dglCurveCreateCircle(arc.origin, arc.vector1, arc.vector2, nullptr, arc.radius),
                 arc.startAngle, arc.endAngle);
}

dglCurve* convertCircle(const ZemCurvedata* data) {
  const auto& circle = data->circle;
  if (!dtarnAreFinite(circle.centre, circle.radius) || !isDirection(circle.axis) ||
      !(circle.radius > 0)) {
    return nullptr;
  }
  const double x = circle.axis[0], y = circle.axis[1], z = circle.axis[2];
  // The host gives a full circle by its axis only, so a direction for the start has to be found.
  // The axis counts as steep if z is strictly its largest component.
  const bool isSteep = std::fabs(x) < std::fabs(z) && std::fabs(y) < std::fabs(z);
  double start[3];
  // Both candidates are perpendicular to the axis: (-z, 0, x) and (-y, x, 0) each give 0 when
  // multiplied with (x, y, z). The choice avoids a zero vector. For the axis (0, 0, 1) the second
  // would be (0, 0, 0), while the first gives (-1, 0, 0).
  unit(isSteep ? dmdVector(-z, 0, x) : dmdVector(-y, x, 0)).store(start);
  return dglCurveCreateCircle(circle.centre, start, nullptr, circle.axis, circle.radius);
}

dglCurve* convertEllipse(const ZemCurvedata* data) {
  const auto& ellipse = data->ellipse;
  if (!dtarnAreFinite(ellipse.centre, ellipse.xRadius, ellipse.yRadius, ellipse.startAngle,
                      ellipse.endAngle) ||
      !isDirection(ellipse.xAxis) || !isDirection(ellipse.normal) || !(ellipse.xRadius > 0) ||
      !(ellipse.yRadius > 0)) {
    return nullptr;
  }
  return trimmed(dglCurveCreateEllipse(ellipse.centre, ellipse.xAxis, nullptr, ellipse.normal,
                                       ellipse.xRadius, ellipse.yRadius),
                 ellipse.startAngle, ellipse.endAngle);
}

dglCurve* convertBSpline(const ZemCurvedata* data) {
  const auto& spline = data->bspline;
  if (spline.pointCount < 1 || spline.knotCount < 1 || !spline.points || !spline.knots) {
    dpgError(56138, 1, "dnrbCurveCreate failed\n");
    return nullptr;
  }
  std::vector<double> values;  // homogeneous coordinates
  values.reserve(4 * static_cast<size_t>(spline.pointCount));
  for (int32_t i = 0; i < spline.pointCount; i++) {
    // A spline without weights is treated as if each weight were 1, so its coordinates stay as
    // they are.
    const double weight = spline.weights ? spline.weights[i] : 1;
    // Homogeneous coordinates are already multiplied by the weight, which follows as the fourth
    // value. The point (2, 4, 6) with weight 0.5 is stored as 1, 2, 3, 0.5.
    for (const double value : spline.points[i]) values.push_back(weight * value);
    values.push_back(weight);
  }
  // The function takes the order, which is the degree plus 1, so a cubic curve passes 4. The cast
  // relies on the loop above having stored exactly four values for each point.
  dnrbCurve* nurb = dnrbCurveCreate(
      static_cast<uint32_t>(data->degree) + 1, spline.knotCount, spline.knots, spline.pointCount,
      reinterpret_cast<const double(*)[4]>(values.data()), spline.weights != nullptr, DNRB_OPEN);
  if (nurb) return dglCurveCreateNurb(nurb);
  dpgError(56138, 1, "dnrbCurveCreate failed\n");
  return nullptr;
}

dglCurve* convert(const ZemCurvedata* data, int type) {
  switch (type) {
    case ZEM_CURVE_LINE:
      return convertLine(data);
    case ZEM_CURVE_ARC:
      return convertArc(data);
    case ZEM_CURVE_CIRCLE:
      return convertCircle(data);
    case ZEM_CURVE_B_SPLINE:
      return convertBSpline(data);
    case ZEM_CURVE_ELLIPSE:
      return convertEllipse(data);
    default:
      // Null stands both for a type that isn't handled here and for unusable data, and the caller
      // treats them alike except for ZEM_CURVE_SPLINE.
      return nullptr;
  }
}

// Converts one of the curves that make up a composite curve, unless it has been converted already
// as an independent curve.
void convertMember(dtarnFile* job, ZemCurve member) {
  // The id is needed first, because the model remembers converted curves by their ids.
  int id = 0;
  if (ZemCurveIdGet(member, &id) != 0) {
    dpgError(56146, 1, "A member of a composite curve of %s can't be identified and is missing\n",
             job->model->fileName.c_str());
  } else if (job->model->datumCurves.count(id)) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_CURVE,
               "Already converted Comp Sub-Curve %d\n", id);
  } else {
    // The result isn't passed on. A member may be a composite curve itself, in which case its own
    // members come back to this function.
    dtarnFileConvertCurve(job, member, id);
  }
}

int dtarnFileConvertCompSubCurve(ZemCurve member, int, void* data) {
  // The data is the job that dtarnFileConvertCurve gives to ZemCurveCompVisit, so the cast must
  // match that call.
  return dtarnVisitAnswer([=] { convertMember(static_cast<dtarnFile*>(data), member); });
}

// Selects the colour in which the curve will be drawn: its own colour for a datum curve, which is
// only an aid for construction, and the model's colour for any other curve.
void setLook(dtarnFile* job, ZemCurve curve) {
  // This is a reference to the pointer in the file's context, so an assignment changes the context
  // itself.
  dappAppearance*& current = job->file->context.appearance;
  if (job->file->context.bodyKind != DVF_BODY_DATUM) {
    current = dtarnFileAddColour(job, dtarnModelLook(job->model).get());
    return;
  }
  ZemColor colour = {};
  if (ZemCurveColorGet(curve, &colour) == 0) {
    dtarnColorToAppearance(job, &colour, DTARN_COLOUR_DATUM);
  } else {
    // Without this, the curve would take over the colour that was set before it.
    current = nullptr;
  }
}

}  // namespace

dglCurve* dtarnFileConvertZokCurve(dtarnFile*, const ZemCurvedata* data) {
  int type = ZEM_CURVE_NONE;
  if (ZemCurvedataTypeGet(data, &type) != 0) {
    dpgWarning(1, "Call to ZemCurvedataTypeGet failed\n");
    return nullptr;
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_CURVE,
             "dtarnFileConvertZokCurve called for curve type %d\n", type);
  dglCurve* curve = convert(data, type);
  // A spline has no case in convert(), so null is expected for it and isn't an error. The caller
  // goes on to the NURBS form.
  if (!curve && type != ZEM_CURVE_SPLINE) {
    dpgError(56139, 3, "dtarnFileConvertCurvedata failed on curve type %d\n", type);
  }
  return curve;
}

dglCurve* dtarnFileConvertCurveForm(dtarnFile* job, ZemCurve curve, int32_t id, int type) {
  dtarnHostData<ZemGeomitemdata> data;
  // The type is checked before the curve is read, since the record may describe a surface instead.
  if (ZemCurveDataGet(curve, &data.record) == 0 && data.record &&
      data.record->type != ZEM_ITEM_SURFACE && data.record->curve) {
    // If the exact form can't be converted, control falls through to the NURBS form below.
    if (dglCurve* exact = dtarnFileConvertZokCurve(job, data.record->curve)) return exact;
  } else {
    dpgWarning(4, "ZemCurveDataGet failed on curve %d\n", id);
  }
  dpgWarning(5, "Converting curve of type %d to nurbs\n", type);
  dtarnHostData<ZemCurvedata> nurb;
  const int status = ZemCurveToNURBS(curve, &nurb.record);
  if (status == 0 && nurb.record) return dtarnFileConvertZokCurve(job, nurb.record);
  dpgWarning(1, "Call to ZemCurveToNURBS failed for curve %d (err %d)\n", id, status);
  return nullptr;
}

void dtarnFileAddCurve(dtarnFile* job, dglCurve* curve, int32_t id) {
  dtarnModel* model = job->model;
  // The curve is moved to the model's placement before its record is created and stored. A model
  // without a placement keeps the curve's own coordinates.
  if (model->placed) dglCurveTransform(curve, model->placement, DGL_PASS_PLACEMENT);
  dglMSCurve* record = dglMSCurveCreate(curve);
  dpgAttrListSetId(&record->attributes, dtarnModelItemId(model, "C", id).c_str());
  if (model->featureIdString) dpgAttrListSetFId(&record->attributes, model->featureIdString);
  dvfAssemblyAddCurve(job->file, model->node, record);
  // From now on convertMember() skips this curve if a composite curve contains it.
  model->datumCurves.insert(id);
}

dtarnCurveResult dtarnFileConvertCurve(dtarnFile* job, ZemCurve curve, int32_t id) {
  dvconProgressUpdate();
  dtarnModel* model = job->model;
  const char* modelName = model->fileName.c_str();
  int type = ZEM_CURVE_NONE;
  if (ZemCurveTypeGet(curve, &type) != 0) {
    dpgError(56144, 1, "ZemCurveTypeGet failed on curve %d of %s\n", id, modelName);
    return DTARN_CURVE_FAILED;
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_CURVE, "dtarnFileConvertCurve: %d type %d\n",
             id, type);
  // A curve without a type counts as failed, but the monitor line above is all that is written
  // about it.
  if (type == ZEM_CURVE_NONE) return DTARN_CURVE_FAILED;

  if (type == ZEM_CURVE_COMPOSITE) {
    model->datumCurves.insert(id);  // prevents endless recursion if the curve contains itself
    const int status = ZemCurveCompVisit(curve, dtarnFileConvertCompSubCurve, nullptr, job);
    // A failed visit is reported, but the result is still DTARN_CURVE_COMPOSITE, and members
    // converted before the failure stay in the model.
    if (dtarnVisitFailed(job->model, "ZemCurveCompVisit", status, "members of curves")) {
      dpgError(56145, 2, "ZemCurveCompVisit returned an error for curve %d of %s\n", id, modelName);
    }
    return DTARN_CURVE_COMPOSITE;
  }

  dglCurve* exact = dtarnFileConvertCurveForm(job, curve, id, type);
  if (!exact) {
    dpgError(56146, 1, "dtarnFileConvertCurve failed on curve %d of %s\n", id, modelName);
    return DTARN_CURVE_FAILED;
  }
  // The colour goes into the file's context first, because dtarnFileAddCurve then hands over that
  // file together with the curve.
  setLook(job, curve);
  dtarnFileAddCurve(job, exact, id);
  return DTARN_CURVE_CONVERTED;
}
