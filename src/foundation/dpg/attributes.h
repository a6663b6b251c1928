// Attribute lists: what an object of the product structure carries beside its fields.
//
// Attributes are found by key, one key object for each name, and hold shared strings
// (string_table.h). Keys and strings end with dpgPurge, lists belong to their owner: free them
// before. A list may be embedded (zeroed is empty) or created.
//
// An entry moves in memory when it grows: use the pointer that the adding call returned.
#pragma once

#include <cstdint>

struct dpgAttrKey {
  const char* name;  // shared
};

enum dpgAttrFlag : uint32_t {
  DPG_ATTR_FLAGGED = 0x20,  // written through dpgAttrListAddValueFlagged
};

struct dpgAttrEntry {
  const dpgAttrKey* key;
  uint32_t flags;  // DPG_ATTR_...
  int32_t index;   // -1 at first; free for the writers
  int32_t count;
  const char* values[];  // shared
};

struct dpgAttrList {
  dpgAttrEntry** entries;  // in the order of insertion
  int32_t count;
  int32_t room;  // entries that there is space for; long lists keep a table of them behind it
};

// The key of "Layer". Made anew by dpgPurge.
extern const dpgAttrKey* dpgLayerKey;

// Without `create`, null when there is no such key.
const dpgAttrKey* dpgAttrKeyFromName(const char* name, bool create);

dpgAttrList* dpgAttrListCreate();
void dpgAttrListFree(dpgAttrList* list);     // empties it
void dpgAttrListDestroy(dpgAttrList* list);  // empties and frees it

enum dpgAttrMode : uint32_t {
  DPG_ATTR_FIND = 0,    // null when missing
  DPG_ATTR_RESET = 1,   // created when missing, emptied when there
  DPG_ATTR_CREATE = 2,  // created when missing
};
dpgAttrEntry* dpgAttrListGetEntry(dpgAttrList* list, const dpgAttrKey* key, uint32_t mode);

// The entry of an attribute by its name; null when absent.
dpgAttrEntry* dpgAttrListGetValue(const dpgAttrList* list, const char* name);

// `value` is a shared string. One that the entry already holds isn't added again.
dpgAttrEntry* dpgAttrListAddValue(dpgAttrList* list, const dpgAttrKey* key, const char* value);
dpgAttrEntry* dpgAttrListAddValueFlagged(dpgAttrList* list, const dpgAttrKey* key,
                                         const char* value);
dpgAttrEntry* dpgAttrEntryAddValue(dpgAttrList* list, dpgAttrEntry* entry, const char* value);
bool dpgAttrListIsFlagged(const dpgAttrList* list, const dpgAttrKey* key);

// The entry holds exactly these values afterwards.
dpgAttrEntry* dpgAttrListSetValue(dpgAttrList* list, const dpgAttrKey* key, const char* value);
dpgAttrEntry* dpgAttrListSetValues(dpgAttrList* list, const dpgAttrKey* key, int32_t count,
                                   const char* const* values);

void dpgAttrListRemove(dpgAttrList* list, const dpgAttrKey* key);
void dpgAttrListRemoveValue(dpgAttrList* list, const dpgAttrKey* key, const char* text);

// Replaces the destination's attributes. The copy holds them in reverse order.
void dpgAttrListCopy(dpgAttrList* destination, const dpgAttrList* source);

// Adds the source's attributes. One that the destination has with values keeps them and takes the
// flags only; dpgAttrListMergeValues adds the missing values too.
void dpgAttrListMerge(dpgAttrList* destination, const dpgAttrList* source);
void dpgAttrListMergeValues(dpgAttrList* destination, const dpgAttrList* source);

// 0 when both hold the same attributes and values in any order, else 1. Null is an empty list.
int dpgAttrListCompare(const dpgAttrList* a, const dpgAttrList* b);

// Well-known attributes. Texts are shared first, and the shared text is returned.
const char* dpgAttrListSetId(dpgAttrList* list, const char* text);              // "!ksId"
const char* dpgAttrListSetFId(dpgAttrList* list, const char* text);             // "!ksFId"
const char* dpgAttrListSetAEId(dpgAttrList* list, const char* text);            // "!ksAEId"
const char* dpgAttrListSetPId(dpgAttrList* list, const char* text);             // "!ksPId"
const char* dpgAttrListSetSId(dpgAttrList* list, const char* text);             // "!ksSId"
const char* dpgAttrListSetName(dpgAttrList* list, const char* text);            // "!ksName"
const char* dpgAttrListSetMappingVersion(dpgAttrList* list, const char* text);  // "mapping_version"
const char* dpgAttrListSetAnnotationHeight(dpgAttrList* list, const char* text);
const char* dpgAttrListSetAnnotationRelationship(dpgAttrList* list, const char* text);
const char* dpgAttrListSetAnnotationZoom(dpgAttrList* list);  // to "Yes"

// One more value.
const char* dpgAttrListAddRId(dpgAttrList* list, const char* text);  // "!ksRId"
const char* dpgAttrListAddUrl(dpgAttrList* list, const char* text);  // "!ksUrl"
const char* dpgAttrListAddAnnotationChild(dpgAttrList* list, const char* child);

// Null with a warning when the list has a parent already.
const char* dpgAttrListSetAnnotationParent(dpgAttrList* list, const char* parent);

// The first value, or null.
const char* dpgAttrListGetId(const dpgAttrList* list);
const char* dpgAttrListGetFId(const dpgAttrList* list);
const char* dpgAttrListGetAEId(const dpgAttrList* list);
const char* dpgAttrListGetSId(const dpgAttrList* list);
const char* dpgAttrListGetName(const dpgAttrList* list);
const char* dpgAttrListGetMappingVersion(const dpgAttrList* list);
const char* dpgAttrListGetAnnotationHeight(const dpgAttrList* list);
const char* dpgAttrListGetAnnotationParent(const dpgAttrList* list);
const char* dpgAttrListGetAnnotationRelationship(const dpgAttrList* list);
dpgAttrEntry* dpgAttrListGetAnnotationChild(const dpgAttrList* list);  // all children

bool dpgAttrListHasAnnotationRelationship(const dpgAttrList* list);
bool dpgAttrListHasAnnotationZoom(const dpgAttrList* list);

void dpgAttrListRemoveAnnotationChild(dpgAttrList* list, const char* child);
void dpgAttrListRemoveAnnotationChildren(dpgAttrList* list);
void dpgAttrListRemoveAnnotationParent(dpgAttrList* list);
void dpgAttrListRemoveAnnotationRelationship(dpgAttrList* list);
void dpgAttrListRemoveAnnotationZoom(dpgAttrList* list);
