// Reads HTML and XML into a tree that can be searched, changed and written again. Only programs
// outside the repository use this header.
//
//   html_node* page = html_parse(nullptr, "<p class=a>Text");
//   html_set_attr(html_find(page, "p", nullptr, nullptr), "class", "b");
//   char* text = html_write(page);  // <HTML><P CLASS="b">Text</P></HTML>
//   html_write_free(&text);
//   html_tree_free(&page);
//
// Comments, CDATA sections and declarations such as <!DOCTYPE> aren't stored, so they are missing
// when the tree is written again. Texts and attribute values are stored as in the file; use
// html_escape and html_unescape to convert them.
//
// The memory of a tree consists of separate blocks. If a zone is given (memory that is freed as a
// whole), the tree belongs to it; the zone needs BTK_ZONE_LARGE_PAGES. The root that a parser adds
// is never in the zone, so it must always be freed.
#pragma once

#include <cstdint>
#include <string_view>

struct btkZone;

enum htmlMode : int32_t {
  HTML_MODE = 0,  // names are converted to upper case
  XML_MODE = 1,
};

enum htmlKind : int32_t {
  HTML_TEXT = 0,
  HTML_ELEMENT = 1,
  HTML_EMPTY_TAG = 2,    // <a/>
  HTML_DECLARATION = 3,  // <?a?>; everything after it becomes its children
};

struct html_attr {
  char* name;
  char* value;  // may be empty
};

struct html_node {
  btkZone* zone;
  html_node* parent;
  html_node** children;
  int32_t childCount;
  int32_t place;  // index among the parent's children
  char* name;     // name of the element, or the text of a text node
  html_attr* attributes;
  int32_t attributeCount;
  htmlMode mode;
  htmlKind kind;
};

// ---- Reading

// The functions below read a text and return the root of the tree. They never fail because of the
// syntax; invalid parts are left out. If the text is null, so is the result.
html_node* html_parse_text(btkZone* zone, htmlMode mode, std::string_view text);
html_node* html_parse(btkZone* zone, std::string_view text);
html_node* html_parse_wide(btkZone* zone, const char16_t* text);
html_node* xml_parse(btkZone* zone, std::string_view text);
html_node* xml_parse_wide(btkZone* zone, const char16_t* text);

// ---- Nodes. The result is null if `name` is empty

html_node* html_node_make(btkZone* zone, htmlMode mode, htmlKind kind, std::string_view name);
html_node* html_root_create();
html_node* xml_decl_create();

// Appends a child to a node and returns the child. Returns null if the child has a parent already.
html_node* html_node_add_child(html_node* parent, html_node* child);
html_node* html_node_new_child(html_node* parent, htmlKind kind, std::string_view name);
html_node* html_node_detach(html_node* node);
html_node* html_tree_copy(btkZone* zone, const html_node* node);
void html_tree_free(html_node** node);  // `node` must be a root or detached

// ---- Replacing parts of trees that aren't in a zone. Other trees are unchanged

// The functions below put `source` in the place of `target`, or in the place of all children of
// `target` if `hasChildrenReplaced` is set. If the source is an HTML element, its children are
// inserted instead of the element itself. The result is the first inserted node.
//
// With `isMoved`, the source itself is inserted, and no longer belongs to the caller; it must have
// no parent. Otherwise a copy is inserted.
html_node* html_replace_tree(html_node* target, html_node* source, bool hasChildrenReplaced,
                             bool isMoved);
html_node* html_replace(html_node* target, const html_node* source, bool hasChildrenReplaced);
html_node* html_replace_with_text(html_node* target, std::string_view text,
                                  bool hasChildrenReplaced);
html_node* html_replace_with_wtext(html_node* target, const char16_t* text,
                                   bool hasChildrenReplaced);

// ---- Attributes. Their names are compared without regard to case

html_attr* html_find_attr(const html_node* node, const char* name);
bool html_get_attr(const html_node* node, const char* name, const char** value);
void html_set_attr(html_node* node, const char* name, const char* value);
bool html_remove_attr(html_node* node, const char* name);

// ---- Searching, in the order of the text

// The functions below search for elements by the element's name, the name of an attribute and its
// value. html_node_matches only says whether the node `node` is such an element. A null or empty
// argument matches everything. Upper and lower case only matter for values.
bool html_node_matches(const html_node* node, const char* element, const char* attribute,
                       const char* value);
html_node* html_find(html_node* root, const char* element, const char* attribute,
                     const char* value);
html_node* html_find_next(const html_node* root, html_node* current, const char* element,
                          const char* attribute, const char* value);

// ---- Writing

char* html_write(const html_node* node);  // returns null if there is no memory
void html_write_free(char** text);
char16_t* html_write_wide(const html_node* node);
void html_write_wide_free(char16_t** text);

// ---- Values

// html_escape converts quotes, &, < and > to &quot; &apos; &amp; &lt; and &gt;, and html_unescape
// converts these five back, but no others such as &#65;. Both return the text itself if nothing has
// to be changed, otherwise a new text, which the caller frees with freemem.
char* html_escape(char* text);
char* html_unescape(char* text);

// Decodes an identifier in place. In identifiers, "_x41_" stands for the character with the
// hexadecimal number 41, which is "A". Decimal numbers such as "_12_" are removed.
char* html_decode_id(char* text);
html_node* html_decode_ids(html_node* root);  // decodes all attributes "id"
