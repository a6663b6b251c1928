/*
 * Builds and changes the trees of HTML and XML nodes that the parser fills, and searches them.
 * Each attached node knows its parent and its index there, `place`; this must equal its position
 * in parent->children, because detaching, replacing and searching rely on it. Functions that shift
 * children therefore renumber them afterwards. Nodes with a zone leave their memory to it, while
 * the others own separate blocks that are freed one by one. Replacing takes the new nodes first,
 * then frees the old ones and inserts.
 */
#include "toolkit/documents/markup.h"

#include <cstring>
#include <string>
#include <vector>

#include "platform/plat/ascii.h"
#include "toolkit/documents/growing_list.h"
#include "toolkit/documents/markup_rules.h"

namespace {

std::string nameIn(htmlMode mode, std::string_view name) {
  return mode == HTML_MODE ? htmlUpperCase(name) : std::string(name);
}

void freeText(const html_node* node, char* text) {
  if (!node->zone) freemem(text);
}

// Frees the node and its arrays, but not the children themselves. They must have been freed
// already or be kept elsewhere, as in takeNodes.
void freeNode(html_node* node) {
  if (node->zone) return;
  for (int32_t i = 0; i < node->attributeCount; i++) {
    freemem(node->attributes[i].name);
    freemem(node->attributes[i].value);
  }
  freemem(node->attributes);
  freemem(node->children);
  freemem(node->name);
  freemem(node);
}

void renumber(html_node* parent, int32_t from) {
  for (int32_t i = from; i < parent->childCount; i++) parent->children[i]->place = i;
}

// Only closes the gap in the array. The removed nodes still exist and still point to the parent,
// so the caller has to deal with both.
void removeChildren(html_node* parent, int32_t at, int32_t count) {
  listRemove(parent->children, &parent->childCount, at, count);
  renumber(parent, at);
}

// Appends the nodes at the end, which also sets their parent, and then rotates them into place.
// With children a b c, `at` 1 and nodes x y, the array goes from a b c x y to a x y b c.
void insertChildren(html_node* parent, int32_t at, const std::vector<html_node*>& nodes) {
  const int32_t before = parent->childCount;
  for (html_node* node : nodes) html_node_append_child(parent, node);
  std::rotate(parent->children + at, parent->children + before,
              parent->children + parent->childCount);
  renumber(parent, at);
}

// Copies the node without its children. The name is passed on as it is, since it already has the
// form that its mode requires.
html_node* copyNode(btkZone* zone, const html_node* node) {
  html_node* copy = html_node_alloc(zone, node->mode, node->kind, node->name);
  for (int32_t i = 0; i < node->attributeCount; i++)
    html_node_add_attr(copy, node->attributes[i].name, node->attributes[i].value);
  return copy;
}

// Returns the nodes that are inserted in place of others: `source` itself or, if it is an HTML
// element and `isWhole` is false, its children. They have no parent. If `isMoved` is false, they
// are copies.
std::vector<html_node*> takeNodes(html_node* source, bool isWhole, bool isMoved) {
  html_node* root = isMoved ? source : html_tree_copy(nullptr, source);
  if (isWhole || !isHtmlElement(root)) return {root};
  std::vector<html_node*> nodes(root->children, root->children + root->childCount);
  for (html_node* node : nodes) node->parent = nullptr;
  // The children live on in `nodes`, so only the element around them is freed. With `isMoved` this
  // is the caller's source, which must not be used afterwards.
  freeNode(root);
  return nodes;
}

}  // namespace

std::string htmlUpperCase(std::string_view name) {
  std::string text(name);
  for (char& c : text) c = plat::ToUpper(c);
  return text;
}

bool isSameName(std::string_view a, std::string_view b) { return plat::IsSameIgnoringCase(a, b); }

// The name of a text node is its text, so a text that reads "HTML" must be excluded.
bool isHtmlElement(const html_node* node) {
  return node->kind != HTML_TEXT && isSameName(node->name, "HTML");
}

// ---- Nodes

html_node* html_node_alloc(btkZone* zone, htmlMode mode, htmlKind kind, std::string_view name) {
  // The braces set the remaining members to zero: no parent, no children and no attributes.
  auto* node = new (zoneBlock(zone, sizeof(html_node))) html_node{};
  node->zone = zone;
  node->name = zoneText(zone, name);
  node->mode = mode;
  node->kind = kind;
  return node;
}

// Unlike html_node_alloc, adapts the name to the mode. A text keeps its case, because there the
// name is the content.
html_node* html_node_make(btkZone* zone, htmlMode mode, htmlKind kind, std::string_view name) {
  if (name.empty()) return nullptr;
  return html_node_alloc(zone, mode, kind,
                         kind == HTML_TEXT ? std::string(name) : nameIn(mode, name));
}

html_node* html_root_create() { return html_node_make(nullptr, HTML_MODE, HTML_ELEMENT, "HTML"); }

html_node* xml_decl_create() {
  html_node* node = html_node_make(nullptr, XML_MODE, HTML_DECLARATION, "xml");
  html_node_add_attr(node, "version", "1.0");
  html_node_add_attr(node, "encoding", "UTF-8");
  html_node_add_attr(node, "standalone", "yes");
  return node;
}

// Checks nothing, so the child must not have a parent yet. `place` has to be set before listAppend
// raises the count. The array belongs to the zone of the parent, not to that of the child.
void html_node_append_child(html_node* parent, html_node* child) {
  child->parent = parent;
  child->place = parent->childCount;
  listAppend(parent->zone, &parent->children, &parent->childCount, child);
}

html_node* html_node_add_child(html_node* parent, html_node* child) {
  // A child with a parent is refused, as it would end up in two arrays with a single `place`. The
  // check for a null child also covers html_node_new_child when the name is empty.
  if (!parent || !child || child->parent) return nullptr;
  html_node_append_child(parent, child);
  return child;
}

html_node* html_node_new_child(html_node* parent, htmlKind kind, std::string_view name) {
  return parent
             ? html_node_add_child(parent, html_node_make(parent->zone, parent->mode, kind, name))
             : nullptr;
}

html_node* html_node_detach(html_node* node) {
  if (!node || !node->parent) return node;
  // Needs the parent and `place`, so the parent can only be cleared afterwards.
  removeChildren(node->parent, node->place, 1);
  node->parent = nullptr;
  return node;
}

html_node* html_tree_copy(btkZone* zone, const html_node* node) {
  return treeCopy(
      node, [zone](const html_node* source) { return copyNode(zone, source); },
      html_node_append_child);
}

void html_tree_free(html_node** node) { treeFree(node, freeNode); }

// ---- Replacing

html_node* html_replace_tree(html_node* target, html_node* source, bool hasChildrenReplaced,
                             bool isMoved) {
  if (!target || !source || target == source || target->zone || source->zone) return target;
  // A target without a parent has no array to be replaced in, so the new root is returned. The old
  // tree is freed, and the caller must continue with the result.
  if (!hasChildrenReplaced && !target->parent) {
    html_node* root = isMoved ? source : html_tree_copy(nullptr, source);
    html_tree_free(&target);
    return root;
  }
  // The nodes to replace are the `count` children of `parent` from index `at`: all children of the
  // target, or just the target at its own place.
  html_node* parent = hasChildrenReplaced ? target : target->parent;
  const int32_t at = hasChildrenReplaced ? 0 : target->place;
  const int32_t count = hasChildrenReplaced ? target->childCount : 1;
  // An HTML element that replaces another HTML element stays whole; elsewhere only its children
  // are inserted.
  const bool isWhole = !hasChildrenReplaced && isHtmlElement(target);

  // Must come before anything is freed, because a source that is to be copied may lie inside the
  // target.
  const std::vector<html_node*> nodes = takeNodes(source, isWhole, isMoved);
  for (int32_t i = at; i < at + count; i++) html_tree_free(&parent->children[i]);
  // No renumbering is needed here, since insertChildren numbers everything from `at` on.
  listRemove(parent->children, &parent->childCount, at, count);
  insertChildren(parent, at, nodes);
  // If the source was an HTML element without children, this is the node that followed the
  // replaced ones, or null if there was none.
  return at < parent->childCount ? parent->children[at] : nullptr;
}

html_node* html_replace(html_node* target, const html_node* source, bool hasChildrenReplaced) {
  // Without `isMoved` the source is only read and copied, so casting away const doesn't lead to a
  // change.
  return html_replace_tree(target, const_cast<html_node*>(source), hasChildrenReplaced, false);
}

// ---- Attributes

html_attr* html_find_attr(const html_node* node, const char* name) {
  // If a name occurs twice, the first attribute is found. The result points into the array of the
  // node, so it may become invalid when attributes are added or removed.
  if (!node || !name) return nullptr;
  for (int32_t i = 0; i < node->attributeCount; i++) {
    if (isSameName(node->attributes[i].name, name)) return &node->attributes[i];
  }
  return nullptr;
}

bool html_get_attr(const html_node* node, const char* name, const char** value) {
  const html_attr* attribute = html_find_attr(node, name);
  // The value still belongs to the node. It is set to null if the attribute is missing, which
  // differs from an empty value.
  if (value) *value = attribute ? attribute->value : nullptr;
  return attribute;
}

// Doesn't look for an existing attribute and stores the name unchanged, so duplicates are possible
// and the caller chooses the case.
void html_node_add_attr(html_node* node, std::string_view name, std::string_view value) {
  listAppend(node->zone, &node->attributes, &node->attributeCount,
             {zoneText(node->zone, name), zoneText(node->zone, value)});
}

void html_set_attr(html_node* node, const char* name, const char* value) {
  if (!node || !name) return;
  if (!value) value = "";
  if (html_attr* attribute = html_find_attr(node, name)) {
    char* old = attribute->value;
    // Copy the new value before freeing the old one, because both may be the same text.
    attribute->value = zoneText(node->zone, value);
    freeText(node, old);
  } else {
    html_node_add_attr(node, nameIn(node->mode, name), value);
  }
}

bool html_remove_attr(html_node* node, const char* name) {
  html_attr* attribute = html_find_attr(node, name);
  if (!attribute) return false;
  freeText(node, attribute->name);
  freeText(node, attribute->value);
  // `attribute` points into the array, so the difference is its index. Its texts are freed first,
  // while the entry still exists.
  listRemove(node->attributes, &node->attributeCount,
             static_cast<int32_t>(attribute - node->attributes), 1);
  return true;
}

// ---- Searching

bool html_node_matches(const html_node* node, const char* element, const char* attribute,
                       const char* value) {
  if (element && *element && (node->kind == HTML_TEXT || !isSameName(node->name, element)))
    return false;
  // Without an attribute name, `value` is ignored.
  if (!attribute || !*attribute) return true;
  const html_attr* found = html_find_attr(node, attribute);
  return found && (!value || !*value || strcmp(found->value, value) == 0);
}

html_node* html_find(html_node* root, const char* element, const char* attribute,
                     const char* value) {
  // html_find_next begins after the current node, so the root has to be tested here.
  if (!root || html_node_matches(root, element, attribute, value)) return root;
  return html_find_next(root, root, element, attribute, value);
}

// Visits the nodes after `current` in the order of the text, without a stack. To find all matches,
// pass each result as the next `current`.
html_node* html_find_next(const html_node* root, html_node* current, const char* element,
                          const char* attribute, const char* value) {
  while (current) {
    if (current->childCount > 0) {
      current = current->children[0];
    } else {
      // Climbs while the node is the last child. In a tree r with children a and c, where a
      // contains only b, the search goes from b up to a and then on to c. It stops at `root`, so
      // siblings of the root aren't searched.
      while (current != root && current->parent &&
             current->place + 1 == current->parent->childCount)
        current = current->parent;
      if (current == root || !current->parent) return nullptr;
      current = current->parent->children[current->place + 1];
    }
    if (html_node_matches(current, element, attribute, value)) return current;
  }
  return nullptr;
}
