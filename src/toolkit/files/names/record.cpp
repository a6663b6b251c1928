/*
 * Creates, recycles, copies and frees file records. A record is constructed in a raw block of
 * memory; pfa_release gives back what the record holds, and pfa_free_zem_file then frees the block
 * as well. Recycling, copying onto a record and freeing it are refused while it is open, so
 * pfa_dispose closes it first. If tracing is on, creating and freeing are also reported to the
 * list behind pfa_mem_debug.
 */
#include <cassert>
#include <new>

#include "toolkit/containers/attached_data.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names/current_dir.h"
#include "toolkit/files/names/record_list.h"
#include "toolkit/files/pfa.h"
#include "toolkit/files/stream.h"
#include "toolkit/memory/array.h"
#include "toolkit/report/errors.h"

namespace {

void tell(const char* routine, const char* format, const pfa* file) {
  if (pfaIsTraced()) dbg_err_info(routine, format, pfaShownAddress(file));
}

void setFlag(pfa* file, pfaFlag flag, bool on) {
  file->flags = on ? file->flags | flag : file->flags & ~flag;
}

}  // namespace

// ---- Life

int32_t pfa_alloc_zem_file(pfa** variable) {
  if (!variable) return PFA_E_NOT_VALID;
  void* const block = getmem_null(sizeof(pfa));
  *variable = block ? new (block) pfa : nullptr;
  // On this path `*variable` is already null, so callers may test either the status or the
  // pointer.
  if (!block) return PFA_E_NO_SPACE;
  tell(__func__, "Created new pfa at: %x\n", *variable);
  if (pfaIsTraced()) pfa_mem_debug(*variable, true);
  return PFA_E_NO_ERROR;
}

int32_t pfa_alloc_case_preserving(pfa** variable) {
  const int32_t status = pfa_alloc_zem_file(variable);
  if (status == 0) (*variable)->flags |= PFA_KEEPS_CASE;
  return status;
}

// Reuses the same block, so other pointers to the record keep their address but then see an empty
// record. A null variable gets a new record.
int32_t pfa_recycle_zem_file(pfa** variable) {
  if (!variable) return PFA_E_NOT_VALID;
  if (!*variable) return pfa_alloc_zem_file(variable);
  if (pfa_is_open(*variable)) return PFA_E_NOT_ALLOWED;
  pfa_free_stream(&(*variable)->stream);
  pfa_release(*variable);
  tell(__func__, "initializing pfa at %x", *variable);
  new (*variable) pfa;
  return PFA_E_NO_ERROR;
}

int32_t pfa_free_zem_file(pfa** variable) {
  if (!variable) return PFA_E_NOT_VALID;
  pfa* const file = *variable;
  if (!file) {
    if (pfaIsTraced()) dbg_err_info(__func__, "Not freeing NULL pfa\n");
    return PFA_E_NOT_VALID;
  }
  if (!pfa_is_valid(file)) {
    dbg_err_crash(__func__, "Not freeing invalid pfa at: %x\n", pfaShownAddress(file));
    return PFA_E_NOT_VALID;
  }
  if (pfa_is_open(file)) {
    dbg_err_crash(__func__, "Attempting to free open file");
    return PFA_E_NOT_ALLOWED;
  }
  if (file == pfa_cur_dir_raw()) {
    dbg_err_crash(__func__, "Attempting to free Cur_Dir structure");
    return PFA_E_INVALID_INPUT;
  }
  // Unlike the checks before it, this one doesn't return: the record is reported and then freed.
  if (pfa_has_flag(file, PFA_SUBSTITUTE)) dbg_err_crash(__func__, "Has substitute stream");
  tell(__func__, "Freeing pfa at: %x\n", file);
  // Must come before the release, as the list copies the name out of the record.
  if (pfaIsTraced()) pfa_mem_debug(file, false);
  pfa_free_stream(&file->stream);  // exists even for a closed file after pfa_put_ool_handling
  pfa_release(file);
  freemem_and_null(variable);
  return PFA_E_NO_ERROR;
}

// Null counts as success here, whereas pfa_free_zem_file reports it as not valid. If closing
// fails, the record isn't freed and the caller still has it.
int32_t pfa_dispose(pfa** variable) {
  if (!variable || !*variable) return PFA_E_NO_ERROR;
  if (!pfa_is_valid(*variable)) {
    dbg_err_crash(__func__, "Not freeing invalid pfa at: %x\n", pfaShownAddress(*variable));
    return PFA_E_NOT_VALID;
  }
  if (pfa_is_open(*variable)) {
    const int32_t status = pfa_close(*variable);
    if (status != 0) {
      dbg_err_info(__func__, "Error closing file %d", status);
      return status;
    }
  }
  return pfa_free_zem_file(variable);
}

int32_t pfa_release(pfa* file) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  // The location is called while the attached data still exists.
  pfaloc_call_F(file, PfaFree);
  cbdata_free_all(&file->attached);
  file->tag = 0;
  file->flags &= PFA_KEEPS_CASE;
  return PFA_E_NO_ERROR;
}

// The record is an object of its own and not a block from pfa_alloc_zem_file, so just its contents
// are given back.
pfaScratch::~pfaScratch() {
  if (pfa_is_open(this)) static_cast<void>(pfa_close(this));
  pfa_free_stream(&stream);
  pfa_release(this);
}

// Gets a copy of the pointer, so the caller's own variable isn't set to null and must not be used
// afterwards.
int32_t pfa_free_value(pfa* file) { return file ? pfa_free_zem_file(&file) : PFA_E_NO_ERROR; }

int32_t pfa_free_array(pfa*** files) {
  if (!files) return PFA_E_NO_ERROR;
  for (pfa*& file : xar_elements(*files)) {
    if (file) pfa_free_zem_file(&file);
  }
  xar_free(files);
  return PFA_E_NO_ERROR;
}

// The owner loses its open flag first; then the borrower alone is closed and freed.
int32_t pfa_drop_borrowed(pfa* owner, pfa** borrower) {
  if (!pfa_is_valid(owner) || !borrower || !*borrower) return PFA_E_INVALID_INPUT;
  setFlag(owner, PFA_OPEN, false);
  return pfa_dispose(borrower);
}

// ---- Copies

int32_t pfa_copy_record(const pfa* from, pfa* to) {
  if (!pfa_is_valid(from) || !pfa_is_valid(to)) return PFA_E_NOT_VALID;
  // Copying a record onto itself would release the source before it is read.
  assert(from != to);
  if (pfa_is_open(to)) return PFA_E_NOT_ALLOWED;
  pfa_free_stream(&to->stream);
  pfa_release(to);
  *to = *from;
  // These flags describe the stream of the source. The copy starts closed and without a stream,
  // since two records with the same pointer would both free it.
  to->flags &= ~(PFA_OPEN | PFA_BORROWS | PFA_LENDS | PFA_SUBSTITUTE);
  to->stream = nullptr;
  // The assignment also copied the pointer to the attached data, so up to here both records refer
  // to the same items.
  btkAttached* items = from->attached;
  cbdata_copy_all(&items, &to->attached, to);
  return PFA_E_NO_ERROR;
}

pfa* pfa_duplicate(const pfa* file) {
  pfa* copy = nullptr;
  if (pfa_is_valid(file) && pfa_alloc_zem_file(&copy) == 0) pfa_copy_record(file, copy);
  return copy;
}

// ---- Flags and attached data

bool pfa_set_instance_name_flag(pfa* file, bool on) {
  const bool before = pfa_is_instance_name(file);
  if (pfa_is_valid(file)) setFlag(file, PFA_INSTANCE, on);
  return before;
}

void pfa_set_listed(pfa* file, bool on) {
  if (pfa_is_valid(file)) setFlag(file, PFA_LISTED, on);
}

// Returns 1 only if the flag has really changed, and 0 for records that don't preserve case.
int32_t pfa_set_listed_if_preserving(pfa* file, bool on) {
  if (!pfa_is_case_preserving(file) || pfa_has_flag(file, PFA_LISTED) == on) return 0;
  pfa_set_listed(file, on);
  return 1;
}

void pfa_set_raw(pfa* file) { file->flags |= PFA_RAW; }

void** pfa_attached_slot(pfa* file, int32_t type, bool creates) {
  return pfa_is_valid(file) ? cbdata_slot_get(&file->attached, type, creates) : nullptr;
}

// Does the same to the attached data as pfa_release, but leaves tag and flags alone, so the record
// stays in use.
void pfa_drop_state(pfa* file) {
  if (!pfa_is_valid(file) || !file->attached) return;
  pfaloc_call_F(file, PfaFree);
  cbdata_free_all(&file->attached);
}
