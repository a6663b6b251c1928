// Data that the host's model library has read from a model file. It is kept with the file's record
// until a taker receives it.
//
// The objects and their takers belong to the host (files/host.h). Without a host there are none,
// and these functions still succeed.
#pragma once

#include <vector>

#include "toolkit/files/pfa.h"

// The kinds of objects are numbers of the host. This kind is used when all objects of a record are
// given to their takers.
inline constexpr int32_t PFA_ALL_MODEL_DATA = 65485;

// For one object: the names of other models that it depends on.
using pfaDependencies = char**;  // a growing array (editing/text_arrays.h)

// The data of one model. Owns everything in its arrays.
struct pfaModelData {
  pfaModelData() = default;
  pfaModelData(const pfaModelData&) = delete;
  ~pfaModelData();

  int32_t objectType = OBJ_TYPE_UNKNOWN;
  pfaNarrow model = "";  // name and extension
  pfaText instance = u"";
  // Also set for a model without a family; empty if it has more than 31 characters.
  pfaText generic = u"";
  void** objects = nullptr;
  pfaDependencies* dependencies = nullptr;  // null, or one element for each object
};
using pfaModelDataOwner = std::unique_ptr<pfaModelData>;

// ---- Data attached to a record. Copies of the record don't get it

pfaModelData* pfa_get_nd_record(pfa* file);  // null if there is none; the record keeps ownership
pfaModelDataOwner pfa_take_nd_record(pfa* file);
void pfa_attach_nd_record(pfa* file, pfaModelDataOwner data);  // replaces the old data
// Attaches objects and their dependencies. The record takes ownership of them, but not of the two
// arrays.
int32_t pfa_put_nd_record(pfa* file, int32_t count, void* const* objects,
                          const pfaDependencies* dependencies);
void pfa_move_nd_record(pfa* from, pfa* to);
// Same as pfa_copy_record, but `to` keeps its own model data.
int32_t pfa_copy_keeping_nd(const pfa* from, pfa* to);
bool pfa_has_nd_objects(pfa* file);
int32_t pfa_drop_nd_objects(pfa* file, int32_t kind);  // always returns 0

// Two numbers that are copied with the record: the kind that was last asked for, and a number for
// callers. -1 means none.
void pfa_set_nd_kind(pfa* file, int32_t kind);
int32_t pfa_get_nd_kind(pfa* file);
void pfa_set_nd_kind2(pfa* file, int32_t number);
int32_t pfa_get_nd_kind2(pfa* file);

// ---- Reading, from locations that provide model data. For other locations the result is null with
// status 0

pfaModelDataOwner pfa_read_nd_record(pfa* file, int32_t kind, int32_t* status);
// Gets the objects of a kind from the file's location. `objects` becomes a growing array; `first`
// and `second` are passed between location and host. PFA_E_ERROR: the location has no such data.
int32_t pfa_get_neutral_data(pfa* file, int32_t kind, void*** objects, void** first, void** second);
// Gets the objects from the host's function `pfa_read_neutral_data`, for models in session.
// PFA_E_ERROR if the host has no such function.
int32_t pfa_read_neutral_data(pfa* file, int32_t kind, void*** objects, void** first,
                              void** second);

// Reads the data and attaches it to the record.
int32_t pfa_cache_nd_record(pfa* file, int32_t kind);
int32_t pfa_cache_nd_record_all(pfa* file);

// Reads the data of several files at once. They must have the same location and type, else the
// status is PFA_E_INVALID_INPUT. Returns one element for each file, which may be null.
std::vector<pfaModelDataOwner> pfa_read_nd_batch(int32_t count, pfa* const* files, int32_t kind,
                                                 int32_t* status);
// Asks the location for the data of several files. `answers` needs room for one element per file,
// which becomes a growing array of objects or null. PFA_E_NOT_VALID: no files, or files in
// different locations.
int32_t pfa_get_nd_batch(int32_t count, pfa* const* files, int32_t takerCount, void** takers,
                         void*** answers);
// Reads the data of several files again, like pfa_read_nd_batch, and attaches it to their records.
int32_t pfa_refresh_nd_records(int32_t count, pfa* const* files, int32_t kind);

// ---- Writing. The objects are passed to the location by pfa_flush_nd_put, or when the record is
// freed

int32_t pfa_queue_nd_put(pfa* file, int32_t count, void* const* objects);
int32_t pfa_flush_nd_put(pfa* file);

// ---- Giving objects to their takers. These functions return the number of takers that accepted

int32_t pfa_propagate_nd(int32_t count, void* const* objects, int32_t objectType, const char* model,
                         int32_t flags, const pfaDependencies* dependencies, int64_t context);
// Gives objects to takers, without handling dependencies. `contextObject` may be null; the caller
// keeps ownership of it.
int32_t ndinst_propagate(void* registry, int32_t count, void* const* objects, int32_t objectType,
                         const char* model, int32_t flags, int64_t context, void* contextObject);
void pfa_propagate_nd_record(pfaModelDataOwner data);
// Returns PFA_E_NOT_FOUND if the record has no model data. That is 2, as for two takers; call
// pfa_get_nd_record first to tell them apart.
int32_t pfa_propagate_nd_as(pfa* file, const char* model);
int32_t pfa_propagate_cached_nd(pfa* file, int32_t kind);  // under the model's own name

void* tarn_get_ndreg();                // the first argument for the host's functions
void* tarn_set_ndreg(void* registry);  // returns the previous registry
// Return how many takers accept such objects. `takers` becomes a growing array.
int32_t pfa_nd_propagate_via_host(int32_t objectType, int32_t kind, void*** takers);
int32_t pfa_nd_count_instantiators(int32_t objectType, int32_t kind);

// For takers while they receive a model: nd_get_context returns the context that was passed for
// this model, else 0. nd_get_foreign_type returns the model's type if it comes from another
// program, else -1.
int64_t nd_get_context(const char* model);
int32_t nd_get_foreign_type();

// Values that the host sets and reads; this library doesn't use them. A context belongs to one
// model.
void nd_set_context(const char* model, int64_t context);
void nd_set_context2(const char* model, int64_t context);
int64_t nd_get_context2(const char* model);
void nd_set_foreign_type(int32_t objectType);
int32_t pfa_set_aux_int(int32_t number);  // returns `number`
int32_t pfa_get_aux_int();                // -1 before the first pfa_set_aux_int

// ---- Alias: a model that is looked up under another name. Only one thread may use these functions

struct pfaModelAlias {
  pfaNarrow model = "";  // empty: no alias is set
  pfaText name = u"";    // the name that is looked up instead
  int32_t id = -1;       // -1 matches every id
  // Values that the host stores with the alias.
  int64_t value = 0;
  pfaText text2 = u"", text3 = u"";
  void** array = nullptr;  // a growing array (memory/array.h)
};
// Sets the alias. If a name has 260 or more characters, clears it instead.
void nd_model_alias_set(const char* model, const char16_t* name, int32_t id);
void nd_model_alias_clear();
const pfaModelAlias& nd_model_alias_get();
bool nd_model_alias_active();
int32_t nd_model_alias_id();
// Return the alias of `model`, or null if the alias is for another model or id. Ignore case; -1
// matches every id.
const char16_t* nd_model_alias_matches(const char* model, int32_t id);
const char16_t* nd_model_alias_matches_w(const char16_t* model, int32_t id);
// Gets the model whose alias is `name`. If there is none, returns PFA_E_INVALID_NAME and an empty
// text.
int32_t nd_model_alias_reverse(const char16_t* name, pfaText& model);

int64_t nd_model_alias_value();
void nd_model_alias_set_value(int64_t value);
void nd_model_alias_set_text2(const char16_t* text);  // keeps the first 259 characters
void nd_model_alias_set_text3(const char16_t* text);
void nd_model_alias_set_array(void* const* array);  // copies the array; null makes it empty
// Return the addresses of the fields. Always return 0.
int32_t nd_model_alias_text2_ref(char16_t** text);
int32_t nd_model_alias_text3_ref(char16_t** text);
int32_t nd_model_alias_array_ref(void**** array);
