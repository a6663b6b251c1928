// Inside the library: what HTML says about its elements, and how a tree of markup.h is put together.
#pragma once

#include "toolkit/documents/markup.h"

bool html_is_implicit_end(std::string_view name);   // its end tag may be missing
bool html_is_empty_element(std::string_view name);  // it has neither content nor an end tag

bool isSameName(std::string_view a, std::string_view b);  // ASCII in any case
bool isHtmlElement(const html_node* node);

// The name stays as it is.
html_node* html_node_alloc(btkZone* zone, htmlMode mode, htmlKind kind, std::string_view name);
void html_node_append_child(html_node* parent, html_node* child);
void html_node_add_attr(html_node* node, std::string_view name, std::string_view value);
