// Named groups of attributes on a node.
//
//   dvfAttributeGroup* group = dvfAssemblyFindAttributeGroup(node, "Physical");
//   dvfAttributeGroupAddValue(file, group, "Colour", "red");
//   dvfAssemblyAddAttributeGroup(node, group);
#pragma once

#include "foundation/dpg/attributes.h"

struct dvfAssembly;
struct dvfFile;

struct dvfAttributeGroup {
  dvfAttributeGroup* next;
  dvfAttributeGroup* previous;
  dvfAssembly* owner;  // null while it is in no list
  dpgAttrList attributes;
  char* name;
};

dvfAttributeGroup* dvfAttributeGroupCreate();
void dvfAttributeGroupDelete(dvfAttributeGroup* group);
void dvfAttributeGroupDetach(dvfAttributeGroup* group);
void dvfAttributeGroupSetName(dvfAttributeGroup* group, const char* name);

// An attribute group is a list of attributes that has a name. Returns the node's group with this
// name. If there is none, returns a NEW group that doesn't belong to the node yet: add it to the
// node or delete it.
dvfAttributeGroup* dvfAssemblyFindAttributeGroup(dvfAssembly* node, const char* name);

// Adds an attribute group, a list of attributes with a name, to the node after its other groups.
// Does nothing if the node has the group already.
void dvfAssemblyAddAttributeGroup(dvfAssembly* node, dvfAttributeGroup* group);

void dvfAttributeGroupAddValue(dvfFile* file, dvfAttributeGroup* group, const char* name,
                               const char* value);
void dvfAttributeGroupAddFlaggedValue(dvfFile* file, dvfAttributeGroup* group, const char* name,
                                      const char* value);

// Adds a value to the attribute `name` in any list of attributes, such as that of a face. `file`
// isn't used.
void dvfItemAddAttribute(dvfFile* file, dpgAttrList* attributes, const char* name,
                         const char* value);

bool dvfIsLoadCaseName(const dvfAttributeGroup* group);
