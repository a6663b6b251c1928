#include <algorithm>

#include "toolkit/files/location_call.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/names/type_queries.h"
#include "toolkit/names/rules.h"
#include "toolkit/unicode/classes.h"

namespace {

using View = std::u16string_view;

// Remembers the name in a file record, and restores it when a change fails.
class NameKeeper {
 public:
  explicit NameKeeper(pfa* file) : file_(file), before_(*file) {}
  int32_t restore(int32_t status) {
    std::copy(std::begin(before_.text), std::end(before_.text), file_->text);
    std::copy(std::begin(before_.parts), std::end(before_.parts), file_->parts);
    file_->objectType = before_.objectType;
    file_->version = before_.version;
    file_->location = before_.location;
    return status;
  }

 private:
  pfa* file_;
  const pfa before_;  // a plain copy; attached data still belongs to the file
};

int32_t typeOfExt(const pfa* file) {
  pfaText ext;
  const int32_t status = pfa_get_part(file, PFA_PART_EXT, ext, kPfaRoom);
  const int32_t type = status == 0 && *ext ? obj_type_from_ext(ext) : int32_t{OBJ_TYPE_PLAIN};
  const bool isOther = type == OBJ_TYPE_NO_SUCH_EXT || type == OBJ_TYPE_ALL || type == OBJ_TYPE_DIR;
  return isOther ? int32_t{OBJ_TYPE_PLAIN} : type;
}

// If the file's name is that of a variant of a model, such as M8<BOLT>, returns its object type.
// Returns OBJ_TYPE_PLAIN for any other name.
int32_t typeOfInstance(const pfa* file) {
  const int32_t type = typeOfExt(file);
  View instance, generic;
  const bool isInstance = type != OBJ_TYPE_PLAIN && obj_type_allows_instance_names(type) &&
                          pfaSplitFamily(pfaPartView(file, PFA_PART_NAME), &instance, &generic) &&
                          !instance.empty();
  return isInstance ? type : int32_t{OBJ_TYPE_PLAIN};
}

bool isSameInAnyCase(View a, View b) {
  return std::ranges::equal(a, b, {}, btk_towlower, btk_towlower);
}

bool hasRestrictedName(const pfa* file) {
  pfaText name;
  return pfa_get_part(file, PFA_PART_NAME, name, kPfaRoom) != 0 || *name == u'.' ||
         name_has_invalid_char_cur(name);
}

// Turns the folder C:\parts\bolt\ into the file C:\parts\bolt. But if the record has got the name
// of a file in that folder, leaves it as it is. `type` is the object type that the file will have.
// Fails if it is that of a model and the name has more than 31 characters. Returns a pfaStatus.
int32_t dirToFileName(pfa* file, int32_t type) {
  constexpr size_t kLongestModelName = 31;
  if (pfa_has_part(file, PFA_PART_NAME)) return PFA_E_NO_ERROR;
  int32_t part = -1, start = 0, end = 0;
  pfaloc_get_part_indices(file, nullptr, nullptr, &part);
  if (!pfa_part_last_component(file, part, u'/', &start, &end)) return PFA_E_INVALID_NAME;
  const View last(file->text + start, end - start);
  const bool takesAnyLength = type == OBJ_TYPE_PLAIN || type == OBJ_TYPE_UNKNOWN;
  if (last.size() > kLongestModelName && !takesAnyLength) return PFA_E_INVALID_NAME;
  pfaText name;
  name[last.copy(name, kPfaRoom)] = 0;
  const int32_t kept = start - file->parts[part].start;
  const int32_t status = pfaPutPart(file, part, pfaPartView(file, part).substr(0, kept));
  return status != 0 ? status : pfaPutPart(file, PFA_PART_NAME, name);
}

// Turns the file C:\parts\bolt into the folder C:\parts\bolt\, without changing the case of its
// name. Returns a pfaStatus.
int32_t fileToDir(pfa* file) {
  pfaText name;
  int32_t status = pfa_get_full_name_low(file, name, false, PFA_WHOLE_FILE);
  if (status != 0) return status;
  NameKeeper keeper(file);
  for (const int32_t part : {PFA_PART_ITER, PFA_PART_EXT, PFA_PART_NAME}) {
    pfaPutPart(file, part, u"");
  }
  file->version = 0;
  file->objectType = OBJ_TYPE_DIR;
  if (*name) status = pfa_resolve_rel_text(file, file, name);
  if (status == 0) status = pfaPutPart(file, PFA_PART_EXT, obj_type_wext(OBJ_TYPE_DIR));
  return status == 0 ? status : keeper.restore(status);
}

}  // namespace

void pfa_type_from_ext(pfa* file, int32_t length, bool isRestricted) {
  int32_t type = typeOfExt(file);
  if (!pfa_has_flag(file, PFA_INSTANCE)) {
    const bool isRefused = isRestricted && !obj_type_free_names(type);
    if (isRefused || !obj_type_takes_length(type, length)) type = OBJ_TYPE_PLAIN;
  }
  file->objectType = type;
}

int32_t pfa_classify_after_parse(pfa* file, int32_t mode, int32_t earlierType) {
  if (file->objectType != OBJ_TYPE_UNKNOWN) return PFA_E_NO_ERROR;
  if (earlierType != OBJ_TYPE_UNKNOWN) {
    file->objectType = earlierType;
  } else {
    pfa_type_from_ext(file, pfa_part_len(file, PFA_PART_NAME), hasRestrictedName(file));
  }
  if (mode == PFA_PARSE_TEXT) return PFA_E_NO_ERROR;
  const bool isDir = mode == PFA_PARSE_DIR || pfaloc_call_F(file, PfaIsFolder) == PFA_E_EXIST;
  return isDir ? pfa_put_obj_type(file, OBJ_TYPE_DIR) : int32_t{PFA_E_NO_ERROR};
}

int32_t pfa_classify(pfa* file) {
  return pfa_classify_after_parse(file, PFA_PARSE_ASK_DISK, OBJ_TYPE_UNKNOWN);
}

int32_t pfa_reclassify(pfa* file) {
  if (!pfa_is_valid(file)) return PFA_E_INVALID_INPUT;
  const int32_t before = file->objectType;
  file->objectType = OBJ_TYPE_UNKNOWN;
  return pfa_classify_after_parse(file, PFA_PARSE_ASK_DISK, before);
}

bool pfa_mark_instance_name(pfa* file) {
  if (!pfa_is_valid(file) || typeOfInstance(file) == OBJ_TYPE_PLAIN) return false;
  pfa_fold_name_ext(file);
  file->flags |= PFA_INSTANCE;
  pfa_type_from_ext(file, 0, false);
  return true;
}

int32_t pfa_complete_dir_entry(pfa* dir, pfa* entry, bool isDir, bool tellsInstances) {
  const int32_t instanceType = tellsInstances ? typeOfInstance(entry) : int32_t{OBJ_TYPE_PLAIN};
  if (instanceType != OBJ_TYPE_PLAIN) {
    entry->flags |= PFA_INSTANCE;
    entry->objectType = instanceType;
  }
  if (!pfa_has_part(entry, PFA_PART_LOC1) && !pfa_has_part(entry, PFA_PART_LOC2) &&
      !pfa_has_part(entry, PFA_PART_LOC3)) {
    if (pfa_copy_loc_parts(dir, entry) != 0) return PFA_E_NO_SPACE;
    const int32_t typeOfName = entry->objectType;
    entry->objectType = OBJ_TYPE_UNKNOWN;
    const int32_t mode = isDir ? PFA_PARSE_DIR : PFA_PARSE_TEXT;
    if (pfa_classify_after_parse(entry, mode, typeOfName) != 0) return PFA_E_NO_SPACE;
  }
  entry->flags = (entry->flags & ~PFA_KEEPS_CASE) | (dir->flags & PFA_KEEPS_CASE) | PFA_LISTED;
  return PFA_E_NO_ERROR;
}

int32_t pfa_put_name_ext(pfa* file, const char16_t* tail) {
  if (!pfa_is_valid(file) || !tail) return PFA_E_NOT_VALID;
  const pfaTail parsed = parse_name_ext_vers(tail, false);
  const std::u16string name(parsed.name), ext(parsed.ext),
      extBefore(pfaPartView(file, PFA_PART_EXT));
  const int32_t typeBefore = file->objectType;
  NameKeeper keeper(file);
  int32_t status = name.empty() ? PFA_E_NO_ERROR : pfa_put_name(file, name.c_str());
  if (status == 0 && !ext.empty() && !isSameInAnyCase(ext, extBefore)) {
    status = pfa_put_ext(file, ext.c_str());
    const bool wasOwnPart = typeBefore == OBJ_TYPE_PLAIN || typeBefore == OBJ_TYPE_PART;
    if (wasOwnPart && isSameInAnyCase(extBefore, u"LUMO") && isSameInAnyCase(ext, u"PRT")) {
      file->objectType = OBJ_TYPE_FOREIGN_PART;
    }
  }
  return status == 0 ? status : keeper.restore(status);
}

int32_t pfa_put_obj_type(pfa* file, int32_t type) { return pfa_put_obj_type_low(file, type, true); }

int32_t pfa_put_obj_type_low(pfa* file, int32_t type, bool lowerCase) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  if (file->objectType == type) return PFA_E_NO_ERROR;
  file->flags &= ~PFA_FLAG_100000;
  if (type == OBJ_TYPE_DIR) return fileToDir(file);

  const bool isDir = pfa_is_dir(file);
  pfaText ext = u"";
  if (type == OBJ_TYPE_PLAIN || type == OBJ_TYPE_UNKNOWN) {
    if (!isDir) {
      if (type == OBJ_TYPE_UNKNOWN && file->objectType != OBJ_TYPE_PLAIN)
        return PFA_E_INVALID_INPUT;
      file->objectType = type;
      return PFA_E_NO_ERROR;
    }
  } else {
    obj_type_get_ext(type, ext);
    if (!*ext) return PFA_E_INVALID_INPUT;
    if (lowerCase) btk_wcslwr(ext, ext);
  }
  NameKeeper keeper(file);
  int32_t status = isDir ? dirToFileName(file, type) : int32_t{PFA_E_NO_ERROR};
  if (status == 0) status = pfaPutPart(file, PFA_PART_EXT, ext);
  if (status != 0) return keeper.restore(status);
  file->objectType = type;
  return PFA_E_NO_ERROR;
}
