// All shapes of a product as one.
#include <algorithm>
#include <unordered_map>

#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "geometry/dgl/edge_style.h"
#include "geometry/dmd/matrix.h"
#include "structure/dvf/appearance_merge.h"
#include "structure/dvf/assembly.h"
#include "structure/dvf/assembly_details.h"
#include "structure/dvf/component_colours.h"
#include "structure/dvf/datum.h"
#include "structure/dvf/file.h"
#include "structure/dvf/file_copy.h"
#include "structure/dvf/library_order.h"
#include "structure/dvf/shape.h"
#include "structure/dvf/shape_optimise.h"
#include "structure/dvf/shape_walk.h"
#include "structure/dvf/source.h"
#include "structure/dvf/viewable.h"

namespace {

// Visits the nodes from the libraries first, then those from the top node. A start that is null is
// passed over.
template <class Visit>
void forEachNode(const dvfFile* file, Visit visit) {
  for (dvfAssembly* start : {file->libraries, file->top}) {
    dvfAssemblyIter iter;
    dvfAssemblyIterInit(&iter, start);
    for (dvfAssembly* node = start; node; node = dvfAssemblyIterNext(&iter)) visit(node);
  }
}

// Counts how often Collapse::add will come to each node, by taking the same way down: the
// definition, then the children. If a product shows a group twice and the group shows a bolt three
// times, the bolt's definition gets 6. Any change to the way `add` walks has to be made here too.
// A component that contained itself would make this recursion endless.
void countUses(dvfAssembly* node) {
  node->refCount++;
  if (node->instanceOf) countUses(node->instanceOf);
  for (dvfAssembly* child = node->firstChild; child; child = child->nextSibling) countUses(child);
}

// A component that was converted in another file, or is to be.
const dvfAssembly* findElsewhere(const dvfFile* file) {
  const dvfAssembly* found = nullptr;
  forEachNode(file, [&](const dvfAssembly* node) {
    const dvfAssembly* definition = node->instanceOf;
    // A definition that is a library without children has its content in another file. The walk
    // goes on after a match, so the last such node is the one reported.
    if (definition && (definition->flags & DVF_ASSEMBLY_LIBRARY) && !definition->firstChild) {
      found = node;
    }
  });
  return found;
}

// Walks the product from its root definition and puts everything it meets into the root definition
// of the copy. A definition is visited once for each use, each time with another matrix. With
// `consume`, viewables are moved and shapes deleted on the way, which needs the counts of
// countUses in `refCount` beforehand.
class Collapse {
 public:
  Collapse(dvfFile* copy, bool consume) : copy_(copy), consume_(consume) {}

  // `matrix` leads from the node's own coordinates to those of the product.
  void add(dvfAssembly* node, const double matrix[16], dappAppearance* appearance) {
    // The node's own appearance wins over the one handed down, and is handed on to all below it.
    if (node->appearance) appearance = node->appearance;
    const bool paints = colours_.open(node);
    if (node->shape) {
      addShape(node, matrix, appearance);
    } else if (node->shapeFileName) {
      addChild(node, matrix, appearance);
    }
    addViewables(node);
    // The same matrix is passed on, as the component's transform was included when the walk came
    // down to it.
    if (node->instanceOf) add(node->instanceOf, matrix, appearance);
    for (dvfAssembly* child = node->firstChild; child; child = child->nextSibling) {
      const size_t length = colours_.enter(child);
      double placement[16];
      // The child's transform applies first, then that of everything above: an offset of 10 in a
      // parent that is moved by 100 ends up at 110.
      dmdMatrixMultiply(placement, child->transform, matrix);
      dappAppearance* own = colours_.find();
      // A colour found for this component beats the inherited appearance, but the child's own
      // appearance, looked at in the call, beats both.
      add(child, placement, own ? own : appearance);
      // Must undo `enter` before the next sibling, whose path starts from the same length.
      colours_.leave(length);
    }
    if (paints) colours_.close();
  }

 private:
  void addShape(dvfAssembly* node, const double matrix[16], dappAppearance* appearance) {
    dvfAssembly* root = copy_->rootDefinition;
    // Created with the first shape that arrives, so a product without loaded shapes leaves the
    // root without one.
    if (!root->shape) dvfAssemblyCreateShape(root);
    dvfAssemblyRestoreOrder(node);  // the copy reverses it
    dvfShapeCopy(root->shape, node->shape, matrix, appearance, true);
    if (const auto& layers = dvfAssemblyDetailsGet(node).hiddenLayers) {
      for (const char* layer : *layers) dvfFileSetSkipName(copy_, layer, false);
    }
    // The last visit deletes the shape. Of a definition used 6 times, the first 5 visits leave it
    // for those to come.
    if (consume_ && --node->refCount == 0) dvfAssemblyDeleteShape(node);
  }

  // Its shape was written before.
  void addChild(const dvfAssembly* node, const double matrix[16], dappAppearance* appearance) {
    // There is no geometry to copy, so a component that names the same shape file stands in for
    // it. It sits directly below the root and therefore takes the whole matrix as its transform.
    dvfAssembly* child = dvfAssemblyCreate();
    dvfAssemblySetName(child, node->name);
    dvfAssemblySetShapeFileName(child, node->shapeFileName);
    child->appearance = appearance;
    std::copy_n(matrix, 16, child->transform);
    dvfAssemblyAddChild(copy_->rootDefinition, child);
  }

  void addViewables(dvfAssembly* node) {
    for (dvfViewable* viewable = dvfAssemblyDetailsGet(node).viewables; viewable;) {
      // Read now, because moving the viewable to the new list changes its `next`, and otherwise
      // the variable soon holds the twin.
      dvfViewable* next = viewable->next;
      if (consume_) {
        dvfViewableDetach(viewable);
      } else {
        const dvfViewable* original = viewable;
        viewable = dvfViewableCreate(original->kind);
        dvfViewableSetFileName(viewable, original->fileName);
        dvfViewableSetName(viewable, original->name);
        viewable->type = original->type;
      }
      dvfAssemblyAddViewable(copy_->rootDefinition, viewable);
      viewable = next;
    }
  }

  dvfFile* copy_;
  bool consume_;
  dvfComponentColours colours_;
};

// The root, empty still: a library with one definition, which the top node shows.
void createRoot(dvfFile* copy, const dvfFile* file) {
  const dvfAssembly* root = file->rootDefinition;
  dvfAssembly* definition = copy->rootDefinition = dvfAssemblyCreate();
  dvfAssemblySetName(definition, root->name);
  definition->lengthUnit = root->lengthUnit;
  definition->displayLengthUnit = root->displayLengthUnit;
  definition->massUnit = root->massUnit;
  definition->displayMassUnit = root->displayMassUnit;
  if (!file->rootLibrary) {
    // Without a root library there is no instance in between: the definition is the top node
    // itself.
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

// Line styles belong to a file.
void copyStyles(dvfFile* copy, const dvfFile* file) {
  // Maps each style of the source to its twin, because the copied records still point to the
  // source's styles.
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
      // A record without a style, or with one that isn't in the source's list, stays as it is.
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

// Returns null on failure, and then `file` still belongs to the caller, even with `consume`. After
// a success with `consume`, `file` is gone and must not be used.
dvfFile* dvfFileCopyCollapsed(dvfFile* file, bool consume) {
  enum ErrorCode : int32_t { IN_ANOTHER_FILE = 11105 };
  if (!file->rootDefinition) return nullptr;
  if (const dvfAssembly* node = findElsewhere(file)) {
    dpgError(IN_ANOTHER_FILE, 1,
             "Component [%s] is in a file of its own, not in the single shape\n",
             dpgShown(node->name));
    return nullptr;
  }
  dvfFileOrderLibraries(file);  // no component contains itself afterwards
  dvfFile* copy = dvfFileCopy(file);
  if (!copy) return nullptr;
  createRoot(copy, file);
  if (consume) {
    // The counts only go up, so they have to start at zero. Counting begins at the root
    // definition, just like the walk below.
    forEachNode(file, [](dvfAssembly* node) { node->refCount = 0; });
    countUses(file->rootDefinition);
  }
  Collapse(copy, consume).add(file->rootDefinition, dmdIdentity, nullptr);
  // Has to follow the walk, which gives the copy appearances that belong to the source.
  dvfFileRepointAppearances(copy, file);
  copyStyles(copy, file);
  // Only now is nothing more read from the source; both steps above still need its records.
  if (consume) dvfFileDelete(file);
  return copy;
}
