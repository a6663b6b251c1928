// Inside the conversion of faces: meshes that come from the host, and their texture coordinates.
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
  dtarnHostArray<ZemPoint2d> parameters;  // surface parameters (u, v); empty without a texture
  dtarnHostArray<ZemTriangle> triangles;
  dtarnWinding winding = DTARN_WINDING_REVERSE;

  // Reads the arrays of a mesh. Returns false if the host fails. The mesh of a face without area
  // may be empty.
  bool read(ZemTessellation tessellation, bool withParameters);

  bool isEmpty() const { return vertices.count == 0 || triangles.count == 0; }
};

// Adds a mesh to `face` in the current node's shape. `texture` holds texture coordinates and may be
// empty. `what` ("Face", "Cable" or "Pipeline") and `id` name the item in the message about
// triangles that had to be left out.
void dtarnFileAddMesh(dtarnFile* job, dglFace* face, const char* what, int32_t id, dtarnMesh* mesh,
                      const std::vector<std::array<float, 2>>& texture = {});

// Tells the host how the texture is projected, so that the mesh's surface parameters fit it.
void dtarnSetTextureProjection(ZemTessellationInput input, const ZemTexturePlacement& placement);

// Gets the triangles with which the host draws a textured face. Returns false if the recipe doesn't
// want them, and after a warning if the host has none.
bool dtarnGetTexturedMesh(dtarnFile* job, int32_t faceId, dtarnMesh* mesh);
// Frees the textured meshes of the current model. The host supplies them for a whole model at once,
// so they are kept until its faces and quilts have been converted.
void dtarnForgetTexturedMeshes(dtarnFile* job);

// Returns the texture coordinates of the mesh's vertices. The result is empty if there are none.
std::vector<std::array<float, 2>> dtarnPlaceTexture(dtarnFile* job,
                                                    const dtarnItemAppearance& appearance,
                                                    const dtarnMesh& mesh);
