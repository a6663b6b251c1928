#include "toolkit/files/services/versions_by_name.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>

#include "platform/plat/text.h"
#include "toolkit/files/dir_cache.h"
#include "toolkit/files/folders/version_search.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/path_text.h"
#include "toolkit/files/names/path_text_files.h"
#include "toolkit/files/names/registry_calls.h"
#include "toolkit/files/names/versioned_name_models.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/services/as_written.h"
#include "toolkit/files/stream.h"
#include "toolkit/files/versions.h"
#include "toolkit/memory/array.h"
#include "toolkit/report/console.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/table.h"
#include "toolkit/text/wide.h"
#include "toolkit/unicode/classes.h"

namespace {

using View = std::u16string_view;

constexpr int32_t kHighest = INT16_MAX;  // a larger number belongs to the name

void trace(const char* routine, const char16_t* name) {
  if (pfaIsTraced()) msg_printf("%s(%ws)\n", routine, name);
}

std::string numbered(const std::string& name, int32_t version) {
  return name + "." + std::to_string(version);
}

bool isThere(const std::string& name) { return btk_access(name.c_str(), 0) == 0; }

// Gets the newest version of a file. Returns PFA_E_NOT_FOUND when there is no version; other
// failures mean that the folder couldn't be read.
int32_t newestVersion(const char16_t* name, int32_t* version) {
  const pfaOwner file = pfaAsWritten(name);
  return file ? pfa_get_file_version(file.get(), PFA_NEWEST, version) : int32_t{PFA_E_INVALID_NAME};
}

int32_t asNumber(int32_t version) { return version == 0 && unversioned_as_one() ? 1 : version; }

bool isThereAsSpelt(const std::string& name) {
  return btk_disk().isThere(btk_disk().newPath(name));
}

// Returns a path with its last name in lower case, or "" when it is too long.
std::string inLowerCase(const char16_t* name) {
  pfaText lower;
  if (View(name).size() >= kPfaRoom || !lower_last_component_w(name, lower)) return "";
  return plat::ToUtf8(lower);
}

// Returns the name under which a file is written: as it is spelt if such a file exists, else with
// the last name in lower case. Whoever reads under the same name then finds this file, not an older
// one. Returns "" when the name is too long.
std::string nameToWrite(const std::u16string& name) {
  const std::string lower = inLowerCase(name.c_str()), spelt = plat::ToUtf8(name);
  return !lower.empty() && isThereAsSpelt(spelt) ? spelt : lower;
}

// Returns the name of which the next version is written: as it is spelt if it has versions already,
// else with the last name in lower case, which names of models always have. Returns "" when the
// name is too long.
std::string nameToContinue(const char16_t* name) {
  const std::string lower = inLowerCase(name), spelt = plat::ToUtf8(name);
  if (lower.empty() || lower == spelt) return lower;
  const pfaOwner file = pfaAsWritten(name);
  pfaScratch dir;
  pfaText own;
  if (!file || pfa_names_fold_case(file.get()) || pfa_get_parent(file.get(), &dir) != 0 ||
      pfa_get_file_wname_masked(file.get(), PFA_NAME_EXT, own) != 0) {
    return lower;
  }
  bool hasVersions = false;
  const int32_t status = pfaFindVersions(
      &dir, own, [&](int32_t /*version*/, bool isExact) { hasVersions |= isExact; });
  return status == 0 && hasVersions ? spelt : lower;
}

// Gets the name of an existing file for reading. Returns false if there is none.
bool findToRead(const char16_t* name, std::string* path) {
  *path = nameToWrite(name);
  if (isThereAsSpelt(*path)) return true;
  pfaText found;
  const bool isFound = find_existing_file_name(name, found);
  if (isFound) *path = plat::ToUtf8(found);
  return isFound;
}

FILE* openToWrite(const std::string& name, const char* mode) {
  FILE* const file = name.empty() ? nullptr : btk_fopen(name.c_str(), mode);
  if (file) dir_cache_invalidate_path(name.c_str());
  return file;
}

// Creates the next version of a file and opens it. It has to be a new file: if another process has
// created that version since the folder was read, the version after it is tried.
FILE* openNext(const char16_t* name, const std::string& mode) {
  const std::string path = nameToContinue(name);
  for (int32_t version = 1; !path.empty(); version++) {
    int32_t newest = 0;
    const int32_t status = newestVersion(plat::ToUtf16(path).c_str(), &newest);
    if (status != 0 && status != PFA_E_NOT_FOUND) return nullptr;
    if (status == 0) version = std::max(version, asNumber(newest) + 1);
    if (version > kHighest) return nullptr;
    const std::string next = numbered(path, version);
    FILE* const file = openToWrite(next, (mode + "x").c_str());
    if (file || !isThere(next)) return file;
  }
  return nullptr;
}

FILE* openToAppend(const char16_t* name, const char* mode) {
  int32_t newest = 0;
  const std::string path = nameToContinue(name);
  const int32_t status = newestVersion(plat::ToUtf16(path).c_str(), &newest);
  if (status != 0 && status != PFA_E_NOT_FOUND) return nullptr;
  const bool isUnversioned = status == 0 && newest == 0;
  if (path.empty() || isUnversioned) return openToWrite(path, mode);
  return openToWrite(numbered(path, std::max(newest, 1)), mode);
}

// Opens a file for reading, or returns null. What was saved under this name comes first, then files
// whose names differ in case. `opened` becomes the name of the file that was opened.
FILE* openInAnyCase(const std::string& name, const char* mode, std::string* opened) {
  for (const std::string& path : {nameToWrite(plat::ToUtf16(name)), name}) {
    *opened = path;
    if (FILE* const file = btk_fopen(path.c_str(), mode)) return file;
  }
  return nullptr;
}

// Opens a file for reading, or returns null. If "a.prt.1" doesn't exist, tries "a.prt".
FILE* openToRead(const std::string& name, const char* mode, std::string* opened) {
  if (FILE* const file = openInAnyCase(name, mode, opened)) return file;
  std::string unnumbered(name.size() + 1, '\0');
  const bool isFirst = split_version_number(name.c_str(), unnumbered.data()) == 1;
  return isFirst ? openInAnyCase(unnumbered.c_str(), mode, opened) : nullptr;
}

}  // namespace

// ---- Which versions there are

bool name_has_version(const char16_t* name) {
  pfaText version;
  return parse_filename_xbuffer(name, nullptr, nullptr, nullptr, version) == 0 && version[0];
}

int32_t zem_get_all_versions(const char16_t* name, uint16_t** versions, int32_t, int32_t) {
  trace("zem_get_all_versions", name);
  *versions = nullptr;
  const pfaOwner file = pfaAsWritten(name);
  int32_t* found = nullptr;
  const int32_t count = pfa_get_versions(file.get(), &found);
  std::ranges::sort(xar_elements(found));
  for (const int32_t version : xar_elements(found)) {
    xar_append(versions, static_cast<uint16_t>(std::max(version, 1)));
  }
  xar_free(&found);
  return count;
}

int32_t zem_get_highest_version_low(const char16_t* name, pfa* dir, int32_t,
                                    bool takesUnversioned) {
  trace("zem_get_highest_version_low", name);
  const pfaOwner file = dir ? nullptr : pfaAsWritten(name);
  int32_t version = 0;
  const int32_t status = dir ? pfa_get_file_vers_in_dir(dir, name, PFA_NEWEST, &version)
                             : pfa_get_file_version(file.get(), PFA_NEWEST, &version);
  if (status != 0 || !pfa_loc_numeric_versions(dir ? dir : file.get())) return 0;
  return takesUnversioned ? asNumber(version) : version;
}

int32_t zem_get_highest_version(const char16_t* name) {
  return zem_get_highest_version_low(name, nullptr, OBJ_TYPE_NO_SUCH_EXT, true);
}
int32_t zem_highest_version_a(const char* name) {
  return zem_get_highest_version(plat::ToUtf16(name).c_str());
}

// ---- Opening

FILE* zem_spg_fopen(const char16_t* name, int32_t version, const char* mode) {
  constexpr size_t kLongest = 263, kLongestFile = 119;
  if (!name || !mode || version > kHighest) return nullptr;
  if (version >= 0 && name_has_version(name)) {
    dbg_err_info(__func__, "wrong in_version, file not open\n");
    return nullptr;
  }
  const View text = name;
  const size_t fileStart = text.find_last_of(u"\\/") + 1;
  if (text.size() > kLongest || text.size() - fileStart > kLongestFile) return nullptr;

  const bool reads = *mode == 'r';
  if (version == BTK_VERSION_BY_MODE && !reads) {
    return *mode == 'w' ? openNext(name, mode) : openToAppend(name, mode);
  }
  if (version == BTK_VERSION_BY_MODE && (version = zem_get_highest_version(name)) < 1) {
    return nullptr;
  }
  std::string path = plat::ToUtf8(text);
  if (version >= 0) path = numbered(path, version);
  std::string opened;
  return reads ? openToRead(path, mode, &opened)
               : openToWrite(nameToWrite(plat::ToUtf16(path)), mode);
}

FILE* zem_spg_fopen_a(const char* name, int32_t version, const char* mode) {
  return zem_spg_fopen(name ? plat::ToUtf16(name).c_str() : nullptr, version, mode);
}

FILE* zem_spg_try_rol_fopen(const char16_t* name, char16_t* opened, int32_t* version) {
  if (name_has_version(name)) {
    dbg_err_info(__func__, "file has version, file not open\n");
    return nullptr;
  }
  const int32_t newest = zem_get_highest_version(name);
  if (newest < 1) return nullptr;
  if (version) *version = newest;
  std::string found;
  FILE* const file = openToRead(numbered(plat::ToUtf8(name), newest), "r", &found);
  const std::u16string path = plat::ToUtf16(found);
  if (file && path.size() < kPfaRoom) {
    wstrcpy(opened, path.c_str());
    return file;
  }
  if (file) btk_fclose(file);
  return nullptr;
}

FILE* versioned_fopen_w(const char16_t* name, const char* mode) {
  if (!name || !mode) return nullptr;
  if (*mode != 'r') return openToWrite(nameToWrite(name), mode);
  std::string path;
  if (!findToRead(name, &path)) return nullptr;
  return strchr(mode, '+') ? openToWrite(path, mode) : btk_fopen(path.c_str(), mode);
}

pfa* pfa_fopen_versioned_name(const char16_t* name, const char* mode) {
  if (!name || !mode) return nullptr;
  std::string path;
  if (*mode != 'r') {
    path = nameToWrite(name);
  } else if (!findToRead(name, &path)) {
    return nullptr;
  }
  pfaOwner file = path.empty() ? nullptr : pfaAsWritten(plat::ToUtf16(path).c_str());
  if (!file) return nullptr;
  if (file->version == 0) file->flags |= PFA_LISTED;
  return pfa_fopen_a(file.get(), PFA_AS_NAMED, mode) == 0 ? file.release() : nullptr;
}

int32_t zem_versioned_open(const char16_t* name, int32_t flags, int32_t permission) {
  if (!name) return -1;
  const int32_t binary = flags | win::OPEN_BINARY;
  std::string path;
  if (flags == win::OPEN_READ) {
    return findToRead(name, &path) ? btk_open(path.c_str(), binary, permission) : -1;
  }
  path = nameToWrite(name);
  const int32_t file = path.empty() ? -1 : btk_open(path.c_str(), binary, permission);
  if (file >= 0) dir_cache_invalidate_path(path.c_str());
  return file;
}

// ---- Upper and lower case

bool find_file_case_variant(pfa* file) {
  if (pfa_exists_or_unversioned(file)) return true;
  pfaText name, ext;
  if (!pfa_is_valid(file) || pfa_get_part(file, PFA_PART_NAME, name, kPfaRoom) != 0 ||
      pfa_get_part(file, PFA_PART_EXT, ext, kPfaRoom) != 0) {
    return false;
  }
  // On the local disk, the search above has also tried upper and lower case, but only for ASCII
  // letters. So only names with other letters can still be found there.
  const auto isAscii = [](View text) {
    return std::ranges::all_of(text, [](char16_t unit) { return unit < 0x80; });
  };
  if (!pfa_loc_case_sensitive(file) && isAscii(name) && isAscii(ext)) return false;
  const uint32_t flags = file->flags;
  const auto rename = [file](const pfaText& newName, const pfaText& newExt) {
    return pfa_put_part(file, PFA_PART_NAME, newName) == 0 &&
           pfa_put_part(file, PFA_PART_EXT, newExt) == 0;
  };
  pfaText lowerName, lowerExt, upperName, upperExt;
  btk_wcslwr(name, lowerName);
  btk_wcslwr(ext, lowerExt);
  btk_wcsupr(name, upperName);
  btk_wcsupr(ext, upperExt);
  const pfaText* const variants[][2] = {{&name, &ext},
                                        {&lowerName, &lowerExt},
                                        {&upperName, &upperExt},
                                        {&lowerName, &upperExt},
                                        {&upperName, &lowerExt}};
  for (const auto& [newName, newExt] : variants) {
    if (!rename(*newName, *newExt)) continue;
    file->flags |= PFA_LISTED;  // otherwise a model's name would be looked up in lower case
    if (pfa_exists_or_unversioned(file)) return true;
  }
  if (rename(name, ext)) file->flags = flags;
  return false;
}

bool find_existing_file_name(const char16_t* name, char16_t* found) {
  const pfaOwner file = pfaExistingFile(name);
  if (!file || !found) return false;
  const bool isThere = find_file_case_variant(file.get());
  pfaText whole;
  if (pfa_get_full_wname_fold(file.get(), whole, false) != 0) return false;
  std::char_traits<char16_t>::copy(found, whole, View(whole).size() + 1);
  return isThere;
}
