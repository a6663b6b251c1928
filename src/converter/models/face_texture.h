// Inside the conversion of faces: the host's triangles, and where a texture lies on them.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "converter/client/host_array.h"
#include "converter/models/face.h"
#include "host/interface/zem.h"

struct dtarnFile;
struct dtarnItemAppearance;

struct dtarnMesh {
  dtarnHostArray<ZemPoint3d> vertices;
  dtarnHostArray<ZemPoint3d> normals;
  dtarnHostArray<ZemPoint2d> parameters;  // none without a texture
  dtarnHostArray<ZemTriangle> triangles;
  dtarnWinding winding = DTARN_WINDING_REVERSE;

  // False when the host fails. A face without area may come without any array.
  bool read(ZemTessellation tessellation, bool withParameters);

  bool isEmpty() const { return vertices.count == 0 || triangles.count == 0; }
};

// Puts them into the current node's shape, as triangles of `face`; `texture` may be empty. `what`, "Face"
// or "Cable", and `id` tell of whom triangles had to be left out.
void dtarnFileAddMesh(dtarnFile* job, dglFace* face, const char* what, int32_t id, dtarnMesh* mesh,
                      const std::vector<std::array<float, 2>>& texture = {});

// Asks for parameters by which the texture is placed.
void dtarnSetTextureProjection(ZemTessellationInput input, const ZemTexturePlacement& placement);

// The face's triangles as the host draws them with their textures. False when they aren't wanted,
// and after a warning when the host doesn't have them.
bool dtarnGetTexturedMesh(dtarnFile* job, int32_t faceId, dtarnMesh* mesh);
// The host gives those of a whole model at once; they are kept until here, for quilts too.
void dtarnForgetTexturedMeshes(dtarnFile* job);

// Texture coordinates of the vertices; empty when there are none.
std::vector<std::array<float, 2>> dtarnPlaceTexture(dtarnFile* job,
                                                    const dtarnItemAppearance& appearance,
                                                    const dtarnMesh& mesh);
