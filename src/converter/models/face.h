// Converts the faces of a model. The pass dtarnModelConvertFaces (passes.inc) converts all of them.
#pragma once

#include <cstdint>

#include "converter/entry/appearance.h"
#include "host/interface/zem.h"

struct dglFace;
struct dtarnFile;

// Converts one surface of a solid or of a quilt (a set of faces without a solid). The host calls
// this function for each surface, with the job as `data`. Returns 0, so that the host continues,
// and -1 only after an exception.
int dtarnFileConvertQuiltSurface(ZemSurface surface, int status, void* data);

// Converts a face and adds it to the current structure node. Reports errors itself and always
// returns 0.
int dtarnFileConvertFace(dtarnFile* job, ZemSurface surface, int32_t faceId);

// Adds a face to the current structure node. Gets triangles for it from the host if the recipe asks
// for these, or if there is no exact face. `face` is the exact face or null. Reports errors itself
// and always returns 0.
int dtarnFileTessellateFace(dtarnFile* job, int32_t faceId, ZemSurface surface, dglFace* face,
                            const dtarnItemAppearancePtr& appearance);

enum dtarnWinding : int { DTARN_WINDING_KEEP = 0, DTARN_WINDING_REVERSE = 1 };

// Adds triangles to `face`, which belongs to the current structure node. If the model is placed in
// another one, `points` are moved accordingly. `texture` holds (u, v) for each vertex and may be
// null. Returns the number of triangles that were left out because a vertex index is invalid or a
// coordinate isn't a finite number.
int32_t dtarnFileAddTriangleSet(dtarnFile* job, dglFace* face, int32_t vertexCount,
                                ZemPoint3d* points, const ZemPoint3d* normals,
                                const float (*texture)[2], int32_t triangleCount,
                                const ZemTriangle* triangles, dtarnWinding winding);

// While an object of this class exists, the host helps with exact faces of the current model: it
// supplies the triangles of those that the geometry kernel can't divide into triangles itself.
class dtarnFaceHelp {
 public:
  explicit dtarnFaceHelp(dtarnFile* job);
  ~dtarnFaceHelp();
  dtarnFaceHelp(const dtarnFaceHelp&) = delete;

 private:
  dtarnFile* job_;
};
