// What the host's model library has read of a model file, kept with the file's record until somebody takes it.
//
// The objects are the host's own, and so are the takers that they are given to (files/host.h). Without a host there are
// neither, and nothing here fails for that.
#pragma once

#include <vector>

#include "toolkit/files/pfa.h"

// Kinds of objects are the host's numbers. All that a record has are given away under this one.
inline constexpr int32_t PFA_ALL_MODEL_DATA = 65485;

// Texts that may differ for each object: names of the models that it depends on.
using pfaDependencies = char**;  // a growing array, as editing/text_arrays.h has them

// Owns what is in its arrays.
struct pfaModelData {
  pfaModelData() = default;
  pfaModelData(const pfaModelData&) = delete;
  ~pfaModelData();

  int32_t objectType = OBJ_TYPE_UNKNOWN;
  pfaNarrow model = "";  // name and extension
  pfaText instance = u"";
  pfaText generic = u"";  // also of a model without a family; empty from 32 characters on
  void** objects = nullptr;
  pfaDependencies* dependencies = nullptr;  // null, or one for each object
};
using pfaModelDataOwner = std::unique_ptr<pfaModelData>;

// ---- With a record. A copy of the record doesn't have them

pfaModelData* pfa_get_nd_record(pfa* file);  // null: none. It stays the record's
pfaModelDataOwner pfa_take_nd_record(pfa* file);
void pfa_attach_nd_record(pfa* file, pfaModelDataOwner data);  // in place of the old ones
// The objects and the dependencies are the record's from now on, the arrays stay the caller's. 0
int32_t pfa_put_nd_record(pfa* file, int32_t count, void* const* objects,
                          const pfaDependencies* dependencies);
void pfa_move_nd_record(pfa* from, pfa* to);
int32_t pfa_copy_keeping_nd(const pfa* from, pfa* to);  // as pfa_copy_record; `to` keeps its own
bool pfa_has_nd_objects(pfa* file);
int32_t pfa_drop_nd_objects(pfa* file, int32_t kind);  // 0

// The kind that was last asked for, and a number of the caller's; -1: none. Copies of the record have them, too.
void pfa_set_nd_kind(pfa* file, int32_t kind);
int32_t pfa_get_nd_kind(pfa* file);
void pfa_set_nd_kind2(pfa* file, int32_t number);
int32_t pfa_get_nd_kind2(pfa* file);

// ---- Reading, from locations that hand such data out. Others have none: null with status 0

pfaModelDataOwner pfa_read_nd_record(pfa* file, int32_t kind, int32_t* status);
// What a location hands out for this kind: `objects` becomes a growing array. The two others are a matter between the
// location and the host. PFA_E_ERROR: the location has no such data.
int32_t pfa_get_neutral_data(pfa* file, int32_t kind, void*** objects, void** first, void** second);
// The same from the host's function of this name, for models in session. PFA_E_ERROR without one.
int32_t pfa_read_neutral_data(pfa* file, int32_t kind, void*** objects, void** first,
                              void** second);

int32_t pfa_cache_nd_record(pfa* file, int32_t kind);  // reads and attaches
int32_t pfa_cache_nd_record_all(pfa* file);

// All of one location and one type, else PFA_E_INVALID_INPUT. One result for each, which may be null.
std::vector<pfaModelDataOwner> pfa_read_nd_batch(int32_t count, pfa* const* files, int32_t kind,
                                                 int32_t* status);
// Its request to the location: `answers` has room for each file's growing array of objects, or null. PFA_E_NOT_VALID
// without files, or when they lie in different locations.
int32_t pfa_get_nd_batch(int32_t count, pfa* const* files, int32_t takerCount, void** takers,
                         void*** answers);
int32_t pfa_refresh_nd_records(int32_t count, pfa* const* files, int32_t kind);  // attaches them

// ---- Writing: the objects go to the location once pfa_flush_nd_put is called, or the record goes

int32_t pfa_queue_nd_put(pfa* file, int32_t count, void* const* objects);
int32_t pfa_flush_nd_put(pfa* file);

// ---- Giving them to their takers. The answer is how many took them

int32_t pfa_propagate_nd(int32_t count, void* const* objects, int32_t objectType, const char* model,
                         int32_t flags, const pfaDependencies* dependencies, int64_t context);
// One step of it, without what depends on the model. `contextObject` may be null, and stays the caller's.
int32_t ndinst_propagate(void* registry, int32_t count, void* const* objects, int32_t objectType,
                         const char* model, int32_t flags, int64_t context, void* contextObject);
void pfa_propagate_nd_record(pfaModelDataOwner data);
int32_t pfa_propagate_nd_as(pfa* file, const char* model);  // PFA_E_NOT_FOUND: it has no data
int32_t pfa_propagate_cached_nd(pfa* file, int32_t kind);   // under its own name

void* tarn_get_ndreg();                // what the host's functions get first
void* tarn_set_ndreg(void* registry);  // the one before
// How many take such objects. `takers` becomes a growing array.
int32_t pfa_nd_propagate_via_host(int32_t objectType, int32_t kind, void*** takers);
int32_t pfa_nd_count_instantiators(int32_t objectType, int32_t kind);

// While a model is given away, its takers can ask: the context of that model, else 0; its type when it comes from
// another program, else -1.
int64_t nd_get_context(const char* model);
int32_t nd_get_foreign_type();

// Words for the whole process, which nothing here reads: the host sets and asks for them. A context is for one model.
void nd_set_context(const char* model, int64_t context);
void nd_set_context2(const char* model, int64_t context);
int64_t nd_get_context2(const char* model);
void nd_set_foreign_type(int32_t objectType);
int32_t pfa_set_aux_int(int32_t number);  // answers it
int32_t pfa_get_aux_int();                // -1 until then

// ---- A model that is asked for under another name. For one thread

struct pfaModelAlias {
  pfaNarrow model = "";  // empty: there is none
  pfaText name = u"";    // what it is asked for as
  int32_t id = -1;       // fits any
  // The host's own, kept for it.
  int64_t value = 0;
  pfaText text2 = u"", text3 = u"";
  void** array = nullptr;  // a growing one
};
// Names of 260 units or more aren't taken: then there is no alias.
void nd_model_alias_set(const char* model, const char16_t* name, int32_t id);
void nd_model_alias_clear();
const pfaModelAlias& nd_model_alias_get();
bool nd_model_alias_active();
int32_t nd_model_alias_id();
// The other name, or null. -1 fits any id; case doesn't count.
const char16_t* nd_model_alias_matches(const char* model, int32_t id);
const char16_t* nd_model_alias_matches_w(const char16_t* model, int32_t id);
// The model whose other name this is; PFA_E_INVALID_NAME, and an empty text, when it isn't.
int32_t nd_model_alias_reverse(const char16_t* name, pfaText& model);

int64_t nd_model_alias_value();
void nd_model_alias_set_value(int64_t value);
void nd_model_alias_set_text2(const char16_t* text);  // the first 259 units
void nd_model_alias_set_text3(const char16_t* text);
void nd_model_alias_set_array(void* const* array);  // copies it; null empties it
// They hand out the addresses of the fields. 0
int32_t nd_model_alias_text2_ref(char16_t** text);
int32_t nd_model_alias_text3_ref(char16_t** text);
int32_t nd_model_alias_array_ref(void**** array);
