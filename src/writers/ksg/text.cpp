// The text form: the tree of records.h as XML, without layers and with plain numbers. All vertex
// lists are numbered together, and a plain vertex is replaced by any vertex at the same position.
#include <charconv>

#include "writers/ksg/scene.h"

namespace ksg {
namespace {

// Indexed by tag - MESH in putMesh, so the order of the names must match that of the mesh tags.
constexpr const char* kMeshNames[] = {"mesh", "tmesh", "lmesh", "fmesh"};
// Indexed by tag - FANS in putMesh, under the same rule.
constexpr const char* kPrimitiveNames[] = {"trifan", "tristrip", "triangle_list", "polyline",
                                           "line_list"};

std::string attribute(const char* name, const std::string& value) {
  return std::string(" ") + name + "=\"" + value + '"';
}

std::string attribute(const char* name, size_t value) {
  return attribute(name, std::to_string(value));
}

std::string attribute(const char* name, const float* values, int count) {
  std::string list;
  for (int i = 0; i < count; i++) {
    char text[32];
    const auto end =
        std::to_chars(text, std::end(text), double{values[i]}, std::chars_format::general, 8);
    list.append(i ? "," : "").append(text, end.ptr);
  }
  return attribute(name, list);
}

std::string flag(const char* name, bool isSet) { return isSet ? attribute(name, "true") : ""; }

class TextWriter {
 public:
  explicit TextWriter(const Scene& scene) : scene_(scene) {}

  // The pool must be written before the bodies, because putPool fills numbers_, which putChain
  // reads. The root element is appended directly and doesn't count in depth_, so its children
  // aren't indented.
  std::string write() {
    text_ = "<KS_FILE type=\"KSG\" version=\"0100\">\n";
    open("section_index");
    put("internal_section", attribute("type", 4));
    close("section_index");
    open("section_tessellation");
    if (!scene_.materials.empty()) putAppearances();
    if (!scene_.positions.empty()) putPool();
    for (const Body& body : scene_.bodies) {
      open("body", flag("solid", body.flags & IS_SOLID) + flag("datum", body.flags & IS_DATUM) +
                       flag("single_sided", body.flags & IS_SINGLE_SIDED));
      putParts(body, this);
      close("body");
    }
    close("section_tessellation");
    return text_ + "</KS_FILE>\n";
  }

  // ---- Functions called by putParts

  void openLook(const Look& look) {
    // A wireframe gets no attributes. Layers aren't written either, but they still count when
    // putParts compares Looks, so meshes that differ only in their layers end up in separate
    // groups.
    if (look.isWireframe) return open("wireframe");
    std::string attributes = kindOf(look.list);
    if (look.appearance >= 0) {
      attributes += attribute("appearance_index", static_cast<size_t>(look.appearance));
    }
    open("mesh_group", attributes);
  }

  void closeLook(const Look& look) { close(look.isWireframe ? "wireframe" : "mesh_group"); }

  void putEdgeLine(const Part& edge) {
    // An edge may have no polyline, so this check must precede the access to primitives[0].
    if (edge.primitives.empty()) return put("edgeline");
    putChain("edgeline", PLAIN, edge.primitives[0].chains[0]);
  }

  void putMesh(const Part& mesh) {
    const char* name = kMeshNames[mesh.tag - MESH];
    if (!mesh.look.isWireframe) open(name);
    // Edges are counted from 0 in the scene but from 1 in the file: edge 0 becomes index="1".
    for (const uint32_t edge : mesh.edgeLines) put("edgeline", attribute("index", edge + 1));
    for (const Primitives& primitives : mesh.primitives) {
      for (const Indices& chain : primitives.chains) {
        putChain(kPrimitiveNames[primitives.tag - FANS], mesh.look.list, chain);
      }
    }
    if (!mesh.look.isWireframe) close(name);
  }

 private:
  // ---- Elements

  void put(const char* name, const std::string& attributes = {}, const char* end = "/>\n") {
    text_.append(2 * depth_, ' ').append("<").append(name).append(attributes).append(end);
  }
  void open(const char* name, const std::string& attributes = {}) {
    put(name, attributes, ">\n");
    depth_++;
  }
  void close(const char* name) {
    depth_--;
    text_.append(2 * depth_, ' ').append("</").append(name).append(">\n");
  }

  static std::string kindOf(ListKind list) {
    return flag("normal", list == NORMALS) + flag("color", list == COLOURS);
  }

  // ---- Tables

  void putAppearances() {
    open("appearance_table");
    for (const dappMaterial* material : scene_.materials) {
      std::string attributes;
      // The list is empty for a null material. The element is still written, without attributes,
      // so that later appearances keep the index that mesh groups refer to.
      for (const auto& [field, values] : valuesOf(material)) {
        attributes +=
            attribute(kMaterialFields[field].name, values.data(), kMaterialFields[field].count);
      }
      put("appearance", attributes);
    }
    close("appearance_table");
  }

  // Numbers the vertices of all lists in one sequence and writes those that are needed. Plain
  // vertices come last, so they can reuse any vertex already numbered at their position. With
  // normals at positions 0 and 1 and plain vertices at 1 and 2, the normals get numbers 0 and 1,
  // the first plain vertex reuses 1, and the second is new and gets 2.
  void putPool() {
    constexpr uint32_t kNone = UINT32_MAX;
    Indices places(scene_.positions.size(), kNone);  // index of the first vertex at each position
    uint32_t count = 0;
    Indices vertices[kListKinds];  // indices of the vertices to be written
    for (const ListKind kind : {NORMALS, COLOURS, PLAIN}) {
      const Indices& positions = scene_.lists[kind].positions;
      for (uint32_t i = 0; i < positions.size(); i++) {
        uint32_t& place = places[positions[i]];
        // Vertices with normals or colours aren't merged, since their values may differ at the
        // same position.
        const bool isNew = kind != PLAIN || place == kNone;
        if (isNew) vertices[kind].push_back(i);
        if (place == kNone) place = count;
        numbers_[kind].push_back(isNew ? count++ : place);
      }
    }
    open("vertex_pool", attribute("vertex_count", count));
    // The vertex elements carry no number, so the order of kinds must be the same as in the
    // numbering above.
    for (const ListKind kind : {NORMALS, COLOURS, PLAIN}) {
      if (!vertices[kind].empty()) putVertices(kind, vertices[kind]);
    }
    close("vertex_pool");
  }

  void putVertices(ListKind kind, const Indices& vertices) {
    const VertexList& list = scene_.lists[kind];
    open("vertex_list", attribute("vertex_count", vertices.size()) + kindOf(kind));
    for (const uint32_t i : vertices) {
      std::string attributes = attribute("point", scene_.positions[list.positions[i]].data(), 3);
      // Widening the index to size_t keeps the product from wrapping at 32 bits.
      if (kind == NORMALS) attributes += attribute("normal", &list.values[3 * size_t{i}], 3);
      if (kind == COLOURS) attributes += attribute("color", &list.values[4 * size_t{i}], 4);
      put("vertex", attributes);
    }
    close("vertex_list");
  }

  void putChain(const char* name, ListKind list, const Indices& chain) {
    open(name, attribute("vertex_count", chain.size()));
    for (const uint32_t vertex : chain) put("vertex", attribute("index", numbers_[list][vertex]));
    close(name);
  }

  // Only a reference is kept, so the scene must outlive the writer.
  const Scene& scene_;
  std::string text_;
  size_t depth_ = 0;
  Indices numbers_[kListKinds];  // number of each vertex in the file
};

}  // namespace

std::string textFile(const Scene& scene) { return TextWriter(scene).write(); }

}  // namespace ksg
