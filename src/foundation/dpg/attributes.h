// Attribute lists: named texts that an object of the product structure has in
// addition to its fields.
//
// Attributes are found by key, and each name has one key object. Values are shared strings
// (string_table.h). dpgPurge frees keys and strings, but not the lists, which belong to their
// owners: free them before. A list is either created by dpgAttrListCreate or a field of another
// struct, and then begins as zeros.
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

// The key that stands for the attribute name "Layer". dpgPurge, which frees all keys, replaces it
// by a new one.
extern const dpgAttrKey* dpgLayerKey;

// Returns the key that stands for an attribute name in attribute lists. When the name has no key
// yet, creates it if `create` is set, else returns null.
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

// Adds a value to an attribute. The value must come from dpgStringShare (string_table.h), which
// keeps a single copy of equal texts. A value that the attribute already has isn't added again.
// dpgAttrListAddValueFlagged also sets the attribute's flag DPG_ATTR_FLAGGED, which
// dpgAttrListIsFlagged returns. These functions return the attribute's entry, which they may have
// moved in memory.
dpgAttrEntry* dpgAttrListAddValue(dpgAttrList* list, const dpgAttrKey* key, const char* value);
dpgAttrEntry* dpgAttrListAddValueFlagged(dpgAttrList* list, const dpgAttrKey* key,
                                         const char* value);
dpgAttrEntry* dpgAttrEntryAddValue(dpgAttrList* list, dpgAttrEntry* entry, const char* value);
bool dpgAttrListIsFlagged(const dpgAttrList* list, const dpgAttrKey* key);

// Replaces all values of an attribute: by one value, or by `count` values. Returns the attribute's
// entry, which is created if it is missing.
dpgAttrEntry* dpgAttrListSetValue(dpgAttrList* list, const dpgAttrKey* key, const char* value);
dpgAttrEntry* dpgAttrListSetValues(dpgAttrList* list, const dpgAttrKey* key, int32_t count,
                                   const char* const* values);

void dpgAttrListRemove(dpgAttrList* list, const dpgAttrKey* key);
void dpgAttrListRemoveValue(dpgAttrList* list, const dpgAttrKey* key, const char* text);

// Replaces all attributes of `destination` by those of `source`, in reverse order.
void dpgAttrListCopy(dpgAttrList* destination, const dpgAttrList* source);

// Adds the attributes of `source` to `destination`. For an attribute that already has values there,
// dpgAttrListMerge keeps these values and only copies the attribute's flags (such as
// DPG_ATTR_FLAGGED); dpgAttrListMergeValues also adds the missing values.
void dpgAttrListMerge(dpgAttrList* destination, const dpgAttrList* source);
void dpgAttrListMergeValues(dpgAttrList* destination, const dpgAttrList* source);

// Returns 0 when both lists have the same attributes and values in any order, else 1. Null counts
// as an empty list.
int dpgAttrListCompare(const dpgAttrList* a, const dpgAttrList* b);

// Each of the functions below sets the value of one attribute, such as "!ksId". They store a copy
// of the text, which all equal texts share, and return this copy.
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

// The functions below add a value to a well-known attribute, which keeps its other values.
const char* dpgAttrListAddRId(dpgAttrList* list, const char* text);  // "!ksRId"
const char* dpgAttrListAddUrl(dpgAttrList* list, const char* text);  // "!ksUrl"
const char* dpgAttrListAddAnnotationChild(dpgAttrList* list, const char* child);

// Stores `parent` as the object to which an annotation (a note or symbol of the model) belongs, and
// returns the stored copy of this text. If the list already has a parent, keeps that one, prints a
// warning and returns null.
const char* dpgAttrListSetAnnotationParent(dpgAttrList* list, const char* parent);

// The functions below return the first value of a well-known attribute, or null when it has none.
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
