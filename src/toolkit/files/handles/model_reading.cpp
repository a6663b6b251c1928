// Reads the data of models from the places where their files are kept, such as a server.
#include <algorithm>
#include <cstring>
#include <utility>

#include "toolkit/files/handles/model_request.h"
#include "toolkit/files/host.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/instance.h"
#include "toolkit/files/names/remote.h"
#include "toolkit/files/services/indirect_names.h"
#include "toolkit/memory/array.h"
#include "toolkit/runtime/table.h"
#include "toolkit/services/named_functions.h"
#include "toolkit/text/convert.h"
#include "toolkit/text/wide.h"

namespace {

pfaModelAlias alias;

template <class Function>
Function* hostFunction(const char* name) {
  return zem_is_bound(name) ? reinterpret_cast<Function*>(zem_call(name)) : nullptr;
}

// While a variant of a model is being created, the first request for model data asks for those of
// the variant, whichever file it names. Later requests ask for those of the file that they name. If
// the variant isn't kept on a server, the first request finds nothing, and this function says
// whether the next one asks for the variant again. The host program decides that; if it has no
// function for it, the result is true.
bool keepsInstance() {
  const auto ask = hostFunction<int32_t()>("is_asm_dwg_version_attr_2131372");
  return !ask || ask() != 0;
}

// Gets the name of the model that a file contains, and returns false if it is too long. A model
// that the host program has loaded can have another name than its file.
bool nameOfModel(pfa* file, pfaNarrow& name) {
  pfaText own;
  return pfa_get_iname_data(file, &own, nullptr) ? pfa_wstrtos(own, name, sizeof(name)) == 0
                                                 : pfa_get_name_tail(file, name) == 0;
}

int32_t checkAlike(int32_t count, pfa* const* files) {
  for (int32_t i = 0; i < count; i++) {
    if (!pfa_is_valid(files[i])) return PFA_E_NOT_VALID;
    const bool isAlike =
        files[i]->location == files[0]->location && files[i]->objectType == files[0]->objectType;
    if (!isAlike) return PFA_E_INVALID_INPUT;
  }
  return PFA_E_NO_ERROR;
}

void keepText(const char16_t* text, pfaText& kept) {
  const size_t length = std::min<size_t>(wstrlen(text), kPfaRoom - 1);
  *std::copy_n(text, length, kept) = 0;
}

}  // namespace

// ---- Which file

pfaModelRequest::pfaModelRequest(pfa* file) : file_(file) {
  const char16_t* name = nullptr;
  if (making_instance_is_active()) {
    own_.reset(pfa_duplicate(get_making_instance_pfa(&name)));
    isInstance_ = own_ != nullptr;
  }
  pfaNarrow model;
  if (!own_ && nameOfModel(file, model)) {
    name = nd_model_alias_matches(model, -1);
    if (name) own_.reset(pfa_duplicate(file));
  }
  if (own_ && name && *name) status_ = pfa_put_part(own_.get(), PFA_PART_NAME, name);
}

void pfaModelRequest::askHost() {
  pfa* real = nullptr;
  if (!own_ && pfainame_get_real_pfa(file_, &real) == 0) own_.reset(real);
}

pfaModelDataOwner pfaModelRequest::describe() const {
  auto data = std::make_unique<pfaModelData>();
  data->objectType = file()->objectType;
  pfaText instance;
  if (pfa_split_family_short(file(), data->generic, instance) != 0) *data->generic = 0;
  if (isInstance_) std::copy_n(instance, kPfaRoom, data->instance);
  if (pfa_get_file_name_masked(file(), PFA_NAME_EXT, data->model) != 0) *data->model = 0;
  return data;
}

// ---- Reading

pfaModelDataOwner pfa_read_nd_record(pfa* file, int32_t kind, int32_t* status) {
  *status = pfa_is_valid(file) ? PFA_E_NO_ERROR : PFA_E_NOT_VALID;
  if (*status != 0 || pfa_nd_count_instantiators(file->objectType, kind) == 0) return nullptr;
  pfaModelRequest request(file);
  request.askHost();
  *status = request.status();
  if (*status != 0) return nullptr;
  if (!pfa_in_pdm_location(request.file())) {
    if (request.isInstance() && keepsInstance()) set_making_instance_active(true);
    return nullptr;
  }
  pfa_set_nd_kind(request.file(), kind);
  pfaModelDataOwner data = request.describe();
  void *first = nullptr, *second = nullptr;
  *status = pfa_get_neutral_data(request.file(), kind, &data->objects, &first, &second);
  return data;
}

int32_t pfa_get_neutral_data(pfa* file, int32_t kind, void*** objects, void** first,
                             void** second) {
  if (pfaloc_supports_method(file, PfaGetNeutralData)) {
    return pfaloc_call_FIPPP(file, PfaGetNeutralData, kind, objects, first, second);
  }
  if (file->location != PFA_IN_SESSION) return PFA_E_ERROR;
  return pfa_read_neutral_data(file, kind, objects, first, second);
}

int32_t pfa_read_neutral_data(pfa* file, int32_t kind, void*** objects, void** first,
                              void** second) {
  using Read = int32_t(pfa*, int32_t, void***, void**, void**);
  const auto read = hostFunction<Read>("pfa_read_neutral_data");
  return read ? read(file, kind, objects, first, second) : int32_t{PFA_E_ERROR};
}

int32_t pfa_cache_nd_record(pfa* file, int32_t kind) {
  pfa_take_nd_record(file).reset();
  int32_t status;
  pfaModelDataOwner data = pfa_read_nd_record(file, kind, &status);
  if (data) pfa_attach_nd_record(file, std::move(data));
  return status;
}

int32_t pfa_cache_nd_record_all(pfa* file) {
  constexpr int32_t kEveryKind = 65535;
  return pfa_cache_nd_record(file, kEveryKind);
}

std::vector<pfaModelDataOwner> pfa_read_nd_batch(int32_t count, pfa* const* files, int32_t kind,
                                                 int32_t* status) {
  std::vector<pfaModelDataOwner> records(std::max(count, 0));
  *status = checkAlike(count, files);
  if (*status != 0 || records.empty()) return records;
  void** takers = nullptr;
  const int32_t takerCount = pfa_nd_propagate_via_host(files[0]->objectType, kind, &takers);
  if (takerCount > 0 && pfaloc_supports_method(files[0], PfaGetNeutralData)) {
    std::vector<void**> answers(count);  // one array of objects for each file, or null
    *status = pfa_get_nd_batch(count, files, takerCount, takers, answers.data());
    for (int32_t i = 0; i < count && *status == 0; i++) {
      records[i] = std::make_unique<pfaModelData>();
      records[i]->objectType = files[i]->objectType;
      records[i]->objects = answers[i];
      if (pfa_get_file_name_masked(files[i], PFA_NAME_EXT, records[i]->model) != 0) {
        *records[i]->model = 0;
      }
    }
  } else if (takerCount > 0) {
    for (int32_t i = 0; i < count && *status == 0; i++) {
      records[i] = pfa_read_nd_record(files[i], kind, status);
    }
  }
  xar_free(&takers);
  return records;
}

int32_t pfa_get_nd_batch(int32_t count, pfa* const* files, int32_t takerCount, void** takers,
                         void*** answers) {
  const auto isElsewhere = [files](const pfa* file) {
    return file->location != files[0]->location;
  };
  if (count < 1 || std::any_of(files, files + count, isElsewhere)) return PFA_E_NOT_VALID;
  return pfaloc_call_batch(files[0]->location, PfaGetNeutralDataBatch, count, files, takerCount,
                           takers, answers);
}

int32_t pfa_refresh_nd_records(int32_t count, pfa* const* files, int32_t kind) {
  if (count < 1) return PFA_E_ERROR;
  for (int32_t i = 0; i < count; i++) pfa_take_nd_record(files[i]).reset();
  int32_t status;
  std::vector<pfaModelDataOwner> records = pfa_read_nd_batch(count, files, kind, &status);
  for (int32_t i = 0; i < count; i++) {
    if (records[i]) pfa_attach_nd_record(files[i], std::move(records[i]));
  }
  return status;
}

// ---- Another name

void nd_model_alias_set(const char* model, const char16_t* name, int32_t id) {
  const bool fits = strlen(model) < kPfaRoom && wstrlen(name) < kPfaRoom;
  strcpy(alias.model, fits ? model : "");
  wstrcpy(alias.name, fits ? name : u"");
  alias.id = fits ? id : -1;
}

void nd_model_alias_clear() {
  xar_free(&alias.array);
  alias = {};
}

const pfaModelAlias& nd_model_alias_get() { return alias; }
bool nd_model_alias_active() { return *alias.model != 0; }
int32_t nd_model_alias_id() { return alias.id; }

const char16_t* nd_model_alias_matches(const char* model, int32_t id) {
  const bool matches = nd_model_alias_active() && (id == alias.id || id == -1 || alias.id == -1) &&
                       btk_stricmp(model, alias.model) == 0;
  return matches ? alias.name : nullptr;
}

const char16_t* nd_model_alias_matches_w(const char16_t* model, int32_t id) {
  pfaNarrow narrow;
  return pfa_wstrtos(model, narrow, sizeof(narrow)) == 0 ? nd_model_alias_matches(narrow, id)
                                                         : nullptr;
}

int32_t nd_model_alias_reverse(const char16_t* name, pfaText& model) {
  *model = 0;
  if (!nd_model_alias_active() || wstrcmp(name, alias.name) != 0) return PFA_E_INVALID_NAME;
  str_to_wstr(model, alias.model);
  return PFA_E_NO_ERROR;
}

int64_t nd_model_alias_value() { return alias.value; }
void nd_model_alias_set_value(int64_t value) { alias.value = value; }
void nd_model_alias_set_text2(const char16_t* text) { keepText(text, alias.text2); }
void nd_model_alias_set_text3(const char16_t* text) { keepText(text, alias.text3); }
void nd_model_alias_set_array(void* const* array) {
  xar_free(&alias.array);
  xar_cpy(&array, &alias.array);
}

int32_t nd_model_alias_text2_ref(char16_t** text) {
  if (text) *text = alias.text2;
  return PFA_E_NO_ERROR;
}

int32_t nd_model_alias_text3_ref(char16_t** text) {
  if (text) *text = alias.text3;
  return PFA_E_NO_ERROR;
}

int32_t nd_model_alias_array_ref(void**** array) {
  if (array) *array = &alias.array;
  return PFA_E_NO_ERROR;
}
