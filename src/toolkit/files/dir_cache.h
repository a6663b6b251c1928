// Cache of folder listings.
//
// A cached listing is checked against the disk before it is used again, so changes by other
// programs are seen. Only listings that are kept by request (pfa_set_autocache,
// pfa_dir_cache_remember) are used unchecked: after a change they have to be dropped with the
// functions below.
#pragma once

#include <cstdint>

struct pfa;

// ---- After a change: drops the cached listing of the folder that holds the changed file

void dir_cache_invalidate_path(const char* path);
void dir_cache_invalidate_path_w(const char16_t* path);
// With `alsoItself`, also drops the listing of `file` itself, if that is a folder.
void dir_cache_invalidate_pfa(pfa* file, bool alsoItself);
// Drops the listing of `dir` itself; "" is the current folder.
void dir_cache_invalidate_name(const char16_t* dir);

// ---- Data that other modules keep with a cached listing. They go when the listing goes

// Returns the place for data of this type (containers/attached_data.h), or a null pointer when the
// folder has no cached listing.
void** dir_cache_attached_data(pfa* dir, int32_t type, bool creates);

bool dir_cache_set_value(pfa* dir, int32_t value);  // false: the folder has no cached listing
int32_t dir_cache_get_value(pfa* dir);              // -1: no value, or no cached listing

// ---- Settings

int32_t pfa_dir_cache_eligible(pfa* dir);

// While this is on, every listing is cached and used again without a check. Off at first. Returns
// the previous setting.
bool pfa_set_autocache(bool on);
bool pfa_autocache();
void pfa_dir_cache_remember(const char* dir);  // keeps the listing of this folder without checks
void pfa_dir_cache_remember_w(const char16_t* dir);

// Sets how many listings are kept (256 at first). Returns the previous number.
int32_t set_dir_cache_max(const char16_t* number);
int32_t get_dir_cache_max();

// Whether cache operations are printed: ___DIR_CACHE_DEBUG is set, but not to "false".
bool dir_cache_debug();
