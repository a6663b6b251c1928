/*
 * Keeps named lists of attributes on a node. A group belongs to at most one node at a time,
 * through its `owner` and the links inside the group itself. Finding a group never changes the
 * node: a missing one is created loose, and the caller fills it and then adds or deletes it.
 */
#include "structure/dvf/shapes/attribute_group.h"

#include <cstring>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "foundation/dpg/string_table.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/chain.h"

dvfAttributeGroup* dvfAttributeGroupCreate() { return dpgPoolNew<dvfAttributeGroup>(); }

void dvfAttributeGroupDetach(dvfAttributeGroup* group) {
  dvfChainLeave(group, &dvfAssembly::attributeGroups);
}

// Leaves the node's list first, so that no neighbour keeps a pointer to the freed group.
void dvfAttributeGroupDelete(dvfAttributeGroup* group) {
  dvfAttributeGroupDetach(group);
  free(group->name);
  dpgAttrListFree(&group->attributes);
  dpgPoolDelete(group);
}

void dvfAttributeGroupSetName(dvfAttributeGroup* group, const char* name) {
  dpgReplaceText(&group->name, name);
}

// Two calls with the same missing name give two separate groups unless the first is added in
// between.
dvfAttributeGroup* dvfAssemblyFindAttributeGroup(dvfAssembly* node, const char* name) {
  for (dvfAttributeGroup* group = node->attributeGroups; group; group = group->next) {
    if (dpgStrcmp(group->name, name) == 0) return group;
  }
  dvfAttributeGroup* group = dvfAttributeGroupCreate();
  dvfAttributeGroupSetName(group, name);
  return group;
}

void dvfAssemblyAddAttributeGroup(dvfAssembly* node, dvfAttributeGroup* group) {
  if (group->owner == node) return;
  // Uses the old owner to find the list to leave, so `owner` may only change afterwards.
  dvfAttributeGroupDetach(group);
  dvfChainAppend(&node->attributeGroups, group);
  group->owner = node;
}

void dvfAttributeGroupAddValue(dvfFile* file, dvfAttributeGroup* group, const char* name,
                               const char* value) {
  dvfItemAddAttribute(file, &group->attributes, name, value);
}

void dvfItemAddAttribute(dvfFile*, dpgAttrList* attributes, const char* name, const char* value) {
  dpgAttrListAddValue(attributes, dpgAttrKeyFromName(name, true), dpgStringShare(value));
}

void dvfAttributeGroupAddFlaggedValue(dvfFile*, dvfAttributeGroup* group, const char* name,
                                      const char* value) {
  dpgAttrListAddValueFlagged(&group->attributes, dpgAttrKeyFromName(name, true),
                             dpgStringShare(value));
}

bool dvfIsLoadCaseName(const dvfAttributeGroup* group) {
  // sizeof counts the closing zero, so 13 characters are compared. "KS_Load_Case_2" matches, and
  // so does the bare prefix.
  constexpr char kPrefix[] = "KS_Load_Case_";
  return group && group->name && strncmp(group->name, kPrefix, sizeof kPrefix - 1) == 0;
}
