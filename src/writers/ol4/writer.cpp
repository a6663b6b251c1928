/*
 * Builds the whole content of a shape file in memory and then saves it. The entry function first
 * makes sure that the triangles have normals; then a `Writer` emits the unit, the layer names and
 * one body after another, with `Output` encoding each value and the functions of geometry.h
 * writing curves and surfaces. The writer carries state from record to record: the numbers of the
 * layers, the last colour and the placement of the current body. Layers must therefore be written
 * before bodies, and the placement set before the content of a body.
 */
#include "writers/ol4/writer.h"

#include <algorithm>
#include <array>
#include <optional>
#include <unordered_map>

#include "foundation/dpg/driver_hooks.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/text.h"
#include "geometry/dgl/curve.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/stages/normals.h"
#include "mesh/dot/vertex.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_walk.h"
#include "writers/ol4/geometry.h"
#include "writers/shared/meshes.h"
#include "writers/shared/output_file.h"
#include "writers/shared/plain_colour.h"

namespace ol4 {
namespace {

enum : int32_t { CANT_OPEN = 11106, CANT_WRITE = 11107 };

using Colour = std::array<float, 3>;
constexpr Colour kGrey = {0.8f, 0.8f, 0.8f};

// Serves one call of `write`, as its output and colours are not reset. It keeps only a reference
// to the limits, so they must outlive it.
class Writer {
 public:
  Writer(bool isText, const dglSettings& limits) : output_(isText), limits_(limits) {}

  std::string write(const dvfShape* shape) {
    // The mark of the byte order must be the first byte of a binary file; the text form has none.
    if (!output_.isText()) output_.putByte(kLittleEndian);
    output_.put(MEASURE_UNIT, ' ');
    output_.isText() ? output_.putText("M") : output_.putIntegers({kMetres});
    putLayers(shape);
    for (const dvfBody* body = shape->bodies; body; body = body->next) putBody(body);
    return output_.content();
  }

 private:
  // ---- Layers and colours

  // Writes the names of all layers, in the order of their first use.
  void putLayers(const dvfShape* shape) {
    // The number of a layer is its position among the names written. `emplace` refuses a layer
    // that is already known, so a repeated one neither uses up a number nor is written again.
    const auto add = [this](const dpgAttrList& attributes) {
      for (const char* layer : writers::layersOf(attributes)) {
        const auto number = static_cast<int32_t>(layers_.size());
        if (!layers_.emplace(layer, number).second) continue;
        // Only the copy gets underscores. The map keeps the original pointer, because
        // `putLayerUse` looks layers up by address and not by their characters.
        std::string name = layer;
        std::replace(name.begin(), name.end(), ' ', '_');
        output_.put(LAYER, ' ');
        output_.putText(name);
      }
    };
    for (const dvfBody* body = shape->bodies; body; body = body->next) {
      add(body->attributes);
      dvfForEachContainer(body, [&](const dvfContainer* container) {
        for (const dvfCurveArray* a = container->curveArrays; a; a = a->next) add(a->attributes);
        for (const dglFace* face = container->faces; face; face = face->next) add(face->attributes);
      });
    }
    dpgDriver.progressUpdate();
  }

  void putLayerUse(const dpgAttrList& attributes) {
    for (const char* layer : writers::layersOf(attributes)) {
      const auto known = layers_.find(layer);
      if (known == layers_.end()) continue;
      output_.put(LAYER_INDEX, '\0');
      output_.putIntegers({known->second});
    }
  }

  // A colour applies to everything after it, also across bodies, so it is written only when it
  // changes. An empty `lastColour_` differs from any colour, so the first one always gets written.
  // It is also remembered for the edges.
  void putColour(const Colour& colour) {
    if (colour == lastColour_) return;
    lastColour_ = colour;
    if (!firstColour_) firstColour_ = colour;
    output_.put(COLOUR, '\0');
    output_.putNumbers({colour[0], colour[1], colour[2]});
  }

  void putColour(const dappAppearance* appearance) {
    const dappMaterial* material = appearance ? appearance->material : nullptr;
    // Without an appearance or material the colour is grey. A plain colour is taken from the
    // ambient part, any other from the diffuse part.
    putColour(!material                           ? kGrey
              : writers::isPlainColour(*material) ? std::to_array(material->ambient)
                                                  : std::to_array(material->diffuse));
  }

  // ---- Bodies

  void putBody(const dvfBody* body) {
    // This lives only as long as the call, so `placement_` must not be used after `putBody`
    // returns.
    const writers::Placement placement(body);
    placement_ = &placement;
    const bool isDatum = body->kind == DVF_BODY_DATUM, isSolid = body->kind == DVF_BODY_SOLID;
    // Any kind other than a datum or a solid is written as a quilt.
    output_.put(isDatum ? DATUM : isSolid ? SOLID : QUILT);
    if (!isDatum) output_.putNoText();
    dvfForEachContainer(body, [&](const dvfContainer* container) {
      for (dglFace* face = container->faces; face; face = face->next) putFace(face);
      for (const dvfCurveArray* a = container->curveArrays; a; a = a->next) {
        putColour(a->appearance);
        putCurves(a->curves, a->count);
      }
    });
    putMeshes(body->lodSet, body->attributes);
    dvfForEachContainer(body, [&](const dvfContainer* container) {
      for (const dglEdgeList* list = container->edgeLists; list; list = list->next) {
        // Edges take the first colour of the file, not of their body. If there is none yet, grey
        // is written and becomes the first colour for later bodies too.
        putColour(firstColour_.value_or(kGrey));
        putCurves(list->curves, list->count);
      }
    });
    output_.put(isDatum ? END_DATUM : isSolid ? END_SOLID : END_QUILT);
    if (!isDatum) output_.putNoText();
  }

  // Returns the matrix by which the curves and surfaces of the current body must be moved, or null
  // if the body stays where it is.
  const double* matrix() {
    // The placement holds floats but the geometry functions take doubles, hence the conversion.
    // The result points into the writer and is overwritten by the next call.
    if (!placement_->matrix()) return nullptr;
    std::copy_n(placement_->matrix(), 16, matrix_);
    return matrix_;
  }

  // A face without a surface yields only its triangles, with no Face record around them.
  void putFace(dglFace* face) {
    putColour(face->appearance);
    if (face->surface) {
      output_.put(FACE);
      putLayerUse(face->attributes);
      // The move is applied to a copy, which leaves the shape itself unchanged. The copy is
      // deleted as soon as its surfaces are written.
      dglFace* moved = matrix() ? dglFaceCopy(nullptr, face, matrix()) : nullptr;
      putSurfaces(&output_, moved ? moved : face, limits_);
      if (moved) dglFaceDelete(moved);
    }
    // Takes the mesh of the original face, since `putTriangles` moves each vertex itself. The
    // triangles belong inside the Face record, so its end comes after them.
    putMeshes(face->tessellation, face->attributes);
    if (face->surface) output_.put(END_FACE);
  }

  void putCurves(dglMSCurve* const* curves, int32_t count) {
    for (int32_t i = 0; i < count; i++) {
      // The order matters: the lines of the tessellation are a fallback, used only if there is no
      // curve or the format can't represent it.
      if (putExact(curves[i]->curve) || putLines(curves[i]->tessellation)) continue;
      dpgWarning(2, "Left out an edge that has neither a curve nor lines\n");
    }
  }

  bool putExact(const dglCurve* curve) {
    if (!curve) return false;
    dglCurve* moved = matrix() ? dglCurveCopy(curve, matrix()) : nullptr;
    const bool good = putCurve(&output_, moved ? moved : curve, limits_);
    dglCurveRelease(moved);
    return good;
  }

  // Returns true if at least one line was written, so that the caller can warn about an edge that
  // is left out.
  bool putLines(const dotLodSet* set) {
    bool found = false;
    writers::forEachFullGroup(set, [&](const dotGroup* group) {
      for (const std::vector<dotVertex*>& line : writers::linesOf(group)) {
        std::vector<std::array<double, 3>> points;
        for (const dotVertex* vertex : line) {
          // `movePoint` works in place, so it gets a copy; otherwise the mesh itself would be
          // moved.
          float point[3];
          std::copy_n(vertex->coord->pos, 3, point);
          placement_->movePoint(point);
          points.push_back({point[0], point[1], point[2]});
        }
        putPolyline(&output_, static_cast<int32_t>(points.size()),
                    reinterpret_cast<const double(*)[3]>(points.data()));
        found = true;
      }
    });
    return found;
  }

  // ---- Triangles

  void putMeshes(const dotLodSet* set, const dpgAttrList& attributes) {
    writers::forEachFullGroup(set, [&](const dotGroup* group) {
      const std::vector<dotVertex*> corners = writers::trianglesOf(group);
      // A group may consist of lines alone; it must not leave an empty FaceSet.
      if (corners.empty()) return;
      putColour(group->appearance);
      output_.put(FACE_SET);
      putLayerUse(attributes);
      putTriangles(corners, group->kind & DOT_VERTEX_NORMAL);
      output_.put(END_FACE_SET);
    });
  }

  void putTriangles(const std::vector<dotVertex*>& corners, bool hasNormals) {
    // `degree` serves as scratch space for the index of a vertex, and its former values are lost.
    // All corners are reset before any is numbered, because a vertex can occur many times. For the
    // triangles a b c and c b d the indices are 0 1 2 and 2 1 3, with four vertices in the array.
    for (dotVertex* corner : corners) corner->degree = -1;
    std::vector<const dotVertex*> vertices;
    for (dotVertex* corner : corners) {
      if (corner->degree >= 0) continue;
      corner->degree = static_cast<int32_t>(vertices.size());
      vertices.push_back(corner);
    }
    const auto putVectors = [&](Token token, uint8_t data, auto place) {
      output_.putSized(token, vertices.size());
      for (const dotVertex* vertex : vertices) {
        std::vector<float> values;
        writers::appendVertex(&values, vertex, data);
        // `appendVertex` puts the position before other data. Its last three values are thus the
        // normal if that was asked for, and otherwise the position itself.
        float* vector = &values[values.size() - 3];
        (placement_->*place)(vector);
        output_.putNumbers({vector[0], vector[1], vector[2]});
      }
    };
    putVectors(VERTEX_ARRAY, DOT_VERTEX_PLAIN, &writers::Placement::movePoint);
    if (hasNormals) {
      putVectors(NORMAL_ARRAY, DOT_VERTEX_NORMAL, &writers::Placement::turnNormal);
    }
    output_.putSized(POLYGON_ARRAY, corners.size() / 3);
    for (size_t i = 0; i < corners.size(); i += 3) {
      // Corners 0 1 2 are written as 0 2 1, the reverse order that the format wants. A mirroring
      // placement already reverses the orientation, so there they stay 0 1 2.
      const bool turned = placement_->isMirror();
      output_.putIntegers({corners[i]->degree, corners[turned ? i + 1 : i + 2]->degree,
                           corners[turned ? i + 2 : i + 1]->degree});
    }
  }

  Output output_;
  const dglSettings& limits_;
  std::unordered_map<const char*, int32_t> layers_;  // the keys are shared strings
  std::optional<Colour> firstColour_, lastColour_;
  const writers::Placement* placement_ = nullptr;
  double matrix_[16];
};

// Adds normals to all triangles without normals or colours, since viewers ignore vertices without
// normals.
void addNormals(const dvfShape* shape) {
  const auto sets = writers::meshSetsOf(shape);
  const bool isComplete = std::all_of(sets.begin(), sets.end(), [](const writers::MeshSet& set) {
    bool good = true;
    writers::forEachGroup(set.levels, [&](const dotGroup* group) {
      good &= !group->triangles || group->kind & (DOT_VERTEX_NORMAL | DOT_VERTEX_COLOUR);
    });
    return good;
  });
  // A single group that lacks both is enough to process the whole octree of the shape.
  if (!isComplete) dotGroupNormalise(shape->octree, kLodEvery);
}

}  // namespace
}  // namespace ol4

int dvfOlWriteV4(dvfFile* file, dvfAssembly* node) {
  if (!node->shape) return -1;
  const bool isText = file->outputFlags & DVF_OUTPUT_ASCII_OL;
  const std::string name = writers::shapePath(file, node, DVF_FOLDER_VIEWER, "ol");
  dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_FILES,
             "Writing Shape for Assembly [%s] to OL v4 file [%s]\n", dpgEmptyIfNull(node->name),
             name.c_str());
  // This must precede the writing, since a Normal_Array is written only for groups whose kind
  // includes normals.
  ol4::addNormals(node->shape);
  const std::string content = ol4::Writer(isText, file->limits).write(node->shape);
  // The last argument is true for the binary form, which is stored as a gzip stream, while text is
  // stored as it is.
  const bool good = writers::saveFile(file, DVF_OUTPUT_FILE_SHAPE, name, content, ol4::CANT_OPEN,
                                      ol4::CANT_WRITE, !isText);
  return good ? 0 : -1;
}
