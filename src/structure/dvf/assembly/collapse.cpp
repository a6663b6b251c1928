// Merges all shapes of a product into a single one.
#include <algorithm>
#include <array>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "geometry/dgl/edge_style.h"
#include "geometry/dmd/matrix.h"
#include "structure/dvf/assembly/appearance_merge.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/component_colours.h"
#include "structure/dvf/assembly/viewable.h"
#include "structure/dvf/file.h"
#include "structure/dvf/file_copy.h"
#include "structure/dvf/output/library_order.h"
#include "structure/dvf/shapes/datum.h"
#include "structure/dvf/shapes/mass_properties.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_join.h"
#include "structure/dvf/shapes/shape_walk.h"
#include "structure/dvf/source.h"

namespace {

// One occurrence of a shape in the product. If the shape was written to a file before, `owner` only
// has the file's name.
struct PlacedPiece {
  dvfAssembly* owner;
  std::array<double, 16> placement;
  dvfComponentLook look;
};

// Collects all visible shapes of a product.
class ProductGatherer {
 public:
  // Collects the shapes of a node and of everything below it. `matrix` transforms the node's own
  // coordinates to those of the product. `appearance` is the appearance of the outermost node
  // above that has one, which covers everything in it. It is null if there is none.
  void add(dvfAssembly* node, const std::array<double, 16>& matrix, dappAppearance* appearance) {
    const dvfAssembly* definition = node->instanceOf;
    if (definition && (definition->flags & DVF_ASSEMBLY_LIBRARY) && !definition->firstChild) {
      elsewhere = node;
      return;
    }
    if (known_.insert(node).second) nodes.push_back(node);
    if (!appearance) appearance = node->appearance;
    const bool paints = colours_.open(node);
    if (node->shape || node->shapeFileName) {
      pieces.push_back({node, matrix, colours_.find()});
      dappAppearance*& whole = pieces.back().look.whole;
      if (!whole) whole = appearance;
    }
    if (node->instanceOf) add(node->instanceOf, matrix, appearance);
    for (dvfAssembly* child = node->firstChild; child; child = child->nextSibling) {
      if (dvfComponentIsHidden(child)) continue;
      const size_t length = colours_.enter(child);
      std::array<double, 16> placement;
      dmdMatrixMultiply(placement.data(), child->transform, matrix.data());
      add(child, placement, appearance);
      colours_.leave(length);
    }
    if (paints) colours_.close();
  }

  std::vector<PlacedPiece> pieces;
  std::vector<dvfAssembly*> nodes;  // each node once
  // A component that is defined in another structure file, so its shape isn't known here. Null if
  // there is none.
  const dvfAssembly* elsewhere = nullptr;

 private:
  dvfComponentColours colours_;
  std::unordered_set<const dvfAssembly*> known_;
};

// Returns the mass properties of the merged shape.
dvfMassProperties massOf(const std::vector<PlacedPiece>& pieces) {
  std::vector<dvfPlacedShape> shapes;
  for (const PlacedPiece& piece : pieces) {
    if (piece.owner->shape) shapes.push_back({piece.owner->shape, piece.placement.data()});
  }
  return dvfMassPropertiesSumUp(shapes);
}

// Merges all `pieces`, the occurrences of shapes in the product, into a single shape. It belongs to
// the node of `copy` that defines the whole product. If `consume` is true, each original shape is
// freed as soon as all its occurrences were copied.
void copyShapes(dvfFile* copy, const dvfFile* file, const std::vector<PlacedPiece>& pieces,
                bool consume) {
  std::vector<dvfAssembly*> owners;
  std::unordered_map<const dvfAssembly*, int> uses;
  for (const PlacedPiece& piece : pieces) {
    if (piece.owner->shape && uses[piece.owner]++ == 0) owners.push_back(piece.owner);
  }
  const dvfShapeJoin join(file, owners);
  copy->hiddenNames = join.hiddenLayers();
  dvfAssembly* root = copy->rootDefinition;
  for (const auto& [owner, placement, look] : pieces) {
    if (uses.count(owner)) {
      if (!root->shape) dvfAssemblyCreateShape(root)->massProperties = massOf(pieces);
      join.add(root->shape, owner, placement.data(), look, true);
      if (--uses[owner] == 0 && consume) dvfAssemblyDeleteShape(owner);
      continue;
    }
    // This shape is in a file and no longer in memory. So it can't be merged, and a component that
    // refers to the file is added.
    dvfAssembly* child = dvfAssemblyCreate();
    dvfAssemblySetName(child, owner->name);
    dvfAssemblySetShapeFileName(child, owner->shapeFileName);
    child->appearance = look.whole;
    std::copy(placement.begin(), placement.end(), child->transform);
    dvfAssemblyAddChild(root, child);
  }
  if (root->shape) dvfShapeJoin::forgetComponents(root->shape);
}

// Removes the attribute "!ksId" from faces that have only triangles. It was only needed while
// shapes were merged, to find the faces to which assemblies give colours.
void dropMeshIds(const dvfAssembly* root) {
  if (!root->shape) return;
  dvfForEachContainer(root->shape, [](const dvfContainer* container) {
    for (dglFace* face = container->faces; face; face = face->next) {
      const dpgAttrEntry* id = dpgAttrListGetValue(&face->attributes, "!ksId");
      if (id && !face->surface) dpgAttrListRemove(&face->attributes, id->key);
    }
  });
}

void copyViewables(dvfFile* copy, const dvfAssembly* node, bool consume) {
  for (dvfViewable* viewable = dvfAssemblyDetailsGet(node).viewables; viewable;) {
    dvfViewable* next = viewable->next;
    if (consume) {
      dvfViewableDetach(viewable);
    } else {
      const dvfViewable* original = viewable;
      viewable = dvfViewableCreate(original->kind);
      dvfViewableSetFileName(viewable, original->fileName);
      dvfViewableSetName(viewable, original->name);
      viewable->type = original->type;
    }
    dvfAssemblyAddViewable(copy->rootDefinition, viewable);
    viewable = next;
  }
}

// Creates the nodes of `copy`, which will get the merged shape. If `file` has a library with
// definitions, the copy gets a library with one definition and a top node that is its instance.
// Otherwise it gets only a top node.
void createRoot(dvfFile* copy, const dvfFile* file) {
  const dvfAssembly* root = file->rootDefinition;
  dvfAssembly* definition = copy->rootDefinition = dvfAssemblyCreate();
  dvfAssemblySetName(definition, root->name);
  definition->lengthUnit = root->lengthUnit;
  definition->displayLengthUnit = root->displayLengthUnit;
  definition->massUnit = root->massUnit;
  definition->displayMassUnit = root->displayMassUnit;
  if (!file->rootLibrary) {
    copy->top = definition;
    definition->owner = copy;
    dvfAssemblySetSource(definition, copy->rootSource);
    return;
  }
  copy->rootLibrary = dvfAssemblyCreate();
  dvfAssemblySetName(copy->rootLibrary, file->rootLibrary->name);
  dvfFileLibraryPush(copy, copy->rootLibrary);
  dvfAssemblySetSource(copy->rootLibrary, copy->rootSource);
  dvfAssemblySetSource(definition, copy->rootSource);
  dvfAssemblyAddChild(copy->rootLibrary, definition);
  copy->top = dvfAssemblyCreate();
  copy->top->owner = copy;
  dvfAssemblySetName(copy->top, file->top->name);
  dvfAssemblySetAssemblyInstance(copy->top, definition);
}

// Copies the line styles of `file`, because each structure file has its own. The curves in `copy`
// then refer to the copies.
void copyStyles(dvfFile* copy, const dvfFile* file) {
  std::unordered_map<const dglEdgeLineStyle*, dglEdgeLineStyle*> copies;
  for (const dglEdgeLineStyle* style = file->edgeStyles ? file->edgeStyles->head : nullptr; style;
       style = style->next) {
    dglEdgeLineStyle* twin =
        dglEdgeLineStyleCreate(style->type, style->pattern, style->patternLength);
    twin->flags = style->flags;
    twin->thickness = style->thickness;
    twin->startOffset = style->startOffset;
    twin->endOffset = style->endOffset;
    twin->startStyle = style->startStyle;
    twin->endStyle = style->endStyle;
    twin->opacity = style->opacity;
    dglEdgeLineStyleListAppend(copy->edgeStyles, twin);
    copies[style] = twin;
  }
  const auto repoint = [&](auto* record) {
    for (; record; record = record->next) {
      const auto found = copies.find(record->lineStyle);
      if (found != copies.end()) record->lineStyle = found->second;
    }
  };
  if (!copy->rootDefinition->shape) return;
  dvfForEachContainer(copy->rootDefinition->shape, [&](dvfContainer* container) {
    repoint(container->curveArrays);
    repoint(container->datumAxes);
  });
}

}  // namespace

dvfFile* dvfFileCopyCollapsed(dvfFile* file, bool consume) {
  enum : int32_t { IN_ANOTHER_FILE = 11105 };
  if (!file->rootDefinition) return nullptr;
  dvfFileOrderLibraries(file);  // removes cycles, in which a component contains itself
  ProductGatherer gatherer;
  gatherer.add(file->rootDefinition, std::to_array(dmdIdentity), nullptr);
  if (const dvfAssembly* node = gatherer.elsewhere) {
    dpgError(IN_ANOTHER_FILE, 1,
             "Component [%s] is in a file of its own, not in the single shape\n",
             dpgShown(node->name));
    return nullptr;
  }
  dvfFile* copy = dvfFileCopy(file);
  if (!copy) return nullptr;
  createRoot(copy, file);
  copyShapes(copy, file, gatherer.pieces, consume);
  dropMeshIds(copy->rootDefinition);
  for (const dvfAssembly* node : gatherer.nodes) copyViewables(copy, node, consume);
  dvfFileRepointAppearances(copy, file);
  copyStyles(copy, file);
  if (consume) dvfFileDelete(file);
  return copy;
}
