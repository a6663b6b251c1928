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

// The node's group of this name, or else a NEW one that the node doesn't list yet: attach it or
// delete it.
dvfAttributeGroup* dvfAssemblyFindAttributeGroup(dvfAssembly* node, const char* name);

// At the end of the node's list. A group that is there already stays where it is.
void dvfAssemblyAddAttributeGroup(dvfAssembly* node, dvfAttributeGroup* group);

void dvfAttributeGroupAddValue(dvfFile* file, dvfAttributeGroup* group, const char* name,
                               const char* value);
void dvfAttributeGroupAddFlaggedValue(dvfFile* file, dvfAttributeGroup* group, const char* name,
                                      const char* value);

// The same for the attributes of any other record.
void dvfItemAddAttribute(dvfFile* file, dpgAttrList* attributes, const char* name,
                         const char* value);

bool dvfIsLoadCaseName(const dvfAttributeGroup* group);
