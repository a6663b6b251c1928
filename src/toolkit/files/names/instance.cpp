/*
 * Takes apart and builds names of the form M8<BOLT>, and keeps the record of an instance attached
 * to that of its generic model. Splitting goes through pfa_split_family_w, on which the narrow,
 * short and removing variants build; both functions that add a name write through putName. A name
 * with brackets and the record's instance flag belong together, so both are changed in the same
 * functions. An attached instance belongs to the record it hangs on until it is detached.
 */
#include "toolkit/files/names/instance.h"

#include <algorithm>

#include "toolkit/containers/attached_data.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/report/errors.h"

namespace {

using View = std::u16string_view;

// Joins the names of a variant and of the generic model that it belongs to: M8 and BOLT become
// "M8<BOLT>". `name` becomes empty if that is too long.
void join(View instance, View generic, pfaText& name) {
  // The 2 counts the brackets: M8 and BOLT give 2 + 4 + 2 = 8 units. The comparison is strict to
  // leave room for the closing zero.
  const size_t length = instance.size() + generic.size() + 2;
  name[0] = 0;
  if (length < kPfaRoom) {
    pfaGive(std::u16string(instance).append(u"<").append(generic).append(u">"), name);
  }
}

// The views may point into the name stored in `file`, so the new name is built in a buffer of its
// own before that part is overwritten. A joined name has at least its brackets, hence an empty
// buffer can only mean that it was too long.
int32_t putName(pfa* file, View instance, View generic) {
  pfaText name;
  join(instance, generic, name);
  const int32_t status =
      *name ? pfaPutPart(file, PFA_PART_NAME, name) : int32_t{PFA_E_INVALID_INPUT};
  if (status == 0) pfa_set_instance_name_flag(file, true);
  return status;
}

// Registers the type on the first call only, and a failure stays -1 from then on. The callbacks
// dispose of an attached record and duplicate it, so that two owners don't share one pointer.
// `type` has to be declared first because the registration writes to it.
int32_t instanceType() {
  static int32_t type = -1;
  static const int32_t isRegistered = cbdata_register_type_locked(
      [](void* data) {
        pfa* file = static_cast<pfa*>(data);
        pfa_dispose(&file);
      },
      [](void* data, void** copy) { *copy = pfa_duplicate(static_cast<pfa*>(data)); }, nullptr,
      &type);
  return isRegistered ? type : -1;
}

}  // namespace

// ---- The two names

int32_t pfa_split_family_w(pfa* file, pfaText& generic, pfaText& instance) {
  *generic = *instance = 0;
  pfaText name;
  if (!pfa_is_valid(file) || pfa_get_name_tail_w(file, name) != 0) return PFA_E_INVALID_INPUT;
  View own, family;
  // Both views point into `name`, so they are copied out before it goes away.
  pfaSplitFamily(name, &own, &family);
  pfaGive(own, instance);
  pfaGive(family, generic);
  return PFA_E_NO_ERROR;
}

int32_t pfa_split_family(pfa* file, pfaNarrow& generic, pfaNarrow& instance) {
  *generic = *instance = 0;
  pfaText family, own;
  int32_t status = pfa_split_family_w(file, family, own);
  if (status == 0) status = pfa_wstrtos(family, generic, sizeof(generic));
  if (status == 0) status = pfa_wstrtos(own, instance, sizeof(instance));
  if (status != 0) *generic = 0;
  return status;
}

int32_t pfa_split_family_short(pfa* file, pfaText& generic, pfaText& instance) {
  constexpr size_t kLongest = 31;
  const int32_t status = pfa_split_family_w(file, generic, instance);
  // If the split failed, both texts are empty and pass this test, so the original status is
  // returned.
  if (std::max(View(generic).size(), View(instance).size()) <= kLongest) return status;
  *generic = *instance = 0;
  return PFA_E_NO_SPACE;
}

static bool removeInstance(pfa* file, pfaText& instance, bool resetsVersion) {
  pfaText generic;
  // The tail of a folder is its own name, so a folder called M8<BOLT> splits too and has to be
  // ruled out separately. `instance` is already filled then, which is why pfa_remove_inst_w
  // ignores it on failure.
  if (pfa_split_family_w(file, generic, instance) != 0 || !*instance || pfa_is_dir(file)) {
    return false;
  }
  pfa_set_instance_name_flag(file, false);
  if (pfaPutPart(file, PFA_PART_NAME, generic) != 0) return false;
  // Iteration and version go only if the location answers 0: M8<BOLT>.prt.3 then becomes BOLT.prt,
  // otherwise BOLT.prt.3.
  if (resetsVersion && pfaloc_call_F(file, PfaLocUsesInstIndex) == 0) {
    if (pfa_has_part(file, PFA_PART_ITER)) (void)pfa_put_part(file, PFA_PART_ITER, u"");
    file->version = 0;
  }
  return true;
}

bool pfa_remove_inst(pfa* file, pfaNarrow* instance, bool resetsVersion) {
  if (instance) **instance = 0;
  pfaText own;
  if (!removeInstance(file, own, resetsVersion)) return false;
  // The record has been changed by now, so a buffer that is too small isn't reported through the
  // return value.
  if (instance && pfa_wstrtos(own, *instance, sizeof(*instance)) != 0) {
    dbg_err_crash("pfa_remove_inst", "not enough space");
  }
  return true;
}

bool pfa_remove_inst_w(pfa* file, pfaText* instance) {
  pfaText own = {};
  const bool isRemoved = removeInstance(file, own, false);
  if (instance) pfaGive(isRemoved ? own : u"", *instance);
  return isRemoved;
}

int32_t pfa_put_generic(pfa* file, const char16_t* generic) {
  if (!pfa_is_valid(file) || !generic) return PFA_E_INVALID_INPUT;
  if (pfa_is_instance_name(file)) return PFA_E_ABORTED;
  const int32_t status = putName(file, pfaPartView(file, PFA_PART_NAME), generic);
  if (status != 0 || !pfa_has_part(file, PFA_PART_ITER)) return status;
  return pfa_put_part(file, PFA_PART_ITER, u"");
}

int32_t pfa_put_inst(pfa* file, const char16_t* instance) {
  if (!pfa_is_valid(file) || !instance) return PFA_E_INVALID_INPUT;
  // For an instance nothing is changed: with M8<BOLT>, M8 counts as success and M10 gives
  // PFA_E_ABORTED.
  if (!pfa_is_instance_name(file)) return putName(file, instance, pfaPartView(file, PFA_PART_NAME));
  View own, generic;
  pfaSplitFamily(pfaPartView(file, PFA_PART_NAME), &own, &generic);
  return own == instance ? int32_t{PFA_E_NO_ERROR} : int32_t{PFA_E_ABORTED};
}

// ---- An instance that goes with the record of its generic model

int32_t pfa_add_inst_pfa(pfa* file, pfa* instance) {
  if (!pfa_is_valid(file) || !pfa_is_instance_name(instance)) return PFA_E_INVALID_INPUT;
  if (instanceType() < 0) return PFA_E_NOT_FOUND;
  void** const slot = pfa_attached_slot(file, instanceType(), true);
  if (!slot) return PFA_E_OUT_OF_MEMORY;
  if (*slot) {
    dbg_err_info("pfa_add_inst_pfa", "already had one");
    pfa* before = static_cast<pfa*>(*slot);
    // Adding the same record twice must not dispose of it, as the slot would then point to a freed
    // record.
    if (before != instance) pfa_dispose(&before);
  }
  *slot = instance;
  return PFA_E_NO_ERROR;
}

// Without `detaches` the record still belongs to `file`, and the caller must not dispose of it.
// Emptying the slot is what hands it over.
int32_t pfa_get_inst_pfa(pfa* file, pfa** instance, bool detaches) {
  if (instance) *instance = nullptr;
  if (!pfa_is_valid(file) || !instance) return PFA_E_INVALID_INPUT;
  void** const slot = instanceType() < 0 ? nullptr : pfa_attached_slot(file, instanceType(), false);
  if (!slot || !pfa_is_valid(static_cast<pfa*>(*slot))) return PFA_E_NOT_FOUND;
  *instance = static_cast<pfa*>(*slot);
  if (detaches) *slot = nullptr;
  return PFA_E_NO_ERROR;
}

int32_t pfa_take_inst_pfa(pfa* file, pfa** instance) {
  return pfa_get_inst_pfa(file, instance, true);
}
