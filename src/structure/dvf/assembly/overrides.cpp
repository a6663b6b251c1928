#include "structure/dvf/assembly/overrides.h"

#include <cassert>
#include <unordered_map>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/string_table.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"

using OverrideKey = std::pair<const dappAppearance*, const char*>;

struct OverrideKeyHash {
  size_t operator()(const OverrideKey& key) const {
    return std::hash<const void*>()(key.first) * 31 + std::hash<const void*>()(key.second);
  }
};

struct dvfOverrideIndex {
  std::unordered_map<OverrideKey, dvfComponentOverride*, OverrideKeyHash> overrides;
};

namespace {

// An override gives an appearance to the node itself or to a component below it. Returns the node's
// override with this appearance for the component at `path`, or null if there is none.
dvfComponentOverride* findOverride(dvfAssemblyDetails* details, dappAppearance* appearance,
                                   const char* path) {
  if (!details->overrideIndex) {
    details->overrideIndex = new dvfOverrideIndex;
    for (dvfComponentOverride* o = details->componentOverrides; o; o = o->next) {
      details->overrideIndex->overrides.insert({{o->appearance, o->path}, o});
    }
  }
  const auto& overrides = details->overrideIndex->overrides;
  const auto found = overrides.find({appearance, path});
  if (found == overrides.end()) return nullptr;
  assert(found->second->appearance == appearance && found->second->path == path);
  return found->second;
}

// Viewers apply the overrides in their order, and the last one wins. So one that now covers a whole
// component must come before those of single faces that were added earlier.
void moveToFront(dvfAssemblyDetails* details, dvfComponentOverride* moved) {
  dvfComponentOverride** link = &details->componentOverrides;
  while (*link != moved) link = &(*link)->next;
  *link = moved->next;
  moved->next = details->componentOverrides;
  details->componentOverrides = moved;
}

template <class T>
void freeOverrides(T* first) {
  while (first) {
    T* next = first->next;
    dvfStringArrayFree(&first->faceIds);
    free(first);
    first = next;
  }
}

}  // namespace

void dvfComponentOverridesRelinked(dvfAssembly* node) {
  if (!node->details) return;
  delete node->details->overrideIndex;
  node->details->overrideIndex = nullptr;
}

int dvfStringArrayAdd(dvfStringArray* array, const char* string) {
  if (!string) return 0;
  const int32_t count = array->count;
  // The array has room for 16 strings at first, and its size is doubled when it is full. So it is
  // full when `count` is a power of two from 16 on.
  if (count == 0 || (count >= 16 && (count & (count - 1)) == 0)) {
    array->strings = static_cast<const char**>(
        dpgRealloc(array->strings, (count ? 2 * count : 16) * sizeof *array->strings));
  }
  array->strings[array->count++] = dpgStringShare(string);
  return 1;
}

void dvfStringArrayFree(dvfStringArray* array) {
  free(array->strings);
  *array = {};
}

void dvfAssemblyAddIdToList(dvfStringArray* array, const char* string, int32_t skip) {
  if (skip == 0 && dvfAssemblyListHasId(array, string)) dvfStringArrayAdd(array, string);
}

bool dvfAssemblyListHasId(const dvfStringArray* array, const char* string) {
  const char* shared = dpgStringShare(string, false);
  for (int32_t i = array->count; i-- > 0;) {
    if (array->strings[i] == shared) return false;
  }
  return true;
}

dvfComponentOverride* dvfAssemblyAddComponentAppearance(dvfAssembly* node,
                                                        dappAppearance* appearance, int32_t mode,
                                                        const char* path, const char* faceId) {
  if (!appearance) return nullptr;
  const char* sharedPath = dpgStringShare(path);
  dvfAssemblyDetails* details = dvfAssemblyDetailsMake(node);
  dvfComponentOverride* match = findOverride(details, appearance, sharedPath);
  if (match) {
    // `match` gives the appearance to a component or to some of its faces. If it lists no faces,
    // the whole component has the appearance already, so there is nothing to add.
    if (match->faceIds.count == 0) return match;
    if (!faceId) {
      dvfStringArrayFree(&match->faceIds);
      moveToFront(details, match);
    }
  } else {
    match = static_cast<dvfComponentOverride*>(dpgCalloc(1, sizeof(dvfComponentOverride)));
    match->appearance = appearance;
    match->path = sharedPath;
    match->flags = mode != 1 ? 1 : 0;
    match->next = details->componentOverrides;
    details->componentOverrides = match;
    details->overrideIndex->overrides[{appearance, sharedPath}] = match;
  }
  dvfStringArrayAdd(&match->faceIds, faceId);
  return match;
}

dvfFaceOverride* dvfAssemblyAddFaceAppearance(dvfAssembly* node, dappAppearance* appearance,
                                              const char* faceId) {
  if (!appearance) return nullptr;
  dvfAssemblyDetails* details = dvfAssemblyDetailsMake(node);
  dvfFaceOverride* match = details->faceOverrides;
  while (match && match->appearance != appearance) match = match->next;
  if (match) {
    if (match->faceIds.count == 0) return match;
    if (!faceId) dvfStringArrayFree(&match->faceIds);
  } else {
    match = static_cast<dvfFaceOverride*>(dpgCalloc(1, sizeof(dvfFaceOverride)));
    match->appearance = appearance;
    match->next = details->faceOverrides;
    details->faceOverrides = match;
  }
  dvfStringArrayAdd(&match->faceIds, faceId);
  return match;
}

void dvfComponentOverridesFree(dvfComponentOverride* first) { freeOverrides(first); }

void dvfFaceOverridesFree(dvfFaceOverride* first) { freeOverrides(first); }
