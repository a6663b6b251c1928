// Families: one model file holds a generic model and its instances. BOLT-M8<BOLT> is the instance BOLT-M8 of BOLT, and is
// found in the file of BOLT.
#pragma once

#include "toolkit/files/pfa.h"

// ---- The two names

// The instance is empty for any other name, which is then the generic one. PFA_E_NO_SPACE: a text doesn't fit.
int32_t pfa_split_family(pfa* file, pfaNarrow& generic, pfaNarrow& instance);
int32_t pfa_split_family_w(pfa* file, pfaText& generic, pfaText& instance);
int32_t pfa_split_family_short(pfa* file, pfaText& generic, pfaText& instance);  // below 32 units

// Leaves the generic name; whether there was an instance, which `instance` gets unless it is null. `resetsVersion` is
// for locations where an instance has versions of its own.
bool pfa_remove_inst(pfa* file, pfaNarrow* instance, bool resetsVersion);
bool pfa_remove_inst_w(pfa* file, pfaText* instance);

// What the record is called becomes the instance, or the generic model. PFA_E_ABORTED: it is an instance already.
[[nodiscard]] int32_t pfa_put_generic(pfa* file, const char16_t* generic);
[[nodiscard]] int32_t pfa_put_inst(pfa* file, const char16_t* instance);

// ---- An instance that goes with the record of its generic model, which owns it

int32_t pfa_add_inst_pfa(pfa* file, pfa* instance);
int32_t pfa_get_inst_pfa(pfa* file, pfa** instance, bool detaches);
int32_t pfa_take_inst_pfa(pfa* file, pfa** instance);  // it is the caller's

// ---- Finding the file. New records, or null

pfa* pfa_find_generic(pfa* instance);
pfa* pfa_find_in_pdm_spaces(pfa* instance);
// Where instances have files of their own: one that lacks its becomes the generic model's, to which it is added.
bool pfa_adjust_orphan_instance(pfa** file);

// The target then names the file that was found. The hint may be null.
int32_t pfa_library_search(pfa* library, pfa* target, const char16_t* hint);
int32_t pfa_library_search_names(pfa* library, int32_t count, const char16_t* const* names,
                                 const char16_t* const* hints, int32_t* result);

// ---- Names without a record. Results may be null; the texts have room for every name

struct pfaComponents {
  char16_t* location = nullptr;
  int32_t* locationType = nullptr;
  char16_t* name = nullptr;      // the generic one, if the family is split
  char16_t* instance = nullptr;  // wanted for that
  char16_t* ext = nullptr;
  char16_t* iteration = nullptr;
  int32_t* version = nullptr;
};
int32_t pfa_parse_to_family_components(const char16_t* name, bool splitsFamily,
                                       const pfaComponents& results);
int32_t pfa_parse_to_components(const char16_t* name, char16_t* location, int32_t* locationType,
                                char16_t* file, char16_t* ext, int32_t* version);

// ---- Which instance an open or a save is about. For one thread

void set_making_instance_pfa(const pfa* file, const char16_t* name);  // both null: none
// While another model is worked on, the record is parked. Nothing happens for the instance's own name.
void reset_making_instance_pfa(const char16_t* name, bool parks);
bool making_instance_pfa_set();
const pfa* get_making_instance_pfa(const char16_t** name);  // may be null; it is no longer active
void set_making_instance_active(bool on);
bool making_instance_is_active();  // set, and nobody has asked yet

bool set_saving_instance_pfa(const pfa* file);  // whether there is one
bool saving_instance_pfa_set();
const pfa* get_saving_instance_pfa();  // null once somebody has asked

bool push_saving_context(void* context);  // not null
bool pop_saving_context(void* context);   // only the last one
void* top_saving_context();

int32_t set_inst_option(int32_t option);  // the value before
int32_t get_inst_option();
