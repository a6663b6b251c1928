// Facts about a file that are known without opening it: the model it belongs to, and properties
// that its location reports.
#pragma once

#include "toolkit/files/pfa.h"

// ---- Content hints, which are copied with the record

struct pfaHintProperty {
  int32_t number;
  const char* text;
};

// What is known about a file without opening it. `model` is the model to which the file belongs,
// and `kind` a number for how the file depends on it. The kinds 2, 3 and 4 need a model.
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
// Gets what is known about a file without opening it, such as the model to which it belongs
// (pfaContentHints). The texts in `hints` belong to the file record. Returns PFA_E_NOT_FOUND if
// nothing is known.
int32_t pfa_get_content_hints(pfa* file, pfaContentHints* hints);
int32_t pfa_has_content_hints(pfa* file, bool* hasHints);
bool pfa_hints_kind_is_4(pfa* file);

// Copies the file `source` to the new file `target`, which belongs to `model`. `kind` and `text`
// are stored as what is known about the new file (pfaContentHints). A version in the name `target`
// is ignored. Returns a pfaStatus.
[[nodiscard]] int32_t pfa_attach_wfile(const char16_t* source, const char16_t* target,
                                       const char16_t* model, uint32_t kind, const char16_t* text);

// ---- Queries that the file's location answers

// Gets a property of a file as text. Properties are numbered from 1 to 21; the file's location,
// such as a server, defines them. Returns PFA_E_NOT_VALID if the location has no properties.
int32_t pfa_get_property(pfa* file, int32_t number, pfaLongNarrow& text);
// Returns whether the property with the number 5 of a file is "true". The place where the file is
// kept, such as a server, defines its properties. If the property is unknown, returns true, except
// for files in the user's workspace on a server.
bool pfa_property_5_true(pfa* file);
int32_t pfa_property_15_number(pfa* file);

int32_t pfaloc_qtv_tag_control(pfa* file, const void* tags, int32_t count);  // returns 0, 64 or 128
int32_t pfaloc_put_qtv_tag_hints(pfa* file, int32_t count, const char16_t* const* tags);

// Asks the place where a file is kept, such as a server, for the names and kinds of the file's
// contents. On a server, a file can have several contents, such as bushing.drw and bushing.dxf.
// Creates new arrays, which the caller frees with xar_free, together with the texts in `names`.
// Returns a pfaStatus.
int32_t pfa_get_content_names(pfa* file, char16_t*** names, int32_t** kinds, int32_t* count,
                              int32_t* extra);

// Asks the place where a file is kept, such as a server, for the searches for files that it offers
// ready-made. `queries` becomes an array of pointers, and `argument` is passed on. Returns a
// pfaStatus.
int32_t pfa_get_predefined_queries(void*** queries, pfa* file, void* argument);
bool pfa_is_search_dir(const pfa* file);  // whether the folder is a result of pfa_wildcard_search

// The name of an icon and the path of its picture. The places where files can be kept, such as
// servers, add those that they know to a list.
struct pfaIconPath {
  char icon[kPfaRoom];
  char path[kPfaRoom];
};
int32_t pfa_icon_path_add(pfaIconPath*** list, const char* icon, const char* path);
