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

// Returns the node's group of this name. If there is none, returns a NEW group that isn't in the
// node's list: add it or delete it.
dvfAttributeGroup* dvfAssemblyFindAttributeGroup(dvfAssembly* node, const char* name);

// Adds a group at the end of the node's list. A group that is in the list already keeps its place.
void dvfAssemblyAddAttributeGroup(dvfAssembly* node, dvfAttributeGroup* group);

void dvfAttributeGroupAddValue(dvfFile* file, dvfAttributeGroup* group, const char* name,
                               const char* value);
void dvfAttributeGroupAddFlaggedValue(dvfFile* file, dvfAttributeGroup* group, const char* name,
                                      const char* value);

// Adds an attribute to the list of any other record.
void dvfItemAddAttribute(dvfFile* file, dpgAttrList* attributes, const char* name,
                         const char* value);

bool dvfIsLoadCaseName(const dvfAttributeGroup* group);
