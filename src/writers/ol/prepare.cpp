#include "foundation/dpg/driver_hooks.h"
#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/edge_style.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/ms_curve.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "structure/dapp/appearance.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly.h"
#include "structure/dvf/attribute_group.h"
#include "structure/dvf/body.h"
#include "structure/dvf/curve_array.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "structure/dvf/shape.h"
#include "writers/ol/context.h"
#include "writers/ol/records/tables.h"

namespace ol {
namespace {

void use(Context* context, const dappAppearance* appearance) {
  if (appearance && appearance->owner == context->file->appearances) {
    context->appearances.emplace(appearance, 0);
  }
}

void useOfMeshes(Context* context) {
  for (dotLodSet* set = context->shape->octree->lodSets; set; set = set->next) {
    for (dotLod* lod = set->lods; lod; lod = lod->next) {
      for (dotGroup* group = lod->groups; group; group = group->next) {
        if (group->appearance != dotDefaultAppearance) use(context, group->appearance);
      }
    }
  }
}

// What this writer can't put into a file yet; null when there is nothing of it.
const char* unsupported(const dvfShape* shape, const dvfContainer* container) {
  if (shape->features) return "Shape files with a feature tree";
  if (container->edgeLists) return "Shape files with wireframes";
  if (container->points || container->datumAxes || container->datumCsyses) {
    return "Shape files with datums";
  }
  if (container->annotations) return "Shape files with annotations";
  for (const dglFace* face = container->faces; face; face = face->next) {
    if (face->surface) return "Shape files with exact surfaces";
  }
  for (const dvfCurveArray* a = container->curveArrays; a; a = a->next) {
    for (int32_t i = 0; i < a->count; i++) {
      if (a->curves[i]->curve) return "Shape files with exact curves";
    }
  }
  return nullptr;
}

void prepareContainer(Context* context, const dvfContainer* container) {
  for (const dvfCurveArray* a = container->curveArrays; a; a = a->next) {
    context->attributes.merge(a->attributes);
    use(context, a->appearance);
    if (a->lineStyle) context->lineStyles.emplace(a->lineStyle, -1);
    for (int32_t i = 0; i < a->count; i++) context->attributes.merge(a->curves[i]->attributes);
  }
  for (const dglFace* face = container->faces; face; face = face->next) {
    context->attributes.merge(face->attributes);
    if (!context->firstAppearance) context->firstAppearance = face->appearance;
    use(context, face->appearance);
  }
  dpgDriver.progressUpdate();
}

}  // namespace

void AttributeTable::merge(const dpgAttrList& list) {
  for (int32_t i = list.count - 1; i >= 0; i--) {
    const dpgAttrEntry* entry = list.entries[i];
    const auto [place, isNew] =
        places_.emplace(entry->key, static_cast<int32_t>(attributes_.size()));
    if (isNew) attributes_.push_back({entry->key, {}, {}});
    Attribute& attribute = attributes_[place->second];
    for (int32_t j = entry->count - 1; j >= 0; j--) {
      const auto valuePlace = static_cast<int32_t>(attribute.values.size());
      if (attribute.places.emplace(entry->values[j], valuePlace).second) {
        attribute.values.push_back(entry->values[j]);
      }
    }
  }
}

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

bool prepare(Context* context) {
  const dvfShape* shape = context->shape;
  useOfMeshes(context);
  context->sections = {{0}};
  for (const dvfBody* body = shape->bodies; body; body = body->next) {
    context->attributes.merge(body->attributes);
    for (const dvfBodyLod* lod = body->lods; lod; lod = lod->next) {
      if (context->sections.size() == 1) context->sections.push_back({1});
      for (const dvfContainer* container = lod->containers; container;
           container = container->next) {
        if (const char* what = unsupported(shape, container)) {
          dvfNotBuilt(what);
          return false;
        }
        prepareContainer(context, container);
      }
    }
  }
  for (const dvfAttributeGroup* group = context->node->attributeGroups; group;
       group = group->next) {
    if (!dvfIsLoadCaseName(group)) continue;
    dvfNotBuilt("Shape files with results of an analysis");
    return false;
  }
  return true;
}

int32_t reference(const Context* context, const dappAppearance* appearance) {
  if (appearance && appearance == dotDefaultAppearance) return -2;
  const auto used = context->appearances.find(appearance);
  return used != context->appearances.end() ? used->second : -1;
}

}  // namespace ol
