/*
 * Creates, finds, changes and frees the alternate representations of an assembly node. They form a
 * linked list in the node's details, with the latest at the head. The node's list owns them once
 * they are pushed, and they must be unlinked before they are deleted.
 */
#include "structure/dvf/assembly/alt_rep.h"

#include <cassert>
#include <cstring>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "foundation/dpg/text.h"
#include "mesh/dot/octree.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/list.h"

dvfAltRep* dvfAssemblyFindAltRep(dvfAssembly* node, const char* id, const char* fileName) {
  for (dvfAltRep* altRep = dvfAssemblyDetailsGet(node).altReps; altRep; altRep = altRep->next) {
    // Both texts must match: the same id with another file name gives a new entry.
    if (dpgStrcmp(altRep->id, id) == 0 && dpgStrcmp(altRep->fileName, fileName) == 0) return altRep;
  }
  dvfAltRep* altRep = dvfAltRepCreate(id, fileName);
  dvfAssemblyPushAltRep(node, altRep);
  return altRep;
}

dvfAltRep* dvfAltRepCreate(const char* id, const char* fileName) {
  dvfAltRep* altRep = dpgPoolNew<dvfAltRep>();
  altRep->id = dpgStrdup(id);
  altRep->fileName = dpgStrdup(fileName);
  dotBoxClear(altRep->boundingBox);
  return altRep;
}

void dvfAltRepDelete(dvfAltRep* altRep) {
  if (!altRep) return;
  // The last entry of a list has no successor either, so passing this check doesn't prove that the
  // entry was unlinked.
  assert(!altRep->next);
  free(altRep->name);
  free(altRep->id);
  free(altRep->fileName);
  dpgPoolDelete(altRep);
}

void dvfAltRepSetName(dvfAltRep* altRep, const char* name) { dpgReplaceText(&altRep->name, name); }

void dvfAltRepSetId(dvfAltRep* altRep, const char* id) { dpgReplaceText(&altRep->id, id); }

void dvfAltRepSetFileName(dvfAltRep* altRep, const char* fileName) {
  dpgReplaceText(&altRep->fileName, fileName);
}

void dvfAltRepSetBox(dvfAltRep* altRep, const float box[6]) {
  memcpy(altRep->boundingBox, box, sizeof altRep->boundingBox);
}

dvfAltRep* dvfAssemblyPushAltRep(dvfAssembly* node, dvfAltRep* altRep) {
  dvfAssemblyDetails* details = dvfAssemblyDetailsMake(node);
  dvfAltRep* former = details->altReps;
  // Overwrites `next`, so `altRep` must not be in another list.
  altRep->next = former;
  details->altReps = altRep;
  return former;
}

void dvfAssemblyFreeAltReps(dvfAssembly* node) {
  if (!node->details) return;
  while (dvfAltRep* altRep = node->details->altReps) {
    // Unlinking moves the head on, which ends the loop, and must come before the deletion because
    // dvfAltRepDelete asserts that `next` is null.
    dvfListRemove(&node->details->altReps, altRep);
    dvfAltRepDelete(altRep);
  }
}
