/*
 * Merges the shapes of several components while keeping hidden and shown layers of one name apart.
 * The constructor walks all nodes and settles which names are hidden and which of them change.
 * add() and renameLayers() only read that result, so the layers of the nodes must be complete when
 * the object is made. Layer names are compared by pointer throughout, which works because they are
 * shared strings.
 */
#include "structure/dvf/shapes/shape_join.h"

#include <algorithm>
#include <string>
#include <unordered_set>

#include "foundation/dpg/string_table.h"
#include "mesh/dot/lod.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/component_colours.h"
#include "structure/dvf/file.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/datum.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_optimise.h"
#include "structure/dvf/shapes/shape_walk.h"

namespace {

// Calls `visit` for each layer name in a shape. `visit` may replace the name by another shared
// string (dpgStringShare).
template <class Visit>
void forEachLayer(const dvfShape* shape, Visit visit) {
  // The key is tested in the condition of the inner loop, so entries with other keys are passed
  // over. A layer entry with several values gives one visit for each.
  const auto visitAll = [&](const dpgAttrList& attributes) {
    for (int32_t i = 0; i < attributes.count; i++) {
      dpgAttrEntry* entry = attributes.entries[i];
      for (int32_t k = 0; entry->key == dpgLayerKey && k < entry->count; k++)
        visit(entry->values[k]);
    }
  };
  const auto visitRecords = [&](const auto* record) {
    for (; record; record = record->next) visitAll(record->attributes);
  };
  visitRecords(shape->bodies);
  dvfForEachContainer(shape, [&](const dvfContainer* container) {
    visitRecords(container->faces);
    visitRecords(container->curveArrays);
    visitRecords(container->annotations);
    visitRecords(container->points);
    visitRecords(container->datumAxes);
    visitRecords(container->datumCsyses);
  });
}

// Compares pointers, not characters, so both sides must come from dpgStringShare.
bool contains(const std::vector<const char*>& names, const char* name) {
  return std::find(names.begin(), names.end(), name) != names.end();
}

void paintFaces(const dvfShape* shape, const dvfComponentLook& look) {
  std::unordered_map<std::string, dappAppearance*> colours;
  for (const auto& [id, appearance] : look.faces) colours[id] = appearance;
  dvfForEachContainer(shape, [&](const dvfContainer* container) {
    for (dglFace* face = container->faces; face; face = face->next) {
      const char* id = dpgAttrListGetId(&face->attributes);
      // A std::string can't be made from null, so a face without an id is treated like one that
      // isn't in the map and keeps its look.
      const auto colour = id ? colours.find(id) : colours.end();
      if (colour == colours.end()) continue;
      face->appearance = colour->second;
      if (face->tessellation) dotLodSetSetAppearance(face->tessellation, colour->second);
    }
  });
}

}  // namespace

// Collects three sets: `known` has the names hidden anywhere, `shown` those that at least one node
// shows, `used` every layer name that occurs. A hidden name that is also in `shown` gets the first
// free suffix. If A hides "AXES" and B shows it, "AXES" is in `used`, so "AXES_2" is tried, then
// "AXES_3" if some shape has "AXES_2" already. Each node needs a shape, since forEachLayer() reads
// its bodies.
dvfShapeJoin::dvfShapeJoin(const dvfFile* file, const std::vector<dvfAssembly*>& nodes)
    : file_(file) {
  std::unordered_set<const dvfAssembly*> seen;
  std::unordered_set<const char*> used, shown, known;
  const auto hide = [&](const std::vector<const char*>& names) {
    for (const char* name : names) {
      if (known.insert(name).second) hidden_.push_back(name);
    }
  };
  hide(file->hiddenNames);
  for (const dvfAssembly* node : nodes) {
    if (!seen.insert(node).second) continue;
    const std::vector<const char*>& names = hiddenIn(node);
    hide(names);
    forEachLayer(node->shape, [&](const char* name) {
      used.insert(name);
      if (!contains(names, name)) shown.insert(name);
    });
  }
  for (const char*& name : hidden_) {
    if (!shown.count(name)) continue;
    const char* own = name;
    for (int i = 2; !used.insert(own).second; i++) {
      own = dpgStringShare((std::string(name) + "_" + std::to_string(i)).c_str());
    }
    // `name` refers into hidden_. The map entry is made under the old name before `name` takes the
    // new one.
    name = renamed_[name] = own;
  }
}

// A node's own list replaces that of the file and isn't combined with it, so an empty own list
// hides nothing.
const std::vector<const char*>& dvfShapeJoin::hiddenIn(const dvfAssembly* node) const {
  const auto& own = dvfAssemblyDetailsGet(node).hiddenLayers;
  return own ? *own : file_->hiddenNames;
}

void dvfShapeJoin::renameLayers(const dvfAssembly* owner, dvfShape* shape) const {
  const std::vector<const char*>& names = hiddenIn(owner);
  forEachLayer(shape, [&](const char*& name) {
    const auto renamed = renamed_.find(name);
    if (renamed != renamed_.end() && contains(names, name)) name = renamed->second;
  });
}

void dvfShapeJoin::add(dvfShape* target, dvfAssembly* source, const double placement[16],
                       const dvfComponentLook& look, bool merge) const {
  dvfAssemblyRestoreOrder(source);  // needed because the copy reverses the order
  const bool isPainted = !look.faces.empty() || (look.missing && !look.whole);
  const std::vector<const char*>& names = hiddenIn(source);
  const bool isRenamed = std::any_of(names.begin(), names.end(),
                                     [this](const char* name) { return renamed_.count(name) > 0; });
  if (!isPainted && !isRenamed) {
    dvfShapeCopy(target, source->shape, placement, look.whole, merge);
    return;
  }
  // Colours and layer names are changed in a temporary copy, so the source keeps its own. This
  // must happen before the last copy, because merging compares attributes and mixes the content
  // with that of `target`. The first copy isn't placed and already applies look.whole, so the last
  // one gets the placement and no appearance.
  dvfAssembly* dressed = dvfAssemblyCreate();
  dvfShape* shape = dvfAssemblyCreateShape(dressed);
  dvfShapeCopy(shape, source->shape, nullptr, look.whole, false);
  dvfAssemblyRestoreOrder(dressed);
  if (look.missing && !look.whole) dvfShapeReplaceAppearance(shape, nullptr, look.missing);
  paintFaces(shape, look);
  renameLayers(source, shape);
  dvfShapeCopy(target, shape, placement, nullptr, merge);
  dvfAssemblyDelete(dressed);
}

// Call this after the last add(), since annotations added later would keep their references.
void dvfShapeJoin::forgetComponents(const dvfShape* merged) {
  dvfShapeVisitAnnotations(merged, [](dvfMarkup* markup) {
    dvfMarkupRenamePaths(markup, [](const char*) { return nullptr; });
    return false;
  });
}
