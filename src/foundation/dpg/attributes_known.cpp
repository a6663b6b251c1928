// The well-known attributes, by name.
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

// Null texts change nothing.
const char* Set(dpgAttrList* list, const char* name, const char* text) {
  const char* shared = dpgStringShare(text);
  if (shared) dpgAttrListSetValue(list, dpgAttrKeyFromName(name, true), shared);
  return shared;
}

const char* Add(dpgAttrList* list, const char* name, const char* text) {
  const char* shared = dpgStringShare(text);
  if (shared) dpgAttrListAddValue(list, dpgAttrKeyFromName(name, true), shared);
  return shared;
}

const char* First(const dpgAttrList* list, const char* name) {
  const dpgAttrEntry* entry = dpgAttrListGetValue(list, name);
  return entry && entry->count > 0 ? entry->values[0] : nullptr;
}

void Remove(dpgAttrList* list, const char* name) {
  dpgAttrListRemove(list, dpgAttrKeyFromName(name, false));
}

}  // namespace

const char* dpgAttrListSetId(dpgAttrList* list, const char* text) { return Set(list, kId, text); }
const char* dpgAttrListSetFId(dpgAttrList* list, const char* text) { return Set(list, kFId, text); }
const char* dpgAttrListSetAEId(dpgAttrList* list, const char* text) {
  return Set(list, kAEId, text);
}
const char* dpgAttrListSetPId(dpgAttrList* list, const char* text) { return Set(list, kPId, text); }
const char* dpgAttrListSetSId(dpgAttrList* list, const char* text) { return Set(list, kSId, text); }
const char* dpgAttrListSetName(dpgAttrList* list, const char* text) {
  return Set(list, kName, text);
}
const char* dpgAttrListSetMappingVersion(dpgAttrList* list, const char* text) {
  return Set(list, kMappingVersion, text);
}
const char* dpgAttrListSetAnnotationHeight(dpgAttrList* list, const char* text) {
  return Set(list, kHeight, text);
}
const char* dpgAttrListSetAnnotationRelationship(dpgAttrList* list, const char* text) {
  return Set(list, kRelationship, text);
}
const char* dpgAttrListSetAnnotationZoom(dpgAttrList* list) { return Set(list, kZoom, "Yes"); }

const char* dpgAttrListAddRId(dpgAttrList* list, const char* text) { return Add(list, kRId, text); }
const char* dpgAttrListAddUrl(dpgAttrList* list, const char* text) { return Add(list, kUrl, text); }

const char* dpgAttrListAddAnnotationChild(dpgAttrList* list, const char* child) {
  // Readers of the files know the word as it is spelled here.
  if (!First(list, kRelationship)) Set(list, kRelationship, "Postional");
  return Add(list, kChild, child);
}

const char* dpgAttrListSetAnnotationParent(dpgAttrList* list, const char* parent) {
  if (First(list, kParent)) {
    dpgWarning(1, "Child markup already has parent set. Cannot set multiple parents.\n");
    return nullptr;
  }
  return Add(list, kParent, parent);
}

const char* dpgAttrListGetId(const dpgAttrList* list) { return First(list, kId); }
const char* dpgAttrListGetFId(const dpgAttrList* list) { return First(list, kFId); }
const char* dpgAttrListGetAEId(const dpgAttrList* list) { return First(list, kAEId); }
const char* dpgAttrListGetSId(const dpgAttrList* list) { return First(list, kSId); }
const char* dpgAttrListGetName(const dpgAttrList* list) { return First(list, kName); }
const char* dpgAttrListGetMappingVersion(const dpgAttrList* list) {
  return First(list, kMappingVersion);
}
const char* dpgAttrListGetAnnotationHeight(const dpgAttrList* list) { return First(list, kHeight); }
const char* dpgAttrListGetAnnotationParent(const dpgAttrList* list) { return First(list, kParent); }
const char* dpgAttrListGetAnnotationRelationship(const dpgAttrList* list) {
  return First(list, kRelationship);
}
dpgAttrEntry* dpgAttrListGetAnnotationChild(const dpgAttrList* list) {
  return dpgAttrListGetValue(list, kChild);
}

bool dpgAttrListHasAnnotationRelationship(const dpgAttrList* list) {
  return First(list, kRelationship);
}
bool dpgAttrListHasAnnotationZoom(const dpgAttrList* list) { return First(list, kZoom); }

void dpgAttrListRemoveAnnotationChild(dpgAttrList* list, const char* child) {
  dpgAttrListRemoveValue(list, dpgAttrKeyFromName(kChild, false), child);
}
void dpgAttrListRemoveAnnotationChildren(dpgAttrList* list) { Remove(list, kChild); }
void dpgAttrListRemoveAnnotationParent(dpgAttrList* list) { Remove(list, kParent); }
void dpgAttrListRemoveAnnotationRelationship(dpgAttrList* list) { Remove(list, kRelationship); }
void dpgAttrListRemoveAnnotationZoom(dpgAttrList* list) { Remove(list, kZoom); }
