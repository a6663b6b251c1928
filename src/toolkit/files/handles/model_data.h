// Data that the model library of the host program has read from a model file. The data consist of
// objects, which are kept with the file's record until they are given to a taker. Takers are
// receivers that the host has registered for objects. Only programs outside the repository use this
// header.
//
// The objects and their takers belong to the host (files/host.h). Without a host there are none,
// and these functions still succeed.
#pragma once

#include <vector>

#include "toolkit/files/pfa.h"

// The host program numbers the kinds of objects that it reads from model files. This number stands
// for objects of every kind.
inline constexpr int32_t PFA_ALL_MODEL_DATA = 65485;

// The names of other models that an object depends on.
using pfaDependencies = char**;  // a growing array (editing/text_arrays.h)

// The data that was read for one model. It owns everything in its arrays.
struct pfaModelData {
  pfaModelData() = default;
  pfaModelData(const pfaModelData&) = delete;
  ~pfaModelData();

  int32_t objectType = OBJ_TYPE_UNKNOWN;
  pfaNarrow model = "";  // name and extension
  pfaText instance = u"";
  // The name of the model from which this model was derived as a variant, or the model's own name
  // if it is no variant. Empty if that has more than 31 characters.
  pfaText generic = u"";
  void** objects = nullptr;
  pfaDependencies* dependencies = nullptr;  // null, or one element for each object
};
using pfaModelDataOwner = std::unique_ptr<pfaModelData>;

// ---- Data attached to a record. Copies of the record don't get it

pfaModelData* pfa_get_nd_record(pfa* file);  // null if there is none; the record keeps ownership
pfaModelDataOwner pfa_take_nd_record(pfa* file);
void pfa_attach_nd_record(pfa* file, pfaModelDataOwner data);  // replaces the old data
// Attaches objects, and the names of the models that they depend on, to a file record. The record
// then owns the objects, but not the arrays `objects` and `dependencies`. Returns a pfaStatus.
int32_t pfa_put_nd_record(pfa* file, int32_t count, void* const* objects,
                          const pfaDependencies* dependencies);
void pfa_move_nd_record(pfa* from, pfa* to);
// Copies the file record `from` into `to`, but `to` keeps the data that were read from its own
// model file. Returns a pfaStatus.
int32_t pfa_copy_keeping_nd(const pfa* from, pfa* to);
bool pfa_has_nd_objects(pfa* file);
int32_t pfa_drop_nd_objects(pfa* file, int32_t kind);  // always returns 0

// The four functions below set and get two numbers that are copied together with a file record: the
// kind of objects that was asked for last, and a number that callers may use freely. -1 means none.
void pfa_set_nd_kind(pfa* file, int32_t kind);
int32_t pfa_get_nd_kind(pfa* file);
void pfa_set_nd_kind2(pfa* file, int32_t number);
int32_t pfa_get_nd_kind2(pfa* file);

// ---- Reading, from locations that provide model data

// Reads the data of a model from the place where its file is kept, such as a server. `kind` is the
// host program's number for a kind of objects; only these are read. PFA_ALL_MODEL_DATA means all.
// If that place provides no such data, returns null, and `status` becomes 0.
pfaModelDataOwner pfa_read_nd_record(pfa* file, int32_t kind, int32_t* status);
// Gets the objects of one kind from the place where a model file is kept, such as a server.
// `objects` becomes a growing array. `first` and `second` are passed on unchanged; only the
// server's functions and the host program know their meaning. Returns a pfaStatus, which is
// PFA_E_ERROR if there are no such data.
int32_t pfa_get_neutral_data(pfa* file, int32_t kind, void*** objects, void** first, void** second);
// Gets the objects of one kind from a model that the host program has loaded. `objects` becomes a
// growing array. Only the host program knows the meaning of `kind`, `first` and `second`, because
// its own function `pfa_read_neutral_data` does the work. Returns PFA_E_ERROR if the host has no
// such function.
int32_t pfa_read_neutral_data(pfa* file, int32_t kind, void*** objects, void** first,
                              void** second);

// Reads a model's data and attaches it to its file record. `kind` is the host program's number for
// a kind of objects; only these are read. PFA_ALL_MODEL_DATA means all. Returns a pfaStatus.
int32_t pfa_cache_nd_record(pfa* file, int32_t kind);
int32_t pfa_cache_nd_record_all(pfa* file);

// Reads the data of several models at once. Their files must be kept in the same place, such as a
// server, and have the same type, else `status` becomes PFA_E_INVALID_INPUT. `kind` is the host
// program's number for a kind of objects; only these are read. PFA_ALL_MODEL_DATA means all.
// Returns one element for each file, which is null if there is no data.
std::vector<pfaModelDataOwner> pfa_read_nd_batch(int32_t count, pfa* const* files, int32_t kind,
                                                 int32_t* status);
// Asks the place where several files are kept, such as a server, for their objects. `takers` are
// the `takerCount` receivers of the objects. `answers` is an array with room for one element per
// file; each element becomes a growing array of objects, or null. Returns PFA_E_NOT_VALID when
// there are no files, or when they are kept in different places.
int32_t pfa_get_nd_batch(int32_t count, pfa* const* files, int32_t takerCount, void** takers,
                         void*** answers);
// Reads the data of several models again, and attaches them to their file records. `kind` is the
// host program's number for a kind of objects; only these are read. PFA_ALL_MODEL_DATA means all.
// Returns a pfaStatus.
int32_t pfa_refresh_nd_records(int32_t count, pfa* const* files, int32_t kind);

// ---- Writing

// Stores objects that will be written to the location of the file, such as a server. That happens
// when pfa_flush_nd_put is called, or when the file record is freed. Always returns 0.
int32_t pfa_queue_nd_put(pfa* file, int32_t count, void* const* objects);
int32_t pfa_flush_nd_put(pfa* file);

// ---- Giving objects to their takers. These functions return the number of takers that accepted

int32_t pfa_propagate_nd(int32_t count, void* const* objects, int32_t objectType, const char* model,
                         int32_t flags, const pfaDependencies* dependencies, int64_t context);
// Gives objects of the model `model` to their takers, which are receivers that the host program has
// registered, and returns how many takers accepted them. If there is no taker for the objects and
// `flags` contains the bit 2, `contextObject` is offered instead. It may be null; the caller keeps
// ownership of it. `context` is a number that takers can get with nd_get_context. `registry` is
// passed to the host.
int32_t ndinst_propagate(void* registry, int32_t count, void* const* objects, int32_t objectType,
                         const char* model, int32_t flags, int64_t context, void* contextObject);
void pfa_propagate_nd_record(pfaModelDataOwner data);
// Gives the objects that are attached to a file record to their takers, as objects of the model
// named `model`. Takers are receivers that the host program has registered. Returns how many takers
// accepted them, or PFA_E_NOT_FOUND if the record has no model data.
int32_t pfa_propagate_nd_as(pfa* file, const char* model);
int32_t pfa_propagate_cached_nd(pfa* file, int32_t kind);  // under the model's own name

void* tarn_get_ndreg();                // the first argument for the host's functions
void* tarn_set_ndreg(void* registry);  // returns the previous registry
// The two functions below return how many takers there are for objects of the kind `kind` from
// models of the type `objectType`. Takers are receivers that the host program has registered.
// `takers` becomes a growing array of them.
int32_t pfa_nd_propagate_via_host(int32_t objectType, int32_t kind, void*** takers);
int32_t pfa_nd_count_instantiators(int32_t objectType, int32_t kind);

// The two functions below are for takers, which are receivers of a model's data, while they receive
// them. nd_get_context returns the number that was passed as `context` for this model, else 0.
// nd_get_foreign_type returns the model's type if it comes from another program, else -1.
int64_t nd_get_context(const char* model);
int32_t nd_get_foreign_type();

// The functions below keep values for the host program, which sets and reads them; the toolkit
// doesn't use them. A context is a number that belongs to one model.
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
  // The toolkit doesn't use `value`, `text2`, `text3` and `array`. The host program can store data
  // of its own in them.
  int64_t value = 0;
  pfaText text2 = u"", text3 = u"";
  void** array = nullptr;  // a growing array (memory/array.h)
};
// Makes `name` the alias of `model`: the name under which the model is looked up instead. `id` is a
// number that callers have to know in order to get the alias. If `name` has 260 or more characters,
// there is no alias afterwards.
void nd_model_alias_set(const char* model, const char16_t* name, int32_t id);
void nd_model_alias_clear();
const pfaModelAlias& nd_model_alias_get();
bool nd_model_alias_active();
int32_t nd_model_alias_id();
// The two functions below return the name under which `model` is looked up instead (its alias).
// Only one model at a time can have an alias. They return null if that is another model, or if
// nd_model_alias_set was called with another `id`. Upper and lower case don't matter. An id of -1
// matches every id.
const char16_t* nd_model_alias_matches(const char* model, int32_t id);
const char16_t* nd_model_alias_matches_w(const char16_t* model, int32_t id);
// A model can have an alias, which is another name under which it is looked up. Gets the name of
// the model that has the alias `name`. If there is none, returns PFA_E_INVALID_NAME, and `model`
// becomes an empty text.
int32_t nd_model_alias_reverse(const char16_t* name, pfaText& model);

int64_t nd_model_alias_value();
void nd_model_alias_set_value(int64_t value);
void nd_model_alias_set_text2(const char16_t* text);  // keeps the first 259 characters
void nd_model_alias_set_text3(const char16_t* text);
void nd_model_alias_set_array(void* const* array);  // copies the array; null makes it empty
// An alias is another name for a model, with some values that the host program stores with it. The
// three functions below get the addresses of its fields `text2`, `text3` and `array`. They always
// return 0.
int32_t nd_model_alias_text2_ref(char16_t** text);
int32_t nd_model_alias_text3_ref(char16_t** text);
int32_t nd_model_alias_array_ref(void**** array);
