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

// The common properties of all meshes in one MESH_GROUP or WIREFRAME.
struct Look {
  bool isWireframe = false;
  ListKind list = PLAIN;
  int32_t appearance = -1;
  LayerUse layers = {};
  bool operator==(const Look&) const = default;
};

struct Primitives {
  Tag tag;
  // Indices of vertices; single triangles or lines are all in one chain.
  std::vector<Indices> chains;
};

// A mesh. With the tag EDGE_LINE it is an edge, which has one polyline of plain vertices or
// nothing.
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
  // The material of each appearance in use; null if the appearance has none.
  std::vector<const dappMaterial*> materials;
  std::vector<Layer> layers;
  std::vector<Indices> layerGroups;
  // The positions of plain vertices come first, in their order.
  std::vector<std::array<float, 3>> positions;
  VertexList lists[kListKinds];
  std::vector<Body> bodies;
};

Scene sceneOf(const dvfFile* file, const dvfShape* shape);

// Returns the values that must be stored for a material, with their indices in kMaterialFields.
// Empty if `material` is null.
struct MaterialValues {
  size_t field;
  std::array<float, 4> values;
};
std::vector<MaterialValues> valuesOf(const dappMaterial* material);

// Writes the parts of a body. Successive parts with the same Look are put into one group. Edge
// lines may be inside a mesh group, but not inside a wireframe. `Output` must have the functions
// openLook, closeLook, putEdgeLine and putMesh.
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

// binarySection returns the whole section of a binary file, textFile the whole text file.
std::string binarySection(const Scene& scene);
std::string textFile(const Scene& scene);

}  // namespace ksg
