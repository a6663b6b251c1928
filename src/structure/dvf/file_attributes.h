// Attributes that the recipe lists by name. The structure file collects their values in several
// lists.
#pragma once

#include <cstdint>

struct dpgAttrKey;
struct dpgAttrList;
struct dvfFile;

// If bit k of an attribute's flags is set, its values go to list k.
enum dvfAttributeList : int32_t {
  DVF_ATTRIBUTES_NODE = 0,  // copied onto every new node
  DVF_ATTRIBUTES_BODY = 1,  // attributes of the current body (dvfGeometryContext)
  DVF_ATTRIBUTES_ITEM = 2,  // attributes of the faces, curves and points added to that body
  DVF_ATTRIBUTES_FILTER = 3,
  DVF_ATTRIBUTES_LEVEL = 4,  // names of the levels above a node
  DVF_ATTRIBUTES_COUNT = 6,
};

// Returns the index of an attribute and registers it on first use. Each call reads its flags and
// icon from the recipe again.
int32_t dvfFileRegisterAttribute(dvfFile* file, const char* name);

// These functions add, replace or delete the attribute in every list that its flags select.
void dvfFileAddAttributeValue(dvfFile* file, int32_t index, const char* value);
void dvfFileSetAttributeValue(dvfFile* file, int32_t index, const char* value);
void dvfFileDeleteAttributeValue(dvfFile* file, int32_t index);

// Returns the attributes of a list with their values as one text, such as
// "Material_steel/Vendor_x_y". The caller frees it.
char* dvfFileAttrListPath(dvfFile* file, int32_t list);

bool dvfFileIsFilteredByAttributes(dvfFile* file);

// Returns the attribute's first value as a number, or 0 if it has none.
int32_t dvfAttrListGetInteger(dpgAttrList* list, const dpgAttrKey* key);
