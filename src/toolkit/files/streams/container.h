// Encrypted files that programs read and write as plain text or data.
//
//   0  1D 9F A5 A6
//   4  the contents, encrypted by pfa_and_copy
//
// A program switches encryption on with a key, and a function that decides which new files are
// encrypted, also those that are copied or moved to their place. Encrypted files from earlier
// sessions have to be listed by name. All other files, and records with PFA_RAW, are read and
// written without conversion.
//
// While an encrypted file is open, its plain contents are in a temporary file without a name.
// Closing encrypts them into the real file, which is left unchanged if that fails.
#pragma once

#include <cstdint>

struct pfa;

// A function of the program that decides which files are encrypted: returns non-zero if the new
// file has to be.
using pfacChoice = int32_t(pfa* file, const char* name);

// Switches encryption on. `choice` decides which new files are encrypted. Only the first 32 bytes
// of the key are used. Call it once, before other threads open files.
void pfac_init(pfacChoice* choice, const uint8_t* key, int32_t keyLength);

// Sets the list of encrypted files, by full name. The growing array `names` (memory/array.h) is
// freed by the toolkit, so the caller must not use it any more.
void pfac_filelist_set(char** names);
// Gets the full names of all encrypted files, without symbolic links in them. `names` becomes a new
// array, but its texts belong to the list.
void pfac_filelist_get(const char*** names);

bool pfac_is_on();
bool pfac_has_magic(const char bytes[4]);

// Only for use within the toolkit: called when a file is opened with `mode`. If the file is
// encrypted, `substitute` becomes another open file with its plain contents, which is read and
// written instead; otherwise it becomes null. Returns a pfaStatus; if it isn't 0, the file can't be
// opened.
int32_t pfac_open(pfa* file, const char* mode, pfa** substitute);

// Only for use within the toolkit: returns whether `from` is a plain file, but its copy `to` has to
// be encrypted. The files must then be copied as pfa_fopen opens them, not as they are on disk.
bool pfac_enciphers_copy(pfa* from, pfa* to);

// Only for use within the toolkit: have to be called after a file or folder was renamed, or removed
// after it was copied, because the toolkit has a list of the names of all encrypted files.
void pfac_renamed(pfa* from, pfa* to);
void pfac_removed(pfa* from);

// Only for use within the toolkit: while an encrypted file is open, its plain contents are in the
// temporary file `substitute`, which pfac_open has returned. Encrypts them and writes them to the
// real file. Does nothing for other files. Returns a pfaStatus.
int32_t pfac_store(pfa* substitute);
