/*
 * Works out which version of a file is meant and keeps it in the file's record, as a number in
 * `version` or as a text in the PFA_PART_ITER part. A request for the newest or next version goes
 * through findVersion, which asks the file's location first and falls back to chooseVersion, which
 * searches the names in the folder. pfa_get_file_version just reports the answer, while
 * pfa_get_file_vers and the functions built on it write it into the record. Comparison functions
 * for ordering records, with and without their versions, are here too.
 */
#include "toolkit/files/versions.h"

#include <algorithm>
#include <compare>
#include <string>
#include <tuple>
#include <utility>

#include "platform/plat/text.h"
#include "toolkit/containers/attached_data.h"
#include "toolkit/files/folders/entries.h"
#include "toolkit/files/folders/version_search.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/names/registry_calls.h"
#include "toolkit/files/names/type_queries.h"
#include "toolkit/files/operations.h"
#include "toolkit/memory/array.h"
#include "toolkit/report/errors.h"
#include "toolkit/services/file_types.h"

namespace {

constexpr int32_t kNumbers = 2;  // bits in the result of PfaLocGetVersioning
constexpr int32_t kTexts = 4;

// While this is nonzero, chooseVersion treats PFA_NEXT_IF_VERSIONED as PFA_NEXT, so a first file
// gets a number as well.
int32_t gUnversionedAsOne = 1;

}  // namespace

// Returns the previous setting, so that a caller can restore it afterwards.
int32_t set_unversioned_as_one(int32_t on) { return std::exchange(gUnversionedAsOne, on); }
int32_t unversioned_as_one() { return gUnversionedAsOne; }

// ---- What a record says

int32_t pfa_get_version(const pfa* file) { return pfa_is_valid(file) ? file->version : -1; }

// The record holds the version in 16 bits, so a number outside the range of int16_t would not
// survive the cast. chooseVersion keeps to this by refusing to go beyond INT16_MAX. PFA_LISTED is
// cleared even if the number stays the same; code that needs the flag has to set it again.
int32_t pfa_put_version(pfa* file, int32_t version) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  file->version = static_cast<int16_t>(version);
  file->flags &= ~PFA_LISTED;
  return PFA_E_NO_ERROR;
}

int32_t pfa_get_string_wversion(const pfa* file, pfaText& text) {
  if (!pfa_is_valid(file)) return PFA_E_INVALID_INPUT;
  if (!pfa_has_string_version(file)) return PFA_E_NOT_FOUND;
  return pfa_get_part(file, PFA_PART_ITER, text, kPfaRoom);
}

// A null `text` is stored as an empty one. The number is reset only after the text was stored, so
// a failure leaves the old number in place.
int32_t pfa_set_string_wversion(pfa* file, const char16_t* text) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  const int32_t status = pfa_put_part(file, PFA_PART_ITER, text ? text : u"");
  return status != 0 ? status : pfa_put_version(file, 0);
}

int32_t pfa_clear_string_version(pfa* file) {
  if (!pfa_is_valid(file)) return PFA_E_INVALID_INPUT;
  pfa_put_version(file, 0);
  return pfa_put_part_len(file, PFA_PART_ITER, u"", 0, false);
}

bool pfa_has_string_version(const pfa* file) { return pfa_has_part(file, PFA_PART_ITER); }

// Versions 0 and 1 count as the same, since a file without a number is the first version. Texts
// are compared only if both records have one; if either lacks it, the numbers have already
// decided. Locations that keep different kinds of versions never match.
bool pfa_same_version(pfa* a, pfa* b) {
  if (!pfa_is_valid(a) || !pfa_is_valid(b)) return false;
  const auto kindsOf = [](pfa* file) {
    const int32_t word = pfa_loc_get_versioning(file);
    // A location without the method counts as one that keeps numbers. The lowest bit plays no part
    // in the comparison.
    return word == PFA_NO_METHOD ? kNumbers : word & ~1;
  };
  if (kindsOf(a) != kindsOf(b)) return false;
  const auto isFirst = [](const pfa* file) { return file->version == 0 || file->version == 1; };
  if (a->version != b->version && !(isFirst(a) && isFirst(b))) return false;
  if (!pfa_has_string_version(a) || !pfa_has_string_version(b)) return true;
  return pfa_part_compare(a, b, PFA_PART_ITER) == 0;
}

// ---- What its location knows

bool pfa_loc_numeric_versions(pfa* file) {
  // An invalid record gives 0 and therefore false, while a location that doesn't implement the
  // method counts as having numbers.
  const int32_t word = pfa_is_valid(file) ? pfa_loc_get_versioning(file) : 0;
  return word == PFA_NO_METHOD || (word & kNumbers);
}

bool pfa_loc_string_versions(pfa* file) {
  const int32_t word = pfa_is_valid(file) ? pfa_loc_get_versioning(file) : 0;
  // PFA_NO_METHOD has to be excluded before the bit is tested, because it is a status and not a
  // set of bits.
  return word != PFA_NO_METHOD && (word & kTexts);
}

// Removes a version that the file's location can't keep and returns 1 if it removed one, else 0.
// The number is checked first, and clearing it ends the call, so the text is looked at only when
// the number is fine.
int32_t pfa_clean_up_version(pfa* file) {
  if (!pfa_is_valid(file)) return 0;
  const std::string name = plat::ToUtf8(file->text);
  if (file->version != 0 && !pfa_loc_numeric_versions(file)) {
    dbg_err_info(__func__, "clearing version %d %s", file->version, name.c_str());
    pfa_put_version(file, 0);
    return 1;
  }
  if (pfa_has_string_version(file) && !pfa_loc_string_versions(file)) {
    const std::string text = plat::ToUtf8(pfaPartView(file, PFA_PART_ITER));
    dbg_err_info(__func__, "clearing version %s %s", text.c_str(), name.c_str());
    return pfa_put_part_len(file, PFA_PART_ITER, u"", 0, false) == 0;
  }
  return 0;
}

// ---- What is there

int32_t pfa_get_versions(pfa* file, int32_t** versions) {
  pfaScratch dir;
  pfaText name;
  if (!pfa_is_valid(file) || !versions || pfa_get_parent(file, &dir) != 0 ||
      pfa_get_file_wname_masked(file, PFA_NAME_EXT, name) != 0) {
    return -1;
  }
  std::vector<int32_t> exact;
  std::vector<int32_t> others;
  const int32_t status = pfaFindVersions(&dir, name, [&](int32_t version, bool isExact) {
    (isExact ? exact : others).push_back(version);
  });
  if (status != 0) return -1;
  // Names that differ in case count only if the exact name has no version at all and the location
  // ignores case. The two groups are never mixed.
  if (exact.empty() && pfaloc_call_F(file, PfaCaseSensitiveLoc) == 0) exact.swap(others);
  *versions = nullptr;
  for (const int32_t version : exact) xar_append(versions, version);
  return static_cast<int32_t>(exact.size());
}

// Gives the file record `file` the name in the upper and lower case that the file on disk has. Only
// done for models of other programs, whose names keep the case that those programs gave them.
static void takeSpelling(pfa* file, const std::u16string& spelling) {
  if (!file || spelling.empty() || !is_foreign_model_type(file->objectType)) return;
  const pfaTail found = parse_name_ext_vers(spelling, false);
  pfaPutPart(file, PFA_PART_NAME, found.name);  // `found` has the same length, so there is room
  pfaPutPart(file, PFA_PART_EXT, found.ext);
}

// Finds the version of a file in the folder `dir` that `choice` means, such as the newest or the
// next one. If `target` isn't null, its name may be changed to the upper and lower case found on
// disk. Returns a pfaStatus.
static int32_t chooseVersion(pfa* dir, const char16_t* name, int32_t choice, int32_t* version,
                             pfa* target) {
  // The highest number that a record can store, see pfa_put_version.
  constexpr int32_t kHighest = INT16_MAX;
  if (!pfa_is_dir(dir) || !name || !version) return PFA_E_NO_ACCESS;
  int32_t newest;
  std::u16string spelling;
  // For a new file, folders count too, because their names are taken. For the newest file they
  // don't, since a folder can't be opened as one.
  if (pfaNewestVersion(dir, name, choice != PFA_NEWEST, &newest, &spelling) != 0) {
    return PFA_E_NO_ACCESS;
  }
  takeSpelling(target, spelling);
  if (choice == PFA_NEXT_IF_VERSIONED && unversioned_as_one()) choice = PFA_NEXT;

  *version = std::max(newest, 0);
  // `newest` is -1 if nothing was found and 0 if there is just a file without a number. `*version`
  // is 0 in both cases, so the status has to tell them apart.
  if (choice == PFA_NEWEST) return newest < 0 ? PFA_E_NOT_FOUND : PFA_E_NO_ERROR;
  if (newest >= kHighest) return PFA_E_NO_SPACE;
  // With 3 as the newest, the next is 4. Where the folder keeps numbers, an empty result gives 1,
  // and a lone "bolt.prt" gives 2, because it counts as version 1. PFA_NEXT_IF_VERSIONED leaves 0
  // in both of these cases, so the new file gets no number.
  if (newest > 0) {
    *version = newest + 1;
  } else if (choice != PFA_NEXT_IF_VERSIONED && pfa_loc_numeric_versions(dir)) {
    *version = newest < 0 ? 1 : 2;
  } else if (choice != PFA_NEXT_IF_VERSIONED) {
    dbg_err_info(__func__, "omitting next version for %s", plat::ToUtf8(name).c_str());
  }
  return PFA_E_NO_ERROR;
}

static int32_t pfa_get_file_vers_low(pfa* dir, const char16_t* name, int32_t choice,
                                     int32_t* version, pfa* target) {
  const int32_t status = chooseVersion(dir, name, choice, version, target);
  // Tells the system how to open files that end with this version number, so that a double click
  // opens them.
  if (status == 0) register_versioned_file_types(*version);
  return status;
}

int32_t pfa_get_file_vers_in_dir(pfa* dir, const char16_t* name, int32_t choice, int32_t* version) {
  return pfa_get_file_vers_low(dir, name, choice, version, nullptr);
}

// Finds the version of `file` that `choice` means. Asks the file's location (such as a server)
// first; if that can't tell, looks at the names in the folder. Returns a pfaStatus.
static int32_t findVersion(pfa* file, int32_t choice, int32_t* version, pfaText& text,
                           pfa* target) {
  *version = 0;
  text[0] = 0;
  // The location is asked for a plain next version; the difference between the two choices is made
  // in chooseVersion only.
  const int32_t asked = choice == PFA_NEXT_IF_VERSIONED ? int32_t{PFA_NEXT} : choice;
  if (pfaloc_call_FIIPP(file, PfaGetFileVersion, asked, int32_t{0}, version, text) == 0) {
    return *version < 0 ? PFA_E_NOT_FOUND : PFA_E_NO_ERROR;
  }
  pfaScratch dir;
  pfaText name;
  if (const int32_t status = pfa_get_parent(file, &dir)) return status;
  if (const int32_t status = pfa_get_file_wname_masked(file, PFA_NAME_EXT, name)) return status;
  // The location may have written to the text before it failed, and callers take a text that isn't
  // empty for a version.
  text[0] = 0;
  return pfa_get_file_vers_low(&dir, name, choice, version, target);
}

// Leaves the version in the record as it is. If the location answers with a text, that text is
// dropped; pfa_get_file_vers keeps it.
int32_t pfa_get_file_version(pfa* file, int32_t choice, int32_t* version) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  if (!version) return PFA_E_INVALID_INPUT;
  if (choice == PFA_AS_NAMED) {
    *version = file->version;
    return PFA_E_NO_ERROR;
  }
  if (choice != PFA_NEWEST && choice != PFA_NEXT && choice != PFA_NEXT_IF_VERSIONED) {
    return PFA_E_INVALID_INPUT;
  }
  if (pfa_has_string_version(file)) {  // the text is the version
    *version = 0;
    return pfa_access(file, 0) ? PFA_E_NO_ERROR : PFA_E_NOT_FOUND;
  }
  pfaText text;
  return findVersion(file, choice, version, text, nullptr);
}

// Stores the result in the record: first the text, if the location gave one, then the number. As
// `file` is also the target of the search, its name may take on the case found on disk. `version`
// may be null.
int32_t pfa_get_file_vers(pfa* file, int32_t choice, int32_t* version) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  int32_t number;
  pfaText text;
  if (const int32_t status = findVersion(file, choice, &number, text, file)) return status;
  if (text[0]) {
    const auto length = static_cast<int32_t>(std::u16string_view(text).size());
    const int32_t status = pfa_put_part_len(file, PFA_PART_ITER, text, length, false);
    if (status != 0) return status;
  }
  if (version) *version = number;
  return pfa_put_version(file, number);
}

int32_t pfa_get_latest_version(pfa* file, int32_t* version) {
  return pfa_get_file_vers(file, PFA_NEWEST, version);
}
int32_t pfa_set_next_version(pfa* file) { return pfa_get_file_vers(file, PFA_NEXT, nullptr); }
int32_t pfa_set_next_version_if_versioned(pfa* file) {
  return pfa_get_file_vers(file, PFA_NEXT_IF_VERSIONED, nullptr);
}

// Resolves a version below 0, which counts back from the newest. With versions 3, 5 and 8, -1
// gives index 3 - 1 - 1 = 1 and so version 5, and -3 gives index -1, which isn't found. A failed
// search has the count -1 and ends the same way, since the index is then negative.
static int32_t resolveRelative(pfa* file) {
  const uint32_t flags = file->flags;
  file->flags |= PFA_LISTED;  // as for reading, versions of the name as it is spelt come first
  int32_t* list = nullptr;
  const int32_t count = pfa_get_versions(file, &list);
  std::vector<int32_t> versions(list, list + std::max(count, 0));
  xar_free(&list);
  std::ranges::sort(versions);
  const int32_t wanted = count - 1 + file->version;
  // Restored before the version is stored, so that a failure leaves the record's flags as they
  // were.
  file->flags = flags;
  return wanted < 0 ? int32_t{PFA_E_NOT_FOUND} : pfa_put_version(file, versions[wanted]);
}

// Turns the version in the record into one that exists: 0 without a text means the newest, a
// negative number counts back from it, and others must be there as they stand.
int32_t pfa_resolve_version(pfa* file) {
  if (!pfa_is_valid(file)) return PFA_E_INVALID_INPUT;
  if (file->version == 0 && !pfa_has_string_version(file)) {
    return pfa_get_latest_version(file, nullptr);
  }
  if (file->version < 0) return resolveRelative(file);
  if (pfa_access(file, 0)) return PFA_E_NO_ERROR;
  // Version 1 may be on disk without a number, so "bolt.prt.1" is also tried as "bolt.prt". If
  // that is missing too, the record gets its 1 back.
  if (file->version > 1) return PFA_E_NOT_FOUND;
  pfa_put_version(file, 0);
  if (pfa_access(file, 0)) return PFA_E_NO_ERROR;
  pfa_put_version(file, 1);
  return PFA_E_NOT_FOUND;
}

// ---- Versions that are texts

int32_t pfa_query_string_version(pfa* file, int32_t choice, pfaText& text) {
  if (!pfa_is_valid(file)) return PFA_E_INVALID_INPUT;
  // A range check, which relies on the order of the constants.
  if (choice < PFA_AS_NAMED || choice > PFA_NEXT) return PFA_E_NOT_ALLOWED;
  int32_t number = 0;
  text[0] = 0;
  return pfaloc_call_FIIPP(file, PfaGetFileVersion, choice, int32_t{1}, &number, text);
}

// Adds the text of the newest version and leaves the record's number alone. The number from the
// location serves only to tell that there is no such file. Success doesn't prove that a text was
// added, since the location may give none.
int32_t pfa_set_version_if_missing(pfa* file) {
  if (!pfa_is_valid(file)) return PFA_E_INVALID_INPUT;
  if (!(pfa_loc_get_versioning(file) & kTexts)) return PFA_E_NOT_VALID;
  if (pfa_has_string_version(file)) return PFA_E_EXIST;
  int32_t number = 0;
  pfaText text = {};
  const int32_t status =
      pfaloc_call_FIIPP(file, PfaGetFileVersion, int32_t{PFA_NEWEST}, int32_t{0}, &number, text);
  if (status != 0) return status;
  if (number < 0) return PFA_E_NOT_FOUND;
  if (!text[0]) {
    dbg_err_info(__func__, "no string version");
    return PFA_E_NO_ERROR;
  }
  const auto length = static_cast<int32_t>(std::u16string_view(text).size());
  return pfa_put_part_len(file, PFA_PART_ITER, text, length, false);
}

// Returns true only if the text was missing before and is there now. The last check is needed
// because pfa_get_latest_version also succeeds when it finds just a number.
bool pfa_fill_string_version(pfa* file) {
  return pfa_loc_string_versions(file) && !pfa_has_string_version(file) &&
         pfa_get_latest_version(file, nullptr) == 0 && pfa_has_string_version(file);
}

// ---- Orders

static int32_t signOf(std::strong_ordering order) { return order < 0 ? -1 : order > 0 ? 1 : 0; }

// Sorts files before folders and ignores versions, so that all versions of a file compare as
// equal. A name that can't be read counts as empty.
int32_t pfautl_comp_names(pfa* a, pfa* b) {
  if (pfa_is_dir(a) != pfa_is_dir(b)) return pfa_is_dir(a) ? 1 : -1;
  const auto nameOf = [](pfa* file) {
    pfaText text;
    if (pfa_is_dir(file)) return pfaEntryName(file);
    const int32_t status = pfa_get_file_wname_masked(file, PFA_NAME_EXT, text);
    const std::u16string name = status == 0 ? text : u"";
    return pfa_names_fold_case(file) ? pfaFolded(name) : name;
  };
  return signOf(nameOf(a) <=> nameOf(b));
}

int32_t pfautl_comp_all_versions(pfa* a, pfa* b) {
  if (const int32_t order = pfautl_comp_names(a, b)) return order;
  const auto versionOf = [](const pfa* file) {  // comparing the length first puts 9 before 10
    const std::u16string_view text = pfaPartView(file, PFA_PART_ITER);
    // Without texts the first two members are equal, so the numbers decide. A record without a
    // text comes before one with a text.
    return std::tuple(text.size(), text, file->version);
  };
  const auto order = versionOf(a) <=> versionOf(b);
  if (order == 0) dbg_err_info(__func__, "duplicates in file list!");
  return signOf(order);
}

int32_t pfautl_comp_string_versions(pfa* a, pfa* b) { return pfautl_comp_all_versions(a, b); }

// A null record comes before any other. The result may be any difference, not just -1, 0 or 1, so
// callers should look at its sign only.
int32_t pfa_compare_names(pfa* a, pfa* b, bool tellsCase) {
  if (!a || !b) return signOf((a != nullptr) <=> (b != nullptr));
  if (a->location != b->location) return a->location - b->location;
  const bool isExact = tellsCase && pfaloc_call_F(a, PfaCaseSensitiveLoc) != 0;
  const std::u16string_view textOfA = a->text;
  const std::u16string_view textOfB = b->text;
  const int32_t order =
      signOf(isExact ? textOfA <=> textOfB : pfaFolded(textOfA) <=> pfaFolded(textOfB));
  if (order != 0 || !pfa_loc_numeric_versions(a)) return order;
  return a->version - b->version;
}
int32_t pfa_compare_names_case(pfa* a, pfa* b) { return pfa_compare_names(a, b, true); }
int32_t pfa_compare_names_nocase(pfa* a, pfa* b) { return pfa_compare_names(a, b, false); }

// Compares like pfautl_comp_names, but also merges: for two versions of one file, `kept` takes
// over the higher number and the attached data, and 0 reports them as equal. With 3 kept and 5 as
// the other, `kept` becomes 5; a later 4 changes nothing. The order stays valid during this,
// because names are compared without versions.
int32_t pfautl_comp_keep_latest(pfa* kept, pfa* other) {
  if (const int32_t order = pfautl_comp_names(kept, other)) return order;
  // Folders with equal names are never merged.
  if (pfa_is_dir(other)) return -1;
  if (other->version <= kept->version) return 0;
  pfa_drop_state(kept);
  kept->version = other->version;
  // A local copy of the pointer, so that the call can't replace the one in `other`.
  btkAttached* items = other->attached;
  cbdata_copy_all(&items, &kept->attached, kept);
  return 0;
}

int32_t pfa_find_in_version_list(pfa** /*sorted*/, pfa* /*key*/) { return 0; }
