/*
 * Thins out a shape after reading, in place, by walking the linked lists in its containers and
 * deleting records by layer or by face kind. The index of faces holds plain pointers into the same
 * lists, so it has to be made after the removals; a face deleted later would leave a dangling
 * entry.
 */
#include "readers/load/clean.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

#include "foundation/dpg/driver_hooks.h"
#include "foundation/dpg/error.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/file.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/shape_walk.h"

namespace {

using Names = std::vector<const char*>;  // shared strings

// Names are compared by pointer, which works only because both sides are shared strings; an equal
// text stored elsewhere wouldn't match. An element without a layer is never hidden. With "A"
// hidden, a face on "A" and "B" is hidden if `any` is set, but not otherwise.
bool isHidden(const Names& hidden, const dpgAttrList& attributes, bool any) {
  const dpgAttrEntry* layers = dpgAttrListGetValue(&attributes, dpgLayerKey->name);
  if (!layers) return false;
  const auto isListed = [&](const char* layer) {
    return std::find(hidden.begin(), hidden.end(), layer) != hidden.end();
  };
  const char* const* end = layers->values + layers->count;
  return any ? std::any_of(layers->values, end, isListed)
             : std::all_of(layers->values, end, isListed);
}

// `next` is read first because `remove` deletes the record. The list's head isn't updated here, so
// `remove` must unlink the record itself.
template <class Record, class Test>
void removeIf(Record* first, void (*remove)(Record*), Test test) {
  for (Record *record = first, *next; record; record = next) {
    next = record->next;
    if (test(record)) remove(record);
  }
}

// Removes datum planes unless `planes` is set, and surfaces that belong to no solid (quilts) unless
// `quilts` is set. When quilts were removed and at most datum planes are left, the edge lists would
// belong to nothing and are removed, too.
void removeDatumFaces(dvfContainer* container, bool planes, bool quilts) {
  bool removed = false, kept = false;
  removeIf(container->faces, dglFaceDelete, [&](const dglFace* face) {
    if (face->kind == DVF_FACE_DATUM) return !planes;
    if (face->kind == DVF_FACE_COSMETIC) {
      // A cosmetic face stays whatever the flags are, and it keeps the edge lists too.
      kept = true;
      return false;
    }
    removed |= !quilts;
    return !quilts;
  });
  while (removed && !kept && container->edgeLists) dglEdgeListDelete(container->edgeLists);
}

}  // namespace

std::vector<const char*> dvfAssemblyGetHiddenLayers(const dvfFile* file, const dvfAssembly* node) {
  Names hidden = file->hiddenNames;
  if (const auto& own = dvfAssemblyDetailsGet(node).hiddenLayers) {
    // The search covers names appended so far, so repeats within the node's own list are dropped
    // as well. With "A" from the file and "B", "C", "B", "A" from the node, the result is "A",
    // "B", "C".
    std::copy_if(own->rbegin(), own->rend(), std::back_inserter(hidden), [&](const char* name) {
      return std::find(hidden.begin(), hidden.end(), name) == hidden.end();
    });
  }
  return hidden;
}

void dvfAssemblyRemoveHiddenLayerItems(dvfFile* file, dvfAssembly* node, bool any) {
  if (!node->shape) return;
  const Names hidden = dvfAssemblyGetHiddenLayers(file, node);
  if (hidden.empty()) return;
  dpgDriver.progressUpdate();
  constexpr uint8_t kNoRule = 0, kAllHidden = 1;
  if (file->layerRule != kNoRule) any = file->layerRule != kAllHidden;
  const auto test = [&](const auto* record) { return isHidden(hidden, record->attributes, any); };
  dvfForEachContainer(node->shape, [&](dvfContainer* container) {
    removeIf(container->curveArrays, dvfCurveArrayDelete, test);
    removeIf(container->faces, dglFaceDelete, test);
    removeIf(container->annotations, dvfMarkupDelete, test);
  });
}

void dvfAssemblyRemoveDatumFaces(dvfFile* file, dvfAssembly* node) {
  const bool planes = file->outputFlags & DVF_OUTPUT_DATUM_PLANE;
  const bool quilts = file->outputFlags & DVF_OUTPUT_DATUM_QUILT;
  if (!node->shape || (planes && quilts)) return;
  for (dvfBody *body = node->shape->bodies, *next; body; body = next) {
    next = body->next;
    if (body->kind != DVF_BODY_DATUM) continue;
    // Without lods there are no faces to sort by kind, so the body goes as a whole, even if one of
    // the two flags is set.
    if (!body->lods && body->lodSet) {
      dvfBodyDelete(body);
    } else {
      dvfForEachContainer(
          body, [&](dvfContainer* container) { removeDatumFaces(container, planes, quilts); });
    }
  }
}

void dvfAssemblyIndexFaces(const dvfFile* file, dvfAssembly* node) {
  const bool isLight = file->optionFlags & DVF_OPTION_BORROWED_RECIPE;
  if (!node->shape || !(isLight || file->optionFlags & DVF_OPTION_FACE_IDS)) return;
  auto& faces = dvfAssemblyDetailsMake(node)->faceIds;
  // Entries from an earlier call may point to faces that have been deleted since.
  faces.clear();
  dvfForEachContainer(node->shape, [&](const dvfContainer* container) {
    for (dglFace* face = container->faces; face; face = face->next) {
      const char* id = dpgAttrListGetId(&face->attributes);
      if (!id || !*id) continue;
      // Base 0 lets strtol accept prefixes: "A12" gives "12", but "A0x1F" gives "31" and "A012"
      // gives "10". An id without a number after its first character gives "0".
      const std::string key = isLight ? std::to_string(strtol(id + 1, nullptr, 0)) : id;
      // emplace doesn't overwrite, so the first face keeps the key. With number keys, "A12" and
      // "B12" collide.
      if (faces.emplace(key, face).second) continue;
      dpgWarning(1, "FaceID (%s) already refers to another face not storing in Map\n", key.c_str());
    }
  });
}
