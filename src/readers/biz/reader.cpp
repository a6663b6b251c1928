/*
 * Reads a geometry or material file into the shape of an assembly. dbgfShapeRead loads the file
 * and creates the shape, and readMain goes through the main blocks: the header fills in Source,
 * objects go to GeometryReader, and textures and materials to MaterialReader. Within an object,
 * the calls follow the nesting of blocks from level to group to mesh or vertex list, and end in
 * dotGroupAdd calls. The innermost place that finds an error reports it, and the failure then
 * travels up until dbgfShapeRead deletes the shape again.
 */
#include "readers/biz/reader.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "foundation/dpg/error.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/vertex.h"
#include "readers/biz/blocks.h"
#include "readers/biz/materials.h"
#include "readers/content.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_add.h"
#include "writers/viz2/blocks.h"

namespace biz {
namespace {

using Vertices = std::vector<dotVertex*>;

constexpr Section kMain = {"main", 11056, 11060, 11061};
constexpr Section kHeader = {"header", 11052, 11053, 11054};
constexpr Section kObject = {"object", 11045, 11046, 11047};
constexpr Section kLevel = {"lod", 11040, 11041, 11042};
constexpr Section kGroup = {"geogroup", 11037, 11038, 11039};
constexpr Section kLine = {"Line", 11037, 11017, 11018};
constexpr Section kPoints = {"Point-List", 11037, 11019, 11020};
// readGroup compares the address of this section to tell polygons from lines and points.
constexpr Section kPolygon = {"geogroup", 11007, 11038, 11008};
constexpr Section kMesh = {"connection list", 11011, 11012, 11013};

// Blocks that this system doesn't write, but that occur in files of other programs.
enum OtherToken : uint16_t {
  POLYGON = 0x43,
  TRIANGLE_STRIP = 0x44,
  POLYSTRIP = 0x45,
  SPHERE_SHAPE = 0x48,
  TEXT_SHAPE = 0x4B,
  POLYGONS = 0x4D,  // a byte with the number of corners of each, then indices
  PRECISION = 0x2006,
  // The blocks below are skipped, since a shape doesn't need their contents.
  OF_ANYTHING = 0x2037,
  OF_LINE = 0x2042,
  OF_LEVEL = 0x2048,
  OF_POINTS = 0x2049,
};

// The distance from viz2::VERTICES is a set of flags. Values with flags that don't exist are
// accepted too, so that readVertices can report them with its own message.
bool isVertexList(uint16_t token) { return token >= viz2::VERTICES && token <= 0xFF; }

// Entries that describe the surface of what follows. readSurface ignores them except for the front
// material.
bool isSurfaceEntry(uint16_t token) {
  return token == viz2::NAME || (token >= 0x2030 && token <= 0x2039);
}

class GeometryReader {
 public:
  // The node must have its shape already. `source` is kept by reference and must outlive the
  // reader.
  GeometryReader(dvfFile* file, dvfAssembly* node, const Source& source)
      : file_(file), shape_(node->shape), source_(source) {
    levels_ = dvfBodyGetLodSet(shape_, dvfAssemblyGetCurrentBody(file, node));
  }

  // Reads an object, which consists of levels of detail, or only of groups of triangles if it has a
  // single level. Returns false after reporting an error.
  bool readObject(std::string_view content) {
    // Applies to the levels and groups that come after the entry that sets it. They get the
    // pointer by value, so a change inside a group ends with the group.
    dappAppearance* surface = nullptr;
    uint16_t kind = 0;
    return forEachBlock(source_, kObject, content, [&](uint16_t token, std::string_view inner) {
      if (isSurfaceEntry(token)) return readSurface(token, inner, &surface);
      if (token != viz2::LEVEL && token != viz2::GEO_GROUP) return UNEXPECTED;
      // The first level or group decides, as `kind` is 0 before it. A group after a level gives
      // error 11044, a level after a group 11043.
      if (kind && kind != token) {
        dpgError(token == viz2::LEVEL ? 11043 : 11044, 1,
                 "%s Format error, geogroup found outside LOD\n", source_.path);
        return FAILED;
      }
      kind = token;
      if (token == viz2::LEVEL) return readLevel(inner, surface) ? DONE : FAILED;
      // The empty braces give the default level: visible from 0 to any distance, without a centre.
      return readGroup(inner, surface, {}) ? DONE : FAILED;
    });
  }

 private:
  struct Level {
    float nearDist = 0;
    float farDist = kLodNoFarLimit;
    std::optional<std::vector<float>> centre;
  };

  Step readSurface(uint16_t token, std::string_view content, dappAppearance** appearance) {
    if (token != viz2::FRONT_MATERIAL || content.empty()) return DONE;
    // The first byte tells how the material is given, and a name starts at the second. A material
    // given in another way resets the surface to none, rather than leaving the previous one in
    // force.
    const bool isNamed = content[0] == viz2::MATERIAL_BY_NAME;
    *appearance = isNamed ? findAppearance(file_->appearances, textIn(content.substr(1))) : nullptr;
    return DONE;
  }

  // Distances and centre apply to the groups behind them in the block, because each group is put
  // into its level as soon as it is read.
  bool readLevel(std::string_view content, dappAppearance* surface) {
    Level level;
    return forEachBlock(source_, kLevel, content, [&](uint16_t token, std::string_view inner) {
      const std::vector<float> numbers = numbersIn<float>(inner);
      switch (token) {
        case viz2::DISTANCE:
          if (numbers.size() < 2) return UNEXPECTED;
          level.nearDist = numbers[0];
          level.farDist = numbers[1];
          return DONE;
        case viz2::CENTRE:
          if (numbers.size() < 3) return UNEXPECTED;
          level.centre = numbers;
          return DONE;
        case viz2::GEO_GROUP:
          return readGroup(inner, surface, level) ? DONE : FAILED;
        case viz2::NAME:
        case OF_ANYTHING:
        case OF_LEVEL:
          return DONE;
        default:
          return UNEXPECTED;
      }
    });
  }

  bool readGroup(std::string_view content, dappAppearance* surface, const Level& level) {
    // Adds one list of vertices. It must run after readVertices, which sets the format by which
    // groupOf chooses the group. The group is looked up for each list, as the next one may have
    // another format.
    const auto add = [&](uint16_t token, const Vertices& v) {
      dotGroup* group = groupOf(level, surface);
      const auto count = static_cast<int32_t>(v.size());
      if (token == TRIANGLE_STRIP) {
        dotGroupAddTristrip(shape_->octree, group, count, v.data());
      } else if (token == viz2::LINE) {
        dotGroupAddPolyline(shape_->octree, group, count, v.data());
      } else if (token == viz2::POINTS) {
        for (dotVertex* vertex : v) dotGroupAddPoint(shape_->octree, group, vertex);
      } else {
        // POLYGON and POLYSTRIP come here: their corners become triangles around the first one.
        dotGroupAddTrifan(shape_->octree, group, count, v.data());
      }
    };
    return forEachBlock(source_, kGroup, content, [&](uint16_t token, std::string_view inner) {
      if (isSurfaceEntry(token)) return readSurface(token, inner, &surface);
      const Section* section = &kPolygon;
      switch (token) {
        case viz2::MESH:
          return readMesh(inner, level, surface) ? DONE : FAILED;
        // These shapes are passed over without an error and add nothing.
        case SPHERE_SHAPE:
        case TEXT_SHAPE:
          return DONE;
        case POLYGON:
        case TRIANGLE_STRIP:
        case POLYSTRIP:
          break;
        case viz2::LINE:
          section = &kLine;
          break;
        case viz2::POINTS:
          section = &kPoints;
          break;
        default:
          return UNEXPECTED;
      }
      // Counts the vertex lists in this block. A polygon or strip must have exactly one, while
      // lines and points may have several or none, and each list of a line block becomes a
      // polyline of its own.
      int lists = 0;
      const auto read = [&](uint16_t list, std::string_view values) {
        if (section == &kPolygon) {
          // Tested first, so whatever follows the list of a polygon is a length error, even if it
          // is no vertex list.
          if (lists > 0) return failLength(token);
          if (!isVertexList(list)) return failMissingList();
        }
        if (list == OF_LINE || list == OF_POINTS) return DONE;
        if (!isVertexList(list)) return UNEXPECTED;
        lists++;
        Vertices vertices;
        if (!readVertices(list, values, &vertices)) return FAILED;
        add(token, vertices);
        return DONE;
      };
      if (!forEachBlock(source_, *section, inner, read)) return FAILED;
      // An empty polygon block never calls `read`, so the missing list shows up just here.
      return section == &kPolygon && lists == 0 ? failMissingList() : DONE;
    });
  }

  // Reports that the length of a block doesn't fit its contents. Returns FAILED.
  Step failLength(uint16_t token) const {
    // Has an entry for each token with which readGroup and readMesh call this method. A token
    // without an entry would fail without a message.
    constexpr struct {
      uint16_t token;
      int32_t error;
      const char* name;
    } kNames[] = {{POLYGON, 11034, "POLYGON"},
                  {TRIANGLE_STRIP, 11035, "TRISTRIP"},
                  {POLYSTRIP, 11036, "POLYSTRIP"},
                  {viz2::TRIANGLES, 11009, "PMESH connection-list"},
                  {POLYGONS, 11009, "PMESH connection-list"},
                  {viz2::STRIP, 11010, "PMESH strip-list"}};
    for (const auto& entry : kNames) {
      if (entry.token != token) continue;
      dpgError(entry.error, 1, "%s %s block length error\n", source_.path, entry.name);
    }
    return FAILED;
  }

  Step failMissingList() const {
    dpgError(11007, 1, "%s Format error, Vertex list expected\n", source_.path);
    return FAILED;
  }

  // Finds or creates the group for this level, appearance and the format of the vertices read
  // last. Call it after readVertices for the same list, or the group gets the format of an earlier
  // one.
  dotGroup* groupOf(const Level& level, dappAppearance* appearance) {
    dotLod* lod = dotLodSetFindOrAddLod(levels_, level.nearDist, level.farDist,
                                        level.centre ? level.centre->data() : nullptr);
    return dotLodGetGroup(lod, appearance, format_);
  }

  // Reads a list of vertices. Their positions need no conversion. A vertex gets its normal or its
  // colour, but not both. Returns false after reporting an error.
  bool readVertices(uint16_t token, std::string_view content, Vertices* vertices) {
    const int flags = token - viz2::VERTICES;
    if (flags & ~(viz2::NORMAL | viz2::COLOUR | viz2::UV)) {
      dpgError(11006, 1, "Vertex list tag is not valid in file [%s]\n", source_.path);
      return false;
    }
    // Where each part starts, counted in numbers: three for the position, then three for a normal,
    // four for a colour and two for texture coordinates, as far as the flags name them. With
    // normal and texture coordinates, `uv` is 6 and `size` is 8; with all parts they are 10 and
    // 12.
    const size_t normal = 3, colour = normal + (flags & viz2::NORMAL ? 3 : 0);
    const size_t uv = colour + (flags & viz2::COLOUR ? 4 : 0);
    const size_t size = uv + (flags & viz2::UV ? 2 : 0);
    // If both flags are set the normal wins, and the numbers of the colour are just stepped over.
    format_ = (flags & viz2::NORMAL   ? DOT_VERTEX_NORMAL
               : flags & viz2::COLOUR ? DOT_VERTEX_COLOUR
                                      : DOT_VERTEX_PLAIN) |
              (flags & viz2::UV ? DOT_VERTEX_UV : 0);
    const std::vector<float> numbers = numbersIn<float>(content);
    // Numbers at the end that don't fill a vertex are ignored: 20 numbers with a size of 8 give
    // two vertices.
    for (size_t at = 0; at + size <= numbers.size(); at += size) {
      const float* v = &numbers[at];
      const auto isFinite = [](float number) { return std::isfinite(number); };
      // Infinite numbers and NaN are kept out of the octree. The pointer of a part that the file
      // lacks points to other numbers, so `format_` has to tell which parts are there.
      dotVertex* vertex = std::all_of(v, v + size, isFinite)
                              ? dotOctreeInsertVertex(shape_->octree, format_, v, v + normal,
                                                      v + colour, v + uv, nullptr)
                              : nullptr;
      if (!vertex) {
        dpgError(11008, 1, "%s Corruption error on Vertex list\n", source_.path);
        return false;
      }
      vertices->push_back(vertex);
    }
    return true;
  }

  // Returns the vertices with the given indices. When an index is too large, prints a warning and
  // returns an empty list.
  Vertices pick(const Vertices& vertices, const std::vector<uint32_t>& indices) const {
    Vertices picked;
    for (const uint32_t index : indices) {
      if (index >= vertices.size()) {
        dpgWarning(1, "%s names vertex %u of %zu\n", source_.path, index, vertices.size());
        // One bad index gives up the whole list, since leaving out a single vertex would shift the
        // corners of all later triangles. The caller then adds no triangles from this list, and
        // the file is still read to its end.
        return {};
      }
      picked.push_back(vertices[index]);
    }
    return picked;
  }

  bool readMesh(std::string_view content, const Level& level, dappAppearance* surface) {
    Vertices vertices;
    dotGroup* group = nullptr;
    return forEachBlock(source_, kMesh, content, [&](uint16_t token, std::string_view inner) {
      // `group` also records whether the vertices have been read. The first block must be the
      // vertex list, as the later ones are indices into it, and a second vertex list is
      // unexpected.
      if (!group) {
        if (!isVertexList(token)) return failMissingList();
        if (!readVertices(token, inner, &vertices)) return FAILED;
        group = groupOf(level, surface);
        return DONE;
      }
      if (token != viz2::TRIANGLES && token != POLYGONS && token != viz2::STRIP) return UNEXPECTED;
      // `corners` is the number of corners of each polygon. `step` says how many indices of
      // vertices belong together: three for a triangle, `corners` for a polygon, and one for a
      // strip, which can have any length. The number of indices must be a multiple of `step`.
      size_t corners = 3, step = 3;
      if (token != viz2::TRIANGLES) {
        if (inner.empty()) return failLength(token);
        // Polygons and strips start with a byte before their indices. For a strip its value has no
        // effect, but it must be taken off, or the indices would be read one byte too early.
        corners = static_cast<uint8_t>(inner[0]);
        step = token == POLYGONS ? corners : 1;
        inner.remove_prefix(1);
      }
      // The test for 0 comes first, since a polygon block can claim 0 corners and the remainder
      // would then divide by zero. With 4 corners a polygon takes 16 bytes, so 32 bytes are two
      // polygons and 40 are an error.
      if (step == 0 || inner.size() % (step * sizeof(uint32_t)) != 0) return failLength(token);
      const Vertices picked = pick(vertices, numbersIn<uint32_t>(inner));
      if (token == viz2::STRIP) {
        dotGroupAddTristrip(shape_->octree, group, static_cast<int32_t>(picked.size()),
                            picked.data());
      } else {
        addPolygons(group, picked, corners);
      }
      return DONE;
    });
  }

  void addPolygons(dotGroup* group, const Vertices& v, size_t corners) {
    // Polygons with one or two corners pass the length check in readMesh, but have no area and add
    // nothing.
    if (corners < 3) return;
    for (size_t first = 0; first + corners <= v.size(); first += corners) {
      for (size_t i = first; i + 3 <= first + corners; i++) {
        dotGroupAddTriangle(shape_->octree, group, v[i], v[i + 1], v[i + 2]);
      }
    }
  }

  dvfFile* const file_;
  dvfShape* const shape_;
  const Source& source_;
  dotLodSet* levels_;
  uint8_t format_ = 0;  // of the vertices read last
};

// Writes to the Source that the other readers hold by reference, so version and file type take
// effect from the next block on.
bool readHeader(Source* source, std::string_view content) {
  return forEachBlock(*source, kHeader, content, [&](uint16_t token, std::string_view inner) {
    const auto byte = [&](size_t at) {
      // A missing byte counts as 0, so a short block needs no check of its own.
      return at < inner.size() ? static_cast<uint8_t>(inner[at]) : uint8_t{0};
    };
    if (token == viz2::VERSION) {
      // The high byte comes first here, unlike in the lengths of blocks: the bytes 2 and 8 give
      // 0x208.
      source->version = static_cast<uint16_t>(byte(0) << 8 | byte(1));
    } else if (token == viz2::FILE_TYPE) {
      if (byte(0) > viz2::TYPE_MATERIALS) {
        dpgError(11058, 1, "%s unknown file type (%x) error\n", source->path, byte(0));
        return FAILED;
      }
      source->isMaterials = byte(0) == viz2::TYPE_MATERIALS;
    } else if (token == PRECISION && byte(0)) {
      dpgError(11051, 1, "Cannot read double precision bgf files\n");
      return FAILED;
    } else if (token != 0 && token != 4 && token < 0x2000) {
      return UNEXPECTED;
    }
    return DONE;
  });
}

bool readMain(dvfFile* file, dvfAssembly* node, const char* path, std::string_view content) {
  // `start` is taken before the magic text is removed, so that positions in messages count from
  // the beginning of the file.
  Source source{.path = path, .start = content.data()};
  // The caller has checked that the content starts with this text, so it is long enough.
  content.remove_prefix(strlen(viz2::kMagic));
  GeometryReader geometry(file, node, source);
  MaterialReader materials(source);
  // Before this version, textures and materials could stand in the geometry file itself, so their
  // blocks go on to MaterialReader. From 0x205 on they are unexpected there: a texture is read in
  // a 0x204 geometry file but refused in a 0x205 one.
  constexpr uint16_t kFirstWithMaterialFiles = 0x205;
  bool hasEnded = false;
  const bool good =
      forEachBlock(source, kMain, content, [&](uint16_t token, std::string_view inner) {
        // The end block must be the last, so any block that gets here after it is an error.
        if (hasEnded) {
          dpgError(11055, 1, "%s done tag not at end of file\n", path);
          return FAILED;
        }
        if (token == viz2::HEADER) return readHeader(&source, inner) ? DONE : FAILED;
        if (token == viz2::END) {
          hasEnded = true;
          return DONE;
        }
        if (!source.isMaterials) {
          if (token == viz2::OBJECT) return geometry.readObject(inner) ? DONE : FAILED;
          if (token == viz2::BOUNDARY) return DONE;
          if (source.version >= kFirstWithMaterialFiles) return UNEXPECTED;
        }
        return materials.read(token, inner);
      });
  // Reported just when all blocks were good, since otherwise an error has been printed already.
  if (good && !hasEnded) dpgError(11059, 1, "%s Format error, unexpected end of file.\n", path);
  return good && hasEnded;
}

}  // namespace
}  // namespace biz

int dbgfShapeRead(dvfFile* file, dvfAssembly* node, const char* path) {
  if (node->shape) return dpgError(11062, 1, "dbgfShapeRead: Assembly must not have a shape\n");
  // The readers work on views into this text, so it has to live until readMain returns.
  std::string content;
  if (!readContent(file, path, &content)) {
    return dpgError(11063, 1, "Failed to open bgf file [%s]\n", path);
  }
  if (!content.starts_with(viz2::kMagic)) {
    return dpgError(11064, 1, "File [%s] not recognised as a bgf or bmf file\n", path);
  }
  // Created after the checks, so that a file refused above leaves the node unchanged, but before
  // readMain, because GeometryReader needs it. A material file also leaves its node with a shape,
  // to which no geometry was added.
  dvfAssemblyCreateShape(node);
  if (biz::readMain(file, node, path, content)) return 0;
  // Removes what was built before the error, so the node can be used for another attempt.
  // Materials that were read by then stay in the common table.
  dvfAssemblyDeleteShape(node);
  return -1;
}
