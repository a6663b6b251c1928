// Texture coordinates that somebody has made for shapes which are read from their files: they go to
// the vertices at the same places. dvfFileInit asks the driver for them.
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
  bool isTaken;  // each serves one vertex of a mesh
};

struct dvfTextureMesh {
  uint8_t vertexType;  // DOT_VERTEX_...
  std::vector<dvfTextureVertex> vertices;
  std::string version;  // becomes "mapping_version" of the face or body
};

struct dvfTextureInfo {
  // By "!ksId" of a face; without one "!#F0", "!#F1" ... in the order in which faces with a mesh are
  // read. Meshes of bodies: "!#P0" and so on.
  std::unordered_map<std::string, dvfTextureMesh> meshes;
  int32_t faceCount = 0;  // read so far
  int32_t bodyCount = 0;
};

// What a driver knows of a model beside the model itself.
struct dvfTextureInput {
  std::shared_ptr<dvfTextureInfo> textures;  // null when it has none
  bool overwrites = false;  // the result takes the place of an earlier one beside the model
};
