// Functions of product nodes that measure or merge their shapes.
#include <algorithm>
#include <array>
#include <cstdlib>
#include <utility>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "geometry/dmd/matrix.h"
#include "mesh/dot/octree.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/component_colours.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "structure/dvf/output/output.h"
#include "structure/dvf/readers.h"
#include "structure/dvf/shapes/mass_properties.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_box.h"
#include "structure/dvf/shapes/shape_join.h"
#include "structure/dvf/shapes/shape_walk.h"
#include "structure/dvf/tolerance.h"

dvfReaderTable dvfReaders = {};

namespace {

// Returns whether the shape has faces or curves, which are divided as finely as the model's size
// demands. Points and annotations have no size, and need none.
bool needsSize(const dvfShape* shape) {
  bool isNeeded = false;
  dvfForEachContainer(shape, [&](const dvfContainer* container) {
    isNeeded |= container->faces || container->curveArrays || container->edgeLists;
  });
  return isNeeded;
}

}  // namespace

void dvfAssemblyComputeModelSize(dvfFile* file, dvfAssembly* node) {
  double size = 0;
  if (node->shape && node->shape->octree->bbox[0] != DVF_BOX_LIMIT) {
    size = dvfBoxDiagonal(node->shape->octree->bbox);
  } else if (node->shape) {
    double box[6];
    if (dvfShapeGetBox(node->shape, DVF_BOX_CONICS, box) == 0) size = dvfBoxDiagonal(box);
  }
  if (!(size > 0)) {
    if (node->shape && needsSize(node->shape)) dpgWarning(1, "Failed to get assembly size\n");
    return;
  }
  const uint32_t stateFlags = file->stateFlags;
  dvfFileSetSourceSize(file, size / file->scale);
  file->stateFlags = stateFlags;
}

namespace {

// One of the shapes that are merged into the shape of an assembly.
struct Piece {
  dvfAssembly* owner;
  std::array<double, 16> placement;  // relative to the node whose shape takes it in
  dvfComponentLook look;
  bool isShared;  // belongs to a definition, so other instances may show it too
};

bool wasWritten(const dvfAssembly* node) { return !node->shape && node->shapeFileName; }

// Returns the reason why a component can't be merged into the shape of its assembly, such as "is
// hidden", or null if it can.
const char* findObstacle(const dvfAssembly* node) {
  const dvfAssembly* definition = node->instanceOf;
  if ((node->flags | (definition ? definition->flags : 0)) & DVF_ASSEMBLY_LIBRARY) {
    return "is in a structure file of its own";
  }
  return dvfComponentIsHidden(node) ? "is hidden" : nullptr;
}

// Collects the shapes that are merged into the shape of `target`.
class Gatherer {
 public:
  explicit Gatherer(const dvfAssembly* target) : target_(target) { openAbove(target); }

  // Collects the shapes of all components below `source` in `pieces`. `place` holds the placement
  // and the colours of `source` itself. Returns false after a warning if a component can't be
  // merged.
  bool addBelow(const dvfAssembly* source, const Piece& place) {
    const bool paints = colours_.open(source);
    for (dvfAssembly* child = source->firstChild; child; child = child->nextSibling) {
      if (child->secondFlags & DVF_ASSEMBLY_EXCLUDED) continue;
      if (const char* obstacle = findObstacle(child)) {
        dpgWarning(1, "[%s] doesn't become a single shape: its component [%s] %s\n",
                   dpgShown(target_->name), dpgShown(nameOf(child)), obstacle);
        return false;
      }
      const bool showsOwn = child->shape || !child->instanceOf;
      Piece piece = {showsOwn ? child : child->instanceOf, {}, {}, !showsOwn};
      piece.isShared |= place.isShared;
      const size_t length = colours_.enter(child);
      piece.look = colours_.find();
      if (!piece.look.whole) {
        piece.look.whole = place.look.whole ? place.look.whole : child->appearance;
      }
      dmdMatrixMultiply(piece.placement.data(), child->transform, place.placement.data());
      if (piece.owner->shape || wasWritten(piece.owner)) pieces.push_back(piece);

      const dvfAssembly* below = child->firstChild ? child : child->instanceOf;
      if (below && !(below->secondFlags & DVF_ASSEMBLY_CHILDREN_MERGED)) {
        piece.isShared |= below != child;
        if (!addBelow(below, piece)) return false;
      }
      colours_.leave(length);
    }
    if (paints) colours_.close();
    return true;
  }

  std::vector<Piece> pieces;

 private:
  // Collects the colours that the assemblies above `node` give to single components below it. They
  // must be applied during the merge, because these components no longer exist afterwards.
  void openAbove(const dvfAssembly* node) {
    if (!node->parent) return;
    openAbove(node->parent);
    colours_.open(node->parent);
    colours_.enter(node);
  }

  static const char* nameOf(const dvfAssembly* node) {
    return node->name || !node->instanceOf ? node->name : node->instanceOf->name;
  }

  const dvfAssembly* target_;
  dvfComponentColours colours_;
};

void forget(const std::vector<dvfAssembly*>& written) {
  std::for_each(written.begin(), written.end(), dvfAssemblyDeleteShape);
}

// Reads back the shapes of the nodes in `written`, which were written to files before. Also reads
// their datums and the names of their hidden layers. `options` combines values of dvfLoadOption
// (readers/load/load.h). Returns true on success. If one shape can't be read, reports an error,
// frees the shapes of all these nodes and returns false.
bool recall(dvfFile* file, const std::vector<dvfAssembly*>& written, uint32_t options) {
  if (written.empty()) return true;
  if (!dvfReaders.loadShape) return dvfNotBuilt("Merges of shapes that were written before");
  const uint32_t optionFlags = file->optionFlags, stateFlags = file->stateFlags;
  file->optionFlags |= DVF_OPTION_NODE_LAYERS;
  file->stateFlags |= DVF_STATE_KEEP_DATUMS;
  const bool good = std::all_of(written.begin(), written.end(), [=](dvfAssembly* node) {
    return node->shape || dvfReaders.loadShape(file, node, options) == 1;
  });
  file->optionFlags = optionFlags;
  file->stateFlags = stateFlags;
  if (!good) forget(written);
  return good;
}

// Returns the coarser of two limits for the length of edges. Zero and less stand for edges of any
// length.
double coarserLength(double a, double b) {
  const auto [fine, coarse] = std::minmax(a, b);
  return fine <= 0 && coarse < DVF_LIMIT_UNSET ? fine : coarse;
}

// Sets each tessellation limit of `node` to the larger one of its own and that of `merged`.
// DVF_LIMIT_UNSET is the largest number, so if one of the two limits is unset, the result is unset
// too.
void coarsenLimits(dvfAssembly* node, const dvfAssembly* merged) {
  dvfAssemblyDetails* details = dvfAssemblyDetailsMake(node);
  const dvfAssemblyDetails& other = dvfAssemblyDetailsGet(merged);
  details->maxEdgeLength = coarserLength(details->maxEdgeLength, other.maxEdgeLength);
  details->maxEdgeAngle = std::max(details->maxEdgeAngle, other.maxEdgeAngle);
  details->maxChordHeight = std::max(details->maxChordHeight, other.maxChordHeight);
}

}  // namespace

bool dvfAssemblyWaitsForMerge(const dvfAssembly* node) {
  for (const dvfAssembly* above = node; above; above = above->parent) {
    if (above->flags & DVF_ASSEMBLY_MERGE_SOURCE) return true;
    const bool isMerged = above->secondFlags & DVF_ASSEMBLY_CHILDREN_MERGED;
    if (dvfAssemblyGetMergeFlag(above) && !isMerged) return true;
  }
  return false;
}

void dvfAssemblyKeepForMerge(const dvfAssembly* node) {
  if (dvfAssemblyWaitsForMerge(node)) node->instanceOf->flags |= DVF_ASSEMBLY_MERGE_SOURCE;
}

void dvfAssemblyMergeChildShapes(dvfFile* file, dvfAssembly* node, int32_t mode) {
  if (!file || !node) return;
  const dvfAssembly* source = node->firstChild ? node : node->instanceOf;
  if (!source || !source->firstChild || !dvfAssemblyGetMergeFlag(node)) return;
  if (!dvfFileFinishShapes(file)) return;

  Gatherer gatherer(node);
  const Piece whole = {node, std::to_array(dmdIdentity), {}, source != node};
  if (!gatherer.addBelow(source, whole)) return;
  const std::vector<Piece>& pieces = gatherer.pieces;
  std::vector<dvfAssembly*> written;
  if (wasWritten(node)) written.push_back(node);
  for (const Piece& piece : pieces) {
    if (wasWritten(piece.owner)) written.push_back(piece.owner);
  }
  if (pieces.empty() || !recall(file, written, mode)) return;

  if (!node->shape) {
    dvfAssemblyCreateShape(node);
    dvfAssemblyDetails* details = dvfAssemblyDetailsMake(node);
    details->maxEdgeLength = dvfAssemblyDetailsGet(pieces.front().owner).maxEdgeLength;
    details->maxEdgeAngle = details->maxChordHeight = 0;
  }
  std::erase(written, node);
  std::vector<dvfAssembly*> owners = {node};
  std::vector<dvfPlacedShape> shapes = {{node->shape, dmdIdentity}};
  for (const Piece& piece : pieces) {
    owners.push_back(piece.owner);
    shapes.push_back({piece.owner->shape, piece.placement.data()});
  }
  const dvfMassProperties mass = dvfMassPropertiesSumUp(shapes);
  const dvfShapeJoin join(file, owners);
  join.renameLayers(node, node->shape);
  for (const Piece& piece : pieces) {
    join.add(node->shape, piece.owner, piece.placement.data(), piece.look, false);
    coarsenLimits(node, piece.owner);
  }
  dvfShapeJoin::forgetComponents(node->shape);
  dvfAssemblyDetailsMake(node)->hiddenLayers = join.hiddenLayers();
  for (const Piece& piece : pieces) {
    if (!piece.isShared) dvfAssemblyDeleteShape(piece.owner);
  }
  forget(written);
  free(std::exchange(node->shape->massProperties, mass).materialName);
  dotBoxClear(node->boundingBox);  // the box must be measured again
  node->secondFlags |= DVF_ASSEMBLY_CHILDREN_MERGED;
  node->flags &= ~DVF_ASSEMBLY_SHAPE_WRITTEN;
}
