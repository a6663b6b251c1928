// Files that lie enciphered on the disk while everybody reads and writes plain bytes.
//
//   0  1D 9F A5 A6
//   4  the contents, enciphered by pfa_and_copy
//
// A program switches it on with a key and a function that chooses among new files. Files of earlier sessions have to be
// listed. The others, and records with PFA_RAW, are read and written as they are.
//
// An open file has its plain bytes in a temporary one that no name leads to. Closing it enciphers them into the file,
// which stays as it was when that fails.
#pragma once

#include <cstdint>

struct pfa;

using pfacChoice = int32_t(pfa* file,
                           const char* name);  // not 0: this new file shall be enciphered

// At most 32 bytes of key count. Once, before other threads open files.
void pfac_init(pfacChoice* choice, const uint8_t* key, int32_t keyLength);

// Full names, in an array of memory/array.h that is handed over.
void pfac_filelist_set(char** names);
void pfac_filelist_get(const char*** names);  // a new array of the list's own texts

bool pfac_is_on();
bool pfac_has_magic(const char bytes[4]);

// Inside the library: the plain bytes of an enciphered file, open, for whoever opens it with `mode`. It stays null for
// other files. A status other than 0: the file can't be opened.
int32_t pfac_open(pfa* file, const char* mode, pfa** substitute);

// Inside the library: whoever gives a file or a folder another name says so, since files are listed by their names.
void pfac_renamed(pfa* from, pfa* to);

// Inside the library: enciphers what was written to a substitute into its file, if it belongs to one.
int32_t pfac_store(pfa* substitute);
