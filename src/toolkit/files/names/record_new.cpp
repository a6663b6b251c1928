/*
 * Creates file records from names or C streams in a single call. The functions go through
 * `allocate`, directly or by way of one another, and differ in the parser they hand over and in
 * whether the record keeps upper and lower case. A caller therefore gets either a filled record,
 * which it must free, or null. Two functions also work out which version of a file is meant, and
 * one of them opens it.
 */
#include <cstdarg>
#include <string_view>

#include "toolkit/files/names.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/names/record_text.h"
#include "toolkit/files/stream.h"
#include "toolkit/files/streams/file_system.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/arguments.h"
#include "toolkit/text/copies.h"
#include "toolkit/text/format_text.h"

namespace {

// Creates a file record and calls the function `fill` with it. If `fill` fails, frees the record
// and returns null. With `keepsCase`, names that are read into the record from a folder keep their
// upper and lower case.
template <class Fill>
pfa* allocate(bool keepsCase, Fill fill) {
  pfa* file = nullptr;
  const int32_t status = keepsCase ? pfa_alloc_case_preserving(&file) : pfa_alloc_zem_file(&file);
  // `fill` is called only if there is a record. When it fails, freeing through the variable is
  // what turns the result into null.
  if (status == 0 && fill(file) != 0) pfa_free_zem_file(&file);
  return file;
}

int32_t parseText(pfa* file, const char* name) {
  return pfa_parse_to_zem_file_private(file, nullptr, name, PFA_PARSE_TEXT);
}

}  // namespace

// ---- Records for names

pfa* pfa_alloc_parsed(const char* name) { return pfa_alloc_parsed_base(nullptr, name); }
pfa* pfa_alloc_parsed_w(const char16_t* name) { return pfa_alloc_parsed_base_w(nullptr, name); }

pfa* pfa_alloc_parsed_base(pfa* base, const char* name) {
  return allocate(false, [&](pfa* file) { return pfa_parse_with_base(file, base, name); });
}

pfa* pfa_alloc_parsed_base_w(pfa* base, const char16_t* name) {
  return allocate(false, [&](pfa* file) { return pfa_w_parse_with_base(file, base, name); });
}

pfa* pfa_alloc_os_path(const char16_t* path) {
  if (!path) return nullptr;
  const std::u16string_view name = path;
  // "\\srv\pub" is a share, but "\\?\C:\a" only looks like one and goes to the standard file
  // system.
  const bool isShare = name.starts_with(u"\\\\") && !name.starts_with(u"\\\\?\\");
  return allocate(false, [&](pfa* file) {
    return pfa_w_parse_in_location(file, isShare ? PFA_UNC : PFA_STD_FILESYSTEM, path,
                                   PFA_PARSE_TEXT, false);
  });
}

pfa* pfa_alloc_parsed_raw(const char* name) {
  return allocate(false, [name](pfa* file) { return parseText(file, name); });
}

pfa* pfa_alloc_parsed_kept(const char* name) {
  return allocate(true, [name](pfa* file) { return pfa_parse_to_zem_file(file, name); });
}

pfa* pfa_alloc_parsed_kept_raw(const char* name) {
  return allocate(true, [name](pfa* file) { return parseText(file, name); });
}

pfa* pfa_alloc_parsed_kept_w(const char16_t* name) {
  return allocate(true, [name](pfa* file) {
    return pfa_w_parse_to_zem_file_private(file, nullptr, name, PFA_PARSE_TEXT);
  });
}

// Opens nothing; it only prepares the record and the choice for opening. The choice is left alone
// if it is null, isn't PFA_AUTOMATIC, or the name can't be parsed.
pfa* pfa_alloc_open_mode(const char* name, const char* mode, int32_t* choice) {
  pfa* const file = pfa_alloc_parsed_raw(name);
  if (!file || !choice || *choice != PFA_AUTOMATIC) return file;
  // For the mode "w", "a.prt" gives PFA_NEXT and "a.prt.3" gives PFA_AS_NAMED. For "r" or a null
  // mode, "a.prt" gives PFA_NEWEST.
  const bool creates = mode && *mode == 'w';
  *choice = file->version != 0 ? PFA_AS_NAMED : creates ? PFA_NEXT : PFA_NEWEST;
  return file;
}

pfa* pfa_alloc_and_open(const char* name, int32_t flags, int32_t permission, int32_t choice) {
  constexpr int32_t kCreates = 0x100;
  pfa* file = pfa_alloc_parsed(name);
  if (!file) return nullptr;
  if (choice == PFA_AUTOMATIC) {
    // A version must be positive to count as named here, while pfa_alloc_open_mode accepts any but
    // 0.
    choice = file->version > 0 ? PFA_AS_NAMED : flags & kCreates ? PFA_NEXT : PFA_NEWEST;
  }
  // If opening fails, the record is disposed of and the caller gets null, without the status.
  if (pfa_open(file, choice, flags, permission) != 0) pfa_dispose(&file);
  return file;
}

pfa* pfa_alloc_and_open_auto(const char* name, int32_t flags, int32_t permission) {
  return pfa_alloc_and_open(name, flags, permission, PFA_AUTOMATIC);
}

// ---- Records for C streams

int32_t pfa_attach_stream(pfa* file, FILE* stream) {
  const bool isLocal =
      pfa_is_valid(file) && (file->location == PFA_STD_FILESYSTEM || file->location == PFA_STDIO);
  // A record without a valid tag or with another location can't take a C stream, and neither can a
  // folder.
  if (!isLocal || pfa_is_dir(file)) return PFA_E_INVALID_INPUT;
  if (pfa_is_open(file)) return PFA_E_NOT_ALLOWED;
  // A closed record may still have a stream object, which is then used again.
  if (!file->stream) file->stream = new pfa_stream;
  file->stream->isBinary = true;
  const int32_t status = pfafs_attach_fp(file, stream, file->stream);
  if (status == 0) {
    // The flag is set only after success, so a failed attempt leaves a closed record without a
    // stream object, even if it had one before.
    file->flags |= PFA_OPEN;
  } else {
    pfa_free_stream(&file->stream);
  }
  return status;
}

pfa* pfa_alloc_attach_stream(FILE* stream) {
  return allocate(false, [stream](pfa* file) { return pfa_attach_stream(file, stream); });
}

// Gives up a record without going through pfa_close. The open flag has to be cleared by hand,
// since pfa_free_zem_file refuses open records.
int32_t pfa_discouraged_rel_from_file(pfa** variable) {
  if (!variable || !*variable) {
    dbg_err_crash(__func__, "NULL");
    return PFA_E_INVALID_INPUT;
  }
  (*variable)->flags &= ~PFA_OPEN;
  pfa_free_stream(&(*variable)->stream);
  return pfa_free_zem_file(variable);
}

// ---- Text

char* pfa_str_printf(const char* format, ...) {
  // The caller gets the copy made by str_dup, not the text that str_vprintf_alloc returned.
  BTK_WITH_ARGUMENTS(str_dup(str_vprintf_alloc(nullptr, format, arguments)))
}
