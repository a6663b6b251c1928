// Model families: one file holds a generic model and its instances. BOLT-M8<BOLT> is the instance
// BOLT-M8 of the generic model BOLT, and is stored in the file of BOLT.
#pragma once

#include "toolkit/files/pfa.h"

// ---- Splitting and joining the two names

// Split the name of a file. For a name without "<...>", `instance` is empty and `generic` the whole
// name. PFA_E_NO_SPACE: a text doesn't fit.
int32_t pfa_split_family(pfa* file, pfaNarrow& generic, pfaNarrow& instance);
int32_t pfa_split_family_w(pfa* file, pfaText& generic, pfaText& instance);
// Like pfa_split_family_w, but fails for names of more than 31 characters.
int32_t pfa_split_family_short(pfa* file, pfaText& generic, pfaText& instance);

// Remove the instance from the record's name, so the generic name is left. Return whether there was
// an instance; `instance` gets its name and may be null. `resetsVersion` also removes the version,
// in locations where instances have versions of their own.
bool pfa_remove_inst(pfa* file, pfaNarrow* instance, bool resetsVersion);
bool pfa_remove_inst_w(pfa* file, pfaText* instance);

// pfa_put_generic makes the record's name the instance of `generic`; pfa_put_inst makes it the
// generic model of `instance`. PFA_E_ABORTED: the name already has the form INSTANCE<GENERIC>.
[[nodiscard]] int32_t pfa_put_generic(pfa* file, const char16_t* generic);
[[nodiscard]] int32_t pfa_put_inst(pfa* file, const char16_t* instance);

// ---- A record of an instance, kept with the record of its generic model, which owns it

int32_t pfa_add_inst_pfa(pfa* file, pfa* instance);
int32_t pfa_get_inst_pfa(pfa* file, pfa** instance, bool detaches);
int32_t pfa_take_inst_pfa(pfa* file, pfa** instance);  // the caller gets ownership

// ---- Finding the file that holds an instance. Pointers that are returned are new records, or null

pfa* pfa_find_generic(pfa* instance);
pfa* pfa_find_in_pdm_spaces(pfa* instance);
// For locations where instances have files of their own. If the instance's file is missing,
// replaces the record by that of the generic model, which then owns the record of the instance.
bool pfa_adjust_orphan_instance(pfa** file);

// Searches a library, which is a folder. On success `target` names the file that was found. `hint`
// may be null.
int32_t pfa_library_search(pfa* library, pfa* target, const char16_t* hint);
int32_t pfa_library_search_names(pfa* library, int32_t count, const char16_t* const* names,
                                 const char16_t* const* hints, int32_t* result);

// ---- Splitting names without a record. Pointers to results may be null; buffers need room for 260
// characters

struct pfaComponents {
  char16_t* location = nullptr;
  int32_t* locationType = nullptr;
  char16_t* name = nullptr;      // with `splitsFamily` only the generic name
  char16_t* instance = nullptr;  // only set with `splitsFamily`
  char16_t* ext = nullptr;
  char16_t* iteration = nullptr;
  int32_t* version = nullptr;
};
int32_t pfa_parse_to_family_components(const char16_t* name, bool splitsFamily,
                                       const pfaComponents& results);
int32_t pfa_parse_to_components(const char16_t* name, char16_t* location, int32_t* locationType,
                                char16_t* file, char16_t* ext, int32_t* version);

// ---- The instance that is being opened or saved at the moment. Only one thread may use these
// functions

void set_making_instance_pfa(const pfa* file, const char16_t* name);  // both null: no instance
// With `parks`, sets the record aside while another model is worked on; without, restores it. Does
// nothing if `name` is the name of the instance.
void reset_making_instance_pfa(const char16_t* name, bool parks);
bool making_instance_pfa_set();
// May return null; afterwards making_instance_is_active() is false.
const pfa* get_making_instance_pfa(const char16_t** name);
void set_making_instance_active(bool on);
// Whether an instance is set and get_making_instance_pfa hasn't been called yet.
bool making_instance_is_active();

bool set_saving_instance_pfa(const pfa* file);  // returns whether `file` isn't null
bool saving_instance_pfa_set();
const pfa* get_saving_instance_pfa();  // only the first call returns the instance; then null

bool push_saving_context(void* context);  // false for null
bool pop_saving_context(void* context);   // fails unless `context` was pushed last
void* top_saving_context();

int32_t set_inst_option(int32_t option);  // returns the previous value
int32_t get_inst_option();
