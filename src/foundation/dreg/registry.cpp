/*
 * Keeps registries in memory as trees whose nodes own a sorted list of children and a doubly
 * linked list of values. Values join a node through dregNodeAppendValue, which hashes the name and
 * maintains the index that findValue uses once a node has many values. Children join through
 * dregNodeLinkChild, whose sorting lets dregNodeFindChild stop early. Each node also stores its
 * root, which has to be updated whenever a subtree moves, because dregIsRoot decides by it what
 * may be closed or copied.
 */
#include "foundation/dreg/registry.h"

#include <cassert>
#include <cstring>
#include <string>

#include "foundation/dpg/error.h"
#include "foundation/dpg/init.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/text.h"
#include "foundation/dreg/registry_private.h"

// Zero until dregInit has registered the module, which is also how dregInit sees that it already
// ran.
int32_t dregModule = 0;

namespace {

// The ninth value of a node creates the index. It then stays, even when deletions bring the count
// down again.
constexpr uint32_t kIndexFrom = 8;  // a node with fewer values is searched without an index

void reportInvalid(int code) { dpgError(code, 1, "The registry is invalid.\n"); }

// Returns the hash of a name. Names that differ only in case have the same one. This is FNV-1a, the
// hash of G. Fowler, L. C. Noll and K.-P. Vo (1991).
uint32_t hashName(const char* name) {
  uint32_t hash = 2166136261;
  for (; *name; name++) {
    // Unsigned, so that bytes above 127 aren't sign-extended when they are mixed into the hash.
    uint8_t c = *name;
    // Has to agree with dpgStricmp: if two names it calls equal had different hashes, findValue
    // would miss the value.
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    hash = (hash ^ c) * 16777619;
  }
  return hash;
}

// Returns the address of the null link that ends the chain for this hash, so the caller can store
// a value there. The mask picks the slot only because indexSize is a power of two. Adding at the
// end keeps the oldest of several equal names first, as in the plain list.
dregValue** chainEnd(dregNode* node, uint32_t hash) {
  dregValue** link = &node->index[hash & (node->indexSize - 1)];
  while (*link) link = &(*link)->nextSameHash;
  return link;
}

void rebuildIndex(dregNode* node) {
  free(node->index);
  // Sizes start at 32 and double until there are at least two slots per value: 9 values get 32
  // slots, 33 values get 128.
  node->indexSize = 4 * kIndexFrom;
  while (node->indexSize < 2 * node->valueCount) node->indexSize *= 2;
  node->index = static_cast<dregValue**>(dpgCalloc(node->indexSize, sizeof(dregValue*)));
  for (dregValue* value = node->firstValue; value; value = value->next) {
    // The old link is stale. Without clearing it, chainEnd would run on into the chains of the
    // former index.
    value->nextSameHash = nullptr;
    *chainEnd(node, value->hash) = value;
  }
}

// Walks either the hash chain or, without an index, the whole value list. Comparing the hashes
// first avoids most text comparisons.
dregValue* findValue(const dregNode* node, const char* name) {
  uint32_t hash = hashName(name);
  dregValue* value = node->index ? node->index[hash & (node->indexSize - 1)] : node->firstValue;
  while (value && (value->hash != hash || dpgStricmp(value->name, name) != 0)) {
    value = node->index ? value->nextSameHash : value->next;
  }
  return value;
}

dregValue* newValue(const char* name) {
  size_t length = strlen(name);
  // The zeroed extra byte ends the name. The hash is still missing here; dregNodeAppendValue fills
  // it in.
  dregValue* value = static_cast<dregValue*>(dpgCalloc(1, sizeof(dregValue) + length + 1));
  memcpy(value->name, name, length);
  return value;
}

void freeValue(dregValue* value) {
  free(value->string);
  free(value);
}

// Takes a node out of its parent's list; a node without a parent is left as it is. The `root`
// pointers below still name the old tree, so the caller must set them anew or free the nodes.
void unlink(dregNode* node) {
  if (!node->parent) return;
  dregNode** link = &node->parent->firstChild;
  while (*link != node) link = &(*link)->next;
  *link = node->next;
  node->next = node->parent = nullptr;
}

// For an assertion: returns true when `node` is `other` itself or one of its ancestors.
[[maybe_unused]] bool holds(const dregNode* node, const dregNode* other) {
  while (other && other != node) other = other->parent;
  return other;
}

void setRoot(dregNode* node, dregNode* root) {
  node->root = root;
  for (dregNode* child = node->firstChild; child; child = child->next) setRoot(child, root);
}

// Doesn't touch the list that contains `node`, so the caller must have taken it out before.
void freeTree(dregNode* node) {
  while (dregNode* child = node->firstChild) {
    node->firstChild = child->next;
    freeTree(child);
  }
  while (dregValue* value = node->firstValue) {
    node->firstValue = value->next;
    freeValue(value);
  }
  free(node->index);
  free(node);
}

}  // namespace

void dregInit() {
  if (dregModule) return;
  dpgInit();
  dregModule = dpgMonitorModuleRegister("dreg");
  dpgMonitorModuleSetInfo(dregModule, "dregNode utility library", DPG_VERSION,
                          "2 deletions, 4 written files, 8 copies, 20 opened files, 40 lines, 80 "
                          "merges, 100 values read");
}

int dregClose(dregNode* root) {
  // Null fails this check as well, and then nothing is freed.
  if (!dregIsRoot(root)) {
    reportInvalid(3002);
    return -1;
  }
  freeTree(root);
  dpgMonitor(dregModule, DREG_MONITOR_OPEN, "dregClose - finished\n");
  return 0;
}

dregNode* dregCopy(const dregNode* root) {
  if (dregIsRoot(root)) return idregNodeClone(root, nullptr);
  reportInvalid(3003);
  return nullptr;
}

dregNode* idregNodeClone(const dregNode* node, dregNode* root) {
  dpgMonitor(dregModule, DREG_MONITOR_CLONE, "Clone registry tree [%s]\n", node->name);
  dregNode* copy = dregNodeCreate(node->name);
  // Must be set before the children are cloned, since they receive copy->root as theirs.
  copy->root = root ? root : copy;
  for (const dregValue* value = node->firstValue; value; value = value->next) {
    dregValue* copied = newValue(value->name);
    dpgReplaceText(&copied->string, value->string);
    // The mark is copied too, so dregAppendAddedValues treats the copy like the original.
    // idregNodeMerge, in contrast, doesn't pass it on.
    copied->added = value->added;
    dregNodeAppendValue(copy, copied);
  }
  // The children of the copied node are already sorted, so their copies are simply appended.
  dregNode** link = &copy->firstChild;
  for (const dregNode* child = node->firstChild; child; child = child->next) {
    *link = idregNodeClone(child, copy->root);
    (*link)->parent = copy;
    link = &(*link)->next;
  }
  dpgMonitor(dregModule, DREG_MONITOR_CLONE, "Done clone\n");
  return copy;
}

void idregNodeMerge(dregNode* target, const dregNode* source) {
  dpgMonitor(dregModule, DREG_MONITOR_MERGE, "Merge registry tree [%s]\n", source->name);
  for (const dregValue* value = source->firstValue; value; value = value->next) {
    dregNodeSetCreateValue(target, value->name, value->string);
  }
  for (const dregNode* child = source->firstChild; child; child = child->next) {
    dregNode* same = dregNodeFindChild(target, child->name);
    // Linked even when the source node is empty, so empty nodes are merged as well.
    if (!same) dregNodeLinkChild(target, same = dregNodeCreate(child->name));
    idregNodeMerge(same, child);
  }
  dpgMonitor(dregModule, DREG_MONITOR_MERGE, "Done merge\n");
}

dregNode* dregNodeCreate(const char* name) {
  if (!name) {
    dpgError(3009, 1, "The node name is invalid.\n");
    return nullptr;
  }
  size_t length = strlen(name);
  // The zeroed `root` means that the new node doesn't count as a root until somebody sets it.
  dregNode* node = static_cast<dregNode*>(dpgCalloc(1, sizeof(dregNode) + length + 1));
  memcpy(node->name, name, length);
  return node;
}

void dregNodeDelete(dregNode* node) {
  if (!node) {
    reportInvalid(3010);
    return;
  }
  dpgMonitor(dregModule, DREG_MONITOR_DELETE, "dregNodeDelete %s\n", node->name);
  // Comes first because freeTree would leave the parent pointing to freed memory.
  unlink(node);
  freeTree(node);
}

void dregNodeLinkChild(dregNode* parent, dregNode* node) {
  // A node placed below itself would close a loop in the parent pointers and detach the subtree
  // from its tree.
  assert(!holds(node, parent));
  // Must precede the search for the place: if the parent stays the same, `link` could otherwise
  // end up as the node's own `next`.
  unlink(node);
  dregNode** link = &parent->firstChild;
  while (*link && dpgStricmp((*link)->name, node->name) <= 0) link = &(*link)->next;
  node->next = *link;
  node->parent = parent;
  *link = node;
  setRoot(node, parent->root);
}

dregNode* dregNodeFindChild(const dregNode* node, const char* name) {
  for (dregNode* child = node->firstChild; child; child = child->next) {
    int order = dpgStricmp(name, child->name);
    // The children are sorted, so the first one that isn't before `name` settles it: a search for
    // "b" among "a" and "c" ends at "c".
    if (order <= 0) return order == 0 ? child : nullptr;
  }
  return nullptr;
}

// A null path means the node itself, while an empty one is an error. An '=' outside brackets ends
// the path like the end of the string. Thus "x/[p/q]/y" has the three names "x", "[p/q]" and "y".
dregNode* dregNodeGetCreateChildFromName(dregNode* node, const char* path, bool create) {
  if (!node) {
    reportInvalid(3013);
    return nullptr;
  }
  if (!path) return node;
  if (!*path) {
    dpgError(3014, 1, "dregNodeGetCreateChildFromName: The node name [%s] is invalid.\n", path);
    return nullptr;
  }
  std::string name;
  int depth = 0;  // of nested square brackets
  for (const char* c = path;; c++) {
    bool separator = depth == 0 && *c == '/';
    bool end = *c == '\0' || (depth == 0 && *c == '=');
    if (!separator && !end) {
      depth += (*c == '[') - (*c == ']');
      name += *c;
      continue;
    }
    // Reached after a trailing '/', so "a/" gives the same node as "a".
    if (end && name.empty()) return node;
    // Only a warning: "a//b" goes on through a child whose name is empty.
    if (name.empty()) dpgWarning(1, "Zero length tag component in [%s]\n", path);

    dregNode* child = dregNodeFindChild(node, name.c_str());
    if (!child && !create) return nullptr;
    if (!child) dregNodeLinkChild(node, child = dregNodeCreate(name.c_str()));
    node = child;
    if (end) return node;
    name.clear();
  }
}

dregValue* dregNodeGetValue(const dregNode* node, const char* name, const char** stringOut) {
  if (!node || !name) {
    dpgError(3016, 1, "Bad parameters passed to dregNodeGetValue.\n");
    return nullptr;
  }
  dregValue* value = findValue(node, name);
  if (!value) return nullptr;
  dpgMonitor(dregModule, DREG_MONITOR_GET, "dregNodeGetValue (%s) %s\n", name, "Found");
  // Left untouched when the value isn't found, so a caller that reads it regardless must
  // initialize it.
  if (stringOut) *stringOut = value->string;
  return value;
}

dregValue* dregNodeSetValue(dregNode* node, const char* name, const char* string) {
  if (!node || !name) {
    dpgError(3017, 1, "Bad parameters passed to dregNodeSetValue.\n");
    return nullptr;
  }
  dregValue* value = findValue(node, name);
  if (value) dpgReplaceText(&value->string, string);
  return value;
}

dregValue* dregNodeSetCreateValue(dregNode* node, const char* name, const char* string) {
  if (!node) {
    reportInvalid(3019);
    return nullptr;
  }
  if (!name) {
    dpgError(3020, 1, "The value name is invalid.\n");
    return nullptr;
  }
  // An existing value keeps its position and the spelling of its name; only the text changes.
  dregValue* value = findValue(node, name);
  if (!value) dregNodeAppendValue(node, value = newValue(name));
  dpgReplaceText(&value->string, string);
  return value;
}

void dregNodeAppendValue(dregNode* node, dregValue* value) {
  assert(!value->node);
  value->node = node;
  value->next = value->nextSameHash = nullptr;
  value->previous = node->lastValue;
  value->hash = hashName(value->name);
  (node->lastValue ? node->lastValue->next : node->firstValue) = value;
  node->lastValue = value;
  node->valueCount++;
  // indexSize is 0 without an index, so the ninth value builds one and the 33rd enlarges it. The
  // value is already in the list here, so rebuildIndex picks it up.
  if (node->valueCount > kIndexFrom && node->valueCount > node->indexSize) {
    rebuildIndex(node);
  } else if (node->index) {
    *chainEnd(node, value->hash) = value;
  }
}

void dregValueDelete(dregValue* value) {
  if (!value) {
    dpgError(3015, 1, "Bad parameters passed to dregValueDelete.\n");
    return;
  }
  dregNode* node = value->node;
  if (node) {
    (value->previous ? value->previous->next : node->firstValue) = value->next;
    (value->next ? value->next->previous : node->lastValue) = value->previous;
    node->valueCount--;
    // The value must leave its hash chain too, or findValue would follow a pointer to freed
    // memory.
    if (node->index) {
      dregValue** link = &node->index[value->hash & (node->indexSize - 1)];
      while (*link != value) link = &(*link)->nextSameHash;
      *link = value->nextSameHash;
    }
  }
  freeValue(value);
}
