#include <vector>

#include "foundation/drcp/recipe.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/output/output.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_item.h"

namespace {

using Path = std::vector<const char*>;  // ids of the components on the way down

void findSubstitutes(const dvfAssembly* node, Path* path, std::vector<Path>* found) {
  for (const dvfAssembly* child = dvfAssemblyFirstComponent(node); child;
       child = child->nextSibling) {
    path->push_back(child->id);
    if (child->relation == DVF_RELATION_SUBSTITUTE) found->push_back(*path);
    findSubstitutes(child, path, found);
    path->pop_back();
  }
}

// Returns an author state (a saved presentation of the model) that shows or hides components, or
// null if there is none. Searches only the first state of the document, the first state below that
// one, and so on down.
dvfState* findSet(const dvfStateItem* item) {
  dvfState* state = item->group ? item->group->states : nullptr;
  while (state && state->type != DVF_STATE_TYPE_SET) state = state->firstChild;
  return state;
}

void hideUnlessSet(dvfStateNode* entry) {
  if (entry->flags & DVF_STATE_NODE_SELF_SET) return;
  entry->flags |= DVF_STATE_NODE_SELF_SET | DVF_STATE_NODE_CHILDREN_SET;
  entry->flags &= ~(DVF_STATE_NODE_SELF_VISIBLE | DVF_STATE_NODE_CHILDREN_VISIBLE);
}

}  // namespace

void dvfFileMarkSubstituteStates(dvfFile* file) {
  Path path;
  std::vector<Path> substitutes;
  findSubstitutes(file->rootDefinition, &path, &substitutes);
  const dvfStateItem* item = dvfAssemblyDetailsGet(file->rootDefinition).stateItems;
  for (; item; item = item->next) {
    if (item->kind != DVF_STATE_KIND_REPRESENTATION && item->kind != DVF_STATE_KIND_COMBINED) {
      continue;
    }
    dvfState* state = findSet(item);
    if (!state) continue;
    for (const Path& ids : substitutes) {
      dvfStateNode* entry = dvfStateFindByName(state, nullptr, true);
      for (const char* id : ids) entry = dvfStateFindChild(entry, id, true);
      hideUnlessSet(entry);
    }
  }
}
