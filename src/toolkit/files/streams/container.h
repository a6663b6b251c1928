// Encrypted files that programs read and write as plain text or data.
//
//   0  1D 9F A5 A6
//   4  the contents, encrypted by pfa_and_copy
//
// A program switches encryption on with a key, and a function that decides which new files are
// encrypted. Encrypted files from earlier sessions have to be listed by name. All other files, and
// records with PFA_RAW, are read and written without conversion.
//
// While an encrypted file is open, its plain contents are in a temporary file without a name.
// Closing encrypts them into the real file, which is left unchanged if that fails.
#pragma once

#include <cstdint>

struct pfa;

// Returns non-zero if the new file has to be encrypted.
using pfacChoice = int32_t(pfa* file, const char* name);

// Switches encryption on. Only the first 32 bytes of the key are used. Call it once, before other
// threads open files.
void pfac_init(pfacChoice* choice, const uint8_t* key, int32_t keyLength);

// Sets the list of encrypted files, by full name. The array (memory/array.h) is handed over.
void pfac_filelist_set(char** names);
void pfac_filelist_get(const char*** names);  // gets a new array; its texts belong to the list

bool pfac_is_on();
bool pfac_has_magic(const char bytes[4]);

// Inside the library: called when a file is opened with `mode`. If the file is encrypted,
// `substitute` becomes an open file with its plain contents, else null. Any status other than 0
// means that the file can't be opened.
int32_t pfac_open(pfa* file, const char* mode, pfa** substitute);

// Inside the library: has to be called after a file or folder was renamed, because encrypted files
// are listed by name.
void pfac_renamed(pfa* from, pfa* to);

// Inside the library: encrypts the contents of a substitute into its real file. Does nothing for
// other files.
int32_t pfac_store(pfa* substitute);
