// Inside the library: rules of HTML about elements, and functions that build a tree of markup.h.
#pragma once

#include <string>
#include <string_view>

#include "toolkit/documents/markup.h"

// The two functions below return false for all elements of XML, where names have no meaning.
bool html_is_implicit_end(const html_node* element);  // the end tag is optional
// Returns true for elements that have neither content nor an end tag, such as BR.
bool html_is_empty_element(const html_node* element);

// Both functions only know the case of ASCII letters, so a name with others is found as it is written.
std::string htmlUpperCase(std::string_view name);
bool isSameName(std::string_view a, std::string_view b);
bool isHtmlElement(const html_node* node);

// Makes a node. Unlike html_node_make, leaves the name as it is and doesn't convert it to upper
// case.
html_node* html_node_alloc(btkZone* zone, htmlMode mode, htmlKind kind, std::string_view name);
void html_node_append_child(html_node* parent, html_node* child);
void html_node_add_attr(html_node* node, std::string_view name, std::string_view value);
