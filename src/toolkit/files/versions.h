// Versions of a model, which are files that lie side by side: bolt.prt (which counts as version 0),
// bolt.prt.1, bolt.prt.2.
//
// Some locations label versions with texts instead: bolt.prt|B.2. The record's version number is
// then 0.
//
// Files whose name matches exactly are preferred. Only if there is none, files whose name differs
// in case are used.
//
// The next version number is only a guess, because another process may save at the same time.
// Create the file exclusively, and ask again if it exists; opening with PFA_NEXT does that.
#pragma once

#include "toolkit/files/pfa.h"

// ---- The version in a record

int32_t pfa_get_version(const pfa* file);  // -1 for an invalid record
int32_t pfa_get_string_wversion(const pfa* file, pfaText& text);
int32_t pfa_set_string_wversion(pfa* file, const char16_t* text);  // null or "" removes the text
int32_t pfa_clear_string_version(pfa* file);  // removes the number and the text
bool pfa_has_string_version(const pfa* file);
bool pfa_same_version(pfa* a, pfa* b);

// ---- Which kinds of versions the record's location supports

bool pfa_loc_numeric_versions(pfa* file);
bool pfa_loc_string_versions(pfa* file);
// Some places where files are kept have versions that are numbers, others, such as some servers,
// have versions that are texts. Removes the version from the file record if the place of this file
// doesn't support that kind of version. Returns 1 if a version was removed, otherwise 0.
int32_t pfa_clean_up_version(pfa* file);

// ---- Which versions exist

// Lists the version numbers of a file that exist, in no particular order. Returns how many there
// are, or -1 when the folder can't be read. `versions` becomes a new array that the caller frees
// with xar_free.
int32_t pfa_get_versions(pfa* file, int32_t** versions);

// Finds the version that `choice` means (PFA_NEWEST, PFA_NEXT or PFA_NEXT_IF_VERSIONED) and stores
// it in the file record, and in `version` unless that is null. Returns a pfaStatus.
int32_t pfa_get_file_vers(pfa* file, int32_t choice, int32_t* version);
int32_t pfa_get_latest_version(pfa* file, int32_t* version);
int32_t pfa_set_next_version(pfa* file);
int32_t pfa_set_next_version_if_versioned(pfa* file);

// Finds a version of a file in the folder `dir`; `choice` says which one, such as the newest
// (pfaVersionChoice). `name` is its name without the version, such as "bolt.prt". Returns a
// pfaStatus.
int32_t pfa_get_file_vers_in_dir(pfa* dir, const char16_t* name, int32_t choice, int32_t* version);

// Replaces a relative version in the file record by the number of an existing version: 0 means the
// newest, -1 the one before it, -2 the one before that. Version 1 becomes 0 when only the file
// without a version number exists. Returns PFA_E_NOT_FOUND if there is no such version.
int32_t pfa_resolve_version(pfa* file);

// Says whether a file without a version number, such as bolt.prt, counts as version 1. It does at
// first; 0 changes that. If it does, the choice PFA_NEXT_IF_VERSIONED means the same as PFA_NEXT.
// Returns the previous value.
int32_t set_unversioned_as_one(int32_t on);
int32_t unversioned_as_one();

// For callers that read a folder themselves: compares each entry with a versioned name, without
// creating records.
//
//   pfaVersionMatch bolt = {8, u"bolt.prt", addVersion, &versions};
//   pfaloc_call_FLPPPI(dir, PfaDirReadNext, &scratch, pfa_version_matcher, &bolt, flags);
struct pfaVersionMatch {
  int32_t length;
  const char16_t* name;
  // Called for every entry of the folder. `exact` is the entry's version if its name matches
  // exactly, `anyCase` if it differs only in case; otherwise they are -1. `spelling` is the entry's
  // name if it differs in case and has no version, else null.
  void (*found)(int32_t exact, int32_t anyCase, const char16_t* spelling, void* argument);
  void* argument;
};
int32_t pfa_version_matcher(pfa* dir, const char16_t* entry, int32_t isDir, void* match,
                            pfa* record);  // returns 1

// ---- Versions that are texts

int32_t pfa_set_version_if_missing(pfa* file);
// Gets a version as a text, for files whose versions are texts, such as B.2. `choice` says which
// version, such as the newest one or that in the file record (pfaVersionChoice). Returns a
// pfaStatus.
int32_t pfa_query_string_version(pfa* file, int32_t choice, pfaText& text);
bool pfa_fill_string_version(pfa* file);

// ---- Comparisons for sorting: negative, 0 or positive

int32_t pfautl_comp_names(pfa* a, pfa* b);  // files before folders; ignores versions
int32_t pfautl_comp_all_versions(pfa* a, pfa* b);
// Compares two files by their names, then by their versions, which may be numbers or texts. The
// result is negative if `a` comes first, positive if `b` does, and 0 if they are equal.
// pfautl_comp_all_versions does the same.
int32_t pfautl_comp_string_versions(pfa* a, pfa* b);
// Compares two files by the types of their locations, then by their names, then by their version
// numbers. Upper and lower case only matter with `tellsCase`, and if the location distinguishes
// them. The result is negative if `a` comes first, positive if `b` does, and 0 if they are equal.
// Null comes first.
int32_t pfa_compare_names(pfa* a, pfa* b, bool tellsCase);
int32_t pfa_compare_names_case(pfa* a, pfa* b);
int32_t pfa_compare_names_nocase(pfa* a, pfa* b);

// Compares two names without their versions, for trees that keep only the newest version of each
// file. The result is negative if `kept` comes first, positive if `other` does, and 0 if both name
// the same file. In that case, if `other` is newer, `kept` takes over its version and attached
// data. Don't use it for sorting, because it changes a file record.
int32_t pfautl_comp_keep_latest(pfa* kept, pfa* other);

int32_t pfa_find_in_version_list(pfa** sorted, pfa* key);  // always returns 0
