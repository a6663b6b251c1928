#include "toolkit/files/names/type_of_file.h"

#include <string>

#include "platform/plat/text.h"
#include "toolkit/containers/attached_data.h"
#include "toolkit/editing/case.h"
#include "toolkit/files/listing.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names/instance.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/names/type_queries.h"
#include "toolkit/files/names/type_table.h"
#include "toolkit/files/operations.h"
#include "toolkit/names/rules.h"
#include "toolkit/report/errors.h"
#include "toolkit/report/run_mode.h"

int32_t pfa_get_obj_type(const pfa* file) {
  constexpr int32_t kTellsUse = 9998;
  if (run_mode_active(kTellsUse)) dbg_err_info("pfa_get_obj_type", "Getting the object type");
  return pfa_is_valid(file) ? file->objectType : int32_t{OBJ_TYPE_ALL};
}

int32_t pfa_put_obj_type_keep_ext(pfa* file, int32_t type) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  const std::string before = obj_type_ext(file->objectType), after = obj_type_ext(type);
  if (pfa_is_dir(file) && after.empty()) {
    if (pfaPutPart(file, PFA_PART_EXT, u"") != 0) {
      dbg_err_crash("pfa_put_obj_type_keep_ext", "can't clear");
      return PFA_E_ERROR;
    }
  } else if (!before.empty() && !after.empty() && before != after) {
    dbg_err_crash("pfa_put_obj_type_keep_ext", "extension mismatch");
    return PFA_E_ERROR;
  }
  file->flags &= ~PFA_FLAG_100000;
  file->objectType = type;
  return PFA_E_NO_ERROR;
}

// ---- Names

int32_t pfa_put_name(pfa* file, const char16_t* name) {
  if (!pfa_is_valid(file) || !name) return PFA_E_NOT_VALID;
  int32_t status = pfa_put_part(file, PFA_PART_NAME, name);
  // A name in the record of a folder makes it the record of a file in that folder.
  if (status == 0 && *name && pfa_is_dir(file)) status = pfa_put_obj_type(file, OBJ_TYPE_PLAIN);
  if (status != 0) return status;
  const int32_t type = file->objectType;
  const bool fits = obj_type_takes_length(type, pfa_name_len(file)) &&
                    (obj_type_free_names(type) || !name_has_invalid_char_cur(name));
  if (!fits) file->objectType = OBJ_TYPE_PLAIN;
  return PFA_E_NO_ERROR;
}

int32_t pfa_put_ext(pfa* file, const char16_t* ext) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  // With an extension, the name of the folder "bolt" means the file "bolt.prt" beside it.
  int32_t status = PFA_E_NO_ERROR;
  if (ext && *ext && pfa_is_dir(file)) status = pfa_put_obj_type(file, OBJ_TYPE_PLAIN);
  if (status == 0) status = pfa_put_part(file, PFA_PART_EXT, ext ? ext : u"");
  if (status != 0) return status;
  file->objectType = OBJ_TYPE_UNKNOWN;
  return pfa_classify_after_parse(file, PFA_PARSE_TEXT, OBJ_TYPE_UNKNOWN);
}

int32_t pfa_put_name_a(pfa* file, const char* name) {
  if (!pfa_is_valid(file) || !name) return PFA_E_INVALID_INPUT;
  return pfa_put_name(file, plat::ToUtf16(name).c_str());
}

int32_t pfa_put_ext_a(pfa* file, const char* ext) {
  return pfa_put_ext(file, plat::ToUtf16(ext ? ext : "").c_str());
}

int32_t pfa_get_wext(pfa* file, pfaText& buffer) {
  constexpr int32_t kUsualLength = 4;
  *buffer = 0;
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  const int32_t length = pfa_part_len(file, PFA_PART_EXT);
  const std::u16string own = plat::ToUtf16(obj_type_ext(file->objectType));
  if (length > kUsualLength && file->objectType != OBJ_TYPE_PLAIN &&
      own.size() < static_cast<size_t>(length)) {
    return PFA_E_NOT_VALID;
  }
  return pfa_get_part(file, PFA_PART_EXT, buffer, kPfaRoom);
}

// ---- New records

pfa* pfa_alloc_parsed_via_narrow(const char16_t* name) {
  return name && *name ? pfa_alloc_parsed(plat::ToUtf8(name).c_str()) : nullptr;
}

// Returns the object type that belongs to the extension of a name.
static int32_t typeOfName(const char16_t* name) {
  const pfaOwner file(pfa_alloc_parsed_w(name));
  pfaText ext;
  const bool hasExt = file && pfa_get_wext(file.get(), ext) == 0 && *ext;
  return hasExt ? obj_type_from_ext(ext) : int32_t{OBJ_TYPE_NO_SUCH_EXT};
}

pfa* pfa_alloc_wfile_of_type(const char16_t* name, int32_t type) {
  constexpr char kRoutine[] = "pfa_alloc_wfile_of_type";
  if (!name || type == OBJ_TYPE_NO_SUCH_EXT) {
    dbg_err_crash(kRoutine, "invalid input");
    return nullptr;
  }
  if (type == OBJ_TYPE_DIR) return pfa_alloc_dir_wide(name);
  if (type == OBJ_TYPE_ALL || type == OBJ_TYPE_PLAIN) {
    const int32_t own = typeOfName(name);
    if (own == OBJ_TYPE_NO_SUCH_EXT) return nullptr;
    type = type == OBJ_TYPE_PLAIN && own == OBJ_TYPE_PART ? int32_t{OBJ_TYPE_FOREIGN_PART} : own;
  }
  const std::string ext = obj_type_ext(type);  // a few types have no extension
  if (ext.empty()) return pfa_alloc_parsed_w(name);

  const std::u16string ending = u"." + plat::ToUtf16(ext);
  std::u16string text = name;
  if (text.find(u'.') == text.npos) text += ending;
  while (text.size() < kPfaRoom) {
    pfaOwner file(pfa_alloc_parsed_w(text.c_str()));
    if (!file) return nullptr;
    const std::string own = plat::ToUtf8(pfaPartView(file.get(), PFA_PART_EXT));
    if (ascii_stricmp(own.c_str(), ext.c_str()) == 0) {
      if (file->objectType != type) pfa_put_obj_type_keep_ext(file.get(), type);
      return file.release();
    }
    if (obj_type_ext_known(plat::ToUtf16(own).c_str())) return file.release();
    if (!obj_type_free_names(type) && pfa_has_name(file.get()) && !own.empty()) {
      dbg_err_crash(kRoutine, "File name %s of type %s shouldn't have dots\n",
                    plat::ToUtf8(text).c_str(), ext.c_str());
    }
    text += ending;
  }
  return nullptr;
}

// ---- Subclass

namespace {

// A file can have a subclass, a number that says more about its type. It is stored together with
// this bit, so that the number 0 differs from having no subclass.
constexpr uintptr_t kHasSubclass = uintptr_t{1} << 32;

void** subclassSlot(pfa* file, bool creates) {
  static int32_t type = -1;
  static const int32_t isRegistered = cbdata_register_type_locked(
      nullptr, [](void* data, void** copy) { *copy = data; }, nullptr, &type);
  return isRegistered ? pfa_attached_slot(file, type, creates) : nullptr;
}

bool setFlag(pfa* file, pfaFlag flag, bool on) {
  const bool before = pfa_has_flag(file, flag);
  if (pfa_is_valid(file)) file->flags = on ? file->flags | flag : file->flags & ~flag;
  return before;
}

}  // namespace

int32_t pfa_put_subclass(pfa* file, int32_t subclass) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  void** const slot = subclassSlot(file, true);
  if (!slot) return PFA_E_NOT_FOUND;
  *slot = reinterpret_cast<void*>(kHasSubclass | static_cast<uint32_t>(subclass));
  pfa* instance = nullptr;
  if (pfa_get_inst_pfa(file, &instance, false) == 0) pfa_put_subclass(instance, subclass);
  return PFA_E_NO_ERROR;
}

bool pfa_has_subclass(pfa* file) {
  void** const slot = subclassSlot(file, false);
  return slot && *slot;
}

int32_t pfa_get_file_subclass_quickly(pfa* file, int32_t* subclass) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  if (pfa_has_subclass(file)) {
    *subclass = static_cast<int32_t>(reinterpret_cast<uintptr_t>(*subclassSlot(file, false)));
    return PFA_E_NO_ERROR;
  }
  pfa* instance = nullptr;
  const int32_t status = pfa_get_inst_pfa(file, &instance, false);
  if (status != 0 && status != PFA_E_NOT_FOUND) {
    dbg_err_crash("pfa_get_file_subclass_quickly", "problem with inst_pfa");
  }
  for (pfa* const asked : {instance, file}) {
    if (asked && pfaloc_call_FP(asked, PfaQuickSubclassCheck, subclass) == 0) return PFA_E_NO_ERROR;
  }
  return PFA_E_NOT_FOUND;
}

// ---- Flags and limits

bool pfa_set_flag_1000(pfa* file, bool on) { return setFlag(file, PFA_FLAG_1000, on); }
bool pfa_set_flag_20000(pfa* file, bool on) { return setFlag(file, PFA_HIDDEN, on); }
bool pfa_set_flag_80000(pfa* file, bool on) { return setFlag(file, PFA_FLAG_80000, on); }
uint32_t pfa_set_flag_100000(pfa* file, bool on) {
  setFlag(file, PFA_FLAG_100000, on);
  return pfa_is_valid(file) ? file->flags : 0;
}

static bool isLimited(const char* routine, bool forTags) {
  const int32_t mode = pfa_get_limit_filesize_mode();
  if (mode == 0 || mode == 4) return mode == 4;
  if (mode == 1 || mode == 3) return forTags;
  dbg_err_crash(routine, "unexpected %d", mode);
  return true;
}
bool get_limit_filesize_to_2GB_in_PFA() { return isLimited(__func__, false); }
bool get_limit_filesize_to_2GB_in_QTV() { return isLimited(__func__, true); }
