/*
 * Converts the bodies of a shape to a Scene, in which pointers are replaced by indices into shared
 * lists. The Collector first numbers the appearances in use, then walks through the bodies and
 * adds a part for each mesh and each new edge. Its maps remember which number a layer, position,
 * vertex or edge has got, so that it is added once and then reused. Positions are sorted at the
 * very end, when all plain vertices are known. valuesOf is separate: it reduces a material to the
 * values that a record must contain.
 */
#include "writers/ksg/scene.h"

#include <algorithm>
#include <map>
#include <unordered_map>
#include <unordered_set>

#include "foundation/dpg/error.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/loop.h"
#include "mesh/dot/vertex.h"
#include "structure/dapp/appearance.h"
#include "structure/dapp/file.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/shape_walk.h"
#include "writers/shared/meshes.h"
#include "writers/shared/plain_colour.h"

namespace ksg {
namespace {

using Vertices = std::vector<dotVertex*>;

bool hasTriangles(const dotGroup* group) {
  return group->triangles || group->strips || group->fans;
}

// Returns true if a group contains triangles and nothing else. It is then written as the record
// TRIANGLES. The record MESH can also contain lines.
bool isTrianglesOnly(const dotGroup* group) {
  return !group->lines && !group->points && !group->texts;
}

// Returns true if a face is written as the record FACE, which refers to the edges around it. That
// is possible if all triangles of the face have the same appearance.
bool isBounded(const dglFace* face) {
  if (!face->surface) return false;
  // A face without a mesh counts as bounded, so addFace still adds the edges around it.
  if (!face->tessellation || !face->tessellation->lods) return true;
  const dotGroup* group = face->tessellation->lods->groups;
  // A second group would mean a second appearance, for which a single FACE has no room.
  return group && !group->next && isTrianglesOnly(group);
}

class Collector {
 public:
  Collector(const dvfFile* file, const dvfShape* shape, Scene* scene)
      : file_(file), shape_(shape), scene_(*scene) {}

  // The appearances must come first, because addMeshes looks up their numbers. putPlainFirst must
  // come last, because it changes the numbers of positions that the maps still hold.
  void collect() {
    findAppearances();
    for (const dvfBody* body = shape_->bodies; body; body = body->next) addBody(body);
    putPlainFirst();
  }

 private:
  void findAppearances() {
    std::unordered_set<const dappAppearance*> used;
    for (const writers::MeshSet& set : writers::meshSetsOf(shape_)) {
      writers::forEachFullGroup(set.levels,
                                [&](const dotGroup* group) { used.insert(group->appearance); });
    }
    // The order is that of the file's list, since the set has no dependable order. The default
    // appearance gets no number, and groups that use it are written without one.
    for (const dappAppearance* a = file_->appearances->appearances.first; a; a = a->next) {
      if (a == dotDefaultAppearance || !used.count(a)) continue;
      appearances_[a] = static_cast<int32_t>(scene_.materials.size());
      scene_.materials.push_back(a->material);
    }
  }

  // ---- Layers

  uint32_t numberOf(const char* name) {
    // The next free number is offered to the map, which ignores it if the name is known. The list
    // grows only for a new name, so numbers and places in the list stay equal. The other maps here
    // work the same way.
    const auto [known, isNew] = layers_.emplace(name, static_cast<uint32_t>(scene_.layers.size()));
    if (isNew) scene_.layers.push_back({name, !dvfFileNameNotSkipped(file_, name)});
    return known->second;
  }

  LayerUse layersOf(const dpgAttrList& attributes) {
    Indices numbers;
    for (const char* layer : writers::layersOf(attributes)) numbers.push_back(numberOf(layer));
    if (numbers.empty()) return {};
    if (numbers.size() == 1) return {LayerUse::ONE, numbers[0]};
    // Sorting makes layers 3, 1 and layers 1, 3 the same group.
    std::sort(numbers.begin(), numbers.end());
    const auto [known, isNew] =
        layerGroups_.emplace(numbers, static_cast<uint32_t>(scene_.layerGroups.size()));
    if (isNew) scene_.layerGroups.push_back(numbers);
    return {LayerUse::SEVERAL, known->second};
  }

  // ---- Vertices

  uint32_t positionOf(const dotCoord* coord) {
    // Positions are recognised by the address of their dotCoord, not by their values. The stored
    // point is already moved to the place of the body, so an entry is valid only for bodies with
    // the same transform.
    const auto [known, isNew] =
        positions_.emplace(coord, static_cast<uint32_t>(scene_.positions.size()));
    if (isNew) {
      scene_.positions.push_back({coord->pos[0], coord->pos[1], coord->pos[2]});
      placement_->movePoint(scene_.positions.back().data());
    }
    return known->second;
  }

  // Returns the index of a vertex in one of the three vertex lists, and adds the vertex if the list
  // doesn't have it. `kind` chooses the list: for vertices with a normal, with a colour, or with
  // neither (plain ones). All plain vertices at the same position count as one.
  uint32_t numberOf(const dotVertex* vertex, ListKind kind) {
    VertexList& list = scene_.lists[kind];
    // Vertices that share a dotCoord may differ in normal or colour, so only plain ones can be
    // recognised by it.
    const void* key = kind == PLAIN ? static_cast<const void*>(vertex->coord) : vertex;
    const auto [known, isNew] =
        vertices_[kind].emplace(key, static_cast<uint32_t>(list.positions.size()));
    if (!isNew) return known->second;
    list.positions.push_back(positionOf(vertex->coord));
    if (kind == PLAIN) return known->second;
    std::vector<float> values;
    // The position takes up the first three values and is skipped below, as positionOf has already
    // stored it. Only the normal or colour behind it goes to the list.
    writers::appendVertex(&values, vertex, kind == NORMALS ? DOT_VERTEX_NORMAL : DOT_VERTEX_COLOUR);
    if (kind == NORMALS) placement_->turnNormal(&values[3]);
    list.values.insert(list.values.end(), values.begin() + 3, values.end());
    return known->second;
  }

  Indices numbersOf(const Vertices& vertices, ListKind kind) {
    Indices numbers;
    numbers.reserve(vertices.size());
    for (const dotVertex* vertex : vertices) numbers.push_back(numberOf(vertex, kind));
    return numbers;
  }

  // Gives the plain vertices the first positions, in the order of their list, so that the file
  // needs only their number. Example: with four positions and the plain list 2, 0, the places
  // become 1, 2, 0, 3 and the plain list becomes 0, 1. This relies on no position being in the
  // plain list twice, which numberOf ensures.
  void putPlainFirst() {
    constexpr uint32_t kOpen = UINT32_MAX;
    Indices places(scene_.positions.size(), kOpen);
    uint32_t next = 0;
    for (const uint32_t position : scene_.lists[PLAIN].positions) places[position] = next++;
    std::vector<std::array<float, 3>> sorted(places.size());
    for (size_t i = 0; i < places.size(); i++) {
      if (places[i] == kOpen) places[i] = next++;
      sorted[places[i]] = scene_.positions[i];
    }
    scene_.positions = std::move(sorted);
    // Triangles and lines refer to entries of these lists and not to positions, so they stay
    // valid.
    for (VertexList& list : scene_.lists) {
      for (uint32_t& position : list.positions) position = places[position];
    }
  }

  // ---- Triangles and lines

  void addTriangles(const dotGroup* group, ListKind list, std::vector<Primitives>* primitives) {
    // The single triangles start with one empty chain to which corners are appended. It is removed
    // below if it stays empty.
    Primitives fans{FANS, {}}, strips{STRIPS, {}}, singles{SINGLE_TRIANGLES, {{}}};
    const auto addSingles = [&](Vertices corners) {
      // A mirrored placement reverses the direction in which corners turn. Swapping two corners of
      // each triangle restores it.
      for (size_t i = 0; placement_->isMirror() && i < corners.size(); i += 3) {
        std::swap(corners[i + 1], corners[i + 2]);
      }
      const Indices numbers = numbersOf(corners, list);
      singles.chains[0].insert(singles.chains[0].end(), numbers.begin(), numbers.end());
    };
    for (const bool isFan : {true, false}) {
      for (const dotStrip* s = isFan ? group->fans : group->strips; s; s = s->next) {
        Vertices vertices = writers::verticesOf(s, isFan);
        // Up to three vertices are at most one triangle and go to the list. Mirrored strips are
        // taken apart, because reversing one with an even number of vertices doesn't turn its
        // triangles: a b c d has c b d, and d c b a has d c b, which turns the same way.
        if (vertices.size() <= 3 || (placement_->isMirror() && !isFan)) {
          addSingles(writers::trianglesOf(s, isFan));
          continue;
        }
        // The centre of a fan stays in front. Reversing the rest makes a b c d into a d c b, so
        // each triangle turns the other way.
        if (placement_->isMirror()) std::reverse(vertices.begin() + 1, vertices.end());
        (isFan ? fans : strips).chains.push_back(numbersOf(vertices, list));
      }
    }
    addSingles(writers::singleTrianglesOf(group));
    if (singles.chains[0].empty()) singles.chains.clear();
    for (Primitives* found : {&fans, &strips, &singles}) {
      if (!found->chains.empty()) primitives->push_back(std::move(*found));
    }
  }

  void addLines(const dotGroup* group, ListKind list, std::vector<Primitives>* primitives) {
    Primitives polylines{POLYLINES, {}}, singles{SINGLE_LINES, {}};
    for (const Vertices& line : writers::linesOf(group)) {
      const Indices numbers = numbersOf(line, list);
      // Lines with two ends share one chain, so three of them give a chain of six indices. Longer
      // ones keep a chain each.
      if (numbers.size() > 2) {
        polylines.chains.push_back(numbers);
      } else {
        if (singles.chains.empty()) singles.chains.emplace_back();
        singles.chains[0].insert(singles.chains[0].end(), numbers.begin(), numbers.end());
      }
    }
    for (Primitives* found : {&polylines, &singles}) {
      if (!found->chains.empty()) primitives->push_back(std::move(*found));
    }
  }

  // Adds the triangles and lines in full detail as meshes, which belong to `layers`. For a face,
  // `edgeLines` are the indices of the polylines around it. `isCurve` is true for a sketched curve.
  // Returns false if there is nothing in full detail.
  bool addMeshes(const dotLodSet* set, const LayerUse& layers, const Indices* edgeLines = nullptr,
                 bool isCurve = false) {
    bool hasGroup = false;
    writers::forEachFullGroup(set, [&](const dotGroup* group) {
      // This is set before any group is skipped, so the result says whether there was a mesh, not
      // whether a part was added.
      hasGroup = true;
      if (!hasTriangles(group) && !group->lines) return;
      // A group that has neither triangles nor an appearance of its own contains the edges of the
      // shape, unless it belongs to a sketched curve.
      const bool isWireframe =
          !isCurve && group->appearance == dotDefaultAppearance && !hasTriangles(group);
      if (isWireframe && !(file_->outputFlags & DVF_OUTPUT_WIREFRAME)) return;
      Part part{MESH};
      part.look.isWireframe = isWireframe;
      if (!isWireframe) {
        // Colours take precedence: vertices with both go to the list of colours, without their
        // normals.
        part.look.list = group->kind & DOT_VERTEX_COLOUR   ? COLOURS
                         : group->kind & DOT_VERTEX_NORMAL ? NORMALS
                                                           : PLAIN;
        const auto known = appearances_.find(group->appearance);
        if (known != appearances_.end()) part.look.appearance = known->second;
        part.look.layers = layers;
      }
      // A group that also has points or texts keeps the tag MESH, even if it has only triangles or
      // only lines.
      if (!group->points && !group->texts) {
        part.tag = !group->lines ? TRIANGLES : hasTriangles(group) ? MESH : LINES;
      }
      if (edgeLines) {
        part.tag = FACE;
        part.edgeLines = *edgeLines;
      }
      addTriangles(group, part.look.list, &part.primitives);
      addLines(group, part.look.list, &part.primitives);
      body_->parts.push_back(std::move(part));
    });
    return hasGroup;
  }

  // ---- Edges

  // Joins the lines of an edge to a single polyline, as far as they are connected. Returns its
  // vertices.
  static Vertices chainOf(const dotGroup* group) {
    const std::vector<Vertices> lines = writers::linesOf(group);
    // The group must have at least one line, which edgeLineOf checks before the call.
    Vertices chain = lines.front();
    const auto meets = [](const dotVertex* a, const dotVertex* b) { return a->coord == b->coord; };
    for (size_t i = 1; i < lines.size(); i++) {
      Vertices line = lines[i];
      if (!meets(line.front(), chain.back()) && !meets(line.back(), chain.front())) {
        std::reverse(line.begin(), line.end());
      }
      if (meets(line.front(), chain.back())) {
        // The shared vertex is already in the chain, so it is left out here and in the branch
        // below.
        chain.insert(chain.end(), line.begin() + 1, line.end());
      } else if (meets(line.back(), chain.front())) {
        chain.insert(chain.begin(), line.begin(), line.end() - 1);
      } else {
        // A line that meets neither end is left out of the chain. Each line is tried once, in the
        // order of the group.
        dpgWarning(1, "Failed to optimize edgeline %s to a single polyline\n",
                   line.size() > 2 ? "polyline" : "line");
      }
    }
    return chain;
  }

  // Returns the index of the polyline for an edge, and adds it if it is new. It has no points if
  // the job's settings don't ask for wireframes.
  uint32_t edgeLineOf(const dglMSCurve* edge) {
    // The number is the position of the edge among all parts with the tag EDGE_LINE. That's why a
    // part is added for each new edge, even one without points. Neighbouring faces that share an
    // edge get the same number.
    const auto [known, isNew] = edgeLines_.emplace(edge, static_cast<uint32_t>(edgeLines_.size()));
    if (!isNew) return known->second;
    Part part{EDGE_LINE};
    if (edge->tessellation && file_->outputFlags & DVF_OUTPUT_WIREFRAME) {
      const dotLod* lod = edge->tessellation->lods;
      const dotGroup* group = lod ? lod->groups : nullptr;
      if (group && !group->next && group->lines && !hasTriangles(group) && !group->points &&
          !group->texts) {
        part.primitives = {{POLYLINES, {numbersOf(chainOf(group), PLAIN)}}};
      } else {
        dpgWarning(1, "Failed to write edgeline for face edge\n");
      }
    }
    body_->parts.push_back(std::move(part));
    return known->second;
  }

  void addFace(const dglFace* face) {
    const LayerUse layers = layersOf(face->attributes);
    if (!isBounded(face)) {
      addMeshes(face->tessellation, layers);
      return;
    }
    Indices edgeLines;
    for (const dglLoop* loop = face->loops; loop; loop = loop->next) {
      for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
        // This adds the parts of new edges before addMeshes adds the face. The binary writer
        // depends on that order, as it derives the width of these indices from the edge lines
        // already written.
        if (edge->edge) edgeLines.push_back(edgeLineOf(edge->edge));
      }
    }
    if (!addMeshes(face->tessellation, layers, &edgeLines)) {
      dpgWarning(1, "Failed to write fmesh for face\n");
    }
  }

  // ---- Bodies

  void addBody(const dvfBody* body) {
    const writers::Placement placement(body);
    // The placement lives only as long as this call, so the pointer must not be used after it.
    placement_ = &placement;
    // The first body has no predecessor, and transform_ isn't set yet. Later bodies share
    // positions and vertices with the one before them if both have the same transform. Clearing
    // affects only the lookup; what is already in the scene stays.
    if (body != shape_->bodies && !std::equal(body->transform, body->transform + 16, transform_)) {
      positions_.clear();  // this body is placed differently
      for (auto& known : vertices_) known.clear();
    }
    std::copy_n(body->transform, 16, transform_);

    const uint32_t flags = body->kind == DVF_BODY_SOLID   ? uint32_t{IS_SOLID | IS_SINGLE_SIDED}
                           : body->kind == DVF_BODY_DATUM ? IS_DATUM
                                                          : NO_FLAGS;
    // Adding a body can move the earlier ones in memory, so body_ is valid only until the next
    // call.
    body_ = &scene_.bodies.emplace_back(Body{flags, layersOf(body->attributes), {}});
    // These meshes get no layers of their own, since the body already carries them.
    addMeshes(body->lodSet, {});
    dvfForEachContainer(body, [&](const dvfContainer* container) {
      for (const dglFace* face = container->faces; face; face = face->next) addFace(face);
      for (const dvfCurveArray* a = container->curveArrays; a; a = a->next) {
        const LayerUse layers = layersOf(a->attributes);
        for (int32_t i = 0; i < a->count; i++) {
          addMeshes(a->curves[i]->tessellation, layers, nullptr, true);
        }
      }
      for (const dglEdgeList* list = container->edgeLists; list; list = list->next) {
        // Edges that already got a number from a face aren't added again.
        for (int32_t i = 0; i < list->count; i++) edgeLineOf(list->curves[i]);
      }
    });
  }

  const dvfFile* const file_;
  const dvfShape* const shape_;
  Scene& scene_;
  std::unordered_map<const dappAppearance*, int32_t> appearances_;
  std::unordered_map<std::string, uint32_t> layers_;
  std::map<Indices, uint32_t> layerGroups_;
  // This map isn't cleared between bodies, because edge lines are numbered through the whole
  // scene.
  std::unordered_map<const dglMSCurve*, uint32_t> edgeLines_;

  // The members below describe the body that is being converted.
  Body* body_ = nullptr;
  const writers::Placement* placement_ = nullptr;
  // Holds the transform of the latest body, copied so that the next one can be compared with it.
  float transform_[16];
  std::unordered_map<const dotCoord*, uint32_t> positions_;
  std::unordered_map<const void*, uint32_t> vertices_[kListKinds];
};

}  // namespace

Scene sceneOf(const dvfFile* file, const dvfShape* shape) {
  Scene scene;
  Collector(file, shape, &scene).collect();
  return scene;
}

// Returns only values that differ from the defaults in records.h, in the order of the flags.
// Without a material the result is empty.
std::vector<MaterialValues> valuesOf(const dappMaterial* material) {
  std::vector<MaterialValues> fields;
  if (!material) return fields;
  const auto add = [&](Flag flag, const float* values, int count) {
    const auto field = std::find_if(std::begin(kMaterialFields), std::end(kMaterialFields),
                                    [&](const auto& f) { return f.flag == flag; });
    fields.push_back({static_cast<size_t>(field - kMaterialFields), {}});
    std::copy_n(values, count, fields.back().values.begin());
  };
  // The comparison is exact, so a colour that is only close to the default is still written.
  const auto is = [](const float colour[3], float grey) {
    return std::count(colour, colour + 3, grey) == 3;
  };
  const bool follows = writers::isPlainColour(*material);
  const bool hasAmbient = !is(material->ambient, kAmbient);
  const bool hasDiffuse = !is(material->diffuse, kDiffuse);
  // If the diffuse colour follows from the ambient one, a single BASE_COLOUR stands for both.
  // Example: ambient 1, 0, 0 with diffuse 0.85, 0, 0 needs no field DIFFUSE.
  if (hasAmbient) add(hasDiffuse && follows ? BASE_COLOUR : AMBIENT, material->ambient, 3);
  if (hasDiffuse && !follows) add(DIFFUSE, material->diffuse, 3);
  if (!is(material->emissive, 0)) add(EMISSIVE, material->emissive, 3);
  // The specular colour and shininess share a field, so a change in one of them writes all four
  // values.
  if (!is(material->specular, kSpecular) || material->shininess != kShininess) {
    const float* s = material->specular;
    const float specularity[] = {s[0], s[1], s[2], material->shininess};
    add(SPECULAR, specularity, 4);
  }
  if (material->opacity != 1) add(OPACITY, &material->opacity, 1);
  return fields;
}

}  // namespace ksg
