/*
 * Walks a shape before it is written and collects in the context what the records will refer to:
 * appearances, attributes with their values, line styles, containers and section numbers.
 * prepare() starts the walk and goes down through bodies, levels of detail and containers to faces
 * and edges. Collecting the same item twice changes nothing, so shared edges and appearances need
 * no special care. The lookups reference() and writeUses() rely on these tables, so the walk has
 * to come first.
 */
#include <algorithm>

#include "foundation/dpg/driver_hooks.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/edge_style.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/surface.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "structure/dapp/appearance.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/curve_array.h"
#include "structure/dvf/shapes/feature.h"
#include "structure/dvf/shapes/shape.h"
#include "writers/ol/context.h"
#include "writers/ol/records/tables.h"

namespace ol {
namespace {

void useOfMeshes(Context* context) {
  for (dotLodSet* set = context->shape->octree->lodSets; set; set = set->next) {
    for (dotLod* lod = set->lods; lod; lod = lod->next) {
      for (dotGroup* group = lod->groups; group; group = group->next) {
        // The default appearance needs no entry, since reference() gives it the fixed number -2.
        if (group->appearance != dotDefaultAppearance) use(context, group->appearance);
      }
    }
  }
}

// Adds a section to the list of those that the file will contain, unless it is already there.
void addSection(Context* context, int32_t number) {
  std::vector<Section>& sections = context->sections;
  // Finds the first section that isn't lower, so that inserting before it keeps the list
  // ascending: adding 1 to 0, 3 gives 0, 1, 3.
  const auto place = std::find_if(sections.begin(), sections.end(),
                                  [=](const Section& s) { return s.number >= number; });
  if (place == sections.end() || place->number != number) sections.insert(place, {number});
}

// Exact geometry goes to section 4 in double precision, otherwise to section 3.
void addGeometry(Context* context) { addSection(context, context->doubles ? 4 : 3); }

void prepareEdge(Context* context, const dglMSCurve* edge) {
  context->attributes.merge(edge->attributes);
  // An edge without a curve still contributes its attributes, but doesn't cause a geometry
  // section.
  if (edge->curve) addGeometry(context);
}

bool isSwept(const dglSurface* surface) {
  return surface->type == DGL_SURFACE_EXTRUSION || surface->type == DGL_SURFACE_REVOLVE ||
         surface->type == DGL_SURFACE_RULED;
}

void prepareSurface(Context* context, dglFace* face) {
  addGeometry(context);
  // Swept surfaces get a NURB form in either case; the output flag decides whether it replaces the
  // original form or is added to it. Other surfaces get an additional one only if the face has no
  // default loop and the context allows more than one form.
  if (isSwept(face->surface) && context->file->outputFlags & DVF_OUTPUT_ANALYTICAL) {
    context->faceForms.replaceByNurb(face, context->file->limits);
  } else if (isSwept(face->surface) || (!face->defaultLoop && !context->oneForm)) {
    context->faceForms.addNurb(face, context->file->limits);
  }
  context->faceForms.turnLoops(face);
  for (const dglLoop* loop : loopsOf(face)) {
    for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
      if (edge->edge) prepareEdge(context, edge->edge);
    }
  }
}

void prepareContainer(Context* context, const dvfContainer* container) {
  for (const dvfCurveArray* a = container->curveArrays; a; a = a->next) {
    context->attributes.merge(a->attributes);
    use(context, a->appearance);
    if (a->lineStyle) context->lineStyles.emplace(a->lineStyle, -1);
    for (int32_t i = 0; i < a->count; i++) prepareEdge(context, a->curves[i]);
  }
  for (const dglEdgeList* list = container->edgeLists; list; list = list->next) {
    // Even a list without curves causes section 2.
    addSection(context, 2);
    for (int32_t i = 0; i < list->count; i++) prepareEdge(context, list->curves[i]);
  }
  for (dglFace* face = container->faces; face; face = face->next) {
    context->attributes.merge(face->attributes);
    // Keeps the first appearance found on a face in any container, even one that use() then
    // ignores because it belongs to another file.
    if (!context->firstAppearance) context->firstAppearance = face->appearance;
    use(context, face->appearance);
    if (face->surface) prepareSurface(context, face);
    dpgDriver.progressUpdate();
  }
  prepareDatums(context, container);
  prepareMarkups(context, container);
  dpgDriver.progressUpdate();
}

// Recursion covers the children and the loop the siblings, so a feature's attributes are numbered
// before those of its children.
void mergeFeatures(Context* context, const dvfFeature* first) {
  for (const dvfFeature* feature = first; feature; feature = feature->next) {
    context->attributes.merge(feature->attributes);
    mergeFeatures(context, feature->firstChild);
  }
}

}  // namespace

// Ignores null and appearances of other files; reference() returns -1 for those that were never
// collected.
void use(Context* context, const dappAppearance* appearance) {
  if (appearance && appearance->owner == context->file->appearances) {
    context->appearances.emplace(appearance, 0);
  }
}

// Numbers new keys, and new values within each key, in the order they are met, which is from the
// end of each list. The values x, y, x of a new key give x number 0 and y number 1; the last step
// finds x again and adds nothing.
void AttributeTable::merge(const dpgAttrList& list) {
  for (int32_t i = list.count - 1; i >= 0; i--) {
    const dpgAttrEntry* entry = list.entries[i];
    const auto [place, isNew] =
        places_.emplace(entry->key, static_cast<int32_t>(attributes_.size()));
    if (isNew) attributes_.push_back({entry->key, {}, {}});
    // Taken only after push_back, which can move the elements and invalidate earlier references.
    Attribute& attribute = attributes_[place->second];
    for (int32_t j = entry->count - 1; j >= 0; j--) {
      const auto valuePlace = static_cast<int32_t>(attribute.values.size());
      if (attribute.places.emplace(entry->values[j], valuePlace).second) {
        attribute.values.push_back(entry->values[j]);
      }
    }
  }
}

// Every key and value must have been merged before, because at() throws for unknown ones. For the
// values x, y, x above it writes 0, 1, 0.
void AttributeTable::writeUses(Output* output, const dpgAttrList& list) const {
  for (int32_t i = 0; i < list.count; i++) {
    const dpgAttrEntry* entry = list.entries[i];
    AttributeUseRecord use{.attribute = places_.at(entry->key), .values = {}};
    const Attribute& attribute = attributes_[use.attribute];
    for (int32_t j = 0; j < entry->count; j++) {
      use.values.push_back(attribute.places.at(entry->values[j]));
    }
    write(output, std::move(use));
  }
}

// Call this once for a context, since a second call would append all containers again.
void prepare(Context* context) {
  const dvfShape* shape = context->shape;
  useOfMeshes(context);
  mergeFeatures(context, shape->features);
  addSection(context, 0);
  for (const dvfBody* body = shape->bodies; body; body = body->next) {
    context->attributes.merge(body->attributes);
    for (const dvfBodyLod* lod = body->lods; lod; lod = lod->next) {
      addSection(context, 1);
      for (const dvfContainer* container = lod->containers; container;
           container = container->next) {
        context->containers.push_back(container);
        prepareContainer(context, container);
      }
    }
  }
  for (const dvfAttributeGroup* group = context->node->attributeGroups; group;
       group = group->next) {
    // The same condition selects the groups in writeMeshes(), whose results refer to these
    // attributes through writeUses().
    if (dvfIsLoadCaseName(group)) context->attributes.merge(group->attributes);
  }
}

int32_t reference(const Context* context, const dappAppearance* appearance) {
  if (appearance && appearance == dotDefaultAppearance) return -2;
  const auto used = context->appearances.find(appearance);
  return used != context->appearances.end() ? used->second : -1;
}

}  // namespace ol
