/*
 * Compares and folds names, and transfers names between file records. pfaSameEntryIn and
 * pfaTakeName both set the folder first and leave the last part of a file's name to takeLastName.
 * The first failing step ends the work, so the receiving record may then be half changed.
 */
#include "toolkit/files/folders/entries.h"

#include <algorithm>

#include "toolkit/files/names.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/operations.h"
#include "toolkit/unicode/classes.h"

std::u16string pfaFolded(std::u16string_view text) {
  std::u16string result(text);
  // The copy is converted in place: source and destination are the same buffer.
  btk_wcslwr(result.c_str(), result.data());
  return result;
}

bool pfaBeginsInAnyCase(std::u16string_view text, std::u16string_view beginning) {
  const auto isSame = [](char16_t a, char16_t b) {
    return a == b || btk_towlower(a) == btk_towlower(b);
  };
  return text.size() >= beginning.size() &&
         std::equal(beginning.begin(), beginning.end(), text.begin(), isSame);
}

std::u16string pfaEntryName(pfa* file) {
  pfaText name;
  return pfa_get_file_wname_masked(file, PFA_WHOLE_FILE, name) == 0 ? name : u"";
}

static int32_t takeLastName(const pfa* named, pfa* file) {
  for (const int32_t part : {PFA_PART_EXT, PFA_PART_ITER, PFA_PART_NAME}) {
    if (const int32_t status = pfaPutPart(file, part, pfaPartView(named, part))) return status;
  }
  file->objectType = named->objectType;
  file->version = named->version;
  constexpr uint32_t kOfName = PFA_LISTED | PFA_INSTANCE;
  // Only the two flags that belong to the name are replaced. The others, such as PFA_OPEN,
  // describe the state of `file` and must survive.
  file->flags = (file->flags & ~kOfName) | (named->flags & kOfName);
  return PFA_E_NO_ERROR;
}

int32_t pfaTakeName(const pfa* named, pfa* file) {
  for (int32_t part = 0; part < PFA_PARTS; part++) {  // so that there is room for the new parts
    if (const int32_t status = pfaPutPart(file, part, u"")) return status;
  }
  const int32_t status = pfa_copy_loc_parts(named, file);
  return status != 0 ? status : takeLastName(named, file);
}

int32_t pfaSameEntryIn(pfa* dir, pfa* entry, pfa* target) {
  if (const int32_t status = pfa_copy_record(dir, target)) return status;
  // A folder's name is part of its path, so it is resolved relative to `dir` instead of being
  // copied as name, extension and version.
  if (pfa_is_dir(entry)) return pfa_resolve_rel_text(dir, target, pfaEntryName(entry).c_str());
  return takeLastName(entry, target);
}

void pfaNameVersion(pfa* file, int32_t version) {
  file->version = static_cast<int16_t>(version);
  if (pfa_has_flag(file, PFA_LISTED) && !pfa_access(file, 0)) file->flags &= ~PFA_LISTED;
}
