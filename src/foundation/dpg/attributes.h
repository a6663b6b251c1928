// Attribute lists: named texts that an object of the product structure has in
// addition to its fields.
//
// Attributes are found by key, and each name has one key object. Values are shared strings
// (string_table.h). dpgPurge frees keys and strings, but not the lists, which belong to their
// owners: free them before. A list can be part of another record, which is then filled with zeros,
// or be created by dpgAttrListCreate.
//
// Adding a value can move an entry in memory: use the pointer that the adding function returns.
#pragma once

#include <cstdint>

struct dpgAttrKey {
  const char* name;  // a shared string
};

enum dpgAttrFlag : uint32_t {
  DPG_ATTR_FLAGGED = 0x20,  // written through dpgAttrListAddValueFlagged
};

struct dpgAttrEntry {
  const dpgAttrKey* key;
  uint32_t flags;  // DPG_ATTR_...
  int32_t index;   // -1 at first; writers may store a number here
  int32_t count;
  const char* values[];  // shared strings
};

struct dpgAttrList {
  dpgAttrEntry** entries;  // in the order of insertion
  int32_t count;
  int32_t room;  // entries that fit into the memory; long lists have a search table behind them
};

// The key of the attribute "Layer". dpgPurge replaces it by a new one.
extern const dpgAttrKey* dpgLayerKey;

// Returns the key of a name. When there is none, it is created or, without
// `create`, null is returned.
const dpgAttrKey* dpgAttrKeyFromName(const char* name, bool create);

dpgAttrList* dpgAttrListCreate();
void dpgAttrListFree(dpgAttrList* list);     // removes all entries
void dpgAttrListDestroy(dpgAttrList* list);  // removes all entries and frees the list

enum dpgAttrMode : uint32_t {
  DPG_ATTR_FIND = 0,    // returns null when the entry is missing
  DPG_ATTR_RESET = 1,   // creates the entry, or removes the values of an existing one
  DPG_ATTR_CREATE = 2,  // creates the entry when it is missing
};
dpgAttrEntry* dpgAttrListGetEntry(dpgAttrList* list, const dpgAttrKey* key, uint32_t mode);

// Returns the entry of the attribute `name`, or null.
dpgAttrEntry* dpgAttrListGetValue(const dpgAttrList* list, const char* name);

// Adds a value, which must be a shared string. A value that the entry already
// has isn't added again.
dpgAttrEntry* dpgAttrListAddValue(dpgAttrList* list, const dpgAttrKey* key, const char* value);
dpgAttrEntry* dpgAttrListAddValueFlagged(dpgAttrList* list, const dpgAttrKey* key,
                                         const char* value);
dpgAttrEntry* dpgAttrEntryAddValue(dpgAttrList* list, dpgAttrEntry* entry, const char* value);
bool dpgAttrListIsFlagged(const dpgAttrList* list, const dpgAttrKey* key);

// Replaces all values of the attribute.
dpgAttrEntry* dpgAttrListSetValue(dpgAttrList* list, const dpgAttrKey* key, const char* value);
dpgAttrEntry* dpgAttrListSetValues(dpgAttrList* list, const dpgAttrKey* key, int32_t count,
                                   const char* const* values);

void dpgAttrListRemove(dpgAttrList* list, const dpgAttrKey* key);
void dpgAttrListRemoveValue(dpgAttrList* list, const dpgAttrKey* key, const char* text);

// Replaces all attributes of `destination` by those of `source`, in reverse order.
void dpgAttrListCopy(dpgAttrList* destination, const dpgAttrList* source);

// Adds the attributes of `source` to `destination`. Of an attribute that has values in
// `destination`, only the flags are changed; dpgAttrListMergeValues also adds the missing values.
void dpgAttrListMerge(dpgAttrList* destination, const dpgAttrList* source);
void dpgAttrListMergeValues(dpgAttrList* destination, const dpgAttrList* source);

// Returns 0 when both lists have the same attributes and values in any order, else 1. Null counts
// as an empty list.
int dpgAttrListCompare(const dpgAttrList* a, const dpgAttrList* b);

// These functions set well-known attributes. They return the shared copy of `text`.
const char* dpgAttrListSetId(dpgAttrList* list, const char* text);              // "!ksId"
const char* dpgAttrListSetFId(dpgAttrList* list, const char* text);             // "!ksFId"
const char* dpgAttrListSetAEId(dpgAttrList* list, const char* text);            // "!ksAEId"
const char* dpgAttrListSetPId(dpgAttrList* list, const char* text);             // "!ksPId"
const char* dpgAttrListSetSId(dpgAttrList* list, const char* text);             // "!ksSId"
const char* dpgAttrListSetName(dpgAttrList* list, const char* text);            // "!ksName"
const char* dpgAttrListSetMappingVersion(dpgAttrList* list, const char* text);  // "mapping_version"
const char* dpgAttrListSetAnnotationHeight(dpgAttrList* list, const char* text);
const char* dpgAttrListSetAnnotationRelationship(dpgAttrList* list, const char* text);
const char* dpgAttrListSetAnnotationZoom(dpgAttrList* list);  // sets the value "Yes"

// These functions add a value to those that the attribute has.
const char* dpgAttrListAddRId(dpgAttrList* list, const char* text);  // "!ksRId"
const char* dpgAttrListAddUrl(dpgAttrList* list, const char* text);  // "!ksUrl"
const char* dpgAttrListAddAnnotationChild(dpgAttrList* list, const char* child);

// Returns null after a warning when the list already has a parent.
const char* dpgAttrListSetAnnotationParent(dpgAttrList* list, const char* parent);

// These functions return the first value of an attribute, or null.
const char* dpgAttrListGetId(const dpgAttrList* list);
const char* dpgAttrListGetFId(const dpgAttrList* list);
const char* dpgAttrListGetAEId(const dpgAttrList* list);
const char* dpgAttrListGetSId(const dpgAttrList* list);
const char* dpgAttrListGetName(const dpgAttrList* list);
const char* dpgAttrListGetMappingVersion(const dpgAttrList* list);
const char* dpgAttrListGetAnnotationHeight(const dpgAttrList* list);
const char* dpgAttrListGetAnnotationParent(const dpgAttrList* list);
const char* dpgAttrListGetAnnotationRelationship(const dpgAttrList* list);
dpgAttrEntry* dpgAttrListGetAnnotationChild(const dpgAttrList* list);  // with all children

bool dpgAttrListHasAnnotationRelationship(const dpgAttrList* list);
bool dpgAttrListHasAnnotationZoom(const dpgAttrList* list);

void dpgAttrListRemoveAnnotationChild(dpgAttrList* list, const char* child);
void dpgAttrListRemoveAnnotationChildren(dpgAttrList* list);
void dpgAttrListRemoveAnnotationParent(dpgAttrList* list);
void dpgAttrListRemoveAnnotationRelationship(dpgAttrList* list);
void dpgAttrListRemoveAnnotationZoom(dpgAttrList* list);
