// Versions of a model that lie side by side: bolt.prt, which counts as version 0, bolt.prt.1, bolt.prt.2.
//
// A location may label them with texts instead: bolt.prt|B.2. Then the record's number is 0.
//
// Files of the very name come first. Only where there is none, those that differ in case are taken for it.
//
// What the next version will be is a guess. Whoever creates it does so exclusively, and asks again when somebody was
// faster (PFA_NEXT does that).
#pragma once

#include "toolkit/files/pfa.h"

// ---- What a record says

int32_t pfa_get_version(const pfa* file);  // -1 without a valid record
int32_t pfa_get_string_wversion(const pfa* file, pfaText& text);
int32_t pfa_set_string_wversion(pfa* file, const char16_t* text);  // null or "" takes it away
int32_t pfa_clear_string_version(pfa* file);                       // both kinds
bool pfa_has_string_version(const pfa* file);
bool pfa_same_version(pfa* a, pfa* b);

// ---- What its location knows

bool pfa_loc_numeric_versions(pfa* file);
bool pfa_loc_string_versions(pfa* file);
// Drops the kind of version that the location doesn't know: 1 when there was one.
int32_t pfa_clean_up_version(pfa* file);

// ---- What is there

// In no order. Their number, or -1 when the folder can't be read; `versions` is a new array, for xar_free.
int32_t pfa_get_versions(pfa* file, int32_t** versions);

// `choice` is one of PFA_NEWEST, PFA_NEXT and PFA_NEXT_IF_VERSIONED. The record gets the version, too; `version` may be
// null.
int32_t pfa_get_file_vers(pfa* file, int32_t choice, int32_t* version);
int32_t pfa_get_latest_version(pfa* file, int32_t* version);
int32_t pfa_set_next_version(pfa* file);
int32_t pfa_set_next_version_if_versioned(pfa* file);

// Of "bolt.prt" in a folder.
int32_t pfa_get_file_vers_in_dir(pfa* dir, const char16_t* name, int32_t choice, int32_t* version);

// -2 becomes the second before the newest, and 1 the file without a version when there is no other. PFA_E_NOT_FOUND:
// there is no such version.
int32_t pfa_resolve_version(pfa* file);

// While it isn't 0, PFA_NEXT_IF_VERSIONED is PFA_NEXT. 1 at first; the answer is the value before.
int32_t set_unversioned_as_one(int32_t on);
int32_t unversioned_as_one();

// For callers that read a folder themselves: each name in it is compared with the beginning of a versioned one. No
// record is made.
//
//   pfaVersionMatch bolt = {8, u"bolt.prt", addVersion, &versions};
//   pfaloc_call_FLPPPI(dir, PfaDirReadNext, &scratch, pfa_version_matcher, &bolt, flags);
struct pfaVersionMatch {
  int32_t length;
  const char16_t* name;
  // Called for every entry. One of the versions at most isn't -1: of a name that is spelt so, or that differs in case.
  // `spelling` is the entry without a version when it does, else null.
  void (*found)(int32_t exact, int32_t anyCase, const char16_t* spelling, void* argument);
  void* argument;
};
int32_t pfa_version_matcher(pfa* dir, const char16_t* entry, int32_t isDir, void* match,
                            pfa* record);  // 1

// ---- Versions that are texts

int32_t pfa_set_version_if_missing(pfa* file);
int32_t pfa_query_string_version(pfa* file, int32_t choice, pfaText& text);  // also PFA_AS_NAMED
bool pfa_fill_string_version(pfa* file);

// ---- Orders: below 0, 0 or above 0

int32_t pfautl_comp_names(pfa* a, pfa* b);  // files before folders, without regard to versions
int32_t pfautl_comp_all_versions(pfa* a, pfa* b);
int32_t pfautl_comp_string_versions(pfa* a, pfa* b);        // the same: texts are always in order
int32_t pfa_compare_names(pfa* a, pfa* b, bool tellsCase);  // by location first; null is before all
int32_t pfa_compare_names_case(pfa* a, pfa* b);
int32_t pfa_compare_names_nocase(pfa* a, pfa* b);

// Compares names alone as well, for trees that keep the newest version of each: when `other` is newer, `kept` takes its
// number and what is attached to it. Since that changes a record, it is no order for sorting.
int32_t pfautl_comp_keep_latest(pfa* kept, pfa* other);

int32_t pfa_find_in_version_list(pfa** sorted, pfa* key);  // 0, whatever is in it
