// Faces of a model, as the host tessellates them. All of them: dtarnModelConvertFaces (passes.inc).
#pragma once

#include <cstdint>

#include "converter/entry/appearance.h"
#include "host/interface/zem.h"

struct dglFace;
struct dtarnFile;

// One surface of a visit; `data` is the job. 0 to go on.
int dtarnFileConvertQuiltSurface(ZemSurface surface, int status, void* data);

// This one and the next answer 0 always: what fails is reported.
int dtarnFileConvertFace(dtarnFile* job, ZemSurface surface, int32_t faceId);

// `face` may be null, then a face is made that only carries the triangles.
int dtarnFileTessellateFace(dtarnFile* job, int32_t faceId, ZemSurface surface, dglFace* face,
                            const dtarnItemAppearancePtr& appearance);

enum dtarnWinding : int { DTARN_WINDING_KEEP = 0, DTARN_WINDING_REVERSE = 1 };

// Puts a triangle set into the current node's shape, as triangles of `face`. Points are moved in
// place while the model is placed; `texture` (u, v for each vertex) may be null. Returns the number
// of triangles left out because they name a vertex that isn't there, or one that is no number.
int32_t dtarnFileAddTriangleSet(dtarnFile* job, dglFace* face, int32_t vertexCount,
                                ZemPoint3d* points, const ZemPoint3d* normals,
                                const float (*texture)[2], int32_t triangleCount,
                                const ZemTriangle* triangles, dtarnWinding winding);

// While it lives, exact faces of the current model that the geometry kernel can't divide take the
// host's triangles.
class dtarnFaceHelp {
 public:
  explicit dtarnFaceHelp(dtarnFile* job);
  ~dtarnFaceHelp();
  dtarnFaceHelp(const dtarnFaceHelp&) = delete;

 private:
  dtarnFile* job_;
};
