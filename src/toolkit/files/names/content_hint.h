// What is known about a file without opening it: which model it belongs to, and what its location tells.
#pragma once

#include "toolkit/files/pfa.h"

// ---- Content hints, which go with a record and its copies

struct pfaHintProperty {
  int32_t number;
  const char* text;
};

// The kind says how a file depends on its model. 2, 3 and 4 need one.
struct pfaContentHints {
  const char16_t* model = nullptr;  // name and extension; null: none
  uint32_t kind = 0;
  uint32_t flags = 0;
  const char16_t* text = nullptr;
  int32_t propertyCount = 0;  // at most 9
  const pfaHintProperty* properties = nullptr;
};

int32_t pfa_set_content_hints_pfa(pfa* file, pfa* model, uint32_t kind, uint32_t flags,
                                  const char16_t* text, int32_t propertyCount,
                                  const pfaHintProperty* properties);
// What they point to is the record's. PFA_E_NOT_FOUND: it has none.
int32_t pfa_get_content_hints(pfa* file, pfaContentHints* hints);
int32_t pfa_has_content_hints(pfa* file, bool* hasHints);
bool pfa_hints_kind_is_4(pfa* file);

// Copies a file to one that belongs to a model. A version in the target's name doesn't count.
[[nodiscard]] int32_t pfa_attach_wfile(const char16_t* source, const char16_t* target,
                                       const char16_t* model, uint32_t kind, const char16_t* text);

// ---- Questions to its location

// Properties are numbered from 1 to 21. PFA_E_NOT_VALID: the location has none.
int32_t pfa_get_property(pfa* file, int32_t number, pfaLongNarrow& text);
bool pfa_property_5_true(
    pfa* file);  // unless it is unknown and the file in a workspace of a server
int32_t pfa_property_15_number(pfa* file);

int32_t pfaloc_qtv_tag_control(pfa* file, const void* tags, int32_t count);  // 0, 64 or 128
int32_t pfaloc_put_qtv_tag_hints(pfa* file, int32_t count, const char16_t* const* tags);

// New arrays, for xar_free with their texts.
int32_t pfa_get_content_names(pfa* file, char16_t*** names, int32_t** kinds, int32_t* count,
                              int32_t* extra);

// An array of pointers in `queries`, filled by the file's location.
int32_t pfa_get_predefined_queries(void*** queries, pfa* file, void* argument);
bool pfa_is_search_dir(const pfa* file);  // what pfa_wildcard_search answers

// For locations that tell icons.
struct pfaIconPath {
  char icon[kPfaRoom];
  char path[kPfaRoom];
};
int32_t pfa_icon_path_add(pfaIconPath*** list, const char* icon, const char* path);
