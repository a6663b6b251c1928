// What isn't built yet. Each fails with a report; whoever builds one takes it out of here.

#include "foundation/dpg/error.h"
#include "geometry/dgl/curve_space.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/face_check.h"
#include "geometry/dgl/init.h"
#include "geometry/dgl/nurb_form.h"

static int NotBuilt(const char* what) {
  return dpgError(DGL_ERROR_NOT_BUILT, 1, "%s isn't supported by this version\n", what);
}

dglCurve* dglPSCurveFromMSCurve(dglSurface*, dglCurve*) {
  NotBuilt("Projecting curves onto surfaces");
  return nullptr;
}

dglCurve* dglMSCurveFromPSCurve(dglSurface*, dglCurve*) {
  NotBuilt("Lifting curves from surface parameters into space");
  return nullptr;
}

dglCurve* dglPSCurveToSurface(dglSurface*, dglCurve*, dglSurface*) {
  NotBuilt("Taking curves from one surface to another");
  return nullptr;
}

dglCurve* dglCurveToNurb(const dglCurve*, const double*) {
  NotBuilt("Turning exact curves into NURB curves");
  return nullptr;
}

dglSurface* dglSurfaceToNurb(const dglSurface*) {
  NotBuilt("Turning exact surfaces into NURB surfaces");
  return nullptr;
}

int dglFaceResolveLoops(dglFace*) { return NotBuilt("Resolving the loops of exact faces"); }

dotLodSet* dglFaceGetTessellation(dotOctree*, dglFace* face, uint32_t) {
  if (!face->tessellation && face->surface) NotBuilt("Making triangles of exact faces");
  return face->tessellation;
}
