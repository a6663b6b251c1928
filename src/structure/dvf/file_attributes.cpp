#include "structure/dvf/file_attributes.h"

#include <algorithm>
#include <cassert>
#include <cstdlib>
#include <string>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/string_table.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/file.h"

namespace {

constexpr int32_t kBlock = 16;

template <class T>
void grow(T** array, int32_t count) {
  *array = static_cast<T*>(dpgRealloc(*array, (count + kBlock) * sizeof **array));
}

// The structure file has several lists of attributes, for example one for new nodes and one for
// bodies. An attribute can belong to several of them. Calls `change` for each list to which the
// attribute with this index belongs.
template <class Change>
void forEachList(dvfFile* file, int32_t index, Change change) {
  assert(index >= 0 && index < file->attributeCount);
  for (int32_t list = DVF_ATTRIBUTES_COUNT; list-- > 0;) {
    if (file->attributeFlags[index] & 1u << list) change(&file->attributeLists[list]);
  }
}

}  // namespace

int32_t dvfFileRegisterAttribute(dvfFile* file, const char* name) {
  const dpgAttrKey* key = dpgAttrKeyFromName(name, true);
  int32_t index = file->attributeCount - 1;
  while (index >= 0 && file->attributeKeys[index] != key) index--;
  if (index < 0) {
    index = file->attributeCount;
    if (index % kBlock == 0) {
      grow(&file->attributeKeys, index);
      grow(&file->attributeFlags, index);
      grow(&file->attributeIcons, index);
      grow(&file->levelIcons, index);
    }
    file->attributeKeys[index] = key;
    file->levelIcons[index] = 0;
    file->attributeCount++;
  }
  file->attributeFlags[index] = drcpFileGetAttrFlag(file->recipe, name);
  file->attributeIcons[index] = drcpFileGetAttrIcon(file->recipe, name);
  return index;
}

void dvfFileAddAttributeValue(dvfFile* file, int32_t index, const char* value) {
  if (!value) return;
  forEachList(file, index, [&](dpgAttrList* list) {
    dpgAttrListAddValue(list, file->attributeKeys[index], dpgStringShare(value));
  });
}

void dvfFileSetAttributeValue(dvfFile* file, int32_t index, const char* value) {
  if (!value) {
    dpgPrint("Should use dvfFileDeleteAttributeValue\n");
    dvfFileDeleteAttributeValue(file, index);
    return;
  }
  forEachList(file, index, [&](dpgAttrList* list) {
    dpgAttrListSetValue(list, file->attributeKeys[index], dpgStringShare(value));
  });
}

void dvfFileDeleteAttributeValue(dvfFile* file, int32_t index) {
  forEachList(file, index,
              [&](dpgAttrList* list) { dpgAttrListRemove(list, file->attributeKeys[index]); });
}

char* dvfFileAttrListPath(dvfFile* file, int32_t list) {
  assert(list >= 0 && list < DVF_ATTRIBUTES_COUNT);
  std::string path;
  int32_t depth = 0;
  for (int32_t i = 0; i < file->attributeCount; i++) {
    if (!(file->attributeFlags[i] & 1u << list)) continue;
    const dpgAttrEntry* entry =
        dpgAttrListGetEntry(&file->attributeLists[list], file->attributeKeys[i], DPG_ATTR_FIND);
    if (!entry) continue;
    if (!path.empty()) path += '/';
    path += file->attributeKeys[i]->name;
    for (int32_t value = 0; value < entry->count; value++) {
      path.append("_").append(entry->values[value]);
    }
    file->levelIcons[depth++] = file->attributeIcons[i];
  }
  std::fill(file->levelIcons + depth, file->levelIcons + file->attributeCount, 0);
  return dpgStrdup(path.c_str());
}

bool dvfFileIsFilteredByAttributes(dvfFile* file) {
  if (!file->recipe->filter) return false;
  dpgOwned<char> path(dvfFileAttrListPath(file, DVF_ATTRIBUTES_FILTER));
  return *path && drcpFileIsFiltered(file->recipe, path.get());
}

int32_t dvfAttrListGetInteger(dpgAttrList* list, const dpgAttrKey* key) {
  const dpgAttrEntry* entry = dpgAttrListGetEntry(list, key, DPG_ATTR_FIND);
  return entry && entry->count > 0 ? atoi(entry->values[0]) : 0;
}
