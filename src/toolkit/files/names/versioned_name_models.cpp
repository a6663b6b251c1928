/*
 * Splits and joins file names of model families, where M8<BOLT>.prt means the variant M8 of the
 * model BOLT. The functions that fill the caller's buffers go through parse, which fills a local
 * Parsed; then they empty the results, check the lengths and hand out the parts. Those that return
 * pointers keep the parts in buffers of the thread and turn empty parts into null. In both groups
 * a name without brackets is given as the generic name, with no instance. build_family_name does
 * the reverse, and genericFile splits a name and joins it again without the variant.
 */
#include "toolkit/files/names/versioned_name_models.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "platform/plat/text.h"
#include "toolkit/editing/case.h"
#include "toolkit/files/names/instance.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/names/path_text.h"
#include "toolkit/files/names/type_queries.h"
#include "toolkit/report/errors.h"

namespace {

using View = std::u16string_view;

// The limits are exclusive, because isShort compares with '<': 81 allows 80 characters, 32 allows
// 31, and 4 allows an extension of 3.
constexpr int32_t kNameLimit = 81, kInstanceLimit = 32, kLongLimit = 180;
constexpr int32_t kModelLimit = 32, kExtLimit = 4;

bool isShort(View text, int32_t limit) { return static_cast<int32_t>(text.size()) < limit; }

std::u16string versionText(int32_t version) {
  // Version 0 means that there is none, so it becomes an empty text and not "0".
  return version == 0 ? u"" : plat::ToUtf16(std::to_string(version));
}

// The initial zeros matter: when parse copies a simple name, it sets only `name`, and the other
// parts must read as empty.
struct Parsed {
  pfaText folder = {}, name = {}, ext = {};
  int32_t version = 0;
};

// Splits a file name into folder, name, extension and version. A name without special characters,
// such as "bolt", has only one part, so it is simply copied. Returns false if the name is null or
// can't be split.
bool parse(const char* routine, const char16_t* name, Parsed* parsed) {
  if (!name) return false;
  // A dot is a special character, so bolt.prt goes to the full parser. So does a name that
  // wouldn't fit into the buffer.
  if (!name_has_special_char(name) && View(name).size() < kPfaRoom) {
    pfaGive(name, parsed->name);
    return true;
  }
  if (pfa_parse_to_components(name, parsed->folder, nullptr, parsed->name, parsed->ext,
                              &parsed->version) == 0) {
    return true;
  }
  dbg_err_crash(routine, "couldn't parse");
  return false;
}

// Splits M8<BOLT> into M8 and BOLT. If there are no brackets, or the generic name has 32
// characters or more, the whole name becomes the generic name and the instance is empty. Callers
// here rely on these two views and ignore the result.
bool isFamily(View name, View* instance, View* generic) {
  if (pfaSplitFamily(name, instance, generic) && isShort(*generic, kModelLimit)) return true;
  *instance = View();
  *generic = name;
  return false;
}

int32_t refuse(const char* routine, const char* message, int32_t status) {
  // The message is passed as an argument, so a percent sign in it isn't read as a format.
  dbg_err_info(routine, "%s", message);
  return status;
}

int32_t parseFile(const char* routine, int32_t limit, const char16_t* name, char16_t* folder,
                  char16_t* file, char16_t* ext, char16_t* version) {
  Parsed parsed;
  const bool isParsed = parse(routine, name, &parsed);
  // The results are emptied only after parsing, so that one of them may be the same buffer as
  // `name`.
  for (char16_t* const result : {folder, file, ext, version}) pfaGive(u"", result);
  if (!isParsed) return BTK_NAME_NOT_PARSED;
  pfaGive(parsed.folder, folder);
  pfaGive(parsed.ext, ext);
  // The limit applies only if the caller wants the name. Folder and extension have been given by
  // then, and they stay filled on this failure.
  if (file && !isShort(parsed.name, limit)) {
    return refuse(routine, "name too long", BTK_NAME_NOT_PARSED);
  }
  pfaGive(parsed.name, file);
  pfaGive(versionText(parsed.version), version);
  return BTK_NAME_OK;
}

bool mayHaveFamily(const char16_t* ext) {
  const int32_t type = obj_type_from_ext(ext);
  return type == OBJ_TYPE_ASSEMBLY || type == OBJ_TYPE_PART || type == 316 || type == 319;
}

}  // namespace

// ---- Splitting names

int32_t parse_filename_buffer(const char16_t* name, char16_t* folder, char16_t* file, char16_t* ext,
                              char16_t* version) {
  return parseFile("parse_filename_buffer", kNameLimit, name, folder, file, ext, version);
}

int32_t parse_filename_xbuffer(const char16_t* name, char16_t* folder, char16_t* file,
                               char16_t* ext, char16_t* version) {
  return parseFile("parse_filename_xbuffer", kLongLimit, name, folder, file, ext, version);
}

bool parse_filename_buffer_ok(const char16_t* name, char16_t* folder, char16_t* file, char16_t* ext,
                              char16_t* version) {
  // The status is dropped, so a name that can't be split shows only in an empty `file`.
  parse_filename_buffer(name, folder, file, ext, version);
  return true;
}

// The two unnamed numbers aren't used. From M8<BOLT>.prt.3 the caller gets M8, BOLT, prt and the
// text 3; from bolt.prt it gets an empty instance and the generic name bolt.
int32_t generic_parse_filename_buffer(const char16_t* name, char16_t* folder, int32_t,
                                      char16_t* instance, int32_t instanceLimit, char16_t* generic,
                                      int32_t genericLimit, char16_t* ext, int32_t,
                                      char16_t* version) {
  constexpr char kRoutine[] = "generic_parse_filename_buffer";
  Parsed parsed;
  const bool isParsed = parse(kRoutine, name, &parsed);
  for (char16_t* const result : {folder, instance, generic, ext, version}) pfaGive(u"", result);
  if (!isParsed) return BTK_NAME_NOT_PARSED;
  pfaGive(parsed.folder, folder);
  pfaGive(parsed.ext, ext);
  // The limit is compared with the whole name including the brackets, so M8<BOLT> counts as 8
  // characters. With a null `generic` there is no such check.
  if (generic && !isShort(parsed.name, genericLimit)) {
    return refuse(kRoutine, "name too long", BTK_NAME_NOT_PARSED);
  }
  View own, family;
  isFamily(parsed.name, &own, &family);
  if (instance && !isShort(own, instanceLimit)) {
    dbg_err_crash("generic_parse_filename_buffers", "instance name too long");
    return BTK_NAME_NOT_PARSED;
  }
  pfaGive(own, instance);
  pfaGive(family, generic);
  pfaGive(versionText(parsed.version), version);
  return BTK_NAME_OK;
}

int32_t parse_family_filename_buffer(const char16_t* name, char16_t* folder, char16_t* instance,
                                     char16_t* generic, char16_t* ext, char16_t* version) {
  // The instance may have up to 31 characters, and the whole name with its brackets up to 80.
  return generic_parse_filename_buffer(name, folder, kPfaRoom, instance, kInstanceLimit, generic,
                                       kNameLimit, ext, kPfaRoom, version);
}

int32_t parse_family_filename_xbuffer(const char16_t* name, char16_t* folder, char16_t* instance,
                                      char16_t* generic, char16_t* ext, char16_t* version) {
  // Here both the instance and the whole name may have up to 179 characters.
  return generic_parse_filename_buffer(name, folder, kPfaRoom, instance, kLongLimit, generic,
                                       kLongLimit, ext, kPfaRoom, version);
}

int32_t parse_model_name(const char16_t* name, char16_t* folder, char16_t* instance,
                         char16_t* generic, char16_t* ext, int32_t* version) {
  constexpr char kRoutine[] = "parse_model_name";
  Parsed parsed;
  const bool isParsed = parse(kRoutine, name, &parsed);
  for (char16_t* const result : {folder, instance, generic, ext}) pfaGive(u"", result);
  if (version) *version = 0;
  // A null name and one that can't be split both fail in parse, and are told apart here.
  if (!isParsed) return name ? BTK_NAME_INVALID : BTK_NAME_MISSING;
  if (!isShort(parsed.name, kNameLimit)) {
    return refuse(kRoutine, "name too long", BTK_NAME_PART_TOO_LONG);
  }
  if (!isShort(parsed.ext, kExtLimit)) {
    const int32_t status = refuse(kRoutine, "ext too long", BTK_NAME_PART_TOO_LONG);
    // An extension that is too long is reported in any case, but is an error only for a caller who
    // asks for the extension.
    if (ext) return status;
  }
  // Brackets are accepted without an extension, since the type is then unknown. With one, its type
  // must be among those in mayHaveFamily.
  if (View(parsed.name).find(u'<') != View::npos && *parsed.ext && !mayHaveFamily(parsed.ext)) {
    dbg_err_crash(kRoutine, "type can't have family name");
    return BTK_NAME_NOT_PARSED;
  }
  View own, family;
  isFamily(parsed.name, &own, &family);
  // A plain name is its own generic name, so it is limited to 31 characters too. A bracketed
  // generic name that is too long also ends here, because isFamily then returns the whole name,
  // which is even longer.
  if (!isShort(family, kModelLimit)) return BTK_NAME_PART_TOO_LONG;
  // The results are filled only after the last check, so each failure leaves them empty.
  pfaGive(own, instance);
  pfaGive(family, generic);
  pfaGive(parsed.folder, folder);
  pfaGive(parsed.ext, ext);
  if (version) *version = parsed.version;
  return BTK_NAME_OK;
}

int32_t model_name_from_file_name(const char16_t* name, char16_t* model) {
  if (!model) return BTK_NAME_MISSING;
  pfaText instance, generic;
  const int32_t status = parse_model_name(name, nullptr, instance, generic, nullptr, nullptr);
  // The instance names the model if there is one: M8<BOLT>.prt gives M8, and bolt.prt gives bolt.
  pfaGive(status != BTK_NAME_OK ? u"" : *instance ? instance : generic, model);
  return status;
}

// ---- Splitting names into texts that belong to the thread

namespace {

// Storage for the texts whose addresses the functions below return. Each thread has its own, and
// the next call that uses it overwrites the texts.
struct Texts {
  pfaText folder, name, ext, version, generic;
};

// Callers of the pointer functions recognise a missing part by null, not by an empty text.
const char16_t* orNull(const char16_t* text) { return *text ? text : nullptr; }

int32_t parseTexts(const char16_t* name, Texts* texts) {
  return parse_filename_buffer(name, texts->folder, texts->name, texts->ext, texts->version);
}

void set(const char16_t** result, const char16_t* text) {
  if (result) *result = text;
}

// The places where the caller wants the addresses of the parts; each of them may be null.
struct FamilyResults {
  const char16_t **folder, **instance, **generic, **ext, **version;
};

// Stores the parts of a name such as M8<BOLT>.prt, which means the variant M8 of the model BOLT,
// for the caller. `rest` is the name without the brackets, M8.prt; texts->generic holds what was
// between them, BOLT. Returns a btkNameStatus.
int32_t giveFamily(const char16_t* rest, Texts* texts, const FamilyResults& results) {
  const int32_t status = parseTexts(rest, texts);
  // The caller has set all results to null before, so a failure leaves them null.
  if (status != 0) return status;
  set(results.folder, orNull(texts->folder));
  set(results.ext, orNull(texts->ext));
  set(results.version, orNull(texts->version));
  // Without a name, neither the instance nor the generic name is set, even if there was text in
  // brackets.
  if (!*texts->name) return BTK_NAME_OK;
  const bool hasGeneric = *texts->generic;
  // With brackets, the text outside them is the instance. Without them that text is the generic
  // name, and the instance stays null.
  if (hasGeneric) set(results.instance, texts->name);
  set(results.generic, hasGeneric ? texts->generic : texts->name);
  return BTK_NAME_OK;
}

}  // namespace

int32_t parse_filename(const char16_t* name, const char16_t** folder, const char16_t** file,
                       const char16_t** ext, const char16_t** version) {
  // These buffers are separate from those in parseFamily, so texts from parse_family_name survive
  // a call of this function.
  static thread_local Texts texts;
  if (View(name).size() > kPfaRoom) {
    return refuse("parse_filename", "Filename too long", BTK_NAME_INVALID);
  }
  // Done before splitting, so that a name that can't be split leaves null and not addresses from
  // an earlier call.
  for (const char16_t** const result : {folder, file, ext, version}) set(result, nullptr);
  const int32_t status = parseTexts(name, &texts);
  if (status != 0) return status;
  set(folder, orNull(texts.folder));
  set(file, orNull(texts.name));
  set(ext, orNull(texts.ext));
  set(version, orNull(texts.version));
  return BTK_NAME_OK;
}

// Splits a name such as M8<BOLT>.prt, which means the variant M8 of the model BOLT, into its parts.
// Searches for the brackets from position `start` on. Returns a btkNameStatus.
static int32_t parseFamily(const char16_t* name, size_t start, const FamilyResults& results) {
  // Shared by parse_family_name and parse_family_name_first: a call of either overwrites the texts
  // that the other returned.
  static thread_local Texts texts;
  for (const char16_t** const result :
       {results.folder, results.instance, results.generic, results.ext, results.version}) {
    set(result, nullptr);
  }
  pfaText rest;
  const int32_t status = btkCutGeneric(name, start, rest, texts.generic);
  return status != 0 ? status : giveFamily(rest, &texts, results);
}

int32_t parse_family_name(const char16_t* name, const char16_t** folder, const char16_t** instance,
                          const char16_t** generic, const char16_t** ext,
                          const char16_t** version) {
  // Only a backslash ends the folder here. Without one, npos + 1 wraps to 0 and the whole name is
  // searched.
  return parseFamily(name, View(name).rfind(u'\\') + 1, {folder, instance, generic, ext, version});
}

int32_t parse_family_name_first(const char16_t* name, const char16_t** folder,
                                const char16_t** instance, const char16_t** generic,
                                const char16_t** ext, const char16_t** version) {
  // Starts at the very beginning, so a '<' in a folder name counts as well.
  return parseFamily(name, 0, {folder, instance, generic, ext, version});
}

// ---- Names without a folder

int32_t split_family_name(const char16_t* name, char16_t* generic, char16_t* instance) {
  if (!name || !generic || !instance) return BTK_NAME_MISSING;
  const std::u16string text = name;  // a result may be the same buffer as `name`
  View own, family;
  // pfaSplitFamily is called directly, so the limit of 31 characters that isFamily puts on the
  // generic name doesn't apply.
  pfaSplitFamily(text, &own, &family);
  pfaGive(family, generic);
  pfaGive(own, instance);
  return BTK_NAME_OK;
}

int32_t split_family_name_a(const char* name, char* generic, char* instance) {
  if (!name || !generic || !instance) return BTK_NAME_MISSING;
  const std::u16string text = plat::ToUtf16(name);
  View own, family;
  pfaSplitFamily(text, &own, &family);
  // Both texts are complete before anything is written, so a result may be the same buffer as
  // `name`. No size is checked: the buffers must have room for the UTF-8 text, which may need
  // several bytes for a character.
  const std::string narrowFamily = plat::ToUtf8(family), narrowOwn = plat::ToUtf8(own);
  generic[narrowFamily.copy(generic, narrowFamily.size())] = 0;
  instance[narrowOwn.copy(instance, narrowOwn.size())] = 0;
  return BTK_NAME_OK;
}

bool name_has_family(const char16_t* name) {
  const View text = name;
  // Brackets in the folder don't count, and the '>' must follow the '<'. Nothing needs to stand
  // between them, so a<> counts as a family name.
  const size_t open = text.find(u'<', text.find_last_of(u"\\/") + 1);
  return open != View::npos && text.find(u'>', open) != View::npos;
}

// ---- Joining names

int32_t build_family_name(const char16_t* folder, const char16_t* instance, const char16_t* generic,
                          const char16_t* ext, const char16_t* version, char16_t* name) {
  if (!name) return BTK_NAME_MISSING;
  const auto orEmpty = [](const char16_t* text) { return View(text ? text : u""); };
  const View own = orEmpty(instance), family = orEmpty(generic);
  std::u16string result(orEmpty(folder));
  // A separator is added only where it is missing, and never for an empty folder, which would turn
  // a relative name into one at the root.
  if (!result.empty() && !result.ends_with(u'\\') && !result.ends_with(u'/')) result += u'\\';
  // A model that is its own generic model gets no brackets: BOLT with BOLT gives BOLT, while M8
  // with BOLT gives M8<BOLT>.
  if (own.empty() || own == family) {
    result += family;
  } else {
    result += own;
    if (!family.empty()) result.append(u"<").append(family).append(u">");
  }
  // The extension must come before the version, as in M8<BOLT>.prt.3. An empty part adds no dot.
  for (const View ending : {orEmpty(ext), orEmpty(version)}) {
    if (!ending.empty()) result.append(u".").append(ending);
  }
  const bool fits = result.size() < kPfaRoom;
  // `name` is written only here, after the parts have been copied, so it may be the same buffer as
  // one of them. If the result doesn't fit, it becomes empty.
  pfaGive(fits ? result : std::u16string(), name);
  return fits ? BTK_NAME_OK : BTK_NAME_PART_TOO_LONG;
}

int32_t build_family_model_name(const char16_t* instance, const char16_t* generic, char16_t* name) {
  return build_family_name(nullptr, instance, generic, nullptr, nullptr, name);
}

int32_t build_family_name_for_type(const char16_t* instance, const char16_t* generic, int32_t type,
                                   char16_t* name) {
  // For a type without an extension this is empty, and the name then ends without a dot.
  const std::u16string ext = plat::ToUtf16(btkToCase(obj_type_ext(type), BTK_CASE_LOWER));
  return build_family_name(nullptr, instance, generic, ext.c_str(), nullptr, name);
}

// Writes the name of the file that holds the generic model: for M8<BOLT>.prt that is BOLT.prt. The
// name BOLT must have less than `limit` characters. Fails if the name can't be split, because the
// folder alone would mean another file. Returns a btkNameStatus.
static int32_t genericFile(const char16_t* name, int32_t limit, char16_t* file) {
  pfaText folder, generic, ext, version;
  // No instance is asked for, so the length of the variant's own name isn't checked separately.
  const int32_t status = generic_parse_filename_buffer(name, folder, kPfaRoom, nullptr, 0, generic,
                                                       limit, ext, kPfaRoom, version);
  if (status != 0) return pfaGive(u"", file), status;
  const int32_t number = pfaVersionOfText(version);
  // The version is kept, so M8<BOLT>.prt.3 gives BOLT.prt.3.
  return cat_path_name(folder, -1, generic, ext, number, file) ? BTK_NAME_OK
                                                               : BTK_NAME_PART_TOO_LONG;
}

int32_t generic_model_file_name(const char16_t* name, char16_t* file) {
  // Allows 80 characters for the whole name with its brackets; generic_model_file_xname allows
  // 179.
  return genericFile(name, kNameLimit, file);
}
int32_t generic_model_file_xname(const char16_t* name, char16_t* file) {
  return genericFile(name, kLongLimit, file);
}
