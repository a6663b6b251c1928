// Inside the library: the steps in which a text becomes a record (files/names.h).
#pragma once

#include <string_view>

#include "toolkit/files/names.h"

// ---- What follows the folder: name.ext.version, or name.ext|iteration

struct pfaTail {
  std::u16string_view name, ext, iteration;
  int16_t version = 0;
  int32_t objectType = OBJ_TYPE_PLAIN;
  bool isInstance = false;
};

// With `onlyLowerCase` names that would be folded are of no type.
pfaTail parse_name_ext_vers(std::u16string_view tail, bool onlyLowerCase);

// A number of -32768 to 32767 without leading zeros. 0 for anything else.
int16_t pfaVersionOfText(std::u16string_view text);

// "INSTANCE<GENERIC>" in its two parts. False, and the whole name as the generic one, for any other name.
bool pfaSplitFamily(std::u16string_view name, std::u16string_view* instance,
                    std::u16string_view* generic);

// A whole name without a record. With `mayBeFolder` the last name of "a/b/" is that of a folder.
struct pfaNameParts {
  std::u16string_view folder;
  pfaTail tail;
};
int32_t pfa_parse_filename_tail(std::u16string_view name, bool mayBeFolder, pfaNameParts* parts);

// Whether a '|' may have separators behind it, which are then the version's. The setter answers the value before.
int32_t dm_allow_unusual_revision_chars(int32_t on);
int32_t pfa_allow_unusual_revision_chars();

// ---- Where it is

// Offers the name to a type, or with -1 to all but `excluded`. `consumed` gets how much of it is the location's; when
// it is null all of it is. PFA_E_NOT_FOUND when nobody was asked.
int32_t pfa_claim_location(pfa* file, const char16_t* name, int16_t* consumed, int32_t location,
                           int32_t excluded);

// ---- What it is

// By the extension. `length` is that of the name, 0 for one that is surely short enough; a restricted name has
// characters that only some types allow.
void pfa_type_from_ext(pfa* file, int32_t length, bool isRestricted);

int32_t pfa_put_obj_type_low(pfa* file, int32_t type, bool lowerCase);
int32_t pfa_classify(pfa* file);    // if nobody has looked yet
int32_t pfa_reclassify(pfa* file);  // once more; a type that was known stays, unless it is a folder
bool pfa_mark_instance_name(pfa* file);  // whether it is INSTANCE<GENERIC>

// An entry of `dir` has a bare name at first. A location may also answer a record that says where it lies.
[[nodiscard]] int32_t pfa_complete_dir_entry(pfa* dir, pfa* entry, bool isDir, bool tellsInstances);

// pfa_w_parse_in_location for narrow text.
int32_t parse_to_pfa(pfa* file, int32_t location, const char* name);

// ---- Texts that a user typed

// The same as in names.h, for relative names that belong to `base`, or to the folder of the file `base`.
int32_t pfa_parse_with_base(pfa* file, pfa* base, const char* name);
int32_t pfa_w_parse_with_base(pfa* file, pfa* base, const char16_t* name);
pfa* pfa_alloc_parsed_base(pfa* base, const char* name);
int32_t pfa_parse_to_zem_file_private(pfa* file, pfa* base, const char* name, int32_t mode);

// $NAME and ~ become their values. False, and the text as it was, when the result is too long.
bool pfa_substitute_name(pfaText& name);
int32_t pfa_get_home_dir(pfa* file);  // PFA_E_ERROR when the environment doesn't tell it

// ---- The parts of a record, until it changes

inline std::u16string_view pfaPartView(const pfa* file, int32_t part) {
  const pfa::Range range = file->parts[part];
  return {file->text + range.start, static_cast<size_t>(range.end - range.start)};
}
inline int32_t pfaPutPart(pfa* file, int32_t part, std::u16string_view text) {
  return pfa_put_part_len(file, part, text.data() ? text.data() : u"",
                          static_cast<int32_t>(text.size()), false);
}

// A text for a buffer that may be null, and has room.
inline void pfaGive(std::u16string_view text, char16_t* buffer) {
  if (buffer) buffer[text.copy(buffer, text.size())] = 0;
}
