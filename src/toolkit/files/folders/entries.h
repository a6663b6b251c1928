// Inside the library: helpers for whoever works on what is in a folder.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "toolkit/files/pfa.h"

// ---- Names

std::u16string pfaFolded(std::u16string_view text);  // to lower case
bool pfaBeginsInAnyCase(std::u16string_view text, std::u16string_view beginning);

// What the folder that holds the record calls it, also when it is a folder itself. "" for a root.
std::u16string pfaEntryName(pfa* file);

// Makes `target` the entry of `dir` that is called as `entry`, spelt the same way and of the same kind.
[[nodiscard]] int32_t pfaSameEntryIn(pfa* dir, pfa* entry, pfa* target);

// The record means the same file or folder as the other one, and stays what it is else: also open.
[[nodiscard]] int32_t pfaTakeName(const pfa* named, pfa* file);

// The record becomes this version of its file, which is there, in whatever case.
void pfaNameVersion(pfa* file, int32_t version);

// ---- Entries

// With any answer but 0 some may be missing: PFA_E_INVALID_NAME and PFA_E_NO_SPACE when no record holds their names.
[[nodiscard]] int32_t pfaReadEntries(pfa* dir, std::vector<pfaOwner>* entries);
