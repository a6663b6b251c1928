/*
 * Moves references to appearances from the table of a merged file to their equals in the table of
 * the remaining file. The walk goes from the file through the trees of nodes to their details and
 * shapes, and from a shape to its mesh groups and containers. The owner of an appearance decides
 * whether a pointer changes, so the merged table must still exist and `forward` must be set. A
 * second run changes nothing, because the new appearances have another owner.
 */
#include "structure/dvf/assembly/appearance_merge.h"

#include <cassert>

#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/overrides.h"
#include "structure/dvf/file.h"
#include "structure/dvf/lookup.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/datum.h"
#include "structure/dvf/shapes/shape_walk.h"
#include "structure/dvf/states/appearance_state.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_item.h"

namespace {

// Changes pointers to appearances when two files are merged. Each appearance in the table `merged`
// has an equal one in the table of the other file (dappAppearance::forward), to which the pointers
// are changed.
struct Repointer {
  const dappFile* merged;

  // Takes the pointer by reference, so that the change reaches the record that holds it.
  void operator()(dappAppearance*& appearance) const {
    if (!appearance || appearance->owner != merged) return;
    assert(appearance->forward);
    appearance = appearance->forward;
  }

  // Changes the appearance of every record in a linked list, such as a list of faces or points, to
  // the equal one in the table of the other file.
  template <class Record>
  void list(Record* record) const {
    for (; record; record = record->next) (*this)(record->appearance);
  }

  // Leaders are an array with two appearances apiece, so list() can't handle them; the texts are a
  // linked list.
  void markups(dvfMarkup* markup) const {
    for (; markup; markup = markup->next) {
      for (int32_t i = 0; i < markup->leaderCount; i++) {
        (*this)(markup->leaders[i].appearance);
        (*this)(markup->leaders[i].secondAppearance);
      }
      list(markup->texts);
    }
  }

  void container(dvfContainer* container) const {
    // Drops this lookup before the records change, so that no later search relies on entries made
    // with the old appearances.
    dvfLookupDrop(&container->arraysByLook);
    list(container->faces);
    list(container->curveArrays);
    list(container->points);
    list(container->datumAxes);
    list(container->datumCsyses);
    markups(container->annotations);
  }

  // An item without a group is skipped. Otherwise the appearances lie three levels down: states of
  // the group, nodes of a state, records in the details of a node.
  void states(const dvfStateItem* item) const {
    for (; item; item = item->next) {
      dvfState* state = item->group ? item->group->states : nullptr;
      for (; state; state = dvfStateNext(state)) {
        for (dvfStateNode* entry = state->nodes.first; entry; entry = dvfStateNodeNext(entry)) {
          list(dvfStateNodeDetailsGet(entry).appearances);
        }
      }
    }
  }

  void node(dvfAssembly* node) const {
    (*this)(node->appearance);
    if (node->details) {
      list(node->details->componentOverrides);
      // Must follow the change of the overrides above, so that they can be found by their new
      // appearances.
      dvfComponentOverridesRelinked(node);
      list(node->details->faceOverrides);
      (*this)(node->details->defaultAppearance);
      states(node->details->stateItems);
    }
    // If nodes share a shape, it is visited again, which does no harm as its pointers have already
    // moved.
    if (node->shape) dvfShapeRepointAppearances(node->shape, merged);
  }

  void tree(dvfAssembly* start) const {
    dvfAssemblyIter iter;
    dvfAssemblyIterInit(&iter, start);
    // The iterator delivers the nodes after `start`, so the loop begins with `start` itself.
    for (dvfAssembly* at = start; at; at = dvfAssemblyIterNext(&iter)) node(at);
  }
};

}  // namespace

void dvfFileRepointAppearances(dvfFile* file, const dvfFile* merged) {
  const Repointer repoint = {merged->appearances};
  repoint.tree(file->libraries);
  repoint.tree(file->top);
  // Records added later take their appearance from the context, so it must not keep one from the
  // merged table.
  repoint(file->context.appearance);
}

void dvfShapeRepointAppearances(dvfShape* shape, const dappFile* merged) {
  dotOctreeRepointAppearances(shape->octree, merged);
  const Repointer repoint = {merged};
  dvfForEachContainer(shape, [=](dvfContainer* container) { repoint.container(container); });
}

// `octree` must not be null. The groups of each LOD in each set are changed.
void dotOctreeRepointAppearances(dotOctree* octree, const dappFile* merged) {
  const Repointer repoint = {merged};
  for (dotLodSet* set = octree->lodSets; set; set = set->next) {
    for (dotLod* lod = set->lods; lod; lod = lod->next) repoint.list(lod->groups);
  }
}
