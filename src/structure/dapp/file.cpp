/*
 * Fills, searches, copies and frees the tables that own materials, textures, image references and
 * appearances. An entry sits in a linked list, which keeps the order, and in the index, which
 * finds it by dappKey; dappAppend updates both. The Add functions search the index before they
 * append, and the Keep functions build on them by deleting a rejected entry. The parts of an
 * appearance must enter the table before the appearance itself, since dappAppend asserts that they
 * belong to the same table.
 */
#include "structure/dapp/file.h"

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "structure/dapp/appearance.h"
#include "structure/dapp/index.h"

namespace {

enum : int32_t { APPEARANCE_WITHOUT_NAME = 4000 };

// The result refers to a list inside the index, or to a shared empty list if nothing matches. Use
// it before the index changes, as adding or removing an entry may invalidate it.
template <class T>
const std::vector<T*>& findEqual(dappFile* table, const T* entry) {
  return dappEntriesOf(table, entry).find(dappKey(entry));
}

template <class T>
T* findFirstEqual(dappFile* table, const T* entry) {
  const std::vector<T*>& equal = findEqual(table, entry);
  return equal.empty() ? nullptr : equal.front();
}

// Unlike findFirstEqual, accepts null, so that an appearance without a certain texture stays
// without it when copied.
template <class T>
T* findLastEqual(dappFile* table, const T* entry) {
  if (!entry) return nullptr;
  const std::vector<T*>& equal = findEqual(table, entry);
  return equal.empty() ? nullptr : equal.back();
}

template <class T>
T* addOnce(dappFile* table, T* entry) {
  if (!table || !entry) return nullptr;
  if (T* equal = findFirstEqual(table, entry)) return equal;
  dappAppend(table, entry);
  return entry;
}

// Frees all materials, textures or appearances in a list of an appearance table. The table's index
// isn't updated, so this is only for a table that is being deleted.
template <class T, class Free>
void freeList(dappList<T>* list, Free freeEntry) {
  for (T* entry = list->first; entry;) {
    // The next entry must be read before this one is freed.
    T* next = entry->next;
    // Without an owner, an entry counts as detached: dappRemove returns at once for it and doesn't
    // search the list that is being freed.
    entry->owner = nullptr;
    freeEntry(entry);
    entry = next;
  }
  *list = {};
}

}  // namespace

dappFile* dappFileCreate() {
  auto* table = static_cast<dappFile*>(dpgCalloc(1, sizeof(dappFile)));
  // The index holds C++ containers, so it needs new and delete, while the plain table is released
  // with free.
  table->index = new dappIndex;
  return table;
}

void dappFileDelete(dappFile* table) {
  if (!table) return;
  // Appearances go first because they point to entries of the other three lists.
  freeList(&table->appearances, dappAppearanceDelete);
  freeList(&table->imageRefs, dappImageRefDelete);
  freeList(&table->textures, dappTextureDelete);
  freeList(&table->materials, dappMaterialDelete);
  delete table->index;
  free(table);
}

// Copies the parts first, because dappAppearanceCopyToFile looks them up in the new table. Entries
// are appended without a search, so duplicates, names and order stay as they were.
dappFile* dappFileCopy(dappFile* table, bool link) {
  if (!table) return nullptr;
  dappFile* copy = dappFileCreate();
  for (auto* m = table->materials.first; m; m = m->next) dappAppend(copy, dappMaterialClone(m));
  for (auto* i = table->imageRefs.first; i; i = i->next) dappAppend(copy, dappImageRefCopy(i));
  for (auto* t = table->textures.first; t; t = t->next) dappAppend(copy, dappTextureClone(t));
  for (auto* a = table->appearances.first; a; a = a->next) {
    dappAppearance* twin = dappAppearanceCopyToFile(a, copy);
    dappAppend(copy, twin);
    if (link) {
      // Overwrites the link from an earlier copy, so `forward` of the original leads to the latest
      // linked copy.
      a->forward = twin;
      twin->forward = a;
    }
  }
  return copy;
}

// Creates an appearance that refers to the parts in `table` whose content equals that of the
// original's parts. A part without an equal one there becomes null. The result isn't in the table
// yet; the caller appends it.
dappAppearance* dappAppearanceCopyToFile(const dappAppearance* appearance, dappFile* table) {
  dappAppearance* copy = dappAppearanceCreate();
  copy->name = dpgStrdup(appearance->name);
  if (appearance->material) copy->material = findFirstEqual(table, appearance->material);
  copy->parameter = appearance->parameter;
  copy->setting = appearance->setting;
  if (appearance->imageRef) copy->imageRef = findFirstEqual(table, appearance->imageRef);
  // Textures take the last equal entry, the material and image reference the first. This matters
  // only if the table holds duplicates.
  copy->diffuseTexture = findLastEqual(table, appearance->diffuseTexture);
  copy->flag = appearance->flag;
  copy->opacityTexture = findLastEqual(table, appearance->opacityTexture);
  copy->environmentTexture = findLastEqual(table, appearance->environmentTexture);
  copy->bumpTexture = findLastEqual(table, appearance->bumpTexture);
  copy->extra = appearance->extra;
  return copy;
}

dappMaterial* dappFileAddMaterial(dappFile* table, dappMaterial* material) {
  return addOnce(table, material);
}

dappTexture* dappFileAddTexture(dappFile* table, dappTexture* texture) {
  return addOnce(table, texture);
}

dappImageRef* dappFileAddImageRef(dappFile* table, dappImageRef* imageRef) {
  return addOnce(table, imageRef);
}

dappAppearance* dappFileAddAppearance(dappFile* table, dappAppearance* appearance) {
  if (!table || !appearance) return nullptr;
  if (!appearance->name) {
    dpgError(APPEARANCE_WITHOUT_NAME, 1,
             "Appearance with no name given to dappFileAddAppearance\n");
    return nullptr;
  }
  // Without this check, an appearance that shares its name with a different, earlier one could be
  // renamed and appended a second time.
  if (appearance->owner == table) return appearance;

  // If a different appearance had the same name, an equal appearance may have been added as NAME_0,
  // NAME_1 and so on. So these names are searched too.
  const std::string name = appearance->name;
  std::string candidate = name;
  // If "Bolt" is taken by a different appearance, the loop tries "Bolt_0", then "Bolt_1". It stops
  // at the first free name or at an appearance with equal content.
  for (int number = 0;; number++) {
    dappAppearance* same = dappFileFindAppearance(table, candidate.c_str());
    if (!same) break;
    if (dappHaveSameContent(same, appearance)) return same;
    candidate = name + "_" + std::to_string(number);
  }
  // The new name must be set before dappAppend, which enters the appearance in the index under its
  // name.
  if (candidate != name) dappAppearanceSetName(appearance, candidate.c_str());
  dappAppend(table, appearance);
  return appearance;
}

namespace {

// Deletes `entry` unless it is the one that was kept. If adding failed and `kept` is null, `entry`
// is deleted too, for example an appearance without a name.
template <class T>
T* keep(T* entry, T* kept, void (*free)(T*)) {
  if (kept != entry) free(entry);
  return kept;
}

}  // namespace

dappMaterial* dappFileKeep(dappFile* table, dappMaterial* entry) {
  return keep(entry, dappFileAddMaterial(table, entry), dappMaterialDelete);
}

dappTexture* dappFileKeep(dappFile* table, dappTexture* entry) {
  return keep(entry, dappFileAddTexture(table, entry), dappTextureDelete);
}

dappImageRef* dappFileKeep(dappFile* table, dappImageRef* entry) {
  return keep(entry, dappFileAddImageRef(table, entry), dappImageRefDelete);
}

dappAppearance* dappFileKeep(dappFile* table, dappAppearance* entry) {
  return keep(entry, dappFileAddAppearance(table, entry), dappAppearanceDelete);
}

// Appending can leave several equal entries in the table. dappFileAddMaterial then returns the
// first of them.
void dappFileAppendMaterial(dappFile* table, dappMaterial* material) {
  if (table && material) dappAppend(table, material);
}

void dappFileAppendTexture(dappFile* table, dappTexture* texture) {
  if (table && texture) dappAppend(table, texture);
}

void dappFileAppendImageRef(dappFile* table, dappImageRef* imageRef) {
  if (table && imageRef) dappAppend(table, imageRef);
}

void dappFileAppendAppearance(dappFile* table, dappAppearance* appearance) {
  if (table && appearance) dappAppend(table, appearance);
}

dappAppearance* dappFileFindAppearance(const dappFile* table, const char* name) {
  if (!table || !name) return nullptr;
  const std::vector<dappAppearance*>& found = table->index->appearances.find(name);
  return found.empty() ? nullptr : found.front();
}

dappAppearance* dappFileGetColourAppearance(dappFile* table, const float colour[3]) {
  if (!table) return nullptr;
  const std::string name = "C" + dappColourHex(colour);
  if (dappAppearance* known = dappFileFindAppearance(table, name.c_str())) return known;

  dappAppearance* appearance = dappAppearanceCreate();
  // The material enters the table here, before the appearance that refers to it.
  appearance->material = dappFileGetColourMaterial(table, colour);
  dappAppearanceSetName(appearance, name.c_str());
  // The search above found this name free, so the appearance is added under it and no duplicate
  // has to be deleted.
  return dappFileAddAppearance(table, appearance);
}

// Builds a new material on each call; dappFileKeep deletes it again if the table has an equal one.
dappMaterial* dappFileGetColourMaterial(dappFile* table, const float colour[3]) {
  if (!table) return nullptr;
  return dappFileKeep(table, dappMaterialFromColour(colour));
}
