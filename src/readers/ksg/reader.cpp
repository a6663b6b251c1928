/*
 * Reads a .ksg file as the shape of a node. dksgShapeRead opens the file, findSection locates the
 * geometry through the index at its beginning, and Reader walks the nested records of that section
 * in memory. Records refer to appearances, layers and vertices by their position in tables, so a
 * table's records must come before those that use them. Damage puts the Input into a lasting bad
 * state that ends all loops, after which dksgShapeRead deletes the partly built shape.
 */
#include "readers/ksg/reader.h"

#include <array>
#include <cmath>

#include "foundation/dpg/convert.h"
#include "foundation/dpg/string_table.h"
#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/ms_curve.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/vertex.h"
#include "readers/content.h"
#include "readers/ksg/input.h"
#include "structure/dapp/appearance.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape.h"
#include "writers/ol/records/packed_normal.h"

namespace ksg {
namespace {

constexpr Parent kSection = {"tessellation section", 11189, "structure section"};
constexpr Parent kAppearances = {"appearance table", 11206};
constexpr Parent kAppearance = {"an appearance", 11207};
// Layer groups use this entry too.
constexpr Parent kLayer = {"an layer", 11207};
constexpr Parent kPool = {"vertex_pool", 11206};
constexpr Parent kVertices = {"vertex_list", 11206};
constexpr Parent kBody = {"body", 11206};
constexpr Parent kWireframe = {"wireframe", 11206};
constexpr Parent kEdgeLine = {"edgeLine", 11206};
constexpr Parent kMeshGroup = {"mesh_group", 11206};

// The position of a vertex in the list is the index that the file uses. width() depends on the
// final size, so it may be asked only when the list is complete.
struct VertexList {
  std::vector<dotVertex*> vertices;
  uint8_t format = DOT_VERTEX_PLAIN;
  int width() const { return widthOf(vertices.size()); }
};

// Handlers return false either for a record that doesn't belong there or for damage; forEachChild
// tells these apart by isGood(). A handler must read its record's data and flags before it goes on
// to the children, because forEachChild first ends the current record and warns about whatever is
// left.
class Reader {
 public:
  // Input keeps a view of `section` and the pointer `path`, so both must outlive the reader.
  Reader(dvfFile* file, dvfShape* shape, std::string_view section, const char* path)
      : file_(file), shape_(shape), octree_(shape->octree), input_(section, path) {}

  bool read() {
    if (!input_.start()) return false;
    const bool good = input_.forEachChild(kSection, [&] {
      switch (input_.tag()) {
        case APPEARANCES:
          return input_.forEachChild(kAppearances, [&] { return readAppearance(); });
        case LAYER:
        case NUMBERED_LAYER:
          return readLayer();
        case LAYER_GROUP:
          return readLayerGroup();
        case POOL:
          return readPool();
        case BODY:
          return readBody();
        default:
          return false;
      }
    });
    dotListReverse(&shape_->bodies);  // new bodies were added at the front
    return good;
  }

 private:
  // ---- Tables

  bool readAppearance() {
    if (input_.tag() != APPEARANCE) return false;
    dappMaterial* material = dappMaterialCreate();
    std::fill_n(material->ambient, 3, kAmbient);
    std::fill_n(material->diffuse, 3, kDiffuse);
    std::fill_n(material->specular, 3, kSpecular);
    std::fill_n(material->emissive, 3, 0.f);
    material->shininess = kShininess;
    // The order of this table is the order of the values in the data. It also decides which value
    // wins, since a later field overwrites what an earlier one has set.
    for (const auto& field : kMaterialFields) {
      if (!input_.has(field.flag)) continue;
      float values[4] = {};
      for (int i = 0; i < field.count; i++) {
        values[i] = input_.single();
        if (!std::isfinite(values[i])) input_.refuse();
      }
      setField(material, field.flag, values);
    }
    // Nothing else owns the material yet, so it has to be deleted here.
    if (!input_.isGood()) {
      dappMaterialDelete(material);
      return false;
    }
    dappFile* table = file_->appearances;
    dappAppearance* appearance = dappAppearanceCreate();
    appearance->material = dappFileKeep(table, material);
    dappAppearanceSetDefaultName(appearance);
    // Exactly one entry for each appearance that is read, because mesh groups select them by
    // position.
    appearances_.push_back(dappFileKeep(table, appearance));
    return input_.expectNoChildren(kAppearance);
  }

  static void setField(dappMaterial* material, Flag flag, const float values[4]) {
    switch (flag) {
      case BASE_COLOUR:
        // A base colour sets two colours: a component of 0.5 gives a diffuse 0.5 * kDiffuse and,
        // through the case below, an ambient 0.5 without the factor.
        for (int i = 0; i < 3; i++) material->diffuse[i] = kDiffuse * values[i];
        [[fallthrough]];
      case AMBIENT:
        std::copy_n(values, 3, material->ambient);
        break;
      case DIFFUSE:
        std::copy_n(values, 3, material->diffuse);
        break;
      case EMISSIVE:
        std::copy_n(values, 3, material->emissive);
        break;
      case SPECULAR:
        std::copy_n(values, 3, material->specular);
        material->shininess = values[3];
        break;
      default:
        // Any flag without a case of its own ends here, so a new field in the table needs a case
        // above.
        material->opacity = values[0];
    }
  }

  bool readLayer() {
    // A numbered layer gets its number as its name: 12 becomes "12". text() returns a view without
    // a closing null, hence the copy.
    const std::string name = input_.tag() == LAYER
                                 ? dpgStringUtf8ToSystem(std::string(input_.text()).c_str())
                                 : std::to_string(input_.varint());
    if (input_.has(HIDDEN)) dvfFileSetSkipName(file_, name.c_str(), false);
    // `layers_` holds bare pointers, and `name` ends with this method, so the shared string is
    // stored instead.
    layers_.push_back(dpgStringShare(name.c_str()));
    return input_.expectNoChildren(kLayer);
  }

  bool readLayerGroup() {
    // The width follows from the number of layers read so far, so a group must come after all
    // layers that are counted in it.
    const int width = widthOf(layers_.size());
    const uint32_t count = input_.varint();
    std::vector<const char*> names;
    // `count` isn't checked beforehand. If it is too large, number() runs out of data and isGood()
    // ends the loop.
    for (uint32_t i = 0; i < count && input_.isGood(); i++) {
      const uint32_t layer = input_.number(width);
      // An index that is too large is left out, but the group is still stored so that later groups
      // keep their numbers.
      if (layer < layers_.size()) names.push_back(layers_[layer]);
    }
    layerGroups_.push_back(std::move(names));
    return input_.expectNoChildren(kLayer);
  }

  // Reads to which layers the current record belongs, and returns their names. The record has the
  // flag `one` if it contains the index of a layer, and `several` if it contains that of a group of
  // layers. Returns an empty list if it has neither, or after a warning if the index is too large.
  std::vector<const char*> readLayerUse(Flag one, Flag several) {
    // Both flags are asked before anything returns, since has() also marks them as known and
    // finish() warns about flags that aren't. If both are set, the number is that of a layer.
    const bool isOne = input_.has(one), areSeveral = input_.has(several);
    if (!isOne && !areSeveral) return {};
    const uint32_t number = input_.varint();
    if (number < (isOne ? layers_.size() : layerGroups_.size())) {
      return isOne ? std::vector{layers_[number]} : layerGroups_[number];
    }
    dpgWarning(1, "Layer index out of range (%d)\n", static_cast<int>(number));
    return {};
  }

  static void addLayers(dpgAttrList* attributes, const std::vector<const char*>& layers) {
    for (const char* layer : layers) dpgAttrListAddValue(attributes, dpgLayerKey, layer);
  }

  // ---- Vertices

  bool readPool() {
    // Positions lie on a grid between two corners, of which the file gives first the three low and
    // then the three high coordinates.
    double low[3], step[3];
    for (double& value : low) value = input_.single();
    for (int i = 0; i < 3; i++) step[i] = (input_.single() - low[i]) / kPoolSteps;
    const uint32_t count = input_.varint();
    // Each position takes three coordinates of 3 bytes. Checking this first keeps a wrong count
    // from allocating a huge table.
    if (!input_.hasRoom(count, 9)) return false;
    // A further pool replaces the positions, while `lists_` goes on growing. This works because
    // the lists hold vertices and not indices of positions.
    positions_.resize(count);
    uint32_t place[3] = {};
    for (auto& position : positions_) {
      for (int i = 0; i < 3; i++) {
        // Stores differences modulo 2^24, so a step back is a large number: from 5, adding
        // 0xFFFFFE gives 0x1000003, of which the mask leaves 3.
        place[i] = (place[i] + input_.number(3)) & 0xFFFFFF;
        position[i] = static_cast<float>(low[i] + place[i] * step[i]);
      }
    }
    if (input_.has(HAS_PLAIN_VERTICES)) {
      // The first `plain` positions form a list without normals or colours. It precedes the lists
      // in the child records and so gets the lower number. The check of isGood() in the loop keeps
      // a refused count from reaching beyond the positions.
      const uint32_t plain = input_.varint();
      if (plain > count) input_.refuse();
      VertexList list;
      for (uint32_t i = 0; i < plain && input_.isGood(); i++) addVertex(&list, i, nullptr, nullptr);
      lists_.push_back(std::move(list));
    }
    return input_.forEachChild(kPool, [&] { return readVertices(); });
  }

  void addVertex(VertexList* list, uint32_t position, const float normal[3],
                 const float colour[4]) {
    // Uses the format of the list, which must therefore be set before its first vertex is added.
    dotVertex* vertex = dotOctreeInsertVertex(octree_, list->format, positions_[position].data(),
                                              normal, colour, nullptr, nullptr);
    if (vertex) {
      list->vertices.push_back(vertex);
    } else {  // the position isn't finite
      input_.refuse();
    }
  }

  bool readVertices() {
    constexpr size_t kMostLists = 8;
    if (input_.tag() != VERTICES) return false;
    if (lists_.size() == kMostLists) {
      dpgError(11180, 1, "Invalid number of vertex lists, maximum allowed is %d\n",
               static_cast<int>(kMostLists));
      // The error above is already reported; refuse() would report a second one.
      input_.refuseReported();
      return false;
    }
    const bool hasNormals = input_.has(HAS_NORMALS), hasColours = input_.has(HAS_COLOURS);
    const uint32_t count = input_.varint();
    // When the count itself couldn't be read, it is 0 as well, but then the error has been
    // reported.
    if (count == 0 && input_.isGood()) {
      dpgError(11180, 1, "Invalid number of vertices given at point %d (%d)\n", input_.point(), 0);
      input_.refuseReported();
    }
    const int width = widthOf(positions_.size());
    Run run(width);
    const auto positions = input_.indices(&run, count, width, 0, positions_.size());
    std::vector<std::array<float, 3>> normals;
    // All normals come before the first colour. If there is no room for them, `normals` stays
    // empty, and only the check of isGood() in the loop below prevents access to it.
    if (hasNormals && input_.hasRoom(positions.size(), 4)) {
      uint32_t packed = 0;
      for (size_t i = 0; i < positions.size(); i++) {
        // Each number holds the bits that differ from the previous normal: 0x12 and then 0x03 give
        // 0x12 and 0x11, and a repeated normal is stored as 0.
        normals.push_back(ol::unpackedNormal(packed ^= input_.number(4)));
      }
    }
    VertexList list;  // a vertex has either a normal or a colour
    // With both flags the colour decides the format. The normals still had to be read, since the
    // colours lie behind them.
    list.format = hasColours   ? DOT_VERTEX_COLOUR
                  : hasNormals ? DOT_VERTEX_NORMAL
                               : DOT_VERTEX_PLAIN;
    for (size_t i = 0; i < positions.size() && input_.isGood(); i++) {
      float colour[4] = {};
      for (int j = 0; hasColours && j < 4; j++) {
        // Maps 0 to 0xFFFF onto 0 to 1; 0x3333 becomes 0.2.
        colour[j] = static_cast<float>(input_.number(2)) / 0xFFFF;
      }
      addVertex(&list, positions[i], hasNormals ? normals[i].data() : nullptr, colour);
    }
    lists_.push_back(std::move(list));
    return input_.expectNoChildren(kVertices);
  }

  // Selects the vertex list to which the indices of the next triangles and lines refer.
  void useList(uint32_t number) {
    // Stands in when there is no such list, so `list_` is never null after this call. Number 0 is
    // accepted without any lists because it is the default of records that name none.
    static const VertexList kNone;
    if (number >= lists_.size() && !(number == 0 && lists_.empty())) input_.refuse();
    list_ = number < lists_.size() ? &lists_[number] : &kNone;
    base_ = 0;
    width_ = list_->width();
  }

  void readWindow(Flag base, Flag width) {
    // Needs the list that useList() has selected, since the base is as wide as an index into the
    // whole list. The indices themselves may be narrower: with a base of 600, a stored index of 5
    // means vertex 605.
    base_ = input_.has(base) ? input_.number(list_->width()) : 0;
    width_ = input_.has(width) ? input_.width() : list_->width();
  }

  std::vector<dotVertex*> readChain(Run* run, uint64_t count) {
    std::vector<dotVertex*> chain;
    // The result has either all `count` vertices or, after damage, none. `run` carries on from one
    // call to the next.
    for (const uint32_t i : input_.indices(run, count, width_, base_, list_->vertices.size())) {
      chain.push_back(list_->vertices[i]);
    }
    return chain;
  }

  // ---- Bodies

  bool readBody() {
    // The answer isn't needed, but asking marks the flag as known; otherwise finish() would warn
    // about it.
    input_.has(IS_SOLID);
    dvfBody* body = dvfBodyCreate();
    body->kind = input_.has(IS_DATUM)          ? DVF_BODY_DATUM
                 : input_.has(IS_SINGLE_SIDED) ? DVF_BODY_SOLID
                                               : DVF_BODY_OTHER;
    addLayers(&body->attributes, readLayerUse(BODY_LAYER, BODY_LAYER_GROUP));
    // The body is attached before its children are read, so that the shape already has it if they
    // turn out to be damaged.
    dvfShapeAddBody(shape_, body);
    container_ = dvfBodyLodGetContainer(dvfBodyGetLod(body, 0), 0);
    return input_.forEachChild(kBody, [&] {
      switch (input_.tag()) {
        case WIREFRAME:
          return readWireframe(body);
        case EDGE_LINE:
          return readEdgeLine();
        case MESH_GROUP:
          return readMeshGroup();
        default:
          return false;
      }
    });
  }

  bool readWireframe(dvfBody* body) {
    useList(input_.has(LINE_LIST) ? input_.varint() : 0);
    readWindow(LINE_BASE, LINE_WIDTH);
    // groupOf() takes the vertex format from `list_`, so this has to follow useList().
    group_ = groupOf(dvfBodyGetLodSet(shape_, body), dotDefaultAppearance);
    return readGroup(kWireframe, WIREFRAME);
  }

  bool readEdgeLine() {
    const VertexList* list = list_;  // the list of the enclosing mesh group
    useList(input_.has(LINE_LIST) ? input_.varint() : 0);
    readWindow(LINE_BASE, LINE_WIDTH);
    dglMSCurve* edge = dglMSCurveCreate(nullptr);
    dglEdgeListAdd(dvfContainerGetEdgeList(container_), edge);
    // Counts records without points too, and goes on across bodies: faces refer to edges by this
    // number, and it sets the width of those references.
    edgeLineCount_++;
    if (input_.has(LINE_POINTS)) {
      Run run(width_);
      const auto points = readChain(&run, input_.varint());
      // Fewer than two points make no line; the edge then remains without a tessellation.
      if (points.size() > 1) {
        edge->tessellation = newSet();
        dotGroupAddPolyline(octree_, groupOf(edge->tessellation, dotDefaultAppearance),
                            static_cast<int32_t>(points.size()), points.data());
      }
    }
    // Only the list is put back. The next mesh sets `base_` and `width_` itself in readWindow().
    list_ = list;
    return input_.expectNoChildren(kEdgeLine);
  }

  // ---- Meshes

  dotLodSet* newSet() {
    dotLodSet* set = dotLodSetCreate();
    dotOctreeAddLodSet(octree_, set);
    return set;
  }

  dotGroup* groupOf(dotLodSet* set, dappAppearance* appearance) {
    return dotLodGetGroup(dotLodSetFindOrAddLod(set, 0, kLodNoFarLimit, nullptr), appearance,
                          list_->format);
  }

  bool readMeshGroup() {
    useList(input_.has(GROUP_LIST) ? input_.varint() : 0);
    dappAppearance* appearance = nullptr;
    if (input_.has(GROUP_APPEARANCE)) {
      const uint32_t number = input_.varint();
      if (number < appearances_.size()) {
        appearance = appearances_[number];
      } else {
        // Not treated as damage: the meshes of this group are read without an appearance.
        dpgWarning(1, "Appearance index out of range in mesh_group (%d,%d)\n",
                   static_cast<int>(number), static_cast<int>(appearances_.size()));
      }
    }
    const auto layers = readLayerUse(GROUP_LAYER, GROUP_LAYER_GROUP);
    return input_.forEachChild(kMeshGroup, [&] {
      if (input_.tag() == EDGE_LINE) return readEdgeLine();
      // Relies on the tags of all kinds of mesh lying between MESH and FACE.
      if (input_.tag() < MESH || input_.tag() > FACE) return false;
      return readMesh(appearance, layers);
    });
  }

  bool readMesh(dappAppearance* appearance, const std::vector<const char*>& layers) {
    // Remembered here because input_.tag() changes with each child record.
    const uint16_t tag = input_.tag();
    readWindow(MESH_BASE, MESH_WIDTH);
    // A face also lists the edges around it. Skip that list, since `container_`, to which the face
    // is added, already has all edges.
    if (tag == FACE && input_.has(FACE_EDGE_LINES)) {
      const int width = widthOf(edgeLineCount_);
      Run run(width);
      // The result is dropped, but the list must be read: it would otherwise count as extra
      // information, and its indices are checked on the way.
      input_.indices(&run, input_.varint(), width, 0, edgeLineCount_);
    }
    dglFace* face = dglFaceCreate();
    face->appearance = appearance;
    addLayers(&face->attributes, layers);
    dvfContainerAddFace(container_, face);
    // Has to come before groupOf(), which is given the set through face->tessellation.
    dglFaceSetTessellation(face, newSet());
    group_ = groupOf(face->tessellation, appearance);
    return readGroup(kMeshGroup, tag);
  }

  // Reads the triangles and lines within the current record. `mesh` is the tag of this record, such
  // as FACE or WIREFRAME. New strips, fans and polylines are added at the front of their lists, so
  // the lists are reversed at the end to get the order of the file. Returns false when the file is
  // damaged.
  bool readGroup(const Parent& parent, uint16_t mesh) {
    const bool good = input_.forEachChild(parent, [&] { return readPrimitives(mesh); });
    for (dotStrip** list : {&group_->strips, &group_->fans}) dotListReverse(list);
    dotListReverse(&group_->polylines);
    return good;
  }

  bool readPrimitives(uint16_t mesh) {
    const uint16_t tag = input_.tag();
    if (tag < FANS || tag > SINGLE_LINES) return false;
    // Depends on the order of the tags, in which those of triangles come before POLYLINES.
    const bool isLine = tag >= POLYLINES;
    // Primitives of the wrong kind only cause a warning and are added all the same.
    if (!isLine && (mesh == WIREFRAME || mesh == LINES)) {
      dpgWarning(1, "Got triangles in %s\n", mesh == LINES ? "an lmesh" : "a wireframe");
    } else if (isLine && (mesh == TRIANGLES || mesh == FACE)) {
      dpgWarning(1, "Got lines in an %cmesh\n", mesh == FACE ? 'f' : 't');
    }
    // One run serves the whole record, so the first index of a strip is stored relative to the end
    // of the strip before it. Starting a new run for each would give wrong indices.
    Run run(width_);
    const uint32_t count = input_.varint();
    if (tag == SINGLE_TRIANGLES || tag == SINGLE_LINES) {
      const size_t size = isLine ? 2 : 3;
      // Multiplied in 64 bits, because 0x55555556 triangles would wrap to 2 indices in 32 bits and
      // pass the check of the size.
      const auto v = readChain(&run, uint64_t{count} * size);
      // Going backwards restores the order of the file: of six indices, 3 to 5 are added first and
      // 0 to 2 then go in front. readGroup() doesn't reverse these lists.
      for (size_t i = v.size(); i >= size;) {  // new primitives are added at the front
        i -= size;
        if (isLine) {
          dotGroupAddLine(octree_, group_, v[i], v[i + 1]);
        } else {
          dotGroupAddTriangle(octree_, group_, v[i], v[i + 1], v[i + 2]);
        }
      }
      return true;
    }
    const auto add = tag == FANS ? dotGroupAddTrifan : dotGroupAddTristrip;
    for (uint32_t i = 0; i < count && input_.isGood(); i++) {
      const uint64_t pieces = input_.varint();
      if (pieces == 0) continue;
      // A strip or fan of 3 triangles has 5 vertices, and a polyline of 2 lines has 3.
      const auto chain = readChain(&run, pieces + (isLine ? 1 : 2));
      const auto size = static_cast<int32_t>(chain.size());
      // At least two vertices were asked for, so an empty chain means that the input was refused.
      if (size == 0) return false;
      if (isLine) {
        dotGroupAddPolyline(octree_, group_, size, chain.data());
      } else {
        add(octree_, group_, size, chain.data());
      }
    }
    return true;
  }

  dvfFile* const file_;
  dvfShape* const shape_;
  dotOctree* const octree_;
  Input input_;
  std::vector<dappAppearance*> appearances_;
  std::vector<const char*> layers_;
  std::vector<std::vector<const char*>> layerGroups_;
  std::vector<std::array<float, 3>> positions_;
  std::vector<VertexList> lists_;
  size_t edgeLineCount_ = 0;

  // The members below describe the body and mesh that are being read.
  dvfContainer* container_ = nullptr;
  // Points into `lists_`, whose elements may move when it grows. Wireframes, edge lines and mesh
  // groups therefore select their list anew.
  const VertexList* list_ = nullptr;
  uint32_t base_ = 0;
  int width_ = 1;
  dotGroup* group_ = nullptr;
};

// ---- The file's head

uint32_t numberAt(const std::string& bytes, size_t at, size_t width) {
  // The lowest byte comes first: 0x34 0x12 is 0x1234. The caller must make sure that `at + width`
  // lies within `bytes`.
  uint32_t number = 0;
  for (size_t i = 0; i < width; i++)
    number |= uint32_t{static_cast<uint8_t>(bytes[at + i])} << 8 * i;
  return number;
}

// Returns the position in the file at which the section with the geometry begins, or -1 after
// reporting an error. `bytes` is the beginning of the file; `path` is its name for messages.
int64_t findSection(const char* path, const std::string& bytes) {
  constexpr size_t kMagic8 = 8, kStart = 10, kCount = 14, kIndex = 18;
  const std::string magic = bytes.substr(0, kStart);
  if (!magic.starts_with(std::string_view(kMagic, kMagic8))) {
    return dpgError(11190, 1, "File [%s] not recognised as a KSG file\n", path);
  }
  // The first 8 characters are equal here, so the comparison is decided by the two behind them.
  if (magic > kMagic) {
    dpgWarning(1, "Minor version of KSG file [%s] is greater - read may be incomplete\n", path);
  }
  const auto fail = [&] {
    return dpgError(11176, 1, "Failed to read index of KSG file [%s]\n", path);
  };
  if (bytes.size() < kIndex) return fail();
  // The file gives only the start of the first section. The others follow without gaps, so each
  // start is the sum of the sizes before it: from 100, sizes 40 and 60 give 100 and 140.
  int64_t offset = numberAt(bytes, kStart, 4), found = -1;
  const uint32_t count = numberAt(bytes, kCount, 2);
  size_t at = kIndex;
  for (uint32_t i = 0; i < count; i++) {
    // The index has for each section: its type, a byte that isn't needed here, a text with its
    // length before it, and the size of the section.
    size_t length = 0;
    size_t next = at + 2;
    // At most four bytes of 7 bits each are taken, so the length stays below 2^28 and `next` can't
    // overflow.
    for (int shift = 0; next < bytes.size() && shift < 28; shift += 7) {
      length |= size_t{static_cast<uint8_t>(bytes[next])} % 0x80 << shift;
      if (!(bytes[next++] & 0x80)) break;
    }
    next += length;
    // Covers the whole entry, including its first byte, before anything else in it is used.
    if (next + 4 > bytes.size()) return fail();
    const uint8_t type = static_cast<uint8_t>(bytes[at]);
    if (type != kSectionType) {
      dpgWarning(1, "Unknown KSG internal section %u type %d - skipping\n", i, type);
    } else if (found < 0) {
      found = offset;
    } else {
      // Reported, but reading goes on with the first such section.
      dpgError(1, 1, "KSG file [%s] has more than one tessellation section\n", path);
    }
    offset += numberAt(bytes, next, 4);
    at = next + 4;
  }
  if (found >= 0) return found;
  return dpgError(11191, 1,
                  "Failed to locate an internal tessellation section within the KSG file\n");
}

bool readSection(dvfFile* file, dvfAssembly* node, const char* path, dfuFile* stream) {
  // The beginning of the file, with the index of its sections. This size is enough even if the
  // index contains texts.
  std::string head(std::min<int64_t>(dfuFileSize(stream), 4096), '\0');
  dfuFileRead(stream, static_cast<int64_t>(head.size()), 1, head.data());
  const int64_t offset = findSection(path, head);
  if (offset < 0) return false;
  std::string section;
  // Loads everything up to the end of the file, including any sections that follow; the END record
  // tells the reader where its own section stops.
  if (dfuFileReadReopen(stream, 0, offset, 0) != 0 || !readRest(stream, &section)) {
    dpgError(1, 1, "Failed to open structure section %d at offset %d\n", 0,
             static_cast<int>(offset));
    return false;
  }
  // The shape is created only now, so after an earlier failure the node still has none, which
  // dksgShapeRead checks.
  return Reader(file, dvfAssemblyCreateShape(node), section, path).read();
}

}  // namespace
}  // namespace ksg

int dksgShapeRead(dvfFile* file, dvfAssembly* node, const char* path) {
  if (node->shape) return dpgError(1, 1, "dksgShapeRead: Assembly must not have a shape\n");
  dfuFile* stream = openShapeFile(file, path);
  if (!stream) return dpgError(11137, 1, "Failed to open binary KSG file [%s]\n", path);
  const bool good = ksg::readSection(file, node, path, stream);
  dfuFileClose(stream);
  if (good) return 0;
  if (node->shape) {  // the messages so far don't name the file
    // Repeats the last code, so that the caller still finds the cause there and not a general
    // number.
    dpgError(dpgErrorGetLastCode(), 1, "KSG file [%s] can't be read\n", path);
  }
  dvfAssemblyDeleteShape(node);
  return -1;
}
