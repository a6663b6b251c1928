/*
 * Turns the content of a file into the bodies of a new shape, with exact faces, triangles, curves
 * and points. One Reader makes a pass over the single stream of version 4, or over each wanted
 * section that the directory of version 5 lists. A pass takes one keyword at a time and hands it
 * to functions that share their state through the members, so a record acts on the body, face,
 * loop, colour and vertices that earlier records set. A failed pass ends the reading and deletes
 * the whole shape, but a curve or surface that merely can't be created is left out.
 */
#include "readers/ol4/reader.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <string>
#include <unordered_map>

#include "foundation/dpg/error.h"
#include "foundation/dpg/string_table.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/face_check.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/surface.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/vertex.h"
#include "platform/plat/ascii.h"
#include "readers/content.h"
#include "readers/ol4/directory.h"
#include "readers/ol4/geometry.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/curve_array.h"
#include "structure/dvf/shapes/datum.h"
#include "structure/dvf/shapes/shape.h"

namespace ol4 {
namespace {

// Keywords that this system doesn't write, but that occur in files of other programs.
enum OtherToken : uint8_t {
  NORMAL = 7,
  BODY_KIND = 97,
  ITEM_KIND = 99,
  STRIP = 101,
  FAN = 102,
  TRIANGLES = 103,
  POINT = 110,
  END_MARKUP = 201,
  MARKUP_BODY = 210,
  END_MARKUP_BODY = 211,
};

// Describes the length of a record that is skipped: `before` bytes, then perhaps a text or a list
// of points, then `after` bytes.
struct Passed {
  uint8_t token;
  int before;
  enum { NOTHING, TEXT, LIST } middle;
  int after;
};
// For {71, 12, LIST, 0} with 5 points, 12 bytes, the 4 bytes of the count and 5 * 12 bytes are
// passed, 76 in all. A text has its length in front in the same way.
constexpr Passed kPassed[] = {
    {3, 0, Passed::NOTHING, 0},  {90, 0, Passed::TEXT, 0},     {63, 4, Passed::NOTHING, 0},
    {93, 4, Passed::NOTHING, 0}, {65, 28, Passed::NOTHING, 0}, {71, 12, Passed::LIST, 0},
    {72, 12, Passed::LIST, 0},   {153, 12, Passed::LIST, 0},   {77, 24, Passed::TEXT, 40},
    {151, 24, Passed::TEXT, 40}, {98, 0, Passed::NOTHING, 0},  {100, 0, Passed::NOTHING, 0},
    {105, 0, Passed::TEXT, 12},
};

using Edges = std::vector<dglMSCurve*>;
using FacesById = std::unordered_map<uint32_t, dglFace*>;  // the faces of an entry of version 5

// One object serves a whole file. The unit, the layers, the number of bodies and the current
// container carry over from one stream to the next, while read() resets the face and the colour.
// The constructor creates the shape, so the assembly must not have one yet.
class Reader {
 public:
  Reader(dvfFile* file, dvfAssembly* node, const char* path, int version, Edges* edges)
      : file_(file),
        shape_(dvfAssemblyCreateShape(node)),
        path_(path),
        version_(version),
        edges_(edges) {}

  // Reads a whole stream, which contains either exact geometry or triangles. `number` is the number
  // of the stream's section, for messages. `faces` finds the faces by their numbers in the file,
  // since both kinds of streams refer to the same ones. Returns false after reporting an error.
  bool read(Input input, int number, FacesById* faces) {
    // Points to the parameter, so it is valid only until this call returns.
    input_ = &input;
    faces_ = faces;
    face_ = nullptr;
    faceState_ = NO_FACE;
    appearance_ = nullptr;
    while (!input.atEnd()) {
      const size_t start = input.position();
      const uint8_t token = input.byte();
      if (token == 0 && !isPadding()) break;
      const Step step = readRecord(token);
      if (step == FAILED) return endLoop(), false;
      if (step == UNKNOWN) {
        dpgError(11114, 1, "Got unrecognised token %d at point %d in section %d of file [%s]\n",
                 token, static_cast<int>(start), number, path_);
        return endLoop(), false;
      }
      // Record functions may go on with zeros or empty lists when the data runs out. The damage is
      // noticed here, after each record.
      if (!input.isGood()) {
        dpgError(11108, 1, "Read failure at point %d in section %d of file [%s]\n",
                 static_cast<int>(start), number, path_);
        return endLoop(), false;
      }
    }
    endLoop();
    return true;
  }

  // Call this once, after the last stream: a second call would turn the order round again.
  void finish() { dotListReverse(&shape_->bodies); }  // new bodies were added at the front

 private:
  enum Step { DONE, FAILED, UNKNOWN };  // FAILED was reported
  // NO_FACE means outside of a FACE record, even if `face_` is set, as it is within a face set
  // that stands alone.
  enum FaceState { NO_FACE, STARTED, HAS_SURFACE };

  // Some files have two additional zeros before the end of their annotations. If they follow here,
  // skips them and returns true. Otherwise returns false.
  bool isPadding() {
    // The length is given because the text would otherwise end at its first zero. 0xC9 is 201,
    // END_MARKUP. Of the bytes 0, 0, 0, 201, read() has taken the first zero, two are skipped
    // here, and 201 becomes the next keyword.
    constexpr std::string_view kEnd("\0\0\xC9", 3);
    if (!input_->startsWith(kEnd)) return false;
    dpgWarning(3, "Skipping extra 0's before OLENDMARKUP\n");
    input_->skip(2);
    return true;
  }

  Step readRecord(uint8_t token) {
    switch (token) {
      case 0:
        return DONE;
      case MEASURE_UNIT:
        setUnit(input_->word());
        return DONE;
      case COLOUR:
        readColour();
        return DONE;
      case LAYER:
        // text() returns a view without a closing zero, hence the copy. A layer's number is its
        // place in this list, counted from 0.
        layers_.push_back(dpgStringShare(std::string(input_->text()).c_str()));
        return DONE;
      case LAYER_INDEX: {
        const uint32_t number = input_->word();
        if (face_ && number < layers_.size()) {
          dpgAttrListAddValue(&face_->attributes, dpgLayerKey, layers_[number]);
        }
        return DONE;
      }
      case SERVER_ERROR:
        dpgError(11113, 1, "File contains a SERVERERROR tag\n");
        return FAILED;
      case LINE:
      case ARC:
      case ELLIPSE:
      case NURB_CURVE:
      case POLYLINE:
        // addCurve() ignores null: read() notices a damaged record itself, and a valid record
        // without a usable curve is passed over.
        addCurve(readCurve(input_, static_cast<Token>(token), scale_, file_->limits.tolerance));
        return DONE;
      case POINT:
        addPoint();
        return DONE;
      // Zeros behind these keywords are skipped in groups of three, since read() would take the
      // first one for the end of the stream. Of seven zeros, six are skipped here and the seventh
      // is left as the next keyword.
      case END_MARKUP:
      case 81:
        while (input_->startsWith(std::string_view("\0\0\0", 3))) input_->skip(3);
        return DONE;
      case NORMAL:
        dpgWarning(1, "OLNORMAL token not implemented\n");
        input_->skip(12);
        return DONE;
      case 2:  // a facet without content
        if (input_->byte() != NORMAL) input_->refuse();
        input_->skip(12);
        return DONE;
      default:
        break;
    }
    // Each of these three returns false before it reads anything, so the next one can try the same
    // keyword. Only readMeshRecord() can answer UNKNOWN.
    if (readBodyRecord(token) || readFaceRecord(token) || pass(token)) return DONE;
    return readMeshRecord(token);
  }

  bool pass(uint8_t token) {
    const auto passed = std::find_if(std::begin(kPassed), std::end(kPassed),
                                     [=](const Passed& p) { return p.token == token; });
    if (passed == std::end(kPassed)) return false;
    input_->skip(static_cast<uint64_t>(passed->before));
    if (passed->middle == Passed::TEXT) input_->text();
    // The product needs 64 bits: 12 times a count of 400 million is beyond 32 bits and would wrap
    // to a smaller length.
    if (passed->middle == Passed::LIST) input_->skip(uint64_t{12} * input_->word());
    input_->skip(static_cast<uint64_t>(passed->after));
    return true;
  }

  void setUnit(uint32_t unit) {
    constexpr double kMetresOf[] = {0.0254, 0.001, 0.01, 1};
    // Unit 2 gives 0.001, so a length of 25 becomes 0.025. Unknown units, 0 among them, keep the
    // scale that was in force. Records that were read before aren't converted again.
    if (unit >= 1 && unit <= std::size(kMetresOf)) scale_ = kMetresOf[unit - 1];
  }

  // ---- Appearance

  void readColour() {
    std::array<float, 3> colour;
    for (float& part : colour) {
      const std::vector<double> number = input_->numbers(1);
      part = number.empty() ? 0 : static_cast<float>(std::clamp(number[0], 0., 1.));
      // clamp() returns a NaN unchanged, because comparisons with it are false.
      if (std::isnan(part)) part = 0;
    }
    if (input_->isGood()) {
      appearance_ = dappFileGetColourAppearance(file_->appearances, colour.data());
    }
  }

  // ---- Bodies

  bool readBodyRecord(uint8_t token) {
    switch (token) {
      case SOLID:
      case QUILT:
        input_->text();
        startBody(token == SOLID ? DVF_BODY_SOLID : DVF_BODY_OTHER);
        return true;
      case DATUM:
      case MARKUP_BODY:
        startBody(DVF_BODY_DATUM);
        return true;
      case END_SOLID:
      case END_QUILT:
        input_->text();
        [[fallthrough]];
      case END_DATUM:
      case END_MARKUP_BODY:
        container_ = nullptr;
        return true;
      case BODY_KIND:
      case ITEM_KIND: {
        const bool isSolid = plat::IsSameIgnoringCase(input_->text(), "solid");
        const uint8_t kind = isSolid ? DVF_BODY_SOLID : DVF_BODY_OTHER;
        // The owner of the container is a level of detail, and the owner of that is the body, as
        // in use(). A current body of the right kind is kept; otherwise, what follows goes to body
        // 0 of that kind.
        if (container()->owner->owner->kind != kind)
          use(dvfShapeFindBody(shape_, kind, 0, nullptr));
        return true;
      }
      default:
        return false;
    }
  }

  void startBody(uint8_t kind) { use(dvfShapeFindBody(shape_, kind, bodyCount_++, nullptr)); }

  void use(dvfBody* body) { container_ = dvfBodyLodGetContainer(dvfBodyGetLod(body, 0), 0); }

  // Returns the container to which new faces and edges are added. It belongs to the current body.
  // Faces and edges that the file stores outside of all bodies go to a solid.
  dvfContainer* container() {
    if (!container_) use(dvfShapeFindBody(shape_, DVF_BODY_SOLID, 0, nullptr));
    return container_;
  }

  // ---- Curves and points

  void addCurve(dglCurve* curve) {
    if (!curve) return;
    dglMSCurve* edge = dglMSCurveCreate(curve);
    if (edges_) edges_->push_back(edge);
    // Curves inside a face go to the edge list of the container; the others are collected in
    // arrays, one for each appearance.
    if (face_) {
      dglEdgeListAdd(dvfContainerGetEdgeList(container()), edge);
      return;
    }
    constexpr dpgAttrList kNone = {};
    dvfCurveArray* array = dvfContainerFindCurveArray(container(), appearance_, &kNone, nullptr);
    if (!array) {
      array = dvfCurveArrayCreate();
      array->appearance = appearance_;
      dvfContainerAddCurveArray(container(), array);
    }
    dvfCurveArrayAdd(array, edge);
  }

  void addPoint() {
    std::vector<double> place = input_->numbers(3);
    if (place.empty()) return;
    for (double& part : place) part *= scale_;
    dvfPoint* point = dvfPointCreate(place.data());
    point->appearance = appearance_;
    dvfContainerAddPoint(container(), point);
  }

  // ---- Exact faces

  dglFace* addFace() {
    dglFace* face = dglFaceCreate();
    face->appearance = appearance_;
    dvfContainerAddFace(container(), face);
    return face;
  }

  bool readFaceRecord(uint8_t token) {
    switch (token) {
      case FACE: {
        // For a new number, the map adds a null entry, which is filled below. If the geometry
        // stream created face 7, the triangles of the same entry find it here by that number. The
        // pointer stays valid because addFace() doesn't touch the map.
        dglFace** known = version_ == 5 ? &(*faces_)[input_->word()] : nullptr;
        face_ = known && *known ? *known : addFace();
        if (known) *known = face_;
        faceState_ = STARTED;
        return true;
      }
      case END_FACE:
        // This needs a surface from the same record. When the stream of triangles names the face
        // again, the state stays at STARTED and the face isn't completed twice.
        if (faceState_ == HAS_SURFACE) completeFace();
        face_ = nullptr;
        faceState_ = NO_FACE;
        return true;
      case NURB_SURFACE:
      case PLANE:
      case CYLINDER:
      case CONE:
      case SPHERE:
      case TORUS:
        addSurface(readSurface(input_, static_cast<Token>(token), scale_));
        return true;
      case LOOP:
      case OUTER_LOOP:
        input_->skip(4);
        endLoop();
        loop_ = dglLoopCreate();
        // LOOP doesn't tell the type; completeFace() settles it when all loops are known.
        loop_->type = token == OUTER_LOOP ? DGL_LOOP_OUTER : DGL_LOOP_UNKNOWN;
        return true;
      case PS_NURB_CURVE:
      case PS_POLYLINE:
        if (dglCurve* trim = readTrim(input_, static_cast<Token>(token))) {
          if (loop_) {
            dglLoopAddEdge(loop_, dglEdgeCreate(nullptr, 1, trim));
          } else {
            dglCurveRelease(trim);
          }
        }
        return true;
      case END_LOOP:
        // The direction depends on the surface, so a face's surface has to come before its loops.
        // An empty loop isn't added, and endLoop() deletes it.
        if (loop_ && loop_->edges && face_) {
          // In the file, loops run counter-clockwise in the surface's parameters; in the model,
          // clockwise when seen from outside the face.
          if (face_->surface && dglSurfaceIsForward(face_->surface)) dglLoopReverse(loop_);
          dglFaceAddLoop(face_, loop_);
        }
        endLoop();
        return true;
      default:
        return false;
    }
  }

  // Ends the current loop, a closed border, and deletes it unless it was added to a face.
  void endLoop() {
    if (loop_ && !loop_->face) dglLoopDelete(loop_);
    loop_ = nullptr;
  }

  void addSurface(dglSurface* surface) {
    if (!surface) return;
    if (!face_) return dglSurfaceRelease(surface);
    if (!face_->surface) {
      dglFaceSetSurface(face_, surface);
    } else {
      dglFaceSetSecondarySurface(face_, surface);
    }
    faceState_ = HAS_SURFACE;
  }

  // Adds what the file leaves out for an exact face, such as the types of its loops. The face has
  // two surfaces: its own and an equivalent NURB surface. The file has the loops only in the
  // parameters of the NURB surface, so that one comes first. If the loops can be converted to the
  // parameters of the face's own surface, the own surface becomes the first one.
  void completeFace() {
    dglLoop* loops = face_->loops;
    const auto isOuter = [](const dglLoop* loop) { return loop->type == DGL_LOOP_OUTER; };
    bool hasOuter = false;
    for (const dglLoop* loop = loops; loop; loop = loop->next) hasOuter |= isOuter(loop);
    // If a loop is marked as the outer one, the unmarked ones must be inner. Without such a mark,
    // the types stay unknown.
    for (dglLoop* loop = loops; loop && hasOuter; loop = loop->next) {
      if (!isOuter(loop)) loop->type = DGL_LOOP_INNER;
    }
    // A surface without borders gets one empty loop. `loops` is still null, so the next test ends
    // the function for this face.
    if (!loops && face_->surface) {
      dglFaceAddLoop(face_, dglLoopCreate());
      face_->defaultLoop = 1;
    }
    if (!face_->secondarySurface || !loops) return;
    // For a plane with a NURB surface, this puts the NURB surface first, to which the loops
    // belong. If the conversion works, the swap below brings the plane back; if not, the NURB
    // surface stays first and still fits the loops.
    if (face_->surface->type != DGL_SURFACE_NURB &&
        face_->secondarySurface->type == DGL_SURFACE_NURB) {
      std::swap(face_->surface, face_->secondarySurface);
    }
    if (dglFaceBuildSecondaryPSCurves(face_, file_->limits.tolerance) == 0) {
      dglFaceSwapSurfaces(face_);
    }
  }

  // ---- Triangles

  Step readMeshRecord(uint8_t token) {
    switch (token) {
      case FACE_SET:
        if (version_ == 5) input_->skip(4);
        // A face set outside of a FACE record gets a face of its own, which END_FACE_SET lets go
        // of again.
        if (faceState_ == NO_FACE) face_ = addFace();
        return DONE;
      case END_FACE_SET:
        if (faceState_ == NO_FACE) face_ = nullptr;
        return DONE;
      case VERTEX_ARRAY:
        positions_ = readVectors(scale_);
        vertices_.clear();
        return DONE;
      case NORMAL_ARRAY: {
        const std::vector<std::array<float, 3>> normals = readVectors(1);
        // A truncated list comes back empty and would be reported as a difference in length, so
        // read() reports it instead.
        if (!input_->isGood()) return DONE;
        if (normals.size() != positions_.size()) {
          dpgError(11112, 1, "Vertex array and normal array lengths differ (%d,%d)\n",
                   static_cast<int>(positions_.size()), static_cast<int>(normals.size()));
          return FAILED;
        }
        makeVertices(&normals);
        return DONE;
      }
      case POLYGON_ARRAY:
      case STRIP:
      case FAN:
      case TRIANGLES:
        readTriangles(token);
        return DONE;
      default:
        return UNKNOWN;
    }
  }

  std::vector<std::array<float, 3>> readVectors(double scale) {
    const std::vector<double> numbers = input_->numbers(uint64_t{3} * input_->word());
    std::vector<std::array<float, 3>> vectors(numbers.size() / 3);
    for (size_t i = 0; i < numbers.size(); i++) {
      vectors[i / 3][i % 3] = static_cast<float>(numbers[i] * scale);
    }
    return vectors;
  }

  void makeVertices(const std::vector<std::array<float, 3>>* normals) {
    format_ = normals ? DOT_VERTEX_NORMAL : DOT_VERTEX_PLAIN;
    vertices_.clear();
    // Keeps `vertices_` parallel to `positions_`, so that the file's indices work for both.
    for (size_t i = 0; i < positions_.size(); i++) {
      vertices_.push_back(dotOctreeInsertVertex(shape_->octree, format_, positions_[i].data(),
                                                normals ? (*normals)[i].data() : nullptr, nullptr,
                                                nullptr, nullptr));
      if (!vertices_.back()) input_->refuse();  // the position isn't finite
    }
  }

  void readTriangles(uint8_t token) {
    // No normals came with these positions. Waiting until now avoids inserting vertices twice when
    // a normal array follows the vertex array.
    if (vertices_.empty()) makeVertices(nullptr);
    // For POLYGON_ARRAY the count is in triangles, so 5 means 15 indices; the others count
    // indices.
    const uint64_t count = uint64_t{input_->word()} * (token == POLYGON_ARRAY ? 3 : 1);
    std::vector<dotVertex*> v;
    // `count` isn't checked against the remaining bytes, so no memory is reserved for it; when the
    // words run out, the loop stops.
    for (uint64_t i = 0; i < count && input_->isGood(); i++) {
      const uint32_t index = input_->word();
      if (index < vertices_.size()) {
        v.push_back(vertices_[index]);
      } else {
        input_->refuse();
      }
    }
    if (!input_->isGood() || !face_ || v.size() < 3) return;
    const auto size = static_cast<int32_t>(v.size());
    dotOctree* octree = shape_->octree;
    dotGroup* group = currentGroup();
    if (token == STRIP) {
      dotGroupAddTristrip(octree, group, size, v.data());
    } else if (token == FAN) {
      dotGroupAddTrifan(octree, group, size, v.data());
    } else {
      // With 8 indices, this starts at 6, adds the triangle of the indices 3 to 5, then that of 0
      // to 2, and ignores the last two. Going backwards keeps the file's order.
      for (size_t i = v.size() / 3 * 3; i > 0; i -= 3) {  // new triangles are added at the front
        dotVertex** corners = &v[i - 3];
        if (token == POLYGON_ARRAY) std::swap(corners[1], corners[2]);
        dotGroupAddTriangle(octree, group, corners[0], corners[1], corners[2]);
      }
    }
  }

  dotGroup* currentGroup() {
    if (!face_->tessellation) {
      dotLodSet* set = dotLodSetCreate();
      dotOctreeAddLodSet(shape_->octree, set);
      dglFaceSetTessellation(face_, set);
    }
    // The face sets of a face share this level of detail. Within it, triangles are grouped by
    // appearance and by the format of their vertices, which makeVertices() set last.
    dotLod* lod = dotLodSetFindOrAddLod(face_->tessellation, 0, kLodNoFarLimit, nullptr);
    return dotLodGetGroup(lod, appearance_, format_);
  }

  dvfFile* const file_;
  dvfShape* const shape_;
  const char* const path_;
  const int version_;
  Edges* const edges_;
  double scale_ = 1;  // from the file's unit to metres
  std::vector<const char*> layers_;
  int32_t bodyCount_ = 0;
  dvfContainer* container_ = nullptr;

  // A file of version 5 has separate streams for exact geometry and triangles, one of version 4 is
  // a single stream. The members below describe the stream that is being read.
  Input* input_ = nullptr;
  FacesById* faces_ = nullptr;
  dappAppearance* appearance_ = nullptr;
  dglFace* face_ = nullptr;
  FaceState faceState_ = NO_FACE;
  dglLoop* loop_ = nullptr;
  std::vector<std::array<float, 3>> positions_;
  std::vector<dotVertex*> vertices_;  // at `positions_`; created when triangles first need them
  uint8_t format_ = DOT_VERTEX_PLAIN;
};

// ---- Files

bool readV4(Reader* reader, const std::string& content, bool isBigEndian) {
  // The first byte, which tells the byte order, isn't part of the stream. No map is needed, as
  // face numbers are read only in version 5.
  return reader->read(Input(std::string_view(content).substr(1), isBigEndian), 0, nullptr);
}

bool readV5(Reader* reader, const dvfFile* file, const char* path, const std::string& content,
            bool isBigEndian) {
  std::vector<Entry> entries;
  if (!readDirectory(path, content, isBigEndian, &entries)) return false;
  dfuFile* stream = openShapeFile(file, path);
  if (!stream) {
    dpgError(11116, 1, "Failed to open ol file [%s]\n", path);
    return false;
  }
  bool good = true;
  for (size_t i = 0; i < entries.size() && good; i++) {
    FacesById faces;
    for (const int part : {0, 1}) {
      const int64_t start = entries[i].starts[part], end = entries[i].ends[part];
      const bool isWanted = part == 1 || file->outputFlags & DVF_OUTPUT_ANALYTICAL;
      // A start of 0 or less, or an empty range, means that the entry lacks this part. A range
      // from 100 to 40 isn't skipped but fails below.
      if (!good || start <= 0 || end == start || !isWanted) continue;
      const auto number = static_cast<int>(i);
      std::string section;
      good = end > start && dfuFileReadReopen(stream, 1, start, end - start) == 0 &&
             readRest(stream, &section);
      if (!good) {
        dpgError(11118, 1, "dfuFileReadReopen failed for section %d of file [%s]\n", number, path);
      }
      // This follows the message above because the reader reports its own failures.
      good = good && reader->read(Input(section, isBigEndian), number, &faces);
    }
  }
  dfuFileClose(stream);
  return good;
}

bool read(dvfFile* file, dvfAssembly* node, const char* path, int version, Edges* edges) {
  // This has to come first: after a failure further down, the node's shape is deleted, and that
  // must be the one made here.
  if (node->shape) {
    dpgError(11115, 1, "dol5ShapeRead: Assembly must not have a shape\n");
    return false;
  }
  std::string content;
  if (!readContent(file, path, &content)) {
    dpgError(11116, 1, "Failed to open ol file [%s]\n", path);
    return false;
  }
  const uint8_t order = content.size() > 1 ? static_cast<uint8_t>(content[0]) : 0;
  if (order != kLittleEndian && order != kBigEndian) {
    dpgError(11117, 1, "Failed to read DOL5_ file endian flag - file [%s]\n", path);
    return false;
  }
  const bool isBigEndian = order == kBigEndian;
  Reader reader(file, node, path, version, edges);
  if (version == 4 ? readV4(&reader, content, isBigEndian)
                   : readV5(&reader, file, path, content, isBigEndian)) {
    reader.finish();
    return true;
  }
  // The edges in the list went into the shape that is deleted next, so the caller mustn't keep
  // them.
  if (edges) edges->clear();
  dvfAssemblyDeleteShape(node);
  return false;
}

}  // namespace
}  // namespace ol4

bool dol5ShapeReadV4(dvfFile* file, dvfAssembly* node, const char* path,
                     std::vector<dglMSCurve*>* edges) {
  return ol4::read(file, node, path, 4, edges);
}

bool dol5ShapeReadV5(dvfFile* file, dvfAssembly* node, const char* path,
                     std::vector<dglMSCurve*>* edges) {
  return ol4::read(file, node, path, 5, edges);
}
