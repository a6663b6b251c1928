/*
 * Prepares faces for use and converts them to simpler or NURB surfaces. When edges already have
 * curves in the parameter plane, a conversion goes through the secondary slot: the new surface is
 * put there, dglFaceBuildSecondaryPSCurves computes the curves on it, and the result is kept or
 * swapped into first place only if that succeeds.
 */
#include "geometry/dgl/face_check.h"

#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/monitor.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/dump.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/forms/nurb_form.h"
#include "geometry/dgl/forms/simplify.h"
#include "geometry/dgl/init.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/settings.h"
#include "geometry/dgl/spaces/curve_space.h"
#include "geometry/dgl/surface.h"

namespace {

bool isNurb(const dglSurface* surface) { return surface && surface->type == DGL_SURFACE_NURB; }

bool hasPsCurves(const dglFace* face) {
  for (const dglLoop* loop = face->loops; loop; loop = loop->next) {
    for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
      if (edge->primaryPSCurve) return true;
    }
  }
  return false;
}

// Replaces the face's surface by `surface`, which has the same shape. The new curves of the edges
// stay within `tolerance` of the old ones. The face is unchanged when the curve of some edge can't
// be computed on the new surface.
void takeSurface(dglFace* face, dglSurface* surface, double tolerance) {
  dglFaceSetSecondarySurface(face, surface);
  const bool complete = dglFaceBuildSecondaryPSCurves(face, tolerance) == 0;
  dpgPrint(complete ? "Optimized surface - generated ps trim\n"
                    : "Optimized surface - failed to generated ps trim\n");
  if (complete) dglFaceSwapSurfaces(face);
  // After a swap this drops the old surface and its curves, otherwise the new surface with the
  // curves made so far.
  dglFaceClearSecondary(face);
}

}  // namespace

int dglFaceCheck(dglFace* face, const dglSettings& limits) {
  if (!face->surface) return -1;
  if (dpgMonitorIsOn(dglModule, DGL_MONITOR_FACE_CHECK)) {
    dpgMonitor(dglModule, DGL_MONITOR_FACE_CHECK, "Checking Face:\n");
    dglFaceDump(face, limits, 2);
  }
  // Comes before the loops are resolved, since dglFaceFitPlane refuses a face whose edges have
  // curves in the parameter plane.
  if (face->surface->flags & DGL_SURFACE_FRAMELESS && dglFaceFitPlane(face, limits)) {
    return dpgError(9063, 3, "Failed to calculate plane definition of face\n");
  }
  dglSurface* simpler = nullptr;
  // An existing secondary surface rules this out, because takeSurface needs that slot and clears
  // it.
  if (limits.simplifySurfaces && !isNurb(face->surface) && !face->secondarySurface) {
    simpler = dglSurfaceFromSurface(face->surface);
  }
  // Without curves in the old parameters, nothing has to be converted and the surface can be
  // replaced at once. Otherwise takeSurface converts the curves after the loops are resolved.
  if (simpler && !hasPsCurves(face)) {
    dglFaceSetSurface(face, simpler);
    simpler = nullptr;
  }
  const int status = dglFaceResolveLoops(face, limits);
  if (simpler && status == 0) {
    takeSurface(face, simpler, limits.tolerance);
  } else {
    dglSurfaceRelease(simpler);
  }
  return status;
}

int dglFaceBuildSecondaryPSCurves(dglFace* face, double tolerance) {
  for (dglLoop* loop = face->loops; loop; loop = loop->next) {
    for (dglEdge* edge = loop->edges; edge; edge = edge->next) {
      if (edge->secondaryPSCurve) return -1;
      // An edge without a primary curve is skipped and doesn't count as a failure.
      if (edge->primaryPSCurve && !dglEdgeBuildSecondaryPSCurve(face, edge, tolerance)) return -1;
    }
  }
  return 0;
}

int dglFaceEnsureNurbSurface(dglFace* face, const dglSettings& limits) {
  if (!face->surface) return -1;
  if (isNurb(face->surface) || isNurb(face->secondarySurface)) return 0;
  // A secondary surface, if there is one, isn't NURB here. Its curves must go too, or
  // dglFaceBuildSecondaryPSCurves would fail on them.
  dglFaceClearSecondary(face);
  dglSurface* nurb = dglSurfaceToNurb(face->surface);
  if (!nurb) {
    if (dpgMonitorIsOn(dglModule, DGL_MONITOR_NURB_FORMS)) {
      dpgMonitor(dglModule, DGL_MONITOR_NURB_FORMS, "Failed to create nurbs form for face:\n");
      dglFaceDump(face, limits, 4);
    }
    return -1;
  }
  dglFaceSetSecondarySurface(face, nurb);
  if (dglFaceBuildSecondaryPSCurves(face, limits.tolerance) == 0) return 0;
  dglFaceClearSecondary(face);
  return -1;
}

int dglFaceMakeNurbForm(dglFace* face, const dglSettings& limits) {
  if (dglFaceEnsureNurbSurface(face, limits)) return -1;
  const bool primary = isNurb(face->surface);
  int status = 0;
  for (dglLoop* loop = face->loops; loop; loop = loop->next) {
    for (dglEdge* edge = loop->edges; edge; edge = edge->next) {
      // Picks the curve that lies on the NURB surface; the primary one wins if both are NURB.
      dglCurve* curve = primary ? edge->primaryPSCurve : edge->secondaryPSCurve;
      if (!curve || curve->type == DGL_CURVE_DEGENERATE) continue;
      dglCurve* nurb = dglCurveToNurb(curve, nullptr);
      if (!nurb) {
        // One failure doesn't stop the work: the remaining curves are still converted, and -1 is
        // returned at the end.
        status = -1;
        continue;
      }
      // Done before the setters below, which replace `curve` on the edge.
      dglPSCurveCopyPoleMarks(curve, nurb);
      if (primary) {
        dglEdgeSetPSCurve(edge, nurb);
      } else {
        dglEdgeSetSecondaryPSCurve(edge, nurb);
      }
    }
  }
  return status;
}
