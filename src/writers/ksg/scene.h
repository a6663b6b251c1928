// Inside the library: the content of a geometry file before it is written as binary or text form.
// It describes a shape in full detail. All indices start at 0.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "writers/ksg/records.h"

struct dappMaterial;
struct dvfFile;
struct dvfShape;

namespace ksg {

using Indices = std::vector<uint32_t>;

enum ListKind : uint8_t { PLAIN, NORMALS, COLOURS };
constexpr int kListKinds = 3;

struct VertexList {
  Indices positions;          // index into Scene::positions for each vertex
  std::vector<float> values;  // three for each normal, four for each colour
};

struct LayerUse {
  enum Kind : uint8_t { NONE, ONE, SEVERAL } kind = NONE;
  uint32_t number = 0;  // index of the layer or the group of layers
  bool operator==(const LayerUse&) const = default;
};

// What meshes must have in common to be written into the same record, a MESH_GROUP or a WIREFRAME.
struct Look {
  bool isWireframe = false;
  ListKind list = PLAIN;
  int32_t appearance = -1;
  LayerUse layers = {};
  bool operator==(const Look&) const = default;
};

struct Primitives {
  Tag tag;
  // Lists of vertex indices: one for each strip, fan or polyline. Single triangles or lines are all
  // in one list.
  std::vector<Indices> chains;
};

// A mesh, the mesh of a face, or (with the tag EDGE_LINE) an edge. An edge has one polyline of
// vertices without normals, or nothing.
struct Part {
  Tag tag;
  Look look = {};
  Indices edgeLines = {};  // the edges around a FACE
  std::vector<Primitives> primitives = {};
};

struct Body {
  uint32_t flags;  // IS_...
  LayerUse layers;
  std::vector<Part> parts;
};

struct Layer {
  std::string name;
  bool isHidden;
};

struct Scene {
  // The material of each appearance in use, or null if the appearance has none.
  std::vector<const dappMaterial*> materials;
  std::vector<Layer> layers;
  std::vector<Indices> layerGroups;
  // The positions of all vertices. First come those of the vertices without normals and colours, in
  // the same order as in the list of these vertices.
  std::vector<std::array<float, 3>> positions;
  VertexList lists[kListKinds];
  std::vector<Body> bodies;
};

Scene sceneOf(const dvfFile* file, const dvfShape* shape);

// The values of a material that must be stored, since they aren't the defaults. `field` is an index
// in kMaterialFields. valuesOf returns an empty list if `material` is null.
struct MaterialValues {
  size_t field;
  std::array<float, 4> values;
};
std::vector<MaterialValues> valuesOf(const dappMaterial* material);

// Writes the meshes and edges of a body. Successive meshes are put into one group if they have the
// same Look, which means the same appearance, layers and kind of vertices. Edges may be inside a
// group of meshes, but not inside a wireframe. `Output` must have the functions openLook,
// closeLook, putEdgeLine and putMesh.
template <class Output>
void putParts(const Body& body, Output* output) {
  const Look* open = nullptr;
  const auto close = [&] {
    if (open) output->closeLook(*open);
    open = nullptr;
  };
  for (const Part& part : body.parts) {
    if (part.tag == EDGE_LINE) {
      if (open && open->isWireframe) close();
      output->putEdgeLine(part);
      continue;
    }
    if (!open || *open != part.look) {
      close();
      output->openLook(part.look);
      open = &part.look;
    }
    output->putMesh(part);
  }
  close();
}

// Convert the scene to the section of a binary file, or to a whole text file.
std::string binarySection(const Scene& scene);
std::string textFile(const Scene& scene);

}  // namespace ksg
