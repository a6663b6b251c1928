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
// Drops the cached listing of the folder that contains `file`. With `alsoItself`, and if `file` is
// a folder, also drops the listings of `file` itself and of all folders in it.
void dir_cache_invalidate_pfa(pfa* file, bool alsoItself);
// Drops the cached listing of the folder `dir`; "" means the current folder.
void dir_cache_invalidate_name(const char16_t* dir);

// ---- Data that other modules keep with a cached listing. They go when the listing goes

// Other code can keep data with the cached listing of a folder. Returns the address of the pointer
// to such data, or null when the folder has no cached listing. `type` is the number of the kind of
// data (containers/attached_data.h). With `creates`, a missing pointer is created.
void** dir_cache_attached_data(pfa* dir, int32_t type, bool creates);

bool dir_cache_set_value(pfa* dir, int32_t value);  // false: the folder has no cached listing
int32_t dir_cache_get_value(pfa* dir);              // -1: no value, or no cached listing

// ---- Settings

int32_t pfa_dir_cache_eligible(pfa* dir);

// Switches unchecked caching on or off, and returns the previous setting. While it is on, every
// folder listing is cached and used again without looking at the disk. It is off at first.
bool pfa_set_autocache(bool on);
bool pfa_autocache();
void pfa_dir_cache_remember(const char* dir);  // keeps the listing of this folder without checks
void pfa_dir_cache_remember_w(const char16_t* dir);

// Sets how many folder listings are kept at most (256 at first). `number` is written as a text.
// Returns the previous limit.
int32_t set_dir_cache_max(const char16_t* number);
int32_t get_dir_cache_max();

// Returns true if the environment variable ___DIR_CACHE_DEBUG is set, but not to "false". What the
// cache does is then printed.
bool dir_cache_debug();
