// Attributes that the recipe knows by name, and the file-level lists that their values go to.
#pragma once

#include <cstdint>

struct dpgAttrKey;
struct dpgAttrList;
struct dvfFile;

// Bit k of an attribute's flags sends its values to list k.
enum dvfAttributeList : int32_t {
  DVF_ATTRIBUTES_NODE = 0,  // copied onto every new node
  DVF_ATTRIBUTES_BODY = 1,  // with the geometry context: those of the current body
  DVF_ATTRIBUTES_ITEM = 2,  // and of the faces, curves and points added to it
  DVF_ATTRIBUTES_FILTER = 3,
  DVF_ATTRIBUTES_LEVEL = 4,  // names of the levels above a node
  DVF_ATTRIBUTES_COUNT = 6,
};

// The index of an attribute, registered on first use. What the recipe says is read again.
int32_t dvfFileRegisterAttribute(dvfFile* file, const char* name);

// Into, or out of, every list that the attribute's flags name.
void dvfFileAddAttributeValue(dvfFile* file, int32_t index, const char* value);
void dvfFileSetAttributeValue(dvfFile* file, int32_t index, const char* value);
void dvfFileDeleteAttributeValue(dvfFile* file, int32_t index);

// "Material_steel/Vendor_x_y": the attributes of a list with their values. The caller frees it.
char* dvfFileAttrListPath(dvfFile* file, int32_t list);

bool dvfFileIsFilteredByAttributes(dvfFile* file);

// The first value as a number; 0 without one.
int32_t dvfAttrListGetInteger(dpgAttrList* list, const dpgAttrKey* key);
