// References of annotations to parts of the model. A single annotation of a large model can refer
// to tens of thousands of faces, so many references get an index.
#include <algorithm>
#include <cstring>
#include <string>
#include <unordered_map>
#include <unordered_set>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "foundation/dpg/string_table.h"
#include "structure/dvf/list.h"
#include "structure/dvf/lookup.h"
#include "structure/dvf/markup/markup.h"

// Finds references of an annotation by component path, and ids in them. Equal paths and ids are
// stored only once in memory, so their addresses are compared instead of their characters.
struct dvfReferenceIndex {
  using Id = std::pair<const dvfMarkupReference*, const char*>;
  struct IdHash {
    size_t operator()(const Id& id) const noexcept {
      return reinterpret_cast<size_t>(id.first) * 31 + reinterpret_cast<size_t>(id.second);
    }
  };
  std::unordered_map<const char*, dvfMarkupReference*> byPath;  // only references that list ids
  std::unordered_set<Id, IdHash> ids;
};

namespace {

void enterPath(dvfReferenceIndex* index, dvfMarkupReference* reference) {
  if (reference->path && (reference->flags & DVF_REFERENCE_IDS)) {
    index->byPath.emplace(reference->path, reference);
  }
}

void makeIndex(dvfMarkup* markup) {
  auto* index = markup->referenceIndex = new dvfReferenceIndex;
  for (dvfMarkupReference* reference = markup->references; reference; reference = reference->next) {
    enterPath(index, reference);
    for (int32_t i = 0; i < reference->idCount; i++) {
      index->ids.emplace(reference, reference->ids[i]);
    }
  }
}

// Returns the reference to faces or edges in the component at `path`, or null if there is none.
dvfMarkupReference* findByPath(dvfMarkup* markup, const char* path) {
  if (!markup->referenceIndex) {
    int seen = 0;
    dvfMarkupReference* reference = markup->references;
    for (; reference && seen < kWalkedRecords; reference = reference->next, seen++) {
      if (reference->path == path && (reference->flags & DVF_REFERENCE_IDS)) return reference;
    }
    if (!reference) return nullptr;
    makeIndex(markup);
  }
  const auto found = markup->referenceIndex->byPath.find(path);
  return found == markup->referenceIndex->byPath.end() ? nullptr : found->second;
}

bool isListed(const dvfMarkup* markup, const dvfMarkupReference* reference, const char* id) {
  if (markup->referenceIndex) return markup->referenceIndex->ids.count({reference, id});
  const char** end = reference->ids + reference->idCount;
  return std::find(reference->ids, end, id) != end;
}

void addId(dvfMarkup* markup, dvfMarkupReference* reference, const char* id) {
  if (isListed(markup, reference, id)) return;
  const int32_t count = reference->idCount;
  // The array has room for one id at first, and its size is doubled when it is full. So it is full
  // when `count` is a power of two.
  if ((count & (count - 1)) == 0) {
    const size_t room = count ? 2 * count : 1;
    reference->ids =
        static_cast<const char**>(dpgRealloc(reference->ids, room * sizeof *reference->ids));
  }
  reference->ids[reference->idCount++] = id;
  if (markup->referenceIndex) {
    markup->referenceIndex->ids.emplace(reference, id);
  } else if (reference->idCount == kWalkedRecords) {
    makeIndex(markup);
  }
}

dvfMarkupReference* pushReference(dvfMarkup* markup, const char* path, uint8_t flags) {
  dvfMarkupReference* reference = dpgPoolNew<dvfMarkupReference>();
  reference->path = path;
  reference->flags = flags;
  dvfListPush(&markup->references, reference);
  if (markup->referenceIndex) enterPath(markup->referenceIndex, reference);
  return reference;
}

}  // namespace

void dvfAnnotationAddReference(dvfMarkup* markup, const char* path, const char* ids, bool mark) {
  if (!path && !ids) return;
  path = dpgStringShare(path);
  dvfMarkupReference* reference = path && ids ? findByPath(markup, path) : nullptr;
  if (!reference) {
    reference = pushReference(markup, path,
                              (path ? DVF_REFERENCE_PATH : 0) | (ids ? DVF_REFERENCE_IDS : 0));
  }
  if (mark) reference->flags |= DVF_REFERENCE_MARKED;
  while (ids) {
    const char* comma = strchr(ids, ',');
    addId(markup, reference, dpgStringShare(comma ? std::string(ids, comma).c_str() : ids));
    ids = comma ? comma + 1 : nullptr;
  }
}

std::string dvfMarkupReferenceGetIds(const dvfMarkupReference* reference) {
  std::string ids;
  for (int32_t i = 0; i < reference->idCount; i++) {
    if (i) ids += ',';
    ids += reference->ids[i];
  }
  return ids;
}

void dvfMarkupCopyReferences(dvfMarkup* copy, const dvfMarkup* markup) {
  for (const dvfMarkupReference* reference = markup->references; reference;
       reference = reference->next) {
    dvfMarkupReference* added = pushReference(copy, reference->path, reference->flags);
    for (int32_t i = 0; i < reference->idCount; i++) addId(copy, added, reference->ids[i]);
  }
}

void dvfMarkupFreeReferences(dvfMarkup* markup) {
  while (dvfMarkupReference* reference = markup->references) {
    markup->references = reference->next;
    free(reference->ids);
    dpgPoolDelete(reference);
  }
  delete markup->referenceIndex;
  markup->referenceIndex = nullptr;
}

bool dvfMarkupRefersToComponent(const dvfMarkup* markup) {
  for (const dvfMarkupReference* at = markup->references; at; at = at->next) {
    if (at->path) return true;
  }
  return std::any_of(markup->leaders, markup->leaders + markup->leaderCount,
                     [](const dvfMarkupLeader& leader) { return leader.path; });
}

void dvfMarkupRenamePaths(dvfMarkup* markup,
                          const std::function<const char*(const char*)>& rename) {
  const auto replace = [&rename](const char*& path) {
    path = dpgStringShare(rename(path));
    return path != nullptr;
  };
  for (dvfMarkupReference* at = markup->references; at; at = at->next) {
    if (at->path && !replace(at->path)) at->flags = 0;
  }
  for (int32_t i = 0; i < markup->leaderCount; i++) {
    dvfMarkupLeader* leader = &markup->leaders[i];
    if (!leader->path || replace(leader->path)) continue;
    leader->flags &= ~(DVF_LEADER_PATH | DVF_LEADER_ID);
    leader->id = nullptr;
  }
  delete markup->referenceIndex;  // the next search builds a new one
  markup->referenceIndex = nullptr;
}
