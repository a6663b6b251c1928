// What isn't built yet. Each fails with a report; whoever builds one takes it out of here.

#include "foundation/dpg/error.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/face_check.h"
#include "geometry/dgl/init.h"

static int NotBuilt(const char* what) {
  return dpgError(DGL_ERROR_NOT_BUILT, 1, "%s isn't supported by this version\n", what);
}

int dglFaceResolveLoops(dglFace*) { return NotBuilt("Resolving the loops of exact faces"); }
