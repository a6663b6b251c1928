#include <string>
#include <string_view>
#include <utility>

#include "platform/plat/text.h"
#include "platform/win/crt.h"
#include "toolkit/files/dir_cache.h"
#include "toolkit/files/host.h"
#include "toolkit/files/listing.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/content_hint.h"
#include "toolkit/files/names/remote.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/stream.h"
#include "toolkit/files/streams/container.h"
#include "toolkit/files/streams/text_stream.h"
#include "toolkit/files/streams/transcoder.h"
#include "toolkit/files/versions.h"
#include "toolkit/report/errors.h"

int32_t pfa_free_stream(pfa_stream** stream) {
  if (stream) delete std::exchange(*stream, nullptr);
  return PFA_E_NO_ERROR;
}

namespace {

// ---- Choosing the version

// Opens a version of a file by calling `open`. `choice` says which version (pfaVersionChoice). If
// that is the next version, it has to be a new file: if another process creates it first, the
// version after it is tried. `appends` says that text is appended to the newest version; if there
// is none, version 1 is created. Returns a pfaStatus.
template <class Open>
int32_t openVersion(pfa* file, int32_t choice, bool appends, Open open) {
  // If another process creates the chosen version first, the version after it is chosen. But if the
  // folder's listing doesn't show an existing version, the same one is chosen again and again. This
  // is how often it is tried.
  constexpr int kTries = 10;
  int32_t refused = 0;
  for (int tries = 0; tries < kTries;) {
    int32_t version = 0;
    const int32_t found = pfa_get_file_version(file, choice, &version);
    if (found != 0 && !(appends && choice == PFA_NEWEST)) return found;
    file->version = static_cast<int16_t>(found == 0 ? version : 1);
    const bool isNew = file->version > 0 && (choice == PFA_NEXT || choice == PFA_NEXT_IF_VERSIONED);
    const int32_t status = open(isNew);
    if (!isNew || status != PFA_E_EXIST) return status;
    tries = version == refused ? tries + 1 : 1;
    refused = version;
  }
  return PFA_E_EXIST;
}

int32_t refusal(pfa* file, int32_t choice, bool creates) {
  if (pfa_is_open(file) || pfa_is_local_host(file) == 0) return PFA_E_CANT_OPEN;
  if (pfa_is_instance_name(file)) {
    dbg_err_crash("pfa_fopen", "instance can not be opened");
    return PFA_E_CANT_OPEN;
  }
  if (choice == PFA_NEXT && !creates) return PFA_E_CANT_OPEN;
  if (file->location == PFA_NO_LOCATION) file->location = PFA_STD_FILESYSTEM;
  return PFA_E_NO_ERROR;
}

// ---- Opening

int32_t openBy(pfa* file, char16_t* name, const char16_t* mode) {
  pfaContentHints hints;
  pfa_get_content_hints(file, &hints);
  return pfaloc_call_FLPPIPII(file, PfaFopen, name, mode, int32_t{file->version}, hints.model,
                              static_cast<int32_t>(hints.kind), static_cast<int32_t>(hints.flags));
}

// Creates an empty file under the name of the new version, so that no other process takes the name.
// The data is written to another file first, which later replaces this one. Returns a pfaStatus.
int32_t reserve(pfa* file) {
  char16_t name[kPfaRoom] = {};
  const int32_t status = openBy(file, name, u"wbx");
  return status ? status : pfaloc_call_FL(file, PfaCloseFile);
}

int32_t openSubstitute(pfa* file, pfa* substitute, int32_t choice, const std::u16string& mode,
                       bool isNew) {
  if (!file->stream) file->stream = new pfa_stream;
  file->stream->isBinary = mode.find(u'b') != mode.npos;
  file->stream->mayHaveText = mode.find(u'w') == mode.npos;
  if (file->stream->handle) dbg_err_crash("pfa_fopen", "preexisting stream");
  int32_t status = isNew ? reserve(file) : int32_t{PFA_E_NO_ERROR};
  if (!pfa_is_valid(substitute)) {
    dbg_err_crash("pfa_fopen", "invalid alt pfa");
    status = PFA_E_NOT_VALID;
  } else if (status == 0 && !pfa_is_open(substitute)) {
    // New text gets the encoding of the old one, which has to be read for that.
    const bool reads = mode.find(u'a') != mode.npos && mode.find_first_of(u"+b") == mode.npos;
    status = pfa_fopen(substitute, choice, (reads ? mode + u"+" : mode).c_str());
  }
  if (status != 0) {
    dbg_err_info("pfa_fopen", "bad alt result = %d", status);
    if (pfa_is_valid(substitute)) pfa_dispose(&substitute);
    pfa_free_stream(&file->stream);
    return status;
  }
  file->stream->handle = substitute;
  file->flags |= PFA_SUBSTITUTE | PFA_OPEN;
  return PFA_E_NO_ERROR;
}

// What can be done with a file's old contents when it is opened.
//
// Nothing: they are deleted, or don't matter. Readable: they can be read. Unreadable: they are
// kept, but can't be read, because the file is opened for writing only.
enum class Kept { Nothing, Readable, Unreadable };

// Finds out the encoding of the text in a file that is opened for writing only, so that new text is
// written in the same encoding. Opens the file for reading for that purpose, and closes it again.
// Returns a pfaStatus.
int32_t learnEncoding(pfa* file, char16_t* name) {
  char16_t reading[] = u"r";
  if (openBy(file, name, reading) != 0) return PFA_E_NO_ERROR;  // the file doesn't exist
  const int32_t status = pfaSettleForChanging(file);
  pfaloc_call_FL(file, PfaCloseFile);
  file->stream->held.clear();
  return status;
}

// Moves the position behind the byte order mark of an open file, so that writing at the start of
// the text doesn't overwrite the mark.
void skipMark(pfa* file) {
  int64_t position = 0;
  int64_t start = file->stream->markLength;
  const bool isBefore =
      pfaloc_call_FLP(file, PfaGetFilePosition, &position) == 0 && position < start;
  if (isBefore) pfaloc_call_FLP(file, PfaSetFilePosition, &start);
}

// Opens a file: prepares the stream in its file record, then calls open(name), which does the
// actual opening.
template <class Open>
int32_t openStream(pfa* file, bool isBinary, Kept kept, Open open) {
  pfaText name;
  if (pfa_get_full_wname(file, name) != 0) {
    dbg_err_crash("pfa_fopen", "bad file name");
    return PFA_E_CANT_OPEN;
  }
  if (!file->stream) file->stream = new pfa_stream;
  file->stream->isBinary = isBinary;
  file->stream->mayHaveText = kept == Kept::Readable;
  int32_t status = PFA_E_NO_ERROR;
  if (kept == Kept::Unreadable && !isBinary) status = learnEncoding(file, name);
  if (status == 0) status = open(name);
  if (status != 0) {
    pfa_free_stream(&file->stream);
    return status;
  }
  if (kept == Kept::Unreadable) skipMark(file);
  file->flags |= PFA_OPEN;
  pfa_update_remote_count(file, true);
  return PFA_E_NO_ERROR;
}

// Opens a file under its name. If version 1 doesn't exist, tries the file without a version number.
// `creates` says that `mode` creates a missing file; then only the name itself is tried. Returns a
// pfaStatus.
int32_t openNamed(pfa* file, char16_t* name, const char16_t* mode, bool creates) {
  const int32_t status = openBy(file, name, mode);
  const bool mayBeFirst = status != 0 && !creates && file->version == 1 &&
                          file->objectType != OBJ_TYPE_PLAIN && pfa_loc_numeric_versions(file);
  if (!mayBeFirst) return status;
  file->version = 0;
  const int32_t unnumbered = openBy(file, name, mode);
  if (unnumbered != 0) file->version = 1;
  return unnumbered;
}

// Drops the cached listing of the folder in which a file was created. For the local disk nothing
// needs to be done here, because its own functions drop the listing.
void tellListings(pfa* file) {
  if (file->location != PFA_STD_FILESYSTEM) dir_cache_invalidate_pfa(file, false);
}

}  // namespace

int32_t pfa_fopen(pfa* file, int32_t choice, const char16_t* mode) {
  if (!pfa_is_valid(file) || pfa_is_dir(file) || !mode) return PFA_E_NOT_VALID;
  const std::u16string letters = mode;
  const auto has = [&letters](char16_t letter) { return letters.find(letter) != letters.npos; };
  const bool creates = has(u'w');
  if (const int32_t status = refusal(file, choice, creates)) return status;

  const Kept kept = creates     ? Kept::Nothing
                    : has(u'+') ? Kept::Readable
                    : has(u'a') ? Kept::Unreadable
                                : Kept::Nothing;
  const std::string narrowMode = plat::ToUtf8(letters);
  return openVersion(file, choice, has(u'a'), [&](bool isNew) -> int32_t {
    pfa* substitute = nullptr;
    const int32_t refused = pfaAskListeners(PFA_OPENS_FILE, file, narrowMode.c_str(), &substitute);
    if (refused != 0) {
      if (pfa_is_valid(substitute)) pfa_dispose(&substitute);  // an earlier listener named it
      return refused;
    }
    if (substitute) return openSubstitute(file, substitute, choice, letters, isNew);
    const std::u16string way = isNew ? letters + u"x" : letters;
    const int32_t status = openStream(file, has(u'b'), kept, [&](char16_t* name) {
      return openNamed(file, name, way.c_str(), creates);
    });
    if (status != 0) return status;
    if (letters[0] != u'r' && letters[0] != u'R') tellListings(file);
    pfaTellListeners(PFA_OPENED_FILE, file, narrowMode.c_str(), substitute);
    _pfa_open_tracker(file, true);
    return PFA_E_NO_ERROR;
  });
}

int32_t pfa_fopen_a(pfa* file, int32_t choice, const char* mode) {
  if (!mode) return PFA_E_NOT_VALID;
  return pfa_fopen(file, choice, plat::ToUtf16(mode).c_str());
}

namespace {

// Translates the flags of win::open to a mode for fopen such as "r+b". `isThere` tells whether the
// file exists. Returns "" when the flags don't allow opening it.
std::string modeOfFlags(int32_t flags, bool isThere) {
  if (!isThere && !(flags & win::OPEN_CREATE)) return "";
  std::string mode = isThere ? "r" : "w";
  if (flags & win::OPEN_TRUNCATE) mode = "w";
  if (flags & win::OPEN_APPEND) mode = "a";
  const bool writes = flags & (win::OPEN_WRITE | win::OPEN_BOTH);
  if (flags & win::OPEN_BOTH || (writes && mode == "r")) mode += '+';
  return flags & win::OPEN_BINARY ? mode + 'b' : mode;
}

}  // namespace

int32_t pfa_open(pfa* file, int32_t choice, int32_t flags, int32_t permission) {
  if (!pfa_is_valid(file) || pfa_is_dir(file)) return PFA_E_NOT_VALID;
  const bool creates = flags & win::OPEN_CREATE;
  if (const int32_t status = refusal(file, choice, creates)) return status;
  const Kept kept = flags & (win::OPEN_TRUNCATE | win::OPEN_ONLY_NEW) ? Kept::Nothing
                    : flags & win::OPEN_BOTH                          ? Kept::Readable
                    : flags & win::OPEN_WRITE                         ? Kept::Unreadable
                                                                      : Kept::Nothing;
  return openVersion(file, choice, false, [=](bool isNew) -> int32_t {
    const int32_t way = isNew ? flags | win::OPEN_ONLY_NEW : flags;
    const std::string mode = pfac_is_on() ? modeOfFlags(way, pfa_access(file, 0) != 0) : "";
    if (!mode.empty()) {
      pfa* plain = nullptr;
      if (const int32_t refused = pfac_open(file, mode.c_str(), &plain)) return refused;
      const bool onlyNew = way & win::OPEN_ONLY_NEW;
      if (plain) return openSubstitute(file, plain, choice, plat::ToUtf16(mode), onlyNew);
    }
    const int32_t status = openStream(
        file, flags & win::OPEN_BINARY, isNew ? Kept::Nothing : kept, [=](char16_t* name) {
          name[0] = 0;
          return pfaloc_call_FLPIII(file, PfaOpen, name, way, permission, int32_t{file->version});
        });
    if (status != 0) return status;
    if (creates) tellListings(file);
    _pfa_open_tracker(file, true);
    return status;
  });
}

int32_t pfa_binary_open_flags(int32_t flags) { return flags | win::OPEN_BINARY; }

const char* pfa_binary_mode(const char* mode) {
  static constexpr const char* kModes[][2] = {{"r", "rb"},   {"w", "wb"},   {"a", "ab"},
                                              {"r+", "rb+"}, {"w+", "wb+"}, {"a+", "ab+"}};
  for (const auto& [text, binary] : kModes) {
    if (mode && std::string_view(text) == mode) return binary;
  }
  return mode;
}

// ---- By name

static pfa* opened(pfaOwner file, const char* mode, int32_t choice) {
  return file && pfa_fopen_a(file.get(), choice, mode) == 0 ? file.release() : nullptr;
}

pfa* pfa_fopen_name(const char* name, const char* mode, int32_t choice) {
  if (!name || !mode) return nullptr;
  pfaOwner file(pfa_alloc_open_mode(name, mode, &choice));
  if (file && file->version == 0 && choice == PFA_AS_NAMED) file->flags |= PFA_LISTED;
  return opened(std::move(file), mode, choice);
}
pfa* pfa_fopen_name_auto(const char* name, const char* mode) {
  return pfa_fopen_name(name, mode, PFA_AUTOMATIC);
}
pfa* pfa_fopen_wname(const char16_t* name, const char* mode, int32_t choice) {
  return name ? pfa_fopen_name(plat::ToUtf8(name).c_str(), mode, choice) : nullptr;
}
pfa* pfa_fopen_wname_auto(const char16_t* name, const char* mode) {
  return pfa_fopen_wname(name, mode, PFA_AUTOMATIC);
}

pfa* pfa_fopen_name_exact(const char* name, const char* mode) {
  return name ? opened(pfaOwner(pfa_alloc_parsed_raw(name)), mode, PFA_AS_NAMED) : nullptr;
}

pfa* pfa_fopen_wname_kept(const char16_t* name, const char* mode) {
  if (!name || !mode) return nullptr;
  pfaOwner file(pfa_alloc_parsed_kept(plat::ToUtf8(name).c_str()));
  const bool hasVersion = file && file->version != 0;
  return opened(std::move(file), mode,
                hasVersion     ? PFA_AS_NAMED
                : *mode == 'w' ? PFA_NEXT
                               : PFA_NEWEST);
}

// ---- Closing

namespace {

// Closes the temporary file that was read and written in place of an encrypted one. If `isWhole`,
// all data was written successfully, and is now stored in the real file. Returns a pfaStatus.
int32_t closeSubstitute(pfa* file, bool isWhole) {
  file->flags &= ~PFA_SUBSTITUTE;
  auto* substitute = static_cast<pfa*>(std::exchange(file->stream->handle, nullptr));
  const int32_t stored = isWhole ? pfac_store(substitute) : int32_t{PFA_E_NO_ERROR};
  const int32_t status = pfa_close(substitute);
  pfa_free_zem_file(&substitute);
  return stored ? stored : status;
}

}  // namespace

int32_t pfa_close(pfa* file) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  if (!pfa_is_open(file)) return PFA_E_INACTIVE;
  if (pfa_is_dir(file)) return pfa_close_dir(file);
  int32_t status = file->stream ? pfaFinishText(file) : int32_t{PFA_E_NO_ERROR};
  if (file->stream && file->stream->failure != 0) status = file->stream->failure;
  const int32_t closed = pfa_has_flag(file, PFA_SUBSTITUTE) ? closeSubstitute(file, status == 0)
                                                            : pfaloc_call_FL(file, PfaCloseFile);
  file->flags &= ~PFA_OPEN;
  pfa_update_remote_count(file, false);
  _pfa_open_tracker(file, false);
  pfa_free_stream(&file->stream);
  return status ? status : closed;
}
