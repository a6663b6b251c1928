#include "geometry/dgl/face_check.h"

#include "foundation/dpg/error.h"
#include "foundation/dpg/monitor.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_space.h"
#include "geometry/dgl/dump.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/init.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/nurb_form.h"
#include "geometry/dgl/surface.h"

int dglFaceCheck(dglFace* face) {
  if (!face->surface) return -1;
  if (dpgMonitorIsOn(dglModule, DGL_MONITOR_FACE_CHECK)) {
    dpgMonitor(dglModule, DGL_MONITOR_FACE_CHECK, "Checking Face:\n");
    dglFaceDump(face, 2);
  }
  if (face->surface->flags & DGL_SURFACE_FRAMELESS && dglFaceFitPlane(face)) {
    return dpgError(9063, 3, "Failed to calculate plane definition of face\n");
  }
  return dglFaceResolveLoops(face);
}

static bool IsNurb(const dglSurface* surface) {
  return surface && surface->type == DGL_SURFACE_NURB;
}

int dglFaceBuildSecondaryPSCurves(dglFace* face) {
  for (dglLoop* loop = face->loops; loop; loop = loop->next) {
    for (dglEdge* edge = loop->edges; edge; edge = edge->next) {
      if (edge->secondaryPSCurve) return -1;
      if (!edge->primaryPSCurve) continue;
      dglCurve* curve =
          dglPSCurveToSurface(face->surface, edge->primaryPSCurve, face->secondarySurface);
      if (!curve) return -1;
      dglEdgeSetSecondaryPSCurve(edge, curve);
    }
  }
  return 0;
}

int dglFaceEnsureNurbSurface(dglFace* face) {
  if (!face->surface) return -1;
  if (IsNurb(face->surface) || IsNurb(face->secondarySurface)) return 0;
  dglFaceClearSecondary(face);
  dglSurface* nurb = dglSurfaceToNurb(face->surface);
  if (!nurb) {
    if (dpgMonitorIsOn(dglModule, DGL_MONITOR_NURB_FORMS)) {
      dpgMonitor(dglModule, DGL_MONITOR_NURB_FORMS, "Failed to create nurbs form for face:\n");
      dglFaceDump(face, 4);
    }
    return -1;
  }
  dglFaceSetSecondarySurface(face, nurb);
  if (dglFaceBuildSecondaryPSCurves(face) == 0) return 0;
  dglFaceClearSecondary(face);
  return -1;
}

int dglFaceMakeNurbForm(dglFace* face) {
  if (dglFaceEnsureNurbSurface(face)) return -1;
  const bool primary = IsNurb(face->surface);
  int status = 0;
  for (dglLoop* loop = face->loops; loop; loop = loop->next) {
    for (dglEdge* edge = loop->edges; edge; edge = edge->next) {
      dglCurve* curve = primary ? edge->primaryPSCurve : edge->secondaryPSCurve;
      if (!curve || curve->type == DGL_CURVE_DEGENERATE) continue;
      dglCurve* nurb = dglCurveToNurb(curve, nullptr);
      if (!nurb) {
        status = -1;
      } else if (primary) {
        dglEdgeSetPSCurve(edge, nurb);
      } else {
        dglEdgeSetSecondaryPSCurve(edge, nurb);
      }
    }
  }
  return status;
}
