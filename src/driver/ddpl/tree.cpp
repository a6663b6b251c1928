/*
 * Keeps the component tree as singly linked lists and walks it with a caller's visitor. A
 * component owns its children, its parameters and an optional replacement; `parent` and `owner`
 * point back, and removal relies on them, so an item in a list must have its back pointer set. The
 * add functions first take an item out of its old list, and the delete functions unlink before
 * they free, so a list can be emptied by deleting its head until none is left. The public visit
 * functions choose the starting list and whether replacements count, and two shared loops do the
 * walking.
 */
#include "driver/ddpl/tree.h"

#include <cmath>
#include <cstdlib>

#include "driver/ddpl/file.h"
#include "driver/ddpl/module.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/text.h"

namespace {

// Removes `item` from a linked list whose first element is `*first`. Returns false if the list
// doesn't contain it.
template <class T>
bool unlink(T** first, T* item) {
  while (*first && *first != item) first = &(*first)->next;
  if (!*first) return false;
  *first = item->next;
  // append() keeps the item's `next`, so a stale one would drag the old list's tail into the new
  // list.
  item->next = nullptr;
  return true;
}

// `first` may be the link after any element, not just the head, which lets a caller who knows the
// last element skip the walk. `item->next` must be null.
template <class T>
void append(T** first, T* item) {
  while (*first) first = &(*first)->next;
  *first = item;
}

void monitorVisit(const char* step, const char* name) {
  // A null passed for %s is undefined behaviour, hence the substitute.
  dpgMonitor(ddplModule, DDPL_MONITOR_VISITS, "%s %s\n", step, name ? name : "<UNNAMED>");
}

bool hasChild(const ddplComponent* component, ddplKind kind) {
  for (const ddplComponent* child = component->children; child; child = child->next) {
    if (child->kind == kind) return true;
  }
  return false;
}

int visitKind(ddplFile* file, ddplComponent* component, ddplKind kind, const char* step,
              ddplVisitor visitor, void* data) {
  if (!visitor) return -1;
  ddplComponent* next = nullptr;
  for (ddplComponent* child = component->children; child; child = next) {
    // Read before the call, because the visitor may delete `child`. It must not delete the
    // following sibling.
    next = child->next;
    if (child->kind != kind) continue;
    monitorVisit(step, child->source);
    const int result = visitor(file, child, data);
    if (result != 1) return result;
  }
  return 1;
}

}  // namespace

// ---- Components

void ddplComponentAddChild(ddplComponent* parent, ddplComponent* child) {
  // Must come before `lastChild` is read: if `child` is already the last child here, unlinking
  // resets `lastChild`, and otherwise the child would be linked to itself.
  ddplComponentUnlink(child);
  append(parent->lastChild ? &parent->lastChild->next : &parent->children, child);
  parent->lastChild = child;
  child->parent = parent;
}

void ddplComponentUnlink(ddplComponent* component) {
  ddplComponent* parent = component->parent;
  if (!parent) return;
  // A replacement hangs on its parent's `replacement` pointer and isn't in the `children` list.
  if (parent->replacement == component) {
    parent->replacement = nullptr;
  } else {
    unlink(&parent->children, component);
    // The list has no backward links, so the new last child isn't known here. Null makes the next
    // ddplComponentAddChild walk from the head once and set it again.
    if (parent->lastChild == component) parent->lastChild = nullptr;
  }
  component->parent = nullptr;
}

void ddplComponentDelete(ddplFile* file, ddplComponent* component) {
  if (!component) return;
  // Moves the parent's list head on, which is what ends the loop over `children` in the calling
  // level.
  ddplComponentUnlink(component);
  while (component->children) ddplComponentDelete(file, component->children);
  ddplComponentDelete(file, component->replacement);
  while (component->parameters) ddplParameterDelete(component->parameters);
  for (int32_t i = 0; i < component->idCount; i++) free(component->ids[i]);
  free(component->ids);
  free(component->states);
  for (char* text : {component->location, component->source, component->destination,
                     component->generatorInfo, component->fullPath}) {
    free(text);
  }
  free(component);
}

bool ddplComponentHasDrawing(const ddplComponent* component) {
  return hasChild(component, DDPL_DRAWING);
}

bool ddplComponentHasReference(const ddplComponent* component) {
  return hasChild(component, DDPL_REFERENCE);
}

// ---- Parameters

ddplParameter* ddplParameterCreate() {
  return static_cast<ddplParameter*>(dpgCalloc(1, sizeof(ddplParameter)));
}

ddplParameter* ddplParameterCopy(const ddplParameter* parameter) {
  ddplParameter* copy = ddplParameterCreate();
  copy->name = dpgStrdup(parameter->name);
  copy->type = parameter->type;
  copy->value = parameter->value;
  // The union copy above duplicated only the pointer. Each parameter frees its own string, so
  // sharing it would free it twice.
  if (copy->type == DDPL_TYPE_STRING) copy->value.string = dpgStrdup(parameter->value.string);
  return copy;
}

void ddplParameterDelete(ddplParameter* parameter) {
  ddplParameterUnlink(parameter);
  if (parameter->type == DDPL_TYPE_STRING) free(parameter->value.string);
  free(parameter->name);
  free(parameter->generatorInfo);
  free(parameter);
}

void ddplParameterUnlink(ddplParameter* parameter) {
  if (parameter->owner) unlink(&parameter->owner->parameters, parameter);
  parameter->owner = nullptr;
}

void ddplComponentAddParameter(ddplComponent* component, ddplParameter* parameter) {
  ddplParameterUnlink(parameter);
  append(&component->parameters, parameter);
  parameter->owner = component;
}

int ddplParameterCmp(const ddplParameter* a, const ddplParameter* b) {
  constexpr double kSameNumber = 1e-6;
  // The types must match before the values are compared, as the switch reads the same union member
  // from both.
  if (a->type != b->type || dpgStrcmp(a->name, b->name) != 0) {
    dpgMonitor(ddplModule, DDPL_MONITOR_DETAILS, "ddplParameterCmp != names\n");
    return 1;
  }
  bool equal = true;
  switch (a->type) {
    case DDPL_TYPE_UNSET:
      break;
    case DDPL_TYPE_BOOLEAN:
      equal = a->value.boolean == b->value.boolean;
      break;
    case DDPL_TYPE_DOUBLE:
      // The tolerance is absolute: 1.0 and 1.0000005 are equal, 1.0 and 1.00001 aren't. A NaN
      // differs from everything, itself included.
      equal = std::fabs(a->value.number - b->value.number) <= kSameNumber;
      break;
    case DDPL_TYPE_INTEGER:
      equal = a->value.integer == b->value.integer;
      break;
    case DDPL_TYPE_STRING:
      equal = dpgStrcmp(a->value.string, b->value.string) == 0;
      break;
  }
  dpgMonitor(ddplModule, DDPL_MONITOR_DETAILS,
             equal ? "ddplParameterCmp ==\n" : "ddplParameterCmp != value\n");
  return equal ? 0 : 1;
}

// ---- Walks

int iddplComponentVisitComponents(ddplFile* file, ddplComponent* first, ddplVisitor visitor,
                                  bool beforeChildren, bool takeReplacements, void* data) {
  // Checked before the list, so a null visitor gives -1 even if there is nothing to visit.
  if (!visitor) return -1;
  ddplComponent* next = nullptr;
  for (ddplComponent* place = first; place; place = next) {
    next = place->next;  // the visitor may remove the component
    // The siblings still come from `place`, since the replacement isn't in their list. Only one
    // step is taken: a replacement of the replacement is ignored.
    ddplComponent* component = takeReplacements && place->replacement ? place->replacement : place;
    dpgMonitor(ddplModule, DDPL_MONITOR_DETAILS, "iddplComponentVisitComponents called [%s]\n",
               component->source ? component->source : "<UNNAMED>");
    monitorVisit("Visiting Component", component->source);
    // Reads `component->children` when called, so with `beforeChildren` the visitor can still
    // change the children, but must not free the component and return 1.
    const auto visitChildren = [&] {
      return iddplComponentVisitComponents(file, component->children, visitor, beforeChildren,
                                           takeReplacements, data);
    };
    int result = beforeChildren ? visitor(file, component, data) : visitChildren();
    // The second half runs only if the first gave 1. For A with children B and C the order is A,
    // B, C with `beforeChildren`, else B, C, A.
    if (result == 1) result = beforeChildren ? visitChildren() : visitor(file, component, data);
    if (result != 1) return result;
  }
  return 1;
}

int ddplFileVisitComponents(ddplFile* file, ddplVisitor visitor, bool beforeChildren, void* data) {
  monitorVisit("Visiting Components of file", file->file);
  // Starts at the children of `model`, so the root itself is never passed to the visitor.
  return iddplComponentVisitComponents(file, file->model->children, visitor, beforeChildren, true,
                                       data);
}

int ddplFileVisitSrcComponents(ddplFile* file, ddplVisitor visitor, bool beforeChildren,
                               void* data) {
  monitorVisit("Visiting Components of file", file->file);
  return iddplComponentVisitComponents(file, file->model->children, visitor, beforeChildren, false,
                                       data);
}

int ddplComponentVisitDstComponents(ddplFile* file, ddplComponent* component, ddplVisitor visitor,
                                    bool beforeChildren, void* data) {
  monitorVisit("Visiting Dst Components of component", component->source);
  return iddplComponentVisitComponents(file, component->children, visitor, beforeChildren, true,
                                       data);
}

int ddplComponentVisitSrcComponents(ddplFile* file, ddplComponent* component, ddplVisitor visitor,
                                    bool beforeChildren, void* data) {
  monitorVisit("Visiting Src Components of component", component->source);
  return iddplComponentVisitComponents(file, component->children, visitor, beforeChildren, false,
                                       data);
}

int ddplComponentVisitDrawings(ddplFile* file, ddplComponent* component, ddplVisitor visitor,
                               void* data) {
  monitorVisit("Visiting Drawings of component", component->source);
  return visitKind(file, component, DDPL_DRAWING, "Visiting Component drawing", visitor, data);
}

int ddplComponentVisitReferences(ddplFile* file, ddplComponent* component, ddplVisitor visitor,
                                 void* data) {
  monitorVisit("Visiting References of component", component->source);
  return visitKind(file, component, DDPL_REFERENCE, "Visiting Component reference", visitor, data);
}
