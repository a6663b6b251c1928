#include "toolkit/files/names/content_hint.h"

#include <cstdlib>
#include <cstring>
#include <memory>
#include <string>
#include <vector>

#include "platform/plat/text.h"
#include "toolkit/containers/attached_data.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/names/remote.h"
#include "toolkit/files/names/type_of_file.h"
#include "toolkit/files/names/type_queries.h"
#include "toolkit/files/operations.h"
#include "toolkit/memory/array.h"
#include "toolkit/report/errors.h"
#include "toolkit/report/run_mode.h"
#include "toolkit/text/copies.h"
#include "toolkit/unicode/classes.h"

namespace {

using View = std::u16string_view;
constexpr int32_t kTellsUse = 9998, kTellsHints = 7324468, kTellsTags = 2000, kTestContents = 58467;

struct Hints {
  std::u16string model, text;
  uint32_t kind = 0, flags = 0;
  std::vector<std::pair<int32_t, std::string>> properties;
  std::vector<pfaHintProperty> given;  // a copy of `properties` in the form that callers get
};

void lendProperties(Hints* hints) {
  hints->given.clear();
  for (const auto& [number, text] : hints->properties)
    hints->given.push_back({number, text.c_str()});
}

int32_t hintsType() {
  static int32_t type = -1;
  static const int32_t isRegistered =
      cbdata_register_type_locked([](void* data) { delete static_cast<Hints*>(data); },
                                  [](void* data, void** copy) {
                                    if (!data) return;
                                    auto* const hints = new Hints(*static_cast<Hints*>(data));
                                    lendProperties(hints);
                                    *copy = hints;
                                  },
                                  [](void*, void**, void* owner) {
                                    pfaloc_call_F(static_cast<pfa*>(owner), PfaSetContentHints);
                                  },
                                  &type);
  return isRegistered ? type : -1;
}

Hints* hintsOf(pfa* file) {
  void** const slot = pfa_attached_slot(file, hintsType(), false);
  return slot ? static_cast<Hints*>(*slot) : nullptr;
}

bool tellsHints() { return run_mode_active(kTellsUse) || run_mode_active(kTellsHints); }

// Gets name and extension of a model's file, such as "bolt.prt". They are in lower case if that is
// usual for the model's type. Returns a pfaStatus.
int32_t nameOfModel(pfa* model, std::u16string* name) {
  pfaText text;
  const bool isFolded = !obj_type_keeps_case(model->objectType);
  const int32_t status = pfa_get_full_name_low(model, text, isFolded, PFA_NAME_EXT);
  if (isFolded) btk_wcslwr(text, text);  // also for a name that came from a listing
  *name = text;
  return status;
}

const char16_t* orNull(const std::u16string& text) { return text.empty() ? nullptr : text.c_str(); }

}  // namespace

// ---- Content hints

int32_t pfa_set_content_hints_pfa(pfa* file, pfa* model, uint32_t kind, uint32_t flags,
                                  const char16_t* text, int32_t propertyCount,
                                  const pfaHintProperty* properties) {
  constexpr char kRoutine[] = "pfa_set_content_hints_pfa";
  constexpr int32_t kMostProperties = 9;
  if (!pfa_is_valid(file)) return PFA_E_INVALID_INPUT;
  auto hints = std::make_unique<Hints>();
  if (pfa_is_valid(model)) {
    const int32_t status = nameOfModel(model, &hints->model);
    if (status != 0) return status;
  }
  if (2 <= kind && kind <= 4 && hints->model.empty()) return PFA_E_INVALID_INPUT;

  const bool isGeneral = kind == 1 || kind == 5 || kind == 9 || kind == 13;
  if (text) {
    hints->text = text;
  } else if (isGeneral && pfa_is_valid(model) && is_foreign_model_type(model->objectType)) {
    hints->text = u"GENERAL";
  }
  hints->kind = kind;
  hints->flags = flags;
  if (propertyCount < 0 || propertyCount > kMostProperties) {
    dbg_err_crash(kRoutine, "unexpected number of properties");
    propertyCount = 0;
  } else if (propertyCount > 0 && !properties) {
    dbg_err_crash(kRoutine, "NULL properties");
    propertyCount = 0;
  }
  for (int32_t i = 0; i < propertyCount; i++) {
    hints->properties.emplace_back(properties[i].number,
                                   properties[i].text ? properties[i].text : "");
  }
  lendProperties(hints.get());

  void** const slot = pfa_attached_slot(file, hintsType(), true);
  if (!slot) return PFA_E_CANT_OPEN;
  if (*slot) dbg_err_info(kRoutine, "overwriting existing data");
  delete static_cast<Hints*>(*slot);
  *slot = hints.release();
  if (tellsHints()) {
    const Hints& own = *static_cast<Hints*>(*slot);
    dbg_err_info(kRoutine, "model %s hint %s dep %u flags %u for %s",
                 plat::ToUtf8(own.model).c_str(), plat::ToUtf8(own.text).c_str(), kind, flags,
                 plat::ToUtf8(file->text).c_str());
  }
  pfaloc_call_F(file, PfaSetContentHints);
  return PFA_E_NO_ERROR;
}

int32_t pfa_get_content_hints(pfa* file, pfaContentHints* hints) {
  constexpr char kRoutine[] = "pfa_get_content_hints";
  if (hints) *hints = {};
  if (!pfa_is_valid(file) || !hints) return PFA_E_INVALID_INPUT;
  const Hints* const own = hintsOf(file);
  if (!own) {
    if (tellsHints()) dbg_err_info(kRoutine, "clueless");
    return PFA_E_NOT_FOUND;
  }
  *hints = {orNull(own->model),
            own->kind,
            own->flags,
            orNull(own->text),
            static_cast<int32_t>(own->given.size()),
            own->given.data()};
  if (tellsHints()) {
    dbg_err_info(kRoutine, "model %s dep %u flags %u", plat::ToUtf8(own->model).c_str(), own->kind,
                 own->flags);
  }
  return PFA_E_NO_ERROR;
}

int32_t pfa_has_content_hints(pfa* file, bool* hasHints) {
  *hasHints = pfa_is_valid(file) && hintsOf(file);
  return pfa_is_valid(file) ? int32_t{PFA_E_NO_ERROR} : int32_t{PFA_E_INVALID_INPUT};
}

bool pfa_hints_kind_is_4(pfa* file) {
  const Hints* const hints = pfa_is_valid(file) ? hintsOf(file) : nullptr;
  return hints && (hints->kind & 7) == 4;
}

int32_t pfa_attach_wfile(const char16_t* source, const char16_t* target, const char16_t* model,
                         uint32_t kind, const char16_t* text) {
  if (!source || !target) return PFA_E_INVALID_INPUT;
  const pfaOwner from(pfa_alloc_parsed_w(source)), to(pfa_alloc_parsed_w(target));
  const pfaOwner owner(pfa_alloc_parsed_via_narrow(model));
  if (!from || !to || (model && *model && !owner)) return PFA_E_INVALID_NAME;
  if (to->version != 0) {
    dbg_err_info("pfa_attach_wfile", "dropping version %d", to->version);
    to->version = 0;
  }
  if (owner && (kind == 1 || kind == 5) && to->objectType == OBJ_TYPE_FOREIGN_PART) {
    pfa_put_obj_type_keep_ext(owner.get(), OBJ_TYPE_FOREIGN_PART);
  }
  const int32_t status =
      pfa_set_content_hints_pfa(to.get(), owner.get(), kind, 0, text, 0, nullptr);
  if (status != 0) return status;
  return pfa_copy_file(false, from.get(), PFA_AS_NAMED, to.get(), PFA_AS_NAMED);
}

// ---- Questions to its location

int32_t pfa_get_property(pfa* file, int32_t number, pfaLongNarrow& text) {
  constexpr int32_t kLastProperty = 21;
  *text = 0;
  if (!pfa_is_valid(file) || number < 1 || number > kLastProperty) return PFA_E_INVALID_INPUT;
  const int32_t status = pfaloc_call_FIP(file, PfaGetProperty, number, text);
  return status == PFA_NO_METHOD ? int32_t{PFA_E_NOT_VALID} : status;
}

bool pfa_property_5_true(pfa* file) {
  pfaLongNarrow text;
  if (pfa_get_property(file, 5, text) != 0) return !pfa_in_pdm_workspace(file);
  return strcmp(text, "true") == 0;
}

int32_t pfa_property_15_number(pfa* file) {
  pfaLongNarrow text;
  return pfa_get_property(file, 15, text) == 0 ? atoi(text) : 0;
}

int32_t pfaloc_qtv_tag_control(pfa* file, const void* tags, int32_t count) {
  if (!pfa_is_valid(file)) return 0;
  const int32_t control = pfaloc_call_FIP(file, PfaLocQTVTagControl, count, tags);
  if (control == 0 || control == 64 || control == 128) return control;
  if (control != PFA_NO_METHOD) {
    dbg_err_crash("pfaloc_qtv_tag_control", "invalid result %d", control);
  }
  return 0;
}

int32_t pfaloc_put_qtv_tag_hints(pfa* file, int32_t count, const char16_t* const* tags) {
  constexpr char kRoutine[] = "pfaloc_put_qtv_tag_hints";
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  if (count < 0 || !tags) return PFA_E_INVALID_INPUT;
  if (run_mode_active(kTellsTags)) {
    dbg_err_info(kRoutine, "Asking for %d tags", count);
    for (int32_t i = 0; i < count; i++) {
      dbg_err_info(kRoutine, "Asking for %s", plat::ToUtf8(tags[i]).c_str());
    }
  }
  pfaloc_call_FIP(file, PfaLocQtvTagHint, count, tags);
  return PFA_E_NO_ERROR;
}

int32_t pfa_get_content_names(pfa* file, char16_t*** names, int32_t** kinds, int32_t* count,
                              int32_t* extra) {
  const int32_t status = pfaloc_call_FPPPP(file, PfaGetContentNames, names, kinds, count, extra);
  const bool isTest =
      run_mode_active(kTestContents) && pfa_is_valid(file) && file->location == PFA_STD_FILESYSTEM;
  if (status == 0 || !isTest) return status;
  constexpr std::pair<const char16_t*, int32_t> kContents[] = {
      {u"bushing.igs", 4}, {u"bushing.drw", 1}, {u"bushing.dxf", 4}};
  *names = nullptr;
  *kinds = nullptr;
  for (const auto& [name, kind] : kContents) {
    xar_append(names, wstr_dup(name));
    xar_append(kinds, kind);
  }
  *count = xar_count(names);
  *extra = 0;
  return PFA_E_NO_ERROR;
}

int32_t pfa_get_predefined_queries(void*** queries, pfa* file, void* argument) {
  if (!pfa_is_valid(file) || !queries) return PFA_E_INVALID_INPUT;
  *queries = static_cast<void**>(xar_alloc(0, sizeof(void*), 16));
  return pfaloc_call_PP(file->location, PfaTopLevelFolders, queries, argument);
}

bool pfa_is_search_dir(const pfa* file) {
  pfaText name;
  return pfa_is_dir(file) && pfa_get_name_tail_w(file, name) == 0 &&
         View(name).starts_with(u"search|");
}

int32_t pfa_icon_path_add(pfaIconPath*** list, const char* icon, const char* path) {
  constexpr char kRoutine[] = "pfa_icon_path_add";
  if (!list || !icon || !path || strlen(icon) >= kPfaRoom || strlen(path) >= kPfaRoom) {
    return PFA_E_INVALID_INPUT;
  }
  auto* const entry = static_cast<pfaIconPath*>(getmem(sizeof(pfaIconPath)));
  if (!entry) {
    dbg_err_crash(kRoutine, "alloc failed");
    return PFA_E_ERROR;
  }
  strcpy(entry->icon, icon);
  strcpy(entry->path, path);
  if (xar_append(list, entry)) return PFA_E_NO_ERROR;
  dbg_err_crash(kRoutine, "append failed");
  freemem(entry);
  return PFA_E_ERROR;
}
