// Inside the library: the steps of parsing a file name into a record (files/names.h).
#pragma once

#include <string_view>

#include "toolkit/files/names.h"

// ---- The part after the folder: name.ext.version, or name.ext|iteration

struct pfaTail {
  std::u16string_view name, ext, iteration;
  int16_t version = 0;
  int32_t objectType = OBJ_TYPE_PLAIN;
  bool isInstance = false;
};

// With `onlyLowerCase`, a name with upper-case letters gets no type if files of that type are
// written in lower case.
pfaTail parse_name_ext_vers(std::u16string_view tail, bool onlyLowerCase);

// Accepts -32768 to 32767 without leading zeros. Returns 0 for anything else.
int16_t pfaVersionOfText(std::u16string_view text);

// Splits "INSTANCE<GENERIC>" into its two names. For any other name, returns false, and `generic`
// is the whole name.
bool pfaSplitFamily(std::u16string_view name, std::u16string_view* instance,
                    std::u16string_view* generic);

struct pfaNameParts {
  std::u16string_view folder;
  pfaTail tail;
};
// Splits a whole name without a record. With `mayBeFolder`, a name such as "a/b/" is the folder b
// in "a/".
int32_t pfa_parse_filename_tail(std::u16string_view name, bool mayBeFolder, pfaNameParts* parts);

// Whether the text version after a '|' may contain separators. The setter returns the previous
// value.
int32_t dm_allow_unusual_revision_chars(int32_t on);
int32_t pfa_allow_unusual_revision_chars();

// ---- The location

// Asks a location type whether it recognises the name, or with -1 all types except `excluded`.
// `consumed` gets the length of the part that belongs to the location; if it is null, the whole
// name does. PFA_E_NOT_FOUND: no type could be asked.
int32_t pfa_claim_location(pfa* file, const char16_t* name, int16_t* consumed, int32_t location,
                           int32_t excluded);

// ---- The object type

// Sets the type by the extension. `length` is that of the name, or 0 if it is certainly short
// enough. `isRestricted`: the name contains characters that only some types allow.
void pfa_type_from_ext(pfa* file, int32_t length, bool isRestricted);

int32_t pfa_put_obj_type_low(pfa* file, int32_t type, bool lowerCase);
int32_t pfa_classify(pfa* file);  // determines the type if that wasn't done before
// Determines the type again; a known type is kept, unless it is a folder.
int32_t pfa_reclassify(pfa* file);
bool pfa_mark_instance_name(pfa* file);  // returns whether the name has the form INSTANCE<GENERIC>

// Completes an entry that was read from `dir` and has only a name. The location may provide a
// record with the entry's real place.
[[nodiscard]] int32_t pfa_complete_dir_entry(pfa* dir, pfa* entry, bool isDir, bool tellsInstances);

// Same as pfa_w_parse_in_location, for narrow text.
int32_t parse_to_pfa(pfa* file, int32_t location, const char* name);

// ---- Names that a user typed

// Same as the functions in names.h. A relative name is resolved against `base`; if `base` is a
// file, against its folder.
int32_t pfa_parse_with_base(pfa* file, pfa* base, const char* name);
int32_t pfa_w_parse_with_base(pfa* file, pfa* base, const char16_t* name);
pfa* pfa_alloc_parsed_base(pfa* base, const char* name);
int32_t pfa_parse_to_zem_file_private(pfa* file, pfa* base, const char* name, int32_t mode);

// Replaces $NAME and ~ by their values. If the result is too long, returns false and leaves the
// text unchanged.
bool pfa_substitute_name(pfaText& name);
int32_t pfa_get_home_dir(pfa* file);  // PFA_E_ERROR when the environment doesn't define it

// ---- The parts of a record's name, as views that are valid until the record changes

inline std::u16string_view pfaPartView(const pfa* file, int32_t part) {
  const pfa::Range range = file->parts[part];
  return {file->text + range.start, static_cast<size_t>(range.end - range.start)};
}
inline int32_t pfaPutPart(pfa* file, int32_t part, std::u16string_view text) {
  return pfa_put_part_len(file, part, text.data() ? text.data() : u"",
                          static_cast<int32_t>(text.size()), false);
}

// Copies a text into a buffer that has enough room. `buffer` may be null.
inline void pfaGive(std::u16string_view text, char16_t* buffer) {
  if (buffer) buffer[text.copy(buffer, text.size())] = 0;
}
