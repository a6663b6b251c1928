// Facts about a file that are known without opening it: the model it belongs to, and properties
// that its location reports.
#pragma once

#include "toolkit/files/pfa.h"

// ---- Content hints, which are copied with the record

struct pfaHintProperty {
  int32_t number;
  const char* text;
};

// `kind` says how the file depends on the model. The kinds 2, 3 and 4 need a model.
struct pfaContentHints {
  const char16_t* model = nullptr;  // name and extension; null: no model
  uint32_t kind = 0;
  uint32_t flags = 0;
  const char16_t* text = nullptr;
  int32_t propertyCount = 0;  // at most 9
  const pfaHintProperty* properties = nullptr;
};

int32_t pfa_set_content_hints_pfa(pfa* file, pfa* model, uint32_t kind, uint32_t flags,
                                  const char16_t* text, int32_t propertyCount,
                                  const pfaHintProperty* properties);
// Gets pointers to data that the record owns. PFA_E_NOT_FOUND: the record has no hints.
int32_t pfa_get_content_hints(pfa* file, pfaContentHints* hints);
int32_t pfa_has_content_hints(pfa* file, bool* hasHints);
bool pfa_hints_kind_is_4(pfa* file);

// Copies a file to a new one that belongs to a model. A version in the name `target` is ignored.
[[nodiscard]] int32_t pfa_attach_wfile(const char16_t* source, const char16_t* target,
                                       const char16_t* model, uint32_t kind, const char16_t* text);

// ---- Queries that the file's location answers

// Gets a property, numbered from 1 to 21, as text. PFA_E_NOT_VALID: the location has no properties.
int32_t pfa_get_property(pfa* file, int32_t number, pfaLongNarrow& text);
// Whether property 5 is true. If it is unknown: true, except for files in a server's workspace.
bool pfa_property_5_true(pfa* file);
int32_t pfa_property_15_number(pfa* file);

int32_t pfaloc_qtv_tag_control(pfa* file, const void* tags, int32_t count);  // returns 0, 64 or 128
int32_t pfaloc_put_qtv_tag_hints(pfa* file, int32_t count, const char16_t* const* tags);

// Creates new arrays, which the caller frees with xar_free, and the texts in `names`.
int32_t pfa_get_content_names(pfa* file, char16_t*** names, int32_t** kinds, int32_t* count,
                              int32_t* extra);

// `queries` becomes an array of pointers, filled by the file's location.
int32_t pfa_get_predefined_queries(void*** queries, pfa* file, void* argument);
bool pfa_is_search_dir(const pfa* file);  // whether the folder is a result of pfa_wildcard_search

// A list of icons, filled by locations that know them.
struct pfaIconPath {
  char icon[kPfaRoom];
  char path[kPfaRoom];
};
int32_t pfa_icon_path_add(pfaIconPath*** list, const char* icon, const char* path);
