// Attributes that the recipe lists by name. The structure file collects their values in several
// lists.
#pragma once

#include <cstdint>

struct dpgAttrKey;
struct dpgAttrList;
struct dvfFile;

// A structure file collects values of attributes, such as "Material", in several lists. Each list
// has another purpose. The recipe has a number for each attribute: if bit k of it is set, the
// values of the attribute go to the list that has the number k here.
enum dvfAttributeList : int32_t {
  DVF_ATTRIBUTES_NODE = 0,  // copied onto every new node
  DVF_ATTRIBUTES_BODY = 1,  // attributes of the current body (dvfGeometryContext)
  DVF_ATTRIBUTES_ITEM = 2,  // attributes of the faces, curves and points added to that body
  DVF_ATTRIBUTES_FILTER = 3,
  DVF_ATTRIBUTES_LEVEL = 4,  // names of the levels above a node
  DVF_ATTRIBUTES_COUNT = 6,
};

// Returns the index by which the functions below know the attribute `name`. An attribute that
// `file` doesn't know yet is added to its list of attributes. Each call reads the attribute's flags
// and icon from the recipe again.
int32_t dvfFileRegisterAttribute(dvfFile* file, const char* name);

// These functions add a value to the attribute with this index, replace its values or delete them.
// They change each list to which the attribute belongs.
void dvfFileAddAttributeValue(dvfFile* file, int32_t index, const char* value);
void dvfFileSetAttributeValue(dvfFile* file, int32_t index, const char* value);
void dvfFileDeleteAttributeValue(dvfFile* file, int32_t index);

// Returns the attributes of a list with their values as one text. In "Material_steel/Vendor_x_y",
// the attribute "Vendor" has the two values "x" and "y". The caller frees the text.
char* dvfFileAttrListPath(dvfFile* file, int32_t list);

bool dvfFileIsFilteredByAttributes(dvfFile* file);

// Returns the first value of the attribute `key` as a number, or 0 if the list doesn't contain the
// attribute.
int32_t dvfAttrListGetInteger(dpgAttrList* list, const dpgAttrKey* key);
