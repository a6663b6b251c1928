#include "foundation/dpg/attributes.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/string_table.h"

namespace {

constexpr char kId[] = "!ksId";
constexpr char kFId[] = "!ksFId";
constexpr char kAEId[] = "!ksAEId";
constexpr char kPId[] = "!ksPId";
constexpr char kSId[] = "!ksSId";
constexpr char kRId[] = "!ksRId";
constexpr char kUrl[] = "!ksUrl";
constexpr char kName[] = "!ksName";
constexpr char kMappingVersion[] = "mapping_version";
constexpr char kChild[] = "!ksAnnotationChild";
constexpr char kParent[] = "!ksAnnotationParent";
constexpr char kRelationship[] = "!ksAnnotationRelationship";
constexpr char kHeight[] = "!ksAnnotationHeight";
constexpr char kZoom[] = "!ksAnnotationZoom";

// Sets the attribute `name` to a shared copy of `text`, which is returned. Does nothing and returns
// null when `text` is null.
const char* set(dpgAttrList* list, const char* name, const char* text) {
  const char* shared = dpgStringShare(text);
  if (shared) dpgAttrListSetValue(list, dpgAttrKeyFromName(name, true), shared);
  return shared;
}

const char* add(dpgAttrList* list, const char* name, const char* text) {
  const char* shared = dpgStringShare(text);
  if (shared) dpgAttrListAddValue(list, dpgAttrKeyFromName(name, true), shared);
  return shared;
}

const char* first(const dpgAttrList* list, const char* name) {
  const dpgAttrEntry* entry = dpgAttrListGetValue(list, name);
  return entry && entry->count > 0 ? entry->values[0] : nullptr;
}

void remove(dpgAttrList* list, const char* name) {
  dpgAttrListRemove(list, dpgAttrKeyFromName(name, false));
}

}  // namespace

const char* dpgAttrListSetId(dpgAttrList* list, const char* text) { return set(list, kId, text); }
const char* dpgAttrListSetFId(dpgAttrList* list, const char* text) { return set(list, kFId, text); }
const char* dpgAttrListSetAEId(dpgAttrList* list, const char* text) {
  return set(list, kAEId, text);
}
const char* dpgAttrListSetPId(dpgAttrList* list, const char* text) { return set(list, kPId, text); }
const char* dpgAttrListSetSId(dpgAttrList* list, const char* text) { return set(list, kSId, text); }
const char* dpgAttrListSetName(dpgAttrList* list, const char* text) {
  return set(list, kName, text);
}
const char* dpgAttrListSetMappingVersion(dpgAttrList* list, const char* text) {
  return set(list, kMappingVersion, text);
}
const char* dpgAttrListSetAnnotationHeight(dpgAttrList* list, const char* text) {
  return set(list, kHeight, text);
}
const char* dpgAttrListSetAnnotationRelationship(dpgAttrList* list, const char* text) {
  return set(list, kRelationship, text);
}
const char* dpgAttrListSetAnnotationZoom(dpgAttrList* list) { return set(list, kZoom, "Yes"); }

const char* dpgAttrListAddRId(dpgAttrList* list, const char* text) { return add(list, kRId, text); }
const char* dpgAttrListAddUrl(dpgAttrList* list, const char* text) { return add(list, kUrl, text); }

const char* dpgAttrListAddAnnotationChild(dpgAttrList* list, const char* child) {
  // "Postional" is misspelt on purpose: programs that read the files expect it so.
  if (!first(list, kRelationship)) set(list, kRelationship, "Postional");
  return add(list, kChild, child);
}

const char* dpgAttrListSetAnnotationParent(dpgAttrList* list, const char* parent) {
  if (first(list, kParent)) {
    dpgWarning(1, "Child markup already has parent set. Cannot set multiple parents.\n");
    return nullptr;
  }
  return add(list, kParent, parent);
}

const char* dpgAttrListGetId(const dpgAttrList* list) { return first(list, kId); }
const char* dpgAttrListGetFId(const dpgAttrList* list) { return first(list, kFId); }
const char* dpgAttrListGetAEId(const dpgAttrList* list) { return first(list, kAEId); }
const char* dpgAttrListGetSId(const dpgAttrList* list) { return first(list, kSId); }
const char* dpgAttrListGetName(const dpgAttrList* list) { return first(list, kName); }
const char* dpgAttrListGetMappingVersion(const dpgAttrList* list) {
  return first(list, kMappingVersion);
}
const char* dpgAttrListGetAnnotationHeight(const dpgAttrList* list) { return first(list, kHeight); }
const char* dpgAttrListGetAnnotationParent(const dpgAttrList* list) { return first(list, kParent); }
const char* dpgAttrListGetAnnotationRelationship(const dpgAttrList* list) {
  return first(list, kRelationship);
}
dpgAttrEntry* dpgAttrListGetAnnotationChild(const dpgAttrList* list) {
  return dpgAttrListGetValue(list, kChild);
}

bool dpgAttrListHasAnnotationRelationship(const dpgAttrList* list) {
  return first(list, kRelationship);
}
bool dpgAttrListHasAnnotationZoom(const dpgAttrList* list) { return first(list, kZoom); }

void dpgAttrListRemoveAnnotationChild(dpgAttrList* list, const char* child) {
  dpgAttrListRemoveValue(list, dpgAttrKeyFromName(kChild, false), child);
}
void dpgAttrListRemoveAnnotationChildren(dpgAttrList* list) { remove(list, kChild); }
void dpgAttrListRemoveAnnotationParent(dpgAttrList* list) { remove(list, kParent); }
void dpgAttrListRemoveAnnotationRelationship(dpgAttrList* list) { remove(list, kRelationship); }
void dpgAttrListRemoveAnnotationZoom(dpgAttrList* list) { remove(list, kZoom); }
