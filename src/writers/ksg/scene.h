// Inside the library: a shape in full detail as geometry files have it, before it becomes bytes or
// text. All numbers count from 0.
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
  Indices positions;          // of each vertex, in Scene::positions
  std::vector<float> values;  // three of each normal, four of each colour
};

struct LayerUse {
  enum Kind : uint8_t { NONE, ONE, SEVERAL } kind = NONE;
  uint32_t number = 0;  // of the layer or the group of layers
  bool operator==(const LayerUse&) const = default;
};

// What one MESH_GROUP or WIREFRAME holds.
struct Look {
  bool isWireframe = false;
  ListKind list = PLAIN;
  int32_t appearance = -1;
  LayerUse layers = {};
  bool operator==(const Look&) const = default;
};

struct Primitives {
  Tag tag;
  std::vector<Indices> chains;  // vertices; one chain of single triangles or lines
};

// A mesh or, as EDGE_LINE, an edge with one polyline of plain vertices or nothing.
struct Part {
  Tag tag;
  Look look = {};
  Indices edgeLines = {};  // around a FACE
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
  std::vector<const dappMaterial*> materials;  // of the appearances in use; null for none
  std::vector<Layer> layers;
  std::vector<Indices> layerGroups;
  std::vector<std::array<float, 3>> positions;  // those of plain vertices first, in their order
  VertexList lists[kListKinds];
  std::vector<Body> bodies;
};

Scene sceneOf(const dvfFile* file, const dvfShape* shape);

// The fields that an appearance needs, as places in kMaterialFields. None for null.
struct MaterialValues {
  size_t field;
  std::array<float, 4> values;
};
std::vector<MaterialValues> valuesOf(const dappMaterial* material);

// Parts of one look follow each other in one group. An edge line may stand there, too, but not in a
// wireframe. `Output` has openLook, closeLook, putEdgeLine and putMesh.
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

// Each is the whole content: of the section, and of the file.
std::string binarySection(const Scene& scene);
std::string textFile(const Scene& scene);

}  // namespace ksg
