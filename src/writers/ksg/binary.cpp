/*
 * Turns a Scene into the bytes of one SECTION record. Records are appended to a single buffer from
 * the outside in: the tables of appearances and layers, the pool of vertices, then the bodies,
 * whose contents arrive through the functions that putParts calls. The data of a record are first
 * gathered in a string of their own, because the header in front of them contains their size.
 * Vertex indices are written as runs, in as few bytes as their range allows. Edge lines are
 * counted while they are written, so they must come before the faces that refer to them.
 */
#include <algorithm>
#include <bit>
#include <cmath>

#include "foundation/dpg/convert.h"
#include "writers/ksg/scene.h"
#include "writers/ol/records/packed_normal.h"

namespace ksg {
namespace {

// Writes the lowest byte first and drops what doesn't fit in `width` bytes. With a width of 0 it
// writes nothing, which put() uses for a size or flags of 0.
void putNumber(std::string* bytes, uint64_t number, int width) {
  for (int i = 0; i < width; i++) *bytes += static_cast<char>(number >> 8 * i);
}

void putFloats(std::string* bytes, const float* values, size_t count) {
  for (size_t i = 0; i < count; i++) putNumber(bytes, std::bit_cast<uint32_t>(values[i]), 4);
}

// Example: 300 is 0x12C and becomes AC 02, the lower seven bits with the continuation bit and then
// the rest. 0 still takes one byte.
void putVarint(std::string* bytes, size_t number) {
  for (; number > 0x7F; number >>= 7) *bytes += static_cast<char>(number | 0x80);
  *bytes += static_cast<char>(number);
}

// The caller owns the run, so that several chains can continue it. The base must not exceed any
// index and must stay the same for the whole run. Example: 5, 6, 9 with base 5 are stored as 0, 0,
// 2.
void putRun(std::string* bytes, Run* run, int width, const Indices& indices, uint32_t base = 0) {
  for (const uint32_t index : indices) putNumber(bytes, run->stored(index - base), width);
}

// The result is 0 for 0, 1 up to 255 and 2 from 256 on.
int bytesOf(uint64_t number) { return (std::bit_width(number) + 7) / 8; }

// Says how the vertex indices of a mesh or an edge line are stored: as differences from `base`, the
// lowest index, in `width` bytes each.
struct Window {
  uint32_t base;
  int width;
};

// Example: in a list of 70000 vertices an index takes 3 bytes. If a mesh only uses 1000 to 1200,
// the 201 values fit in 1 byte with base 1000. Without any index, the subtraction wraps to a huge
// number, and the result is the full width with base 0.
Window windowOf(const std::vector<Primitives>& primitives, int listWidth) {
  uint32_t low = UINT32_MAX, high = 0;
  for (const Primitives& p : primitives) {
    for (const Indices& chain : p.chains) {
      for (const uint32_t index : chain) {
        low = std::min(low, index);
        high = std::max(high, index);
      }
    }
  }
  const int width = widthOf(uint64_t{high} - low + 1);
  if (width >= listWidth) return {0, listWidth};
  // A base is left out if the indices fit without it, as 10 to 200 do in 1 byte.
  return {widthOf(uint64_t{high} + 1) <= width ? 0 : low, width};
}

class BinaryWriter {
 public:
  explicit BinaryWriter(const Scene& scene) : scene_(scene) {}

  std::string write() {
    open(SECTION);
    if (!scene_.materials.empty()) putAppearances();
    putLayers();
    if (!scene_.positions.empty()) putPool();
    for (const Body& body : scene_.bodies) {
      std::string data;
      const uint32_t layers = putLayerUse(&data, body.layers, BODY_LAYER, BODY_LAYER_GROUP);
      open(BODY, body.flags | layers, data);
      putParts(body, this);
      close();
    }
    close();
    // This empties the buffer, so an object can write only one section.
    return std::move(bytes_);
  }

  // ---- Functions called by putParts

  void openLook(const Look& look) {
    // A wireframe needs no number of a vertex list, since it only uses plain vertices (positions
    // without normals or colours), which are list 0.
    if (look.isWireframe) return open(WIREFRAME);
    std::string data;
    uint32_t flags = 0;
    // List 0 is what a group without this flag uses, so its number isn't written.
    if (const uint32_t list = numberOf(look.list)) {
      flags |= GROUP_LIST;
      putVarint(&data, list);
    }
    if (look.appearance >= 0) {
      flags |= GROUP_APPEARANCE;
      putVarint(&data, static_cast<uint32_t>(look.appearance));
    }
    flags |= putLayerUse(&data, look.layers, GROUP_LAYER, GROUP_LAYER_GROUP);
    open(MESH_GROUP, flags, data);
  }

  void closeLook(const Look&) { close(); }

  void putEdgeLine(const Part& edge) {
    // Edge lines without points are counted too, since faces refer to edge lines by their position
    // among all of them.
    edgeLineCount_++;
    if (edge.primitives.empty()) return put(EDGE_LINE);
    const int listWidth = widthOf(scene_.lists[PLAIN].positions.size());
    const Window window = windowOf(edge.primitives, listWidth);
    std::string data;
    const uint32_t flags = LINE_POINTS | putWindow(&data, window, listWidth, LINE_BASE, LINE_WIDTH);
    // The record has room for one run of points, so an edge must come as a single chain.
    const Indices& points = edge.primitives[0].chains[0];
    putVarint(&data, points.size());
    Run run(window.width);
    putRun(&data, &run, window.width, points, window.base);
    put(EDGE_LINE, flags, data);
  }

  void putMesh(const Part& mesh) {
    const int listWidth = widthOf(scene_.lists[mesh.look.list].positions.size());
    // openLook has already opened the record WIREFRAME, which has no fields for a window. Its
    // indices therefore keep the full width of the list.
    if (mesh.look.isWireframe) return putPrimitives(mesh.primitives, {0, listWidth});
    const Window window = windowOf(mesh.primitives, listWidth);
    std::string data;
    uint32_t flags = putWindow(&data, window, listWidth, MESH_BASE, MESH_WIDTH);
    if (!mesh.edgeLines.empty()) {
      flags |= FACE_EDGE_LINES;
      putVarint(&data, mesh.edgeLines.size());
      // The width follows from the number of edge lines written so far in the whole section, not
      // just in this body.
      const int width = widthOf(edgeLineCount_);
      Run run(width);
      putRun(&data, &run, width, mesh.edgeLines);
    }
    open(mesh.tag, flags, data);
    putPrimitives(mesh.primitives, window);
    close();
  }

 private:
  // ---- Records

  void put(Tag tag, uint32_t flags = 0, const std::string& data = {}, bool hasChildren = false) {
    // Example: a MESH (49) with 300 bytes of data and the flags 3 needs 2 bytes for the size and 1
    // for the flags, so its first word is 49 + (2 << 9) + (1 << 12) = 0x1431. END without data
    // gives the 16-bit 0 that closes a list of children.
    const int sizeBytes = bytesOf(data.size()), flagBytes = bytesOf(flags);
    putNumber(
        &bytes_,
        tag | sizeBytes << SIZE_SHIFT | flagBytes << FLAGS_SHIFT | (hasChildren ? HAS_CHILDREN : 0),
        2);
    putNumber(&bytes_, data.size(), sizeBytes);
    putNumber(&bytes_, flags, flagBytes);
    bytes_ += data;
  }
  void open(Tag tag, uint32_t flags = 0, const std::string& data = {}) {
    put(tag, flags, data, true);
  }
  void close() { put(END); }

  static uint32_t putLayerUse(std::string* data, const LayerUse& layers, Flag one, Flag several) {
    if (layers.kind == LayerUse::NONE) return 0;
    putVarint(data, layers.number);
    return layers.kind == LayerUse::ONE ? one : several;
  }

  static uint32_t putWindow(std::string* data, const Window& window, int listWidth, Flag base,
                            Flag width) {
    // No flag means full width and base 0. windowOf never combines the full width with another
    // base, so nothing is lost.
    if (window.width == listWidth) return 0;
    if (window.base) putNumber(data, window.base, listWidth);
    putNumber(data, static_cast<uint32_t>(window.width), 1);
    return width | (window.base ? base : NO_FLAGS);
  }

  // ---- Tables

  void putAppearances() {
    open(APPEARANCES);
    for (const dappMaterial* material : scene_.materials) {
      std::string data;
      uint32_t flags = 0;
      // The fields come in the order of their flags, as the layout requires. A material without
      // any still gets a record, because groups refer to appearances by position.
      for (const auto& [field, values] : valuesOf(material)) {
        flags |= kMaterialFields[field].flag;
        putFloats(&data, values.data(), static_cast<size_t>(kMaterialFields[field].count));
      }
      put(APPEARANCE, flags, data);
    }
    close();
  }

  void putLayers() {
    for (const Layer& layer : scene_.layers) {
      // Nine digits always fit in 32 bits, so stoul can't overflow. A name such as "007" stays
      // text, since its zeros would be lost in a number.
      constexpr size_t kLongestNumber = 9;
      const std::string name = dpgStringSystemToUtf8(layer.name.c_str());
      const bool isNumber = !name.empty() && name.size() <= kLongestNumber &&
                            name.find_first_not_of("0123456789") == std::string::npos &&
                            (name == "0" || name[0] != '0');
      std::string data;
      putVarint(&data, isNumber ? std::stoul(name) : name.size());
      if (!isNumber) data += name;
      put(isNumber ? NUMBERED_LAYER : LAYER, layer.isHidden ? HIDDEN : NO_FLAGS, data);
    }
    for (const Indices& group : scene_.layerGroups) {
      std::string data;
      putVarint(&data, group.size());
      for (const uint32_t layer : group) putNumber(&data, layer, widthOf(scene_.layers.size()));
      put(LAYER_GROUP, 0, data);
    }
  }

  // ---- Vertices

  // Returns the number that a vertex list has in the file. Empty lists aren't written and don't
  // count.
  uint32_t numberOf(ListKind kind) const {
    // Example: if the scene has only vertices with colours, their list gets number 0.
    return static_cast<uint32_t>(std::count_if(scene_.lists, scene_.lists + kind,
                                               [](const auto& l) { return !l.positions.empty(); }));
  }

  void putPool() {
    float low[3], high[3];
    for (int axis = 0; axis < 3; axis++) {
      low[axis] = high[axis] = scene_.positions[0][axis];
      for (const auto& position : scene_.positions) {
        low[axis] = std::fmin(low[axis], position[axis]);
        high[axis] = std::fmax(high[axis], position[axis]);
      }
    }
    std::string data;
    putFloats(&data, low, 3);
    putFloats(&data, high, 3);
    putVarint(&data, scene_.positions.size());
    uint32_t last[3] = {};
    for (const auto& position : scene_.positions) {
      for (int axis = 0; axis < 3; axis++) {
        const double extent = double{high[axis]} - low[axis];
        // An axis without extent would cause a division by zero, so all places on it are 0.
        // Example: in a box from 0 to 2, the position 1 becomes floor(8388607.5 + 0.5) = 8388608.
        const double steps =
            extent > 0
                ? std::floor((double{position[axis]} - low[axis]) * (kPoolSteps / extent) + 0.5)
                : 0;
        const auto place = static_cast<uint32_t>(std::fmin(std::fmax(steps, 0), kPoolSteps));
        // Places are below 2^24, so the low 3 bytes are enough to restore them even if the
        // difference is negative. Differences are taken between rounded places, which keeps
        // rounding errors from adding up.
        putNumber(&data, place - last[axis], 3);
        last[axis] = place;
      }
    }
    // The count is enough for the plain vertices, because sceneOf has moved their positions to the
    // front of the pool.
    const size_t plain = scene_.lists[PLAIN].positions.size();
    if (plain) putVarint(&data, plain);
    const bool hasLists =
        !scene_.lists[NORMALS].positions.empty() || !scene_.lists[COLOURS].positions.empty();
    put(POOL, plain ? HAS_PLAIN_VERTICES : NO_FLAGS, data, hasLists);
    if (!hasLists) return;
    for (const ListKind kind : {NORMALS, COLOURS}) putVertices(kind);
    close();
  }

  void putVertices(ListKind kind) {
    const VertexList& list = scene_.lists[kind];
    if (list.positions.empty()) return;
    std::string data;
    putVarint(&data, list.positions.size());
    const int width = widthOf(scene_.positions.size());
    Run run(width);
    putRun(&data, &run, width, list.positions);
    uint32_t last = 0;
    for (size_t i = 0; kind == NORMALS && i < list.values.size(); i += 3) {
      const uint32_t normal = ol::packedNormal(&list.values[i]);
      putNumber(&data, normal ^ last, 4);
      last = normal;
    }
    if (kind == COLOURS) {
      for (const float part : list.values) {
        // Values outside 0 to 1 are clamped and fractions are cut off: 0.5 becomes 32767.
        putNumber(&data, static_cast<uint32_t>(std::fmin(std::fmax(part, 0.f), 1.f) * 65535), 2);
      }
    }
    put(VERTICES, kind == NORMALS ? HAS_NORMALS : HAS_COLOURS, data);
  }

  // ---- Triangles and lines

  void putPrimitives(const std::vector<Primitives>& all, const Window& window) {
    for (const Primitives& primitives : all) {
      std::string data;
      Run run(window.width);
      const bool isList = primitives.tag == SINGLE_TRIANGLES || primitives.tag == SINGLE_LINES;
      // The number of vertices that a single triangle or line has.
      const size_t each = primitives.tag == SINGLE_TRIANGLES ? 3 : 2;
      // In a strip, fan or polyline, there are this many more vertices than triangles or lines.
      const size_t more = primitives.tag == POLYLINES ? 1 : 2;
      if (!isList) putVarint(&data, primitives.chains.size());
      for (const Indices& chain : primitives.chains) {
        // Examples: a strip of 5 vertices has 3 triangles, a polyline of 4 vertices has 3 lines,
        // and a list of 6 corners has 2 triangles. The subtraction would wrap for a chain shorter
        // than `more`.
        putVarint(&data, isList ? chain.size() / each : chain.size() - more);
        putRun(&data, &run, window.width, chain, window.base);
      }
      put(primitives.tag, 0, data);
    }
  }

  const Scene& scene_;
  std::string bytes_;
  size_t edgeLineCount_ = 0;
};

}  // namespace

std::string binarySection(const Scene& scene) { return BinaryWriter(scene).write(); }

}  // namespace ksg
