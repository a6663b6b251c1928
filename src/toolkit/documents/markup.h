// HTML and XML as a tree that can be searched, changed and written again.
//
//   html_node* page = html_parse(nullptr, "<p class=a>Text");
//   html_set_attr(html_find(page, "p", nullptr, nullptr), "class", "b");
//   char* text = html_write(page);  // <HTML><P CLASS="b">Text</P></HTML>
//   html_write_free(&text);
//   html_tree_free(&page);
//
// Texts and values stand in the tree as in the file: html_escape and html_unescape turn them. A tree lives in blocks
// of its own, or in a zone with BTK_ZONE_LARGE_PAGES, and goes with that. The root that a parser adds is never in the
// zone: free it, too.
#pragma once

#include <cstdint>
#include <string_view>

struct btkZone;

enum htmlMode : int32_t {
  HTML_MODE = 0,  // names become capitals
  XML_MODE = 1,
};

enum htmlKind : int32_t {
  HTML_TEXT = 0,
  HTML_ELEMENT = 1,
  HTML_EMPTY_TAG = 2,    // <a/>
  HTML_DECLARATION = 3,  // <?a?>; it has what follows it as children
};

struct html_attr {
  char* name;
  char* value;  // perhaps empty
};

struct html_node {
  btkZone* zone;
  html_node* parent;
  html_node** children;
  int32_t childCount;
  int32_t place;  // among the parent's children
  char* name;     // of a text node the text
  html_attr* attributes;
  int32_t attributeCount;
  htmlMode mode;
  htmlKind kind;
};

// ---- Reading. Nothing is an error: what makes no sense is left out. Null for null

html_node* html_parse_text(btkZone* zone, htmlMode mode, std::string_view text);
html_node* html_parse(btkZone* zone, std::string_view text);
html_node* html_parse_wide(btkZone* zone, const char16_t* text);
html_node* xml_parse(btkZone* zone, std::string_view text);
html_node* xml_parse_wide(btkZone* zone, const char16_t* text);

// ---- Nodes. Null without a name

html_node* html_node_make(btkZone* zone, htmlMode mode, htmlKind kind, std::string_view name);
html_node* html_root_create();
html_node* xml_decl_create();

html_node* html_node_add_child(html_node* parent, html_node* child);  // null if it has a parent
html_node* html_node_new_child(html_node* parent, htmlKind kind, std::string_view name);
html_node* html_node_detach(html_node* node);
html_node* html_tree_copy(btkZone* zone, const html_node* node);
void html_tree_free(html_node** node);  // a root or a detached node

// ---- Replacing, in trees without a zone; others stay as they are
//
// The source, or the children of an HTML element, takes the place of the target or of the target's children. The answer
// is what stands there now. `isMoved` takes the source, a root, away from the caller.

html_node* html_replace_tree(html_node* target, html_node* source, bool hasChildrenReplaced,
                             bool isMoved);
html_node* html_replace(html_node* target, const html_node* source, bool hasChildrenReplaced);
html_node* html_replace_with_text(html_node* target, std::string_view text,
                                  bool hasChildrenReplaced);
html_node* html_replace_with_wtext(html_node* target, const char16_t* text,
                                   bool hasChildrenReplaced);

// ---- Attributes, by their names in any case

html_attr* html_find_attr(const html_node* node, const char* name);
bool html_get_attr(const html_node* node, const char* name, const char** value);
void html_set_attr(html_node* node, const char* name, const char* value);
bool html_remove_attr(html_node* node, const char* name);

// ---- Searching, in the order of the text. Null and "" match everything; of the three only the value minds its case

bool html_node_matches(const html_node* node, const char* element, const char* attribute,
                       const char* value);
html_node* html_find(html_node* root, const char* element, const char* attribute,
                     const char* value);
html_node* html_find_next(const html_node* root, html_node* current, const char* element,
                          const char* attribute, const char* value);

// ---- Writing

char* html_write(const html_node* node);  // null without memory
void html_write_free(char** text);
char16_t* html_write_wide(const html_node* node);
void html_write_wide_free(char16_t** text);

// ---- Values

// The text itself when there is nothing to do, else a new one for freemem. They know &quot; &apos; &amp; &lt; and &gt;.
char* html_escape(char* text);
char* html_unescape(char* text);

// In place: "_x41_" becomes "A", "_12_" nothing.
char* html_decode_id(char* text);
html_node* html_decode_ids(html_node* root);  // in all attributes "id"
