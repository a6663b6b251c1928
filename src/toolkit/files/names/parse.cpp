#include "toolkit/files/names/parse.h"

#include <atomic>
#include <cstring>
#include <iterator>

#include "toolkit/files/location_call.h"
#include "toolkit/files/names/current_dir.h"
#include "toolkit/files/names/parse_location.h"
#include "toolkit/report/errors.h"
#include "toolkit/text/convert.h"

namespace {

using View = std::u16string_view;

std::atomic<int32_t> allowsUnusualRevisions = 0;

void clearPlace(pfa* file) {
  for (const int32_t part : {PFA_PART_LOC1, PFA_PART_LOC2, PFA_PART_LOC3}) {
    pfaPutPart(file, part, u"");
  }
}

// Empties a file record before another name is parsed into it. Kept are the encoding of its text,
// and the kind of place where the file is, such as the local disk.
void forgetName(pfa* file) {
  pfa_release(file);
  file->tag = pfa::kTag;
  file->text[0] = 0;
  for (pfa::Range& part : file->parts) part = {};
  file->objectType = OBJ_TYPE_UNKNOWN;
  file->version = 0;
}

int32_t putTail(pfa* file, const pfaTail& tail) {
  int32_t status = pfaPutPart(file, PFA_PART_NAME, tail.name);
  if (status == 0) status = pfaPutPart(file, PFA_PART_EXT, tail.ext);
  if (status == 0) status = pfaPutPart(file, PFA_PART_ITER, tail.iteration);
  if (status != 0) return status;
  if (tail.isInstance) file->flags |= PFA_INSTANCE;
  file->version = tail.version;
  file->objectType = tail.objectType;
  return PFA_E_NO_ERROR;
}

// Converts a name of type char to 16-bit characters, passes it to the function `parse`, and returns
// the result. Returns PFA_E_INVALID_INPUT for a name that is null or too long.
template <class Parse>
int32_t parseNarrow(const char* name, Parse parse) {
  char16_t wide[sizeof(pfaLongNarrow)];
  if (!name || strlen(name) >= std::size(wide)) return PFA_E_INVALID_INPUT;
  return parse(str_to_wstr(wide, name));
}

// Makes the relative name in `file` absolute, starting from the folder `base`, or from the folder
// that contains `base` if that is a file. Returns a pfaStatus.
int32_t completeFrom(pfa* base, pfa* file) {
  pfaScratch folder;
  if (!pfa_is_dir(base)) {
    const int32_t status = pfa_get_parent(base, &folder);
    if (status != 0) return status;
    base = &folder;
  }
  pfaText relative;
  const int32_t status = pfa_get_neutral_location(file, relative);
  return status != 0 ? status : pfa_resolve_rel_text(base, file, relative);
}

}  // namespace

int32_t dm_allow_unusual_revision_chars(int32_t on) { return allowsUnusualRevisions.exchange(on); }
int32_t pfa_allow_unusual_revision_chars() { return allowsUnusualRevisions; }

// ---- Names without variables

int32_t pfa_claim_location(pfa* file, const char16_t* name, int16_t* consumed, int32_t location,
                           int32_t excluded) {
  const size_t at = View(name).find(u':');
  const char16_t* const colon = at == View::npos ? nullptr : name + at;
  const int32_t before = file->location;
  const bool isAny = location < 0;
  int32_t status = PFA_E_NOT_FOUND;
  for (int32_t type = isAny ? PFA_LOCATION_TYPES - 1 : location; type > 0; type--) {
    const bool isAsked =
        type != excluded &&
        pfaloc_get_func_low(type, PfaClaimLocation, kPfaMethods[PfaClaimLocation].call, nullptr);
    if (isAsked) {
      file->location = type;
      status = pfaloc_call_FPPP(file, PfaClaimLocation, name, colon, consumed);
      if (status == 0) return status;
      clearPlace(file);
    }
    if (!isAny) break;
  }
  file->location = before;
  return status;
}

static int32_t parsePlainText(pfa* file, int32_t location, pfaText& text, int32_t mode,
                              bool onlyLowerCase) {
  const View whole = text;
  int16_t consumed = 0;
  if (location != PFA_NO_LOCATION) {
    const size_t bar = allowsUnusualRevisions ? whole.find(u'|') : View::npos;
    if (bar != View::npos) text[bar] = 0;
    const int32_t status = pfa_claim_location(file, text, &consumed, location, PFA_NO_LOCATION);
    if (bar != View::npos) text[bar] = u'|';
    if (status != 0) return status;
  }
  const View rest = whole.substr(consumed);
  if (rest.empty()) return pfa_put_obj_type(file, OBJ_TYPE_DIR);
  if (mode != PFA_PARSE_DIR) return putTail(file, parse_name_ext_vers(rest, onlyLowerCase));
  pfaTail folder;
  folder.name = rest;
  return putTail(file, folder);
}

int32_t pfa_w_parse_in_location(pfa* file, int32_t location, const char16_t* name, int32_t mode,
                                bool onlyLowerCase) {
  if (!file || !name || View(name).size() >= kPfaRoom) return PFA_E_INVALID_INPUT;
  if (pfa_is_open(file)) return PFA_E_NOT_ALLOWED;
  pfaText text;  // `name` may point into the record
  text[View(name).copy(text, kPfaRoom)] = 0;
  forgetName(file);
  const int32_t status = parsePlainText(file, location, text, mode, onlyLowerCase);
  if (status != 0) forgetName(file);  // a part of the name would mean another file
  return status;
}

int32_t parse_to_pfa(pfa* file, int32_t location, const char* name) {
  return parseNarrow(name, [&](const char16_t* wide) {
    return pfa_w_parse_in_location(file, location, wide, PFA_PARSE_ASK_DISK, false);
  });
}

// ---- Names that a user typed

// Completes a file record after its text was parsed: makes a relative name absolute, and finds out
// whether the name is that of a folder. `mode` says how to find that out (PFA_PARSE_...). Returns a
// pfaStatus.
static int32_t settle(pfa* file, pfa* base, int32_t mode) {
  const bool isRelative = !pfa_is_rooted(file) && !pfafs_is_drive_relative(file);
  if (isRelative && pfa_has_location(base, nullptr)) {
    const int32_t status = completeFrom(base, file);
    if (status != 0) return status;
  }
  if (pfa_is_dir(file) && !pfa_has_part(file, PFA_PART_NAME)) return PFA_E_NO_ERROR;
  const int32_t typeOfName = file->objectType;
  file->objectType = OBJ_TYPE_UNKNOWN;
  return pfa_classify_after_parse(file, mode, typeOfName);
}

int32_t pfa_w_parse_to_zem_file_private(pfa* file, pfa* base, const char16_t* name, int32_t mode) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  if (!name || View(name).size() >= kPfaRoom || file == pfa_cur_dir_raw()) {
    return PFA_E_INVALID_INPUT;
  }
  if (file == base) {
    pfaScratch folder;
    const int32_t status = pfa_copy_record(base, &folder);
    return status ? status : pfa_w_parse_to_zem_file_private(file, &folder, name, mode);
  }
  pfaText text;
  text[View(name).copy(text, kPfaRoom)] = 0;
  if (!pfa_substitute_name(text)) {
    dbg_err_crash("pfa_w_parse_to_zem_file_private", "substitute failed");
  }
  pfafs_add_default_drive(text, base);
  int32_t status = pfa_w_parse_in_location(file, -1, text, mode, false);
  if (status != 0) return status;
  status = settle(file, base, mode);
  if (status != 0) forgetName(file);
  return status;
}

int32_t pfa_parse_to_zem_file_private(pfa* file, pfa* base, const char* name, int32_t mode) {
  return parseNarrow(name, [&](const char16_t* wide) {
    return pfa_w_parse_to_zem_file_private(file, base, wide, mode);
  });
}

int32_t pfa_w_parse_with_base(pfa* file, pfa* base, const char16_t* name) {
  return pfa_w_parse_to_zem_file_private(file, base, name, PFA_PARSE_ASK_DISK);
}
int32_t pfa_parse_with_base(pfa* file, pfa* base, const char* name) {
  return pfa_parse_to_zem_file_private(file, base, name, PFA_PARSE_ASK_DISK);
}
int32_t pfa_w_parse_to_zem_file(pfa* file, const char16_t* name) {
  return pfa_w_parse_with_base(file, nullptr, name);
}
int32_t pfa_parse_to_zem_file(pfa* file, const char* name) {
  return pfa_parse_with_base(file, nullptr, name);
}
