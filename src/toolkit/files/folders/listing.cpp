/*
 * Opens, reads and closes folders, and makes folder records for paths and searches. An open folder
 * has a stream record; behind it is the location's own listing, one borrowed from the cache, or a
 * substitute folder, and the flags PFA_BORROWS and PFA_SUBSTITUTE tell pfa_close_dir which.
 * Entries are read one at a time through pfaReadEntry, which tells an entry that can't be
 * completed from the end of the listing.
 */
#include "toolkit/files/listing.h"

#include "toolkit/files/folders/dir_filter.h"
#include "toolkit/files/folders/entries.h"
#include "toolkit/files/folders/lending.h"
#include "toolkit/files/host.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/names/parse_location.h"
#include "toolkit/files/names/remote.h"
#include "toolkit/files/stream.h"
#include "toolkit/report/errors.h"

// ---- Opening and closing

void pfa_new_stream_record(pfa* file, pfa_stream** stream) {
  // An older stream record isn't freed here, so the file must not have one.
  file->stream = new pfa_stream;
  file->stream->isBinary = true;
  file->flags |= PFA_OPEN;
  if (stream) *stream = file->stream;
}

// Frees only the record. What the handle refers to must be closed or given back before, because
// the pointer to it is lost here.
static void dropStreamRecord(pfa* dir) {
  delete dir->stream;
  dir->stream = nullptr;
  dir->flags &= ~PFA_OPEN;
}

// Opens the folder `alternate` instead of `dir`: all entries of `dir` are read from it. `pattern`,
// `extra` and `flags` are those of pfa_open_dir_subset. The folder `alternate` is closed and freed
// together with `dir`. Returns a pfaStatus.
static int32_t openAlternate(pfa* dir, pfa* alternate, const char16_t* pattern, void* extra,
                             int32_t flags) {
  if (const int32_t status = pfa_open_dir_subset(alternate, pattern, extra, flags)) {
    dbg_err_info("pfa_open_dir_subset", "alt_dir failed %d", status);
    pfa_dispose(&alternate);
    return status;
  }
  pfa_new_stream_record(dir, nullptr);
  dir->stream->handle = alternate;
  dir->flags |= PFA_SUBSTITUTE;
  return PFA_E_NO_ERROR;
}

int32_t pfa_open_dir_subset(pfa* dir, const char16_t* pattern, void* extra, int32_t flags) {
  if (!pfa_is_dir(dir)) return PFA_E_NOT_VALID;
  if (pfa_is_open(dir) || pfa_is_local_host(dir) == 0) return PFA_E_CANT_OPEN;
  if (const int32_t status = pfa_make_rooted(dir)) return status;
  pfa* alternate = nullptr;
  // A listener can stop the opening with a status, or supply the folder that is opened instead.
  // `dir` has no stream yet, so it stays closed if this fails.
  if (const int32_t status = pfaAskListeners(PFA_OPENS_DIR, dir, flags, &alternate)) return status;
  if (alternate) return openAlternate(dir, alternate, pattern, extra, flags);
  pfaText name;
  if (pfa_get_full_wname(dir, name) != 0) return PFA_E_INVALID_NAME;
  // If the location can't list a subset, the whole folder is read. Without a pattern, that listing
  // may also go to the cache.
  if (pattern && pfaloc_call_F(dir, PfaDirCanOpenSubset) != 0) pattern = nullptr;

  pfa_new_stream_record(dir, nullptr);
  // Needs the stream record, since a cached listing is lent to the stream.
  const pfaLending lending = pfa_dir_from_cache(dir);
  int32_t status = pfaloc_call_FLPPPI(dir, PfaDirOpen, name, pattern, extra, flags);
  if (status == PFA_WHOLE_DIR) {
    status = PFA_E_NO_ERROR;
    pattern = nullptr;
  }
  // With PFA_E_NOT_CACHABLE the folder is open too. Only pfa_add_dir_to_cache learns the
  // difference; the caller gets PFA_E_NO_ERROR for both.
  const bool isOpen = status == PFA_E_NO_ERROR || status == PFA_E_NOT_CACHABLE;
  if (!isOpen || !dir->stream->handle) {
    // Has to come before the stream record, which has the borrowed listing, is deleted.
    if (lending == pfaLending::Lent) pfa_give_dir_back(dir);
    dropStreamRecord(dir);
    return isOpen ? int32_t{PFA_E_ERROR} : status;
  }
  pfa_update_remote_count(dir, true);
  // A listing made with a pattern may lack entries, and later readers would take it for the whole
  // folder.
  if (lending == pfaLending::Unknown && !pattern) pfa_add_dir_to_cache(dir, status);
  pfaTellListeners(PFA_OPENED_DIR, dir, flags);
  return PFA_E_NO_ERROR;
}

int32_t pfa_open_dir(pfa* dir) {
  return pfa_open_dir_subset(dir, nullptr, nullptr, PFA_LIST_FILES | PFA_LIST_DIRS);
}

// Frees the substitute, gives a borrowed listing back, or lets the location close its own. The
// stream record is dropped last, because the handle is needed until then, and also when closing
// returns an error.
int32_t pfa_close_dir(pfa* dir) {
  int32_t status = PFA_E_NO_ERROR;
  pfa_update_remote_count(dir, false);
  if (pfa_has_flag(dir, PFA_SUBSTITUTE)) {
    auto* alternate = static_cast<pfa*>(dir->stream->handle);
    dir->flags &= ~PFA_SUBSTITUTE;
    status = pfa_dispose(&alternate);
  } else if (pfa_has_flag(dir, PFA_BORROWS)) {
    pfa_give_dir_back(dir);
  } else {
    status = pfaloc_call_FL(dir, PfaDirClose);
  }
  dropStreamRecord(dir);
  return status;
}

// ---- Reading

int32_t pfaReadEntry(pfa* dir, pfa* entry, pfaFilterContext* context, bool* fits) {
  *fits = true;
  // `fits` becomes false only if an entry was read but couldn't be completed. The caller can then
  // go on with the next one, while an error with `fits` true means the end or a failed read.
  const int32_t status = pfaloc_call_FLPPPI(dir, PfaDirReadNext, entry, pfa_dir_filter_callback,
                                            context, context->flags | PFA_LIST_TELLS_DIRS);
  if (status != 0) return status;
  const bool tellsInstances = !context->isDir && (context->flags & PFA_LIST_INSTANCES);
  const int32_t completed = pfa_complete_dir_entry(dir, entry, context->isDir, tellsInstances);
  *fits = completed == 0;
  return completed;
}

int32_t pfa_read_dir_entry(pfa* dir, pfa* entry) {
  if (!pfa_is_dir(dir) || !pfa_is_valid(entry)) return PFA_E_NOT_VALID;
  if (!pfa_is_open(dir)) return PFA_E_INACTIVE;
  pfaFilterContext context = {nullptr, PFA_LIST_FILES | PFA_LIST_DIRS, false};
  bool fits;
  return pfaReadEntry(dir, entry, &context, &fits);
}

int32_t pfaReadEntries(pfa* dir, std::vector<pfaOwner>* entries) {
  if (const int32_t status = pfa_open_dir(dir)) return status;
  pfaFilterContext context = {nullptr, PFA_LIST_FILES | PFA_LIST_DIRS, false};
  int32_t status = PFA_E_NO_ERROR;
  bool fitsAll = true;
  // Goes on after an entry that doesn't fit, although its status isn't 0. If one entry fits, the
  // next doesn't and a third does, two are kept, and after PFA_E_QUIT the result is
  // PFA_E_NO_SPACE.
  for (bool fits = true; status == 0 || !fits;) {
    pfa* entry = nullptr;
    if ((status = pfa_alloc_zem_file(&entry)) != 0) break;
    pfaOwner owner(entry);
    status = pfaReadEntry(dir, entry, &context, &fits);
    if (status == 0) entries->push_back(std::move(owner));
    fitsAll = fitsAll && fits;
  }
  const int32_t closed = pfa_close(dir);
  if (status != PFA_E_QUIT) return status;
  return fitsAll ? closed : int32_t{PFA_E_NO_SPACE};
}

// ---- Folders by name

// Returns true if the name doesn't end with a separator. Only then may one be added, because two
// separators at the start of a path would mean a network folder.
template <class Character>
static bool endsOpen(std::basic_string_view<Character> name) {
  return !name.ends_with(Character('/')) && !name.ends_with(Character('\\'));
}

pfa* pfa_alloc_dir(const char* name) {
  if (!name) return nullptr;
  std::string text = name;
  if (text != "pfafs:drives" && endsOpen<char>(text)) text += '/';
  return pfa_alloc_parsed(text.c_str());
}

pfa* pfa_alloc_dir_wide(const char16_t* name) {
  std::u16string text = name ? name : u"";
  if (endsOpen<char16_t>(text)) text += u'/';
  pfa* dir = nullptr;
  // The length includes the added separator. These checks come before the allocation, so a refused
  // name leaves no record behind.
  if (!name || text.size() >= kPfaRoom || pfa_alloc_zem_file(&dir) != 0) return nullptr;
  dir->flags |= PFA_KEEPS_CASE;
  if (pfa_w_parse_to_zem_file(dir, text.c_str()) != 0) pfa_free_zem_file(&dir);
  return dir;
}

int32_t pfa_set_dir_path(pfa* file, const char16_t* path) {
  if (!pfa_is_valid(file) || !path) return PFA_E_INVALID_INPUT;
  if (file->location == PFA_NO_LOCATION) file->location = PFA_STD_FILESYSTEM;
  int32_t part = -1;
  pfaloc_get_part_indices(file, nullptr, nullptr, &part);
  if (part < 0) return PFA_E_NOT_VALID;
  pfaText text;
  const int32_t status = pfaTidyFolder(*path ? path : u"/", text);
  return status != 0 ? status : pfa_put_part(file, part, text);
}

// ---- Searches

int32_t pfa_wildcard_search(pfa* dir, const char16_t* pattern, pfa** result) {
  if (!pfa_is_dir(dir) || !pattern || !result) {
    dbg_err_crash("pfa_wildcard_search", "invalid input");
    return PFA_E_INVALID_INPUT;
  }
  *result = nullptr;
  // Every failure is reported as PFA_E_NOT_FOUND, whatever its reason.
  return pfaloc_call_FPP(dir, PfaWildcardSearch, pattern, result) == 0 ? PFA_E_NO_ERROR
                                                                       : PFA_E_NOT_FOUND;
}

// Makes an open folder without calling PfaDirOpen: a copy of `dir`, named after the pattern, whose
// stream gets `handle`. The handle is stored after the last step that can return an error, so
// after an error it is still the caller's.
int32_t pfa_make_wildcard_dir(pfa* dir, const char16_t* pattern, void* handle, pfa** result) {
  if (!pfa_is_dir(dir) || !pattern || !result) {
    dbg_err_crash("pfa_make_wildcard_dir", "invalid input");
    return PFA_E_INVALID_INPUT;
  }
  constexpr size_t kLongest = 249;
  *result = nullptr;
  pfaOwner found(pfa_duplicate(dir));
  if (!found) return PFA_E_NO_SPACE;
  // A longer pattern is cut, so the name has at most 7 + 249 = 256 characters.
  const std::u16string name = u"search|" + std::u16string(pattern).substr(0, kLongest);
  if (pfa_resolve_rel_text(dir, found.get(), name.c_str()) != 0) return PFA_E_ERROR;
  pfa_stream* stream;
  pfa_new_stream_record(found.get(), &stream);
  stream->handle = handle;
  *result = found.release();
  return PFA_E_NO_ERROR;
}
