// Inside the library: rules of HTML about elements, and functions that build a tree of markup.h.
#pragma once

#include "toolkit/documents/markup.h"

bool html_is_implicit_end(std::string_view name);  // the end tag is optional
// True for elements that have neither content nor an end tag.
bool html_is_empty_element(std::string_view name);

// Compares names without regard to the case of ASCII letters.
bool isSameName(std::string_view a, std::string_view b);
bool isHtmlElement(const html_node* node);

// Makes a node without converting its name to upper case.
html_node* html_node_alloc(btkZone* zone, htmlMode mode, htmlKind kind, std::string_view name);
void html_node_append_child(html_node* parent, html_node* child);
void html_node_add_attr(html_node* node, std::string_view name, std::string_view value);
