#include "mesh/dot/stages/shelf.h"

#include "mesh/dot/octree.h"
#include "mesh/dot/vertex.h"
#include "mesh/dot/visit.h"

void dotReferenceShelf::put() {
  dotForEachCoord(octree_->root, [this](dotCoord* coord) {
    for (dotVertex* vertex = coord->vertices; vertex; vertex = vertex->next) {
      dmAttribute* first = vertex->refs;
      if (!first || first->tag == DOT_REF_SHELF) continue;
      Entry* entry = &entries_.emplace_back();
      entry->references = first;
      first->link = reinterpret_cast<uint64_t>(&entry->references);
      vertex->refs = nullptr;
      dmAttributeLink(&vertex->refs, &entry->ref, DOT_REF_SHELF, entry);
    }
  });
}

// put() has removed the references to primitives from the lists of the vertices. Puts them back.
// Each list has an Entry as its last element, which holds the removed references. A later call of
// put() may have removed this Entry, too; it is then in the list that another Entry holds.
dotReferenceShelf::~dotReferenceShelf() {
  for (Entry& entry : entries_) {
    auto** place = reinterpret_cast<dmAttribute**>(static_cast<uint64_t>(entry.ref.link));
    dmAttributeUnlink(&entry.ref);
    *place = entry.references;
    if (*place) (*place)->link = reinterpret_cast<uint64_t>(place);
  }
}
