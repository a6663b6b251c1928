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

// Makes `target` an entry of the folder `dir`, with the name, case and type of `entry`.
[[nodiscard]] int32_t pfaSameEntryIn(pfa* dir, pfa* entry, pfa* target);

// Gives `file` the name and location of `named`. The rest of the record is unchanged, so it may be
// open.
[[nodiscard]] int32_t pfaTakeName(const pfa* named, pfa* file);

// Gives the record the version of an existing file. If the file's name differs in case from the
// record's, the record gives up its exact case (PFA_LISTED).
void pfaNameVersion(pfa* file, int32_t version);

// ---- Entries

// Reads all entries of a folder. PFA_E_INVALID_NAME or PFA_E_NO_SPACE means that entries are
// missing because no record can hold their names; other statuses may leave out entries as well.
[[nodiscard]] int32_t pfaReadEntries(pfa* dir, std::vector<pfaOwner>* entries);
