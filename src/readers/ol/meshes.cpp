// Reads meshes: the vertices of a polyform, then its levels of detail with triangles, lines and
// points.
#include <algorithm>
#include <cmath>
#include <memory>
#include <span>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/vertex.h"
#include "readers/ol/context.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "structure/dvf/shapes/finite.h"
#include "structure/dvf/shapes/shape.h"
#include "writers/ol/records/mesh.h"

namespace ol {
namespace {

static_assert(DOT_VERTEX_NORMAL == +PolyformRecord::NORMAL);
static_assert(DOT_VERTEX_COLOUR == +PolyformRecord::COLOUR);
static_assert(DOT_VERTEX_UV == +PolyformRecord::TEXTURE);
constexpr int kFormats = 8;

// The vertices of a mesh. The file has one list of vertices for all levels of detail. Each vertex
// is created when a triangle or line first needs it. It is created once for each vertex format,
// since groups with different formats may use the same vertex.
class Vertices {
 public:
  // `added` is a flag for data that all vertices get, although the file doesn't ask for them:
  // PolyformRecord::TEXTURE if the conversion driver has texture coordinates for this mesh, else 0.
  // With `loose`, vertices with equal values stay separate, which is faster. Otherwise they become
  // one vertex.
  Vertices(dotOctree* octree, PolyformRecord record, uint8_t added, bool loose)
      : record_(std::move(record)),
        added_(added),
        width_(PolyformRecord::floatsPerVertex(record_.vertexType)),
        count_(record_.vertices.size() / width_),
        octree_(octree),
        loose_(loose) {}

  size_t count() const { return count_; }

  // Returns which data the vertices of a group get, as flags for normals, colours and texture
  // coordinates. These are the data for which the group's record asks, as far as the file has them.
  uint8_t formatOf(const MeshRecord& mesh) const {
    return (mesh.vertexType | added_) & record_.vertexType;
  }

  // Returns the vertex with this index in the file, or null when one of its coordinates isn't a
  // finite number. `format` says which data the vertex gets, such as a normal or a colour.
  dotVertex* find(uint8_t format, uint32_t index) {
    std::vector<dotVertex*>& made = made_[format];
    if (made.empty()) made.resize(count_);
    if (!made[index]) made[index] = make(format, index);
    return made[index];
  }

  template <class Action>
  void forEachOf(size_t index, Action action) const {
    for (const std::vector<dotVertex*>& made : made_) {
      if (!made.empty() && made[index]) action(made[index]);
    }
  }

 private:
  dotVertex* make(uint8_t format, uint32_t index) const {
    const float* position = &record_.vertices[index * width_];
    const float* next = position + 3;
    const auto take = [&](uint8_t data, int size) {
      const float* values = record_.vertexType & data ? next : nullptr;
      if (values) next += size;
      return values;
    };
    const float* normal = take(DOT_VERTEX_NORMAL, 3);
    const float* colour = take(DOT_VERTEX_COLOUR, 4);
    const float* uv = take(DOT_VERTEX_UV, 2);
    if (loose_) return addLoose(format, position, normal, colour, uv);
    return dotOctreeInsertVertex(octree_, format, position, normal, colour, uv, nullptr);
  }

  dotVertex* addLoose(uint8_t format, const float* position, const float* normal,
                      const float* colour, const float* uv) const {
    if (!dvfAreFinite(std::span(position, 3))) return nullptr;
    dotBoxExtend(octree_->bbox, position);
    return dotOctreeAddLooseVertex(octree_, format, position, normal, colour, uv);
  }

  PolyformRecord record_;
  uint8_t added_;
  size_t width_;
  size_t count_;
  dotOctree* octree_;
  bool loose_;
  std::vector<dotVertex*> made_[kFormats];
};

// ---- Triangles, lines and points

// Calls add() for each triangle, line or point, which has `size` vertices. When one of the vertices
// doesn't exist, the item is left out with a warning.
template <class Add>
void addItems(Vertices* vertices, uint8_t format, const IndicesRecord& record, size_t size,
              Add add) {
  dotVertex* item[3];
  for (size_t at = 0; at + size <= record.indices.size(); at += size) {
    const uint32_t* indices = &record.indices[at];
    bool good = true;
    for (size_t i = 0; i < size && good; i++) {
      good = indices[i] < vertices->count() && (item[i] = vertices->find(format, indices[i]));
    }
    if (good) {
      add(item);
      continue;
    }
    const auto shown = [&](size_t i) { return static_cast<int32_t>(indices[i]); };
    if (size == 1) {
      dpgWarning(1, "Point vertex index (%d) is out of range - ignored\n", shown(0));
    } else if (size == 2) {
      dpgWarning(1, "Line vertex index (%d,%d) is out of range - ignored\n", shown(0), shown(1));
    } else {
      dpgWarning(1, "Triangle vertex index (%d,%d,%d) is out of range - ignored\n", shown(0),
                 shown(1), shown(2));
    }
  }
}

// Returns the vertices of a strip, fan or polyline. An index that is too large is replaced by 0,
// after a warning. When a coordinate isn't a finite number, returns an empty list.
std::vector<dotVertex*> chainOf(Vertices* vertices, uint8_t format, const IndicesRecord& record) {
  std::vector<dotVertex*> chain;
  if (vertices->count() == 0) return chain;
  chain.reserve(record.indices.size());
  const char* kind = record.tag == Tag::polyline ? "Polyline" : "Triangle strip";
  for (uint32_t index : record.indices) {
    if (index >= vertices->count()) {
      dpgWarning(1, "%s vertex index (%d) is out of range - reset\n", kind,
                 static_cast<int32_t>(index));
      index = 0;
    }
    dotVertex* vertex = vertices->find(format, index);
    if (!vertex) {
      dpgWarning(1, "%s has a vertex without a finite position - ignored\n", kind);
      return {};
    }
    chain.push_back(vertex);
  }
  return chain;
}

void keepVertices(dotStrip* strip, const std::vector<dotVertex*>& vertices) {
  if (strip->vertices) return;
  strip->vertices = static_cast<dotVertex**>(dpgMalloc(vertices.size() * sizeof(dotVertex*)));
  std::copy(vertices.begin(), vertices.end(), strip->vertices);
  strip->count = static_cast<uint32_t>(vertices.size());
}

void readPrimitives(Reader* reader, Vertices* vertices, dotGroup* group) {
  IndicesRecord record{reader->input.tag(), {}};
  if (!reader->input.read(&record)) return;
  dotOctree* octree = reader->shape->octree;
  const uint8_t format = group->kind;
  switch (record.tag) {
    case Tag::point:
      return addItems(vertices, format, record, 1,
                      [&](dotVertex** item) { dotGroupAddPoint(octree, group, item[0]); });
    case Tag::line:
      return addItems(vertices, format, record, 2,
                      [&](dotVertex** item) { dotGroupAddLine(octree, group, item[0], item[1]); });
    case Tag::triangle:
      return addItems(vertices, format, record, 3, [&](dotVertex** item) {
        dotGroupAddTriangle(octree, group, item[0], item[1], item[2]);
      });
    default:
      break;
  }
  const std::vector<dotVertex*> chain = chainOf(vertices, format, record);
  const auto size = static_cast<int32_t>(chain.size());
  if (record.tag == Tag::polyline) {
    if (size >= 2) dotGroupAddPolyline(octree, group, size, chain.data());
  } else if (size >= 3 && record.tag == Tag::trifan) {
    dotGroupAddTrifan(octree, group, size, chain.data());
  } else if (size >= 3) {
    dotStrip* strip = dotGroupAddTristrip(octree, group, size, chain.data());
    if (strip && reader->file->optionFlags & DVF_OPTION_KEEP_STRIPS) keepVertices(strip, chain);
  }
}

// ---- Meshes and levels of detail

void readMesh(Reader* reader, Vertices* vertices, dotLod* lod) {
  constexpr int32_t kWireframe = -2;
  Input& input = reader->input;
  MeshRecord record;
  if (!input.read(&record)) return;
  dotGroup* group = dotGroupCreate();
  dotLodAddGroup(lod, group);
  group->decalOffset = static_cast<int8_t>(record.decalOffset);
  group->appearance = record.appearance == kWireframe
                          ? dotDefaultAppearance
                          : appearanceAt(reader, record.appearance, "Mesh");
  group->kind = vertices->formatOf(record);
  if (reader->light) group->flags |= DOT_GROUP_ARRAY_MODE;
  while (input.next() != Tag::end) {
    switch (input.tag()) {
      case Tag::point:
      case Tag::line:
      case Tag::triangle:
      case Tag::polyline:
      case Tag::tristrip:
      case Tag::trifan:
        readPrimitives(reader, vertices, group);
        break;
      default:
        input.skipUnexpected();
    }
  }
}

void readLod(Reader* reader, Vertices* vertices, dotLodSet* set) {
  Input& input = reader->input;
  LodRecord record;
  if (!input.read(&record)) return;
  if (!std::isfinite(record.switchIn) || record.switchIn < 0 || std::isnan(record.switchOut)) {
    input.refuse();
    return;
  }
  dotLod* lod = dotLodCreate();
  dotLodSetAddLod(set, lod);
  lod->nearDist = record.switchIn;
  lod->farDist = record.switchOut < 0 ? kLodNoFarLimit : record.switchOut;
  lod->lodType = record.transition;
  if (record.centre) {
    lod->hasCentre = 1;
    std::copy(record.centre->begin(), record.centre->end(), lod->centre);
  }
  while (input.next() != Tag::end) {
    if (input.tag() == Tag::mesh) {
      readMesh(reader, vertices, lod);
    } else {
      input.skipUnexpected();
    }
  }
  dotListReverse(&lod->groups);  // new groups were added at the front
}

// ---- Results of an analysis

struct Results {
  VertexAttributeRecord record;
  dpgAttrList attributes = {};

  Results() = default;
  Results(const Results&) = delete;
  ~Results() { dpgAttrListFree(&attributes); }
};

// Stores attributes of a mesh in the node if they describe a load case of an analysis. Others are
// dropped, since the product structure has no place for them.
void keepAttributes(dvfAssembly* node, const char* name, const dpgAttrList& attributes) {
  dvfAttributeGroup* group = dvfAssemblyFindAttributeGroup(node, name);
  if (dvfIsLoadCaseName(group)) {
    dvfAssemblyAddAttributeGroup(node, group);
    dpgAttrListMergeValues(&group->attributes, &attributes);
  } else if (!group->owner) {
    dvfAttributeGroupDelete(group);
  }
}

void apply(Reader* reader, const Vertices& vertices, const Results& results) {
  const VertexAttributeRecord& record = results.record;
  const char* name = shareText(reader, record.name);
  if (!name) return;
  const size_t count = std::min<size_t>(record.vertexCount, vertices.count());
  for (size_t i = 0; i < count && record.stride > 0; i++) {
    vertices.forEachOf(i, [&](dotVertex* vertex) {
      dotVertexSetAttribute(vertex, name, record.stride, record.type, record.dataType,
                            &record.values[i * record.stride]);
    });
  }
  keepAttributes(reader->node, name, results.attributes);
}

void readVertexAttribute(Reader* reader, Results* results) {
  Input& input = reader->input;
  if (!input.read(&results->record)) return;
  if (results->record.dataType != 0) {
    dpgWarning(1, "Can not read generic vertex attribute of type other than float\n");
    input.refuse();
    return;
  }
  while (input.next() != Tag::end) {
    if (input.tag() == Tag::attributeUse) {
      readAttributeUse(reader, &results->attributes);
    } else {
      input.skipUnexpected();
    }
  }
}

}  // namespace

dotLodSet* readPolyform(Reader* reader, dvfTextureMesh* texture) {
  Input& input = reader->input;
  if (!wants(reader, DVF_OUTPUT_TESSELLATION)) {
    input.skip();
    return nullptr;
  }
  PolyformRecord record;
  if (!input.read(&record)) return nullptr;
  dotOctree* octree = reader->shape->octree;
  const uint8_t added = texture && addTexture(&record, texture) ? PolyformRecord::TEXTURE : 0;
  Vertices vertices(octree, std::move(record), added, reader->light);
  dotLodSet* set = dotLodSetCreate();
  dotOctreeAddLodSet(octree, set);
  // Results of an analysis for each vertex. They are assigned to the vertices at the end, when the
  // levels of detail have created them.
  std::vector<std::unique_ptr<Results>> results;
  while (input.next() != Tag::end) {
    if (input.tag() == Tag::lod) {
      readLod(reader, &vertices, set);
    } else if (input.tag() == Tag::vertexAttribute) {
      readVertexAttribute(reader, results.emplace_back(std::make_unique<Results>()).get());
    } else {
      input.skipUnexpected();
    }
  }
  if (!input.good()) {
    dotLodSetDelete(set);
    return nullptr;
  }
  for (const auto& result : results) apply(reader, vertices, *result);
  return set;
}

}  // namespace ol
