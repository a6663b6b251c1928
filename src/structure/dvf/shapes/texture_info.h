// Texture coordinates that aren't in the shape files, but come from the conversion driver. When a
// shape is read from its file, they are given to vertices at the same positions. dvfFileInit asks
// the driver for them.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

struct dvfTextureVertex {
  float position[3];
  float normal[3];  // when the mesh has normals
  float uv[2];
  bool isTaken;  // already used, since each serves only one vertex of a mesh
};

struct dvfTextureMesh {
  uint8_t vertexType;  // DOT_VERTEX_...
  std::vector<dvfTextureVertex> vertices;
  std::string version;  // value of "mapping_version" for the face or body
};

struct dvfTextureInfo {
  // The texture coordinates of each mesh, by the attribute "!ksId" of its face. A face without this
  // attribute has the key "!#F0", "!#F1" and so on, in the order in which faces with a mesh are
  // read. Meshes of bodies have "!#P0" and so on.
  std::unordered_map<std::string, dvfTextureMesh> meshes;
  int32_t faceCount = 0;  // number of faces that were read so far
  int32_t bodyCount = 0;
};

// Texture coordinates and settings that the conversion driver has for a model in addition to the
// model file.
struct dvfTextureInput {
  std::shared_ptr<dvfTextureInfo> textures;  // null if there are none
  bool overwrites = false;                   // the result replaces an earlier one beside the model
};
