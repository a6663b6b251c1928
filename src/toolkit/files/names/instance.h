// Model families: one file holds a generic model and its instances. BOLT-M8<BOLT> is the instance
// BOLT-M8 of the generic model BOLT, and is stored in the file of BOLT.
#pragma once

#include "toolkit/files/pfa.h"

// ---- Splitting and joining the two names

// The name M8<BOLT>.prt means a variant (instance) of the model BOLT, with the name M8. The two
// functions below split such a name: `instance` becomes M8 and `generic` becomes BOLT. For a name
// without "<...>", `instance` is empty and `generic` the whole name. They return PFA_E_NO_SPACE if
// a text doesn't fit.
int32_t pfa_split_family(pfa* file, pfaNarrow& generic, pfaNarrow& instance);
int32_t pfa_split_family_w(pfa* file, pfaText& generic, pfaText& instance);
// The name M8<BOLT>.prt means a variant (instance) of the model BOLT, with the name M8. Splits such
// a name, which is in a file record: `instance` becomes M8 and `generic` becomes BOLT. Fails with
// PFA_E_NO_SPACE if one of them has more than 31 characters. Returns a pfaStatus.
int32_t pfa_split_family_short(pfa* file, pfaText& generic, pfaText& instance);

// M8<BOLT> means a variant (instance) of the model BOLT, with the name M8. The two functions below
// turn the record of a variant into that of its model: M8<BOLT> becomes BOLT. They return whether
// it was a variant, and store the variant's name in `instance`, which may be null. `resetsVersion`
// also removes the version, if the place where the file is kept has separate versions of M8 and
// BOLT.
bool pfa_remove_inst(pfa* file, pfaNarrow* instance, bool resetsVersion);
bool pfa_remove_inst_w(pfa* file, pfaText* instance);

// M8<BOLT> means a variant (instance) of the model BOLT, with the name M8. Both functions give a
// file record such a name. With the record M8, pfa_put_generic makes M8<BOLT> of it if `generic` is
// BOLT. With the record BOLT, pfa_put_inst makes M8<BOLT> of it if `instance` is M8. They return
// PFA_E_ABORTED if the name has this form already.
[[nodiscard]] int32_t pfa_put_generic(pfa* file, const char16_t* generic);
[[nodiscard]] int32_t pfa_put_inst(pfa* file, const char16_t* instance);

// ---- A record of an instance, kept with the record of its generic model, which owns it

int32_t pfa_add_inst_pfa(pfa* file, pfa* instance);
int32_t pfa_get_inst_pfa(pfa* file, pfa** instance, bool detaches);
int32_t pfa_take_inst_pfa(pfa* file, pfa** instance);  // the caller gets ownership

// ---- Finding the file that holds an instance. Pointers that are returned are new records, or null

pfa* pfa_find_generic(pfa* instance);
pfa* pfa_find_in_pdm_spaces(pfa* instance);
// For a file record that names a variant of a model, such as M8<BOLT>, when there is no file of
// that name. Replaces the record by that of the file BOLT, which may contain the variant. The new
// record then owns the old one. Returns whether the record was replaced.
bool pfa_adjust_orphan_instance(pfa** file);

// Searches the folder `library` for the file that `target` names. On success `target` names the
// file that was found. `hint` is passed on to the place where the folder is kept, such as a server,
// and may be null. Returns a pfaStatus.
int32_t pfa_library_search(pfa* library, pfa* target, const char16_t* hint);
int32_t pfa_library_search_names(pfa* library, int32_t count, const char16_t* const* names,
                                 const char16_t* const* hints, int32_t* result);

// ---- Splitting names without a record

// Where the parts of a name are stored when it is split. Each pointer may be null; buffers need
// room for 260 characters.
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

// ---- The instance that is being opened or saved at the moment

// Remembers which instance, a variant of a model, is being opened. Only one thread may use this
// function and those below.
void set_making_instance_pfa(const pfa* file, const char16_t* name);  // both null: no instance
// While an instance (a variant of a model) is being opened, another model may have to be opened
// first. Call this with `parks` before that, so that no instance counts as being opened meanwhile,
// and without `parks` afterwards, which restores the instance. Does nothing if `name` is the name
// of the instance.
void reset_making_instance_pfa(const char16_t* name, bool parks);
bool making_instance_pfa_set();
// While an instance (a variant of a model) is being opened, returns its file record, otherwise
// null. After this call making_instance_is_active() is false.
const pfa* get_making_instance_pfa(const char16_t** name);
void set_making_instance_active(bool on);
// Returns whether an instance (a variant of a model) is being opened and get_making_instance_pfa
// hasn't been called since.
bool making_instance_is_active();

bool set_saving_instance_pfa(const pfa* file);  // returns whether `file` isn't null
bool saving_instance_pfa_set();
const pfa* get_saving_instance_pfa();  // only the first call returns the instance; then null

bool push_saving_context(void* context);  // false for null
bool pop_saving_context(void* context);   // fails unless `context` was pushed last
void* top_saving_context();

int32_t set_inst_option(int32_t option);  // returns the previous value
int32_t get_inst_option();
