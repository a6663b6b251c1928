// Inside the library: helpers for code that works on the entries of a folder.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "toolkit/files/pfa.h"

// ---- Names

std::u16string pfaFolded(std::u16string_view text);  // to lower case
bool pfaBeginsInAnyCase(std::u16string_view text, std::u16string_view beginning);

// The name of a file or folder within the folder that contains it. "" for a root folder.
std::u16string pfaEntryName(pfa* file);

// Makes `target` name a file in the folder `dir` that has the same name, in the same case, and the
// same type as `entry`. Returns a pfaStatus.
[[nodiscard]] int32_t pfaSameEntryIn(pfa* dir, pfa* entry, pfa* target);

// Gives the file record `file` the name and folder of `named`. Everything else in `file` is
// unchanged, so it may be an open file. Returns a pfaStatus.
[[nodiscard]] int32_t pfaTakeName(const pfa* named, pfa* file);

// Stores the version of an existing file in the file record. A record with the flag PFA_LISTED only
// finds a file with exactly its name. If the name on disk differs from the record's in case, this
// flag is cleared, so that the record still finds the file.
void pfaNameVersion(pfa* file, int32_t version);

// ---- Entries

// Reads all entries of a folder. PFA_E_INVALID_NAME or PFA_E_NO_SPACE means that entries are
// missing because no file record can hold their names; other statuses may leave out entries as
// well.
[[nodiscard]] int32_t pfaReadEntries(pfa* dir, std::vector<pfaOwner>* entries);
