// Folder listings that are kept for the next reader.
//
// The location says whether a listing may be kept, and asks the disk before it is read again: what others change is
// seen. Only a listing that is kept all the same, since somebody asked for that, has to be dropped by hand.
#pragma once

#include <cstdint>

struct pfa;

// ---- After a change: the listing of the folder that holds it is read again

void dir_cache_invalidate_path(const char* path);
void dir_cache_invalidate_path_w(const char16_t* path);
void dir_cache_invalidate_pfa(pfa* file, bool alsoItself);  // itself: when it is a folder
void dir_cache_invalidate_name(const char16_t* dir);        // of this folder; "" is the current one

// ---- What others keep with a listing, as long as it stays

// As in attached_data.h. Null when the folder has no listing here.
void** dir_cache_attached_data(pfa* dir, int32_t type, bool creates);

bool dir_cache_set_value(pfa* dir, int32_t value);  // false: no listing
int32_t dir_cache_get_value(pfa* dir);              // -1 without one

// ---- Settings

int32_t pfa_dir_cache_eligible(pfa* dir);

// Every listing is kept, and nobody asks whether it still holds. The answer is the value before. Off at first.
bool pfa_set_autocache(bool on);
bool pfa_autocache();
void pfa_dir_cache_remember(const char* dir);  // the same for one folder
void pfa_dir_cache_remember_w(const char16_t* dir);

int32_t set_dir_cache_max(const char16_t* number);  // the value before, at first 256
int32_t get_dir_cache_max();

bool dir_cache_debug();  // ___DIR_CACHE_DEBUG is set, and not to "false": what happens here is printed
