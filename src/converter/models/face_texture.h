// Internal to this folder: meshes of faces that come from the host, and their texture coordinates.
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

  // Reads the vertices, normals and triangles of a mesh from the host. If `withParameters` is true,
  // also reads the surface parameters (u, v) of the vertices. Returns false if the host fails. The
  // mesh of a face without area may be empty.
  bool read(ZemTessellation tessellation, bool withParameters);

  bool isEmpty() const { return vertices.count == 0 || triangles.count == 0; }
};

// Adds a mesh to `face`, which belongs to the current structure node. `texture` holds texture
// coordinates and may be empty. If triangles must be left out, `what` ("Face", "Cable" or
// "Pipeline") and `id` name the item in the message.
void dtarnFileAddMesh(dtarnFile* job, dglFace* face, const char* what, int32_t id, dtarnMesh* mesh,
                      const std::vector<std::array<float, 2>>& texture = {});

// Tells the host how a texture is projected onto a face of the current model. The surface
// parameters of the mesh that the host then computes are the coordinates in the texture.
void dtarnSetTextureProjection(const dtarnFile* job, ZemTessellationInput input,
                               const dtarnItemAppearance& appearance);

// Gets the triangles with which the host draws a textured face. Returns false if the recipe doesn't
// want them or if the host has none, as for a texture that comes from an assembly.
bool dtarnGetTexturedMesh(dtarnFile* job, int32_t faceId, dtarnMesh* mesh);
// Frees the textured meshes of the current model. The host supplies them for a whole model at once,
// so they are kept until all faces of the model have been converted.
void dtarnForgetTexturedMeshes(dtarnFile* job);

// Gets the matrix with which the host turns surface parameters into places in the picture. Returns
// false if the host fails.
bool dtarnGetTextureMatrix(const dtarnItemAppearance& appearance, ZemPoint3d matrix[3]);

// Returns the texture coordinates of the mesh's vertices, for the texture of `appearance`. The
// result is empty if the host gave no surface parameters for the vertices.
std::vector<std::array<float, 2>> dtarnPlaceTexture(dtarnFile* job,
                                                    const dtarnItemAppearance& appearance,
                                                    const dtarnMesh& mesh);
