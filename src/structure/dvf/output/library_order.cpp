/*
 * Sorts a file's library nodes, then the definitions inside each library, in rounds. A round
 * places the nodes that refer to no other waiting node; if there are none, it cuts one reference
 * to break the circle. DVF_ASSEMBLY_UNPLACED carries the state between the sorting and the
 * recursive test, so it must be set on just the nodes being sorted. The sorting works on vectors,
 * from which the sibling links are rewritten afterwards.
 */
#include "structure/dvf/output/library_order.h"

#include <algorithm>
#include <cassert>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"

namespace {

enum : int32_t {
  OWN_INSTANCE = 11098,
  CIRCULAR_LIBRARIES = 11099,
  STUCK_LIBRARIES = 11100,
  CIRCULAR_DEFINITIONS = 11101,
  STUCK_DEFINITIONS = 11102,
};

const char* nameOf(const dvfAssembly* node) { return dpgShown(node->name); }

// Separates the node from the definition whose instance it is. The node keeps the definition's
// name.
void cutInstance(dvfAssembly* node) {
  // A node with a name of its own keeps it. Otherwise the name must be taken before the link to
  // the definition is cleared.
  if (!node->name) dvfAssemblySetName(node, node->instanceOf->name);
  node->instanceOf = nullptr;
}

struct Errors {
  int32_t circular;
  const char* circularText;
  int32_t stuck;
};

// Sorts library nodes or definitions, so that each comes after those to which it refers. Circular
// references are removed after an error message; `errors` has the numbers and the text of these
// messages. All nodes must have the flag DVF_ASSEMBLY_UNPLACED, which says that they aren't sorted
// yet.
void order(std::vector<dvfAssembly*>* nodes, const Errors& errors) {
  assert(std::all_of(nodes->begin(), nodes->end(),
                     [](dvfAssembly* node) { return node->flags & DVF_ASSEMBLY_UNPLACED; }));
  auto unplaced = nodes->begin();
  while (unplaced != nodes->end()) {
    // All waiting nodes are tested before a flag is cleared, so a chain takes one round per link:
    // if A refers to B and B to C, round 1 places C, round 2 B and round 3 A.
    for (auto it = unplaced; it != nodes->end(); it++) {
      dvfAssembly* node = *it;
      dpgMonitor(dvfModule, DVF_MONITOR_CHECKS, "Checking dependency of %x [%s]\n", dvfTag(node),
                 nameOf(node));
      node->flags &= ~DVF_ASSEMBLY_UNRESOLVED;
      if (dvfFileTestAssemblyDependancy(node, node, false)) node->flags |= DVF_ASSEMBLY_UNRESOLVED;
    }
    const auto placed = std::stable_partition(unplaced, nodes->end(), [](dvfAssembly* node) {
      return !(node->flags & DVF_ASSEMBLY_UNRESOLVED);
    });
    for (auto it = unplaced; it != placed; it++) {
      (*it)->flags &= ~DVF_ASSEMBLY_UNPLACED;
      dpgMonitor(dvfModule, DVF_MONITOR_PLACED, "Added %x [%s]\n", dvfTag(*it), nameOf(*it));
    }
    if (placed == unplaced) {
      dpgError(errors.circular, 1, "%s", errors.circularText);
      // std::any_of stops at the first node that loses a reference. So one reference is cut, and
      // the same nodes are tested again, since a single cut may free several of them.
      const bool removed = std::any_of(unplaced, nodes->end(), [](dvfAssembly* node) {
        dpgMonitor(dvfModule, DVF_MONITOR_ORDER, "Removing dependencies in %x [%s]\n", dvfTag(node),
                   nameOf(node));
        return dvfFileTestAssemblyDependancy(node, node, true);
      });
      if (!removed) {
        dpgError(errors.stuck, 1, "Cannot remove the dependency!\n");
        for (auto it = unplaced; it != nodes->end(); it++) {
          (*it)->flags &= ~(DVF_ASSEMBLY_UNPLACED | DVF_ASSEMBLY_UNRESOLVED);
        }
        return;
      }
    }
    unplaced = placed;
  }
}

std::vector<dvfAssembly*> siblings(dvfAssembly* first) {
  std::vector<dvfAssembly*> nodes;
  for (; first; first = first->nextSibling) nodes.push_back(first);
  return nodes;
}

void relink(const std::vector<dvfAssembly*>& nodes, dvfAssembly** first, dvfAssembly** last) {
  dvfAssembly* previous = nullptr;
  for (dvfAssembly* node : nodes) {
    node->previousSibling = previous;
    node->nextSibling = nullptr;
    (previous ? previous->nextSibling : *first) = node;
    previous = node;
  }
  *last = previous;
}

}  // namespace

void dvfFileOrderLibraries(dvfFile* file) {
  dvfAssembly* root = file->rootDefinition;
  if (root && root->parent && root->parent == file->rootLibrary) {
    dvfAssemblyAddChild(file->rootLibrary, root);
  }

  std::vector<dvfAssembly*> libraries;
  // The vector is a copy of the list, so deleting a library doesn't disturb the loop.
  for (dvfAssembly* library : siblings(file->libraries)) {
    if (!library->firstChild && !library->source) {
      dpgMonitor(dvfModule, DVF_MONITOR_ORDER, "Freeing empty library %x [%s]\n", dvfTag(library),
                 nameOf(library));
      dvfAssemblyDelete(library);
      continue;
    }
    library->flags |= DVF_ASSEMBLY_UNPLACED;
    // A flag left on a definition would make definitions of other libraries wait for it below,
    // where only references within one library may count.
    for (dvfAssembly* child = library->firstChild; child; child = child->nextSibling) {
      child->flags &= ~(DVF_ASSEMBLY_UNPLACED | DVF_ASSEMBLY_UNRESOLVED);
    }
    libraries.push_back(library);
  }
  order(&libraries,
        {CIRCULAR_LIBRARIES, "Circular dependency found in library files\n", STUCK_LIBRARIES});
  relink(libraries, &file->libraries, &file->lastLibrary);

  for (dvfAssembly* library : libraries) {
    dpgMonitor(dvfModule, DVF_MONITOR_ORDER, "Correcting Library %x [%s]\n", dvfTag(library),
               nameOf(library));
    std::vector<dvfAssembly*> definitions = siblings(library->firstChild);
    if (definitions.empty()) continue;
    for (dvfAssembly* definition : definitions) definition->flags |= DVF_ASSEMBLY_UNPLACED;
    order(&definitions,
          {CIRCULAR_DEFINITIONS, "Circular dependency found in library\n", STUCK_DEFINITIONS});
    relink(definitions, &library->firstChild, &library->lastChild);
  }
}

int dvfFileTestAssemblyDependancy(const dvfAssembly* owner, dvfAssembly* node, bool remove) {
  dpgMonitor(dvfModule, DVF_MONITOR_CHECKS, "dvfFileTestAssemblyDependancy checking %x [%s]\n",
             dvfTag(node), nameOf(node));
  // This reference is cut even if `remove` is false. It doesn't count as a dependency, so the
  // search goes on below the node.
  if (node->instanceOf == owner) {
    dpgError(OWN_INSTANCE, 1, "Circular dependency found in library files\n");
    dpgMonitor(dvfModule, DVF_MONITOR_ORDER,
               "dvfFileTestAssemblyDependancy removing own dependency on %x [%s]\n", dvfTag(owner),
               nameOf(owner));
    cutInstance(node);
  } else if (dvfAssembly* definition = node->instanceOf) {
    const bool byLibrary =
        (owner->flags & DVF_ASSEMBLY_LIBRARY) && !(definition->flags & DVF_ASSEMBLY_LIBRARY);
    // Libraries wait for libraries: if lib_sub.asm contains an instance of plate.prt, what counts
    // is the parent of that definition, lib_plate.prt.
    const dvfAssembly* counts = byLibrary ? definition->parent : definition;
    // The owner has the flag too while it is tested. Without the comparison, a library whose
    // definitions refer to each other would wait for itself.
    if (counts && counts != owner && (counts->flags & DVF_ASSEMBLY_UNPLACED)) {
      dpgMonitor(dvfModule, DVF_MONITOR_CHECKS,
                 remove ? "dvfFileTestAssemblyDependancy removing dependency on %x [%s]\n"
                        : "dvfFileTestAssemblyDependancy found dependency on %x [%s]\n",
                 dvfTag(counts), nameOf(counts));
      if (remove) cutInstance(node);
      return 1;
    }
  }
  // The search doesn't enter the definitions of instances. Their own references are settled when
  // they are placed, which happens before the owner's turn.
  for (dvfAssembly* child = node->firstChild; child; child = child->nextSibling) {
    if (dvfFileTestAssemblyDependancy(owner, child, remove)) return 1;
  }
  return 0;
}
