// Scales and transforms annotations, and computes their bounding boxes.
#include <algorithm>
#include <cmath>

#include "geometry/dgl/box.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/transform.h"
#include "geometry/dmd/matrix.h"
#include "mesh/dot/lod.h"
#include "structure/dvf/markup/markup.h"

namespace {

// Returns whether a markup must be changed by the current pass, and remembers the pass in the
// markup, so that no pass changes it twice. `mask` is the flag of the pass, such as DGL_PASS_UNITS
// for the conversion of units and axes. That pass doesn't change markups that have their place on
// the screen.
bool begin(dvfMarkup* markup, uint32_t mask) {
  if (markup->kind & mask) return false;
  markup->kind |= mask;
  return !(mask & DGL_PASS_UNITS && dvfMarkupDrawType(markup) == DVF_MARKUP_SCREEN);
}

// Moves an annotation without its meshes. Calls `movePoint` for the point at which the annotation
// is placed and for all points of its leaders (lines to the model), and `moveCurve` for leaders
// that are curves. Arrow heads are scaled by `scale`.
template <class MovePoint, class MoveCurve>
void move(dvfMarkup* markup, double scale, MovePoint movePoint, MoveCurve moveCurve) {
  if (markup->kind & DVF_MARKUP_HAS_POINT) movePoint(markup->point);
  for (int32_t i = 0; i < markup->leaderCount; i++) {
    dvfMarkupLeader& leader = markup->leaders[i];
    leader.arrowSize *= static_cast<float>(scale);
    if (leader.geometryKind == DVF_LEADER_CURVE) {
      if (leader.curve) moveCurve(leader.curve);
    } else {
      for (int32_t p = 0; p < leader.pointCount; p++) movePoint(leader.points[p]);
    }
    if (leader.flags & DVF_LEADER_PROJECTED) movePoint(leader.attachPoint);
  }
}

void turnNormal(dotLod* lod, const double matrix[16]) {
  double normal[3] = {lod->centre[0], lod->centre[1], lod->centre[2]};
  dmdMatrixTransformDirection(normal, normal, matrix);
  const double length = std::hypot(normal[0], normal[1], normal[2]);
  for (int i = 0; i < 3; i++) {
    lod->centre[i] = static_cast<float>(length > 0 ? normal[i] / length : normal[i]);
  }
}

}  // namespace

void dglMarkupScale(dvfMarkup* markup, double scale, uint32_t mask) {
  if (!begin(markup, mask)) return;
  move(
      markup, scale,
      [&](double* point) {
        for (int i = 0; i < 3; i++) point[i] *= scale;
      },
      [&](dglCurve* curve) { dglCurveScale(curve, scale, 0); });
}

void dglMarkupTransform(dvfMarkup* markup, const double matrix[16], uint32_t mask) {
  if (!begin(markup, mask)) return;
  if (dvfMarkupDrawType(markup) == DVF_MARKUP_PLANAR && markup->lodSet) {
    for (dotLod* lod = markup->lodSet->lods; lod; lod = lod->next) {
      if (lod->hasCentre) turnNormal(lod, matrix);
    }
  }
  double scales[3];
  dmdMatrixDecompose(nullptr, nullptr, scales, matrix);
  move(
      markup, (scales[0] + scales[1] + std::fabs(scales[2])) / 3,
      [&](double* point) { dmdMatrixTransformPoint(point, point, matrix); },
      [&](dglCurve* curve) { dglCurveTransform(curve, matrix, 0); });
}

int dglMarkupAddToBox(const dvfMarkup* markup, double box[6]) {
  int status = -1;
  const auto add = [&](const double point[3]) {
    dglBoxAddPoint(box, point);
    status = 0;
  };
  if (dvfMarkupDrawType(markup) == DVF_MARKUP_FLOATING) add(markup->point);
  float meshes[6];
  if (dvfMarkupDrawType(markup) == DVF_MARKUP_PLANAR && markup->lodSet &&
      dotLodSetGetBox(markup->lodSet, meshes) == 0 && meshes[0] <= meshes[3]) {
    const double corners[6] = {meshes[0], meshes[1], meshes[2], meshes[3], meshes[4], meshes[5]};
    add(corners);
    add(corners + 3);
  }
  for (int32_t i = 0; i < markup->leaderCount; i++) {
    const dvfMarkupLeader& leader = markup->leaders[i];
    if (leader.geometryKind == DVF_LEADER_CURVE) continue;
    for (int32_t p = 0; p < leader.pointCount; p++) add(leader.points[p]);
    if (leader.flags & DVF_LEADER_PROJECTED) add(leader.attachPoint);
  }
  return status;
}
