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

// Splits the last name of a path into name, extension and version, and finds its object type. Files
// of some types have names in lower case. With `onlyLowerCase`, a name with upper-case letters
// doesn't get such a type.
pfaTail parse_name_ext_vers(std::u16string_view tail, bool onlyLowerCase);

// Converts the text of a version to a number from -32768 to 32767. Returns 0 for anything else,
// also for numbers with leading zeros.
int16_t pfaVersionOfText(std::u16string_view text);

// Splits the name of a variant of a model: for M8<BOLT>, `instance` becomes M8, and `generic` the
// model's name, BOLT. For any other name, returns false, and `generic` is the whole name.
bool pfaSplitFamily(std::u16string_view name, std::u16string_view* instance,
                    std::u16string_view* generic);

struct pfaNameParts {
  std::u16string_view folder;
  pfaTail tail;
};
// Splits a path into its folder and the parts of its last name, without making a file record. With
// `mayBeFolder`, a path such as "a/b/" is the folder b in "a/". Always returns 0.
int32_t pfa_parse_filename_tail(std::u16string_view name, bool mayBeFolder, pfaNameParts* parts);

// Some versions are texts, written after a '|' as in bolt.prt|B.2. These functions set and get
// whether such a text may contain '/' and '\'. The first one returns the previous value.
int32_t dm_allow_unusual_revision_chars(int32_t on);
int32_t pfa_allow_unusual_revision_chars();

// ---- The location

// Finds the location type that recognises a file name, such as the local disk or a server, and lets
// it store the folder in `file`. `location` is the only type to ask, or -1 to ask all except
// `excluded`.
//
// `consumed` gets the length of the part of `name` that names the folder. If `consumed` is null,
// the whole name is that of a folder. Returns a pfaStatus, which is PFA_E_NOT_FOUND if there was no
// type to ask.
int32_t pfa_claim_location(pfa* file, const char16_t* name, int16_t* consumed, int32_t location,
                           int32_t excluded);

// ---- The object type

// Sets the object type of a file record according to its extension. Files of some types must not
// have long names or special characters in them; if the name isn't allowed, the file counts as a
// plain file. `length` is the length of the name, or 0 if it is certainly short enough.
// `isRestricted` says that the name contains special characters.
void pfa_type_from_ext(pfa* file, int32_t length, bool isRestricted);

int32_t pfa_put_obj_type_low(pfa* file, int32_t type, bool lowerCase);
int32_t pfa_classify(pfa* file);  // determines the type if that wasn't done before
// Determines the object type of a file record anew if it is unknown or that of a folder. Any other
// type is kept. Returns a pfaStatus.
int32_t pfa_reclassify(pfa* file);
bool pfa_mark_instance_name(pfa* file);  // returns whether the name has the form INSTANCE<GENERIC>

// Completes the file record of an entry that was read from the folder `dir`. At first the entry has
// only a name, so it gets the folder of `dir`, unless it has a folder already. With
// `tellsInstances`, entries with a name such as M8<BOLT>, which are variants of a model, get the
// flag PFA_INSTANCE. Returns a pfaStatus.
[[nodiscard]] int32_t pfa_complete_dir_entry(pfa* dir, pfa* entry, bool isDir, bool tellsInstances);

// Stores a file name in the file record `file`, without replacing $NAME or ~ in it. `location` is
// the type of location that the name belongs to, such as the local disk, or -1 for whichever type
// recognises it. Returns a pfaStatus.
int32_t parse_to_pfa(pfa* file, int32_t location, const char* name);

// ---- Names that a user typed

// The four functions below store a file name in a file record. A relative name starts from the
// folder `base`, or from the folder that contains `base` if that is a file. They return a
// pfaStatus.
int32_t pfa_parse_with_base(pfa* file, pfa* base, const char* name);
int32_t pfa_w_parse_with_base(pfa* file, pfa* base, const char16_t* name);
pfa* pfa_alloc_parsed_base(pfa* base, const char* name);
int32_t pfa_parse_to_zem_file_private(pfa* file, pfa* base, const char* name, int32_t mode);

// Replaces each $NAME by the value of that environment variable, and ~ by the user's home folder.
// If the result is too long, returns false and leaves the text unchanged.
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

// Copies a text into a buffer, which must have enough room or be null.
inline void pfaGive(std::u16string_view text, char16_t* buffer) {
  if (buffer) buffer[text.copy(buffer, text.size())] = 0;
}
