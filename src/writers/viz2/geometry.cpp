/*
 * Writes the meshes of one shape to a geometry file, in binary or text form. The distances at
 * which the meshes change are first merged into levels for the whole shape. Then, for each level,
 * the groups of the meshes visible in it go to an Output, which hides the difference between the
 * two forms. Positions and normals are moved to the body's placement on the way, and triangles of
 * mirrored bodies are turned round. While a mesh is written, the degree field of its vertices
 * holds their index in the file.
 */
#include <algorithm>
#include <cmath>
#include <set>

#include "foundation/dpg/monitor.h"
#include "foundation/dpg/text.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/vertex.h"
#include "structure/dapp/appearance.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_box.h"
#include "writers/shared/meshes.h"
#include "writers/shared/output_file.h"
#include "writers/viz2/output.h"
#include "writers/viz2/writer.h"

namespace viz2 {
namespace {

using writers::MeshSet;

// ---- Levels

bool shows(const Level& level, const dotLod* lod) {
  // Checking the start of the level is enough, because levelsOf begins a new level wherever a mesh
  // changes. The far distance is exclusive: a mesh shown from 0 to 10 is absent from the level
  // that starts at 10.
  return lod->nearDist <= level.nearDist &&
         (lod->farDist == kLodNoFarLimit || lod->farDist > level.nearDist);
}

// Returns the levels of detail of the whole shape. A mesh changes its level when the viewer comes
// closer than a certain distance, and each mesh has distances of its own. So a new level of the
// shape begins at every distance at which any mesh changes.
std::vector<Level> levelsOf(const std::vector<MeshSet>& sets) {
  // The set sorts the distances and drops duplicates. If one mesh changes at 10 and another at 25,
  // the ends 0, 10 and 25 give the levels 0 to 10, 10 to 25, and 25 without limit.
  std::set<float> ends;
  for (const MeshSet& set : sets) {
    for (const dotLod* lod = set.levels->lods; lod; lod = lod->next) {
      ends.insert(lod->nearDist);
      if (lod->farDist != kLodNoFarLimit) ends.insert(lod->farDist);
    }
  }
  std::vector<Level> levels;
  for (auto end = ends.begin(); end != ends.end(); end++) {
    const auto next = std::next(end);
    Level level{*end, next == ends.end() ? kLodNoFarLimit : *next, std::nullopt};
    bool isShown = false, hasCentre = true;
    for (const MeshSet& set : sets) {
      const writers::Placement placement(set.body);
      for (const dotLod* lod = set.levels->lods; lod; lod = lod->next) {
        if (!shows(level, lod)) continue;
        std::vector<float> centre(lod->centre, lod->centre + 3);
        placement.movePoint(centre.data());
        // For the first mesh shown, there is no centre to compare with yet, and the check of
        // isShown keeps the empty optional from being read. After that, one mesh without a centre
        // or with a different one settles it for the level.
        hasCentre = hasCentre && lod->hasCentre && (!isShown || *level.centre == centre);
        isShown = true;
        level.centre = std::move(centre);
      }
    }
    if (!hasCentre) level.centre.reset();
    // Leaves out ranges in which nothing is visible. A single mesh shown from 0 to 50 has the ends
    // 0 and 50, but the level from 50 on would be empty.
    if (isShown) levels.push_back(level);
  }
  return levels;
}

// ---- Groups

class Writer {
 public:
  // Keeps a reference to the output, which must therefore outlive the Writer.
  Writer(dvfFile* file, const dvfShape* shape, Output* output)
      : file_(file), sets_(writers::meshSetsOf(shape)), output_(*output) {}

  void write() {
    output_.openObject();
    const std::vector<Level> levels = levelsOf(sets_);
    for (const Level& level : levels) {
      // A single level that covers all distances needs no LEVEL block, so its groups stand
      // directly in the object.
      const bool isOnly = level.nearDist == 0 && level.farDist == kLodNoFarLimit;
      if (!isOnly) output_.openLevel(level);
      for (const MeshSet& set : sets_) {
        for (const dotLod* lod = set.levels->lods; lod; lod = lod->next) {
          if (!shows(level, lod)) continue;
          for (const dotGroup* group = lod->groups; group; group = group->next) {
            writeGroup(set.body, group);
          }
        }
      }
      if (!isOnly) output_.close();
    }
    output_.close();
  }

 private:
  // Returns a plain appearance for triangles and lines that have none in the model. When it is
  // first used, it is added to the job's table of appearances, since the material file must contain
  // it.
  const dappAppearance* builtIn(const char* name, const float colour[3]) {
    // The table is searched by name, so further groups and shapes of the job share the appearance
    // created first.
    if (const dappAppearance* known = dappFileFindAppearance(file_->appearances, name))
      return known;
    dappAppearance* appearance = dappAppearanceCreate();
    dappAppearanceSetName(appearance, name);
    appearance->material = dappFileGetColourMaterial(file_->appearances, colour);
    dappFileAppendAppearance(file_->appearances, appearance);
    return appearance;
  }

  const dappAppearance* appearanceOf(const dotGroup* group) {
    constexpr float kWhite[3] = {1, 1, 1}, kMagenta[3] = {1, 0, 1};
    if (!group->appearance) return builtIn("ksAppearanceDefault", kWhite);
    // A missing appearance gives plain white, while the marker dotDefaultAppearance gives the
    // magenta one.
    if (group->appearance != dotDefaultAppearance) return group->appearance;
    return builtIn("ksAppearanceWireframe", kMagenta);
  }

  void append(Vertices* vertices, const dotVertex* vertex) const {
    // Remember where the new vertex starts before it is appended. Its position is at this index
    // and its normal three values later. Colours and texture coordinates don't depend on the
    // placement and stay as they are.
    const size_t at = vertices->values.size();
    writers::appendVertex(&vertices->values, vertex, kind_);
    placement_->movePoint(&vertices->values[at]);
    if (kind_ & DOT_VERTEX_NORMAL) placement_->turnNormal(&vertices->values[at + 3]);
  }

  void writeGroup(const dvfBody* body, const dotGroup* group) {
    // A group without content would otherwise leave a block with a material but no geometry.
    if (!group->triangles && !group->strips && !group->fans && !group->lines && !group->points) {
      return;
    }
    const writers::Placement placement(body);
    // Points to a local variable, so append() and the methods for triangles may run only while
    // this call is active.
    placement_ = &placement;
    kind_ = group->kind & (DOT_VERTEX_NORMAL | DOT_VERTEX_COLOUR | DOT_VERTEX_UV);
    // In the model, a vertex stores its normal and its colour in the same place, so it can have
    // only one of them.
    if (kind_ & DOT_VERTEX_NORMAL) kind_ &= ~DOT_VERTEX_COLOUR;
    // Translates the model's flags into those of the file. A normal and texture coordinates give
    // 0x1 | 0x8 = 0x9.
    format_ = (kind_ & DOT_VERTEX_NORMAL ? NORMAL : 0) | (kind_ & DOT_VERTEX_COLOUR ? COLOUR : 0) |
              (kind_ & DOT_VERTEX_UV ? UV : 0);
    output_.openGroup(dbgfMaterialReference(file_, appearanceOf(group)->name),
                      body->kind != DVF_BODY_SOLID, format_);
    if (group->triangles || group->strips || group->fans) writeMesh(group);
    for (const std::vector<dotVertex*>& vertices : writers::linesOf(group)) {
      // Lines and points carry their own vertices instead of referring to those of the mesh by
      // index.
      Vertices line{format_, {}};
      for (const dotVertex* vertex : vertices) append(&line, vertex);
      output_.line(line);
    }
    if (group->points) {
      Vertices points{format_, {}};
      for (const dotPoint* p = group->points; p; p = p->next) append(&points, p->vertex);
      output_.points(points);
    }
    output_.close();
  }

  // ---- Triangles

  void writeMesh(const dotGroup* group) {
    // Clear the field in a pass of its own. Left-over values from another use would look like
    // valid indices in the pass below, and those vertices would be missing from the file.
    writers::forEachCorner(group, [](dotVertex* vertex) { vertex->degree = -1; });
    Vertices vertices{format_, {}};
    int32_t count = 0;
    // Numbers the vertices in the order in which they are first met, so a shared one is stored
    // once. The triangles a b c and c b d give four vertices and the indices 0 1 2 and 2 1 3.
    writers::forEachCorner(group, [&](dotVertex* vertex) {
      if (vertex->degree >= 0) return;
      vertex->degree = count++;
      append(&vertices, vertex);
    });
    output_.openMesh(vertices);
    for (const dotStrip* s = group->strips; s; s = s->next) writeStrip(s);
    for (const dotStrip* s = group->fans; s; s = s->next) {
      // The file has no block for fans, so they are split into triangles.
      writeTriangles(writers::trianglesOf(s, true));
    }
    writeTriangles(writers::singleTrianglesOf(group));
    output_.close();
  }

  // Expects three corners per triangle. The list is a copy, so swapping corners doesn't affect the
  // model.
  void writeTriangles(std::vector<dotVertex*> corners) {
    if (corners.empty()) return;
    std::vector<uint32_t> indices;
    for (size_t i = 0; i < corners.size(); i += 3) {
      // A mirror reverses the direction in which the corners run. Writing a b c as a c b makes the
      // triangle face outwards again.
      if (placement_->isMirror()) std::swap(corners[i + 1], corners[i + 2]);
      for (size_t j = i; j < i + 3; j++) {
        indices.push_back(static_cast<uint32_t>(corners[j]->degree));
      }
    }
    output_.triangles(indices);
  }

  void writeStrip(const dotStrip* strip) {
    std::vector<dotVertex*> vertices;
    // Write the strip of a mirrored body as single triangles: in a strip, they would face the wrong
    // way.
    if (!placement_->isMirror()) vertices = writers::verticesOf(strip, false);
    // The list is empty for a mirrored body, or if verticesOf returned nothing for the strip. Both
    // cases fall back to single triangles.
    if (vertices.empty()) {
      writeTriangles(writers::trianglesOf(strip, false));
      return;
    }
    std::vector<uint32_t> indices;
    for (const dotVertex* vertex : vertices) {
      indices.push_back(static_cast<uint32_t>(vertex->degree));
    }
    output_.strip(indices);
  }

  dvfFile* const file_;
  const std::vector<MeshSet> sets_;
  Output& output_;
  // The members from here on describe the group of triangles and lines that is being written.
  const writers::Placement* placement_ = nullptr;
  uint8_t kind_ = 0;    // DOT_VERTEX_...
  uint8_t format_ = 0;  // VertexFlag
};

void writeBoundary(const dvfShape* shape, Output* output) {
  float box[6];
  dvfShapeGetMeshBox(shape, box);
  // A minimum above the maximum means that the box is empty. The file then has no BOUNDARY.
  if (box[0] > box[3]) return;
  // The sphere goes through the corners of the box. A box from (0, 0, 0) to (2, 4, 4) has the
  // centre (1, 2, 2) and a diagonal of 6, so the radius is 3.
  const float sphere[4] = {(box[0] + box[3]) / 2, (box[1] + box[4]) / 2, (box[2] + box[5]) / 2,
                           std::hypot(box[3] - box[0], box[4] - box[1], box[5] - box[2]) / 2};
  output->boundary(box, sphere);
}

}  // namespace
}  // namespace viz2

// Returns 0 on success and -1 on failure, unlike dvfVdiWrite. A node without a shape also gives
// -1, but no message from here.
int dbgfShapeWrite(dvfFile* file, dvfAssembly* node) {
  if (!node->shape) return -1;
  const bool isText = file->outputFlags & DVF_OUTPUT_ASCII_OL;
  const std::string name =
      writers::shapePath(file, node, DVF_FOLDER_GEOMETRY, isText ? "vgf" : "bgf");
  dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_FILES,
             "Writing Shape for Assembly [%s] to bgf file [%s]\n", dpgEmptyIfNull(node->name),
             name.c_str());
  const auto output = isText ? viz2::createTextOutput() : viz2::createBinaryOutput();
  output->header(false);
  viz2::writeBoundary(node->shape, output.get());
  viz2::Writer(file, node->shape, output.get()).write();
  // The number of the error tells which of the two forms could not be saved.
  const int32_t error = isText ? 11066 : 11065;
  return writers::saveFile(file, DVF_OUTPUT_FILE_SHAPE, name, output->finish(), error, error) ? 0
                                                                                              : -1;
}
