// Converts the faces of a model. The pass dtarnModelConvertFaces (passes.inc) converts all of them.
#pragma once

#include <cstdint>

#include "converter/entry/appearance.h"
#include "host/interface/zem.h"

struct dglFace;
struct dtarnFile;

// Visit action that converts one surface; `data` is the job. Returns 0 if the visit is to go on,
// and -1 to end it.
int dtarnFileConvertQuiltSurface(ZemSurface surface, int status, void* data);

// Converts a face and adds it to the current node. Reports errors itself and always returns 0.
int dtarnFileConvertFace(dtarnFile* job, ZemSurface surface, int32_t faceId);

// Adds a face to the current node, with the host's triangles where they are wanted. `face` is the
// exact face; if it is null, a face is created that only carries the triangles. Reports errors
// itself and always returns 0.
int dtarnFileTessellateFace(dtarnFile* job, int32_t faceId, ZemSurface surface, dglFace* face,
                            const dtarnItemAppearancePtr& appearance);

enum dtarnWinding : int { DTARN_WINDING_KEEP = 0, DTARN_WINDING_REVERSE = 1 };

// Adds triangles to `face` in the shape of the current node. Applies the model's placement to
// `points` in place. `texture` holds (u, v) for each vertex and may be null. Returns the number of
// triangles that were left out because a vertex index is invalid or a coordinate isn't a finite
// number.
int32_t dtarnFileAddTriangleSet(dtarnFile* job, dglFace* face, int32_t vertexCount,
                                ZemPoint3d* points, const ZemPoint3d* normals,
                                const float (*texture)[2], int32_t triangleCount,
                                const ZemTriangle* triangles, dtarnWinding winding);

// While an object of this class exists, the host supplies the triangles of those exact faces of the
// current model that the geometry kernel can't tessellate.
class dtarnFaceHelp {
 public:
  explicit dtarnFaceHelp(dtarnFile* job);
  ~dtarnFaceHelp();
  dtarnFaceHelp(const dtarnFaceHelp&) = delete;

 private:
  dtarnFile* job_;
};
