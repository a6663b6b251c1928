/*
 * Lets the files of one location stand for files of another by attaching a second file record, the
 * real one, to a record. Questions about names and folders fetch that record with
 * pfawrap_get_appinfo_pfa, which has the location claim the name again if nothing is attached.
 * Opening a file or folder opens the real one and puts its record into the handle of the stream.
 * Reading, writing and closing find it there, so they depend on a successful open. The
 * registration functions enter these functions for a location type, and the last three functions
 * answer questions about files in general.
 */
#include "toolkit/files/handles/wrapper.h"

#include <string>
#include <string_view>
#include <utility>

#include "platform/plat/text.h"
#include "toolkit/files/handles/attached_owner.h"
#include "toolkit/files/listing.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/registry_calls.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/stream.h"
#include "toolkit/report/errors.h"
#include "toolkit/report/run_mode.h"

namespace {

constexpr int32_t kPath = PFA_PART_LOC3;
constexpr std::u16string_view kDrives = u"pfafs:drives";

// The data attached to a wrapping record. It owns the real record, while the handle of an open
// stream only points to the same one.
struct Info {
  pfaOwner real;

  // The body of a destructor runs before the members are destroyed, so `real` can still be asked
  // here. An open folder is only reported.
  ~Info() {
    if (pfa_is_dir(real.get()) && pfa_is_open(real.get())) {
      dbg_err_info("pfawrap_free_appinfo", "dir is still open");
    }
  }
};

// Gives a duplicated record its own duplicate of the real record, so that two of these objects
// never own the same one. Without data the copy is null.
void copyInfo(void* data, void** copy) {
  const auto* const info = static_cast<Info*>(data);
  *copy = info ? new Info{pfaOwner(pfa_duplicate(info->real.get()))} : nullptr;
}

// Storing and looking up both get their type here, so they agree on the slot and on how its
// content is deleted and copied.
int32_t infoType() { return pfaAttachedType<pfaDelete<Info>, copyInfo>(); }

// Reports a message, but only if the program was started with 57168 as one of its run modes
// (report/run_mode.h), which switches these messages on. `routine` is the name of the calling
// function. `format` contains one %s, which is replaced by `text`.
void trace(const char* routine, const char* format, std::u16string_view text) {
  constexpr int32_t kTraced = 57168;
  // The run mode is asked for once, at the first call, and the answer holds until the program
  // ends.
  static const bool isTraced = run_mode_active(kTraced);
  if (!isTraced) return;
  std::string message = format;
  // `format` must contain %s: without it, find returns npos and replace throws.
  message.replace(message.find("%s"), 2, plat::ToUtf8(text));
  // The finished message is passed as an argument and not as the format, because a file name may
  // contain percent signs.
  dbg_err_info(routine, "%s", message.c_str());
}

// A path that can't be read gives an empty string, so callers can't tell a failure from an empty
// path.
std::u16string pathOf(const pfa* file) {
  pfaText path;
  return pfa_get_part(file, kPath, path, kPfaRoom) == 0 ? path : u"";
}

// ---- Questions

int32_t appendLocation(pfa* file, char16_t* buffer, int16_t* fill, uint32_t room, int32_t first) {
  // The real record is only required to exist. The text itself comes from the parts of `file`, so
  // callers see the wrapping name.
  if (!pfawrap_get_appinfo_pfa(file)) return PFA_E_ERROR;
  int32_t status = PFA_E_NO_ERROR;
  // The last part is included, and the first failure ends the loop. locationText thus appends from
  // PFA_PART_LOC2 up to PFA_PART_LOC3, and neutralText appends PFA_PART_LOC3 alone.
  for (int32_t part = first; part <= kPath && status == 0; part++) {
    status = pfa_append_part(file, part, buffer, fill, static_cast<int32_t>(room));
  }
  return status;
}
int32_t locationText(pfa* file, char16_t* buffer, int16_t* fill, uint32_t room) {
  return appendLocation(file, buffer, fill, room, PFA_PART_LOC2);
}
int32_t neutralText(pfa* file, char16_t* buffer, int16_t* fill, uint32_t room) {
  return appendLocation(file, buffer, fill, room, kPath);
}

int32_t checkAccess(pfa* file, int32_t mode, int32_t folds) {
  pfa* const real = pfawrap_get_appinfo_pfa(file);
  return real ? pfaloc_call_FII(real, PfaAccess, mode, folds) : 0;
}
// A folder is reported as PFA_E_EXIST and not as 1; readEntry compares with exactly that value.
int32_t isFolder(pfa* file) {
  return pfa_is_dir(pfawrap_get_appinfo_pfa(file)) ? int32_t{PFA_E_EXIST} : 0;
}
int32_t isTransient(pfa* file) {
  pfa* const real = pfawrap_get_appinfo_pfa(file);
  return real && pfa_loc_is_transient(real);
}
int32_t tellsCase(pfa* file) {
  pfa* const real = pfawrap_get_appinfo_pfa(file);
  return real && pfa_loc_case_sensitive(real);
}
int32_t fileSize(pfa* file, int64_t* size) {
  pfa* const real = pfawrap_get_appinfo_pfa(file);
  return real ? pfaloc_call_FP(real, PfaGetFileSize, size) : int32_t{PFA_E_ERROR};
}
int32_t parentName(pfa* file, char16_t* name) {
  pfa* const real = pfawrap_get_appinfo_pfa(file);
  pfaText text;
  const int32_t status = real ? pfa_get_top_parent_wname(real, text) : int32_t{PFA_E_ERROR};
  // Copies the whole array, however short the text is, so `name` must have room for kPfaRoom
  // characters.
  if (status == 0) std::char_traits<char16_t>::copy(name, text, kPfaRoom);
  return status;
}
// Returns 0, so the cache of listings keeps none of these. Each belongs to its folder's record.
int32_t isVirtual(pfa*) { return 0; }
int32_t showsNothing(pfa*, pfa*, void*, void*, void*, void*) { return PFA_E_ERROR; }
int32_t isNeverKept(pfa*, void*) { return 0; }

// ---- Folders

pfa* realOf(const pfa_stream* stream) {
  // The cast is right only for streams whose handle was set by openFolder or openReal. The closing
  // functions set the handle to null, which makes later calls fail here instead of using a closed
  // record.
  return stream ? static_cast<pfa*>(stream->handle) : nullptr;
}

int32_t openFolder(pfa* dir, pfa_stream* stream, const char16_t*, const char16_t* pattern,
                   void* extra, int32_t flags) {
  pfa* const real = pfawrap_get_appinfo_pfa(dir);
  if (!real) return PFA_E_ERROR;
  const int32_t status = pfa_open_dir_subset(real, pattern, extra, flags);
  trace("pfawrap_open_dir", status == 0 ? "opened %s" : "couldn't open %s", pathOf(dir));
  if (status != 0) return status;
  // Set only after success, so that reading or closing after a failed open finds no handle. The
  // attached data still owns the record.
  stream->handle = real;
  // This is the result of a successful open: the real folder is open by now, and a caller must not
  // take the value for a failure.
  return PFA_E_NOT_CACHABLE;
}

int32_t closeFolder(pfa*, pfa_stream* stream) {
  pfa* const real = realOf(stream);
  if (!real) return PFA_E_ERROR;
  stream->handle = nullptr;
  return pfa_close(real);
}

// For locations whose files show real files under other names. Makes the file record `entry` name
// the folder `name` within `dir`. Records of folders in such a location have only a path and no
// name. Returns a pfaStatus.
int32_t becomeFolder(pfa* entry, const pfa* dir, std::u16string_view name) {
  std::u16string path = pathOf(dir);
  // In the list of drives, the name "C" becomes the path "c:". Elsewhere the name is added to the
  // path of `dir` with a slash on both sides, so "wrap:/" and "deep.er" give "wrap:/deep.er/".
  if (path == kDrives && name.size() == 1) {
    const char16_t letter = name[0] >= u'A' && name[0] <= u'Z' ? name[0] + (u'a' - u'A') : name[0];
    path = {letter, u':'};
  } else {
    if (!path.ends_with(u'/')) path += u'/';
    path.append(name) += u'/';
  }
  // Replaces the name and extension that readEntry has already copied into `entry`, since the
  // folder's name is now part of the path.
  int32_t status = pfa_put_part(entry, PFA_PART_NAME, u"");
  if (status == 0) status = pfa_put_part(entry, PFA_PART_EXT, u"DIR");
  if (status == 0) status = pfa_put_part(entry, kPath, path.c_str());
  entry->location = dir->location;
  entry->objectType = OBJ_TYPE_DIR;
  return status;
}

// Reads the next entry of the real folder into a new record, then describes the same entry in
// `entry` under the wrapping location. At the end the new record is attached to `entry`, which
// saves claiming the name later.
int32_t readEntry(pfa* dir, pfa_stream* stream, pfa* entry, pfaDirFilter* filter, void* context,
                  int32_t flags) {
  pfa* const realDir = realOf(stream);
  if (!realDir) return PFA_E_ERROR;
  pfa* made = nullptr;
  if (pfa_alloc_zem_file(&made) != 0) return PFA_E_OUT_OF_MEMORY;
  // Frees the record on each early return below, until release() hands it over in the last line.
  pfaOwner real(made);
  int32_t status = pfaloc_call_FLPPPI(realDir, PfaDirReadNext, made, filter, context, flags);
  // Passed on unchanged, because this is also how the end of the listing reaches the caller.
  if (status != 0) return status;
  if (pfa_is_rooted(made)) {
    dbg_err_crash("pfawrap_dir_read_next", "implement me");
    return PFA_E_ERROR;
  }
  pfaText name;
  // The caller may use one record for the whole listing, so what the previous entry left in it is
  // cleared first. At the end of the listing `entry` stays as it was.
  status = pfa_recycle_zem_file(&entry);
  if (status == 0) status = pfa_get_file_wname_masked(made, PFA_WHOLE_FILE, name);
  if (status == 0) status = pfa_copy_name_ext(made, entry);
  if (status == 0) status = pfa_copy_part(made, entry, PFA_PART_ITER);
  entry->version = made->version;

  // The real record needs the location of its folder before it can be asked below whether it is a
  // folder itself.
  if (status == 0) status = pfa_copy_loc_parts(realDir, made);
  if (status != 0) return PFA_E_NO_SPACE;
  const bool isDir = pfaloc_call_F(made, PfaIsFolder) == PFA_E_EXIST;
  made->objectType = OBJ_TYPE_UNKNOWN;
  status = pfa_classify_after_parse(made, isDir ? PFA_PARSE_DIR : PFA_PARSE_TEXT, OBJ_TYPE_UNKNOWN);
  made->flags |= PFA_LISTED;
  // A file keeps its copied name and takes the location of `dir`. A folder carries its name in the
  // path instead.
  if (status == 0) status = isDir ? becomeFolder(entry, dir, name) : pfa_copy_loc_parts(dir, entry);
  if (status != 0) return PFA_E_NO_SPACE;
  entry->flags |= PFA_LISTED;
  return pfawrap_put_appinfo_pfa(entry, real.release());
}

// ---- Opening files

// Opens the real file for `file`, which shows it under another name. The real file is opened in
// binary mode, since `stream` converts the text. The function `open` does the opening. Returns a
// pfaStatus.
template <class Open>
int32_t openReal(pfa* file, pfa_stream* stream, const Open& open) {
  pfa* const real = pfawrap_get_appinfo_pfa(file);
  // A real record has one stream, so it can't be opened a second time before it is closed.
  if (!real || pfa_is_open(real)) return PFA_E_CANT_OPEN;
  if (real->stream) {
    dbg_err_crash("pfawrap_fopen", "preexisting pfa_stream");
  } else {
    real->stream = new pfa_stream;
  }
  real->stream->isBinary = true;
  pfaText name;
  int32_t status = pfa_get_full_wname(real, name);
  if (status == 0) status = open(real, name);
  trace("pfawrap_fopen", (std::to_string(status) + " opening %s").c_str(), name);
  if (status != 0) {
    // Without this, the next attempt would find a stream left over in the real record.
    pfa_free_stream(&real->stream);
    return status;
  }
  // `open` calls the function of the real location directly, so both records are marked as open by
  // hand. closeFile and dropFile take the mark off `file` again.
  real->flags |= PFA_OPEN;
  file->flags |= PFA_OPEN;
  stream->handle = real;
  return PFA_E_NO_ERROR;
}

// The name passed in is ignored, as it is the wrapping one; openReal supplies the full name of the
// real file.
int32_t openStream(pfa* file, pfa_stream* stream, char16_t*, const char16_t* mode, int32_t version,
                   const char16_t* hint, int32_t dependency, int32_t flags) {
  return openReal(file, stream, [&](pfa* real, char16_t* name) {
    return pfaloc_call_FLPPIPII(real, PfaFopen, name, mode, version, hint, dependency, flags);
  });
}

int32_t openDescriptor(pfa* file, pfa_stream* stream, char16_t*, int32_t flags, int32_t permission,
                       int32_t version) {
  return openReal(file, stream, [&](pfa* real, char16_t* name) {
    return pfaloc_call_FLPIII(real, PfaOpen, name, flags, permission, version);
  });
}

int32_t closeFile(pfa* file, pfa_stream* stream) {
  pfa* const real = realOf(stream);
  if (!real) return PFA_E_INVALID_INPUT;
  // The wrapping file counts as closed from here on, even if closing the real one fails.
  file->flags &= ~PFA_OPEN;
  stream->handle = nullptr;
  return pfa_close(real);
}

int32_t dropFile(pfa* file, pfa_stream* stream) {
  pfa* real = realOf(stream);
  if (!real) return PFA_E_INVALID_INPUT;
  file->flags &= ~PFA_OPEN;
  stream->handle = nullptr;
  return pfa_dispose(&real);
}

// ---- Open files: calls `function` with the real file

template <auto function, int32_t otherwise = PFA_E_INVALID_INPUT>
struct OnReal;

// Takes the further parameters from the type of `function`, so that `run` has the same ones after
// the record and the stream. A function fits if it takes the real record first and returns
// int32_t; the small functions below bring others into that form.
template <class... Arguments, int32_t (*function)(pfa*, Arguments...), int32_t otherwise>
struct OnReal<function, otherwise> {
  static int32_t run(pfa*, pfa_stream* stream, Arguments... arguments) {
    pfa* const real = realOf(stream);
    return real ? function(real, arguments...) : otherwise;
  }
};

int32_t putBack(pfa* real, int32_t byte) { return pfa_ungetc(byte, real); }
int32_t readBytes(pfa* real, void* buffer, int32_t* got, int32_t count) {
  return pfa_read_file(real, count, got, buffer);
}
int32_t readLine(pfa* real, char* buffer, int32_t* got, int32_t count) {
  return pfa_read_line(real, count, got, buffer);
}
int32_t writeBytes(pfa* real, const void* buffer, int32_t count, int32_t) {
  return pfa_write_file(real, count, buffer);
}
int32_t setBuffer(pfa* real, char* buffer) {
  pfa_setbuf(real, buffer);
  return PFA_E_NO_ERROR;
}
int32_t setPosition(pfa* real, int64_t* position) { return pfa_set_file_position(real, *position); }

int32_t copyToMarker(pfa* from, pfa_stream* stream, pfa* to, pfa_stream* toStream,
                     const char* marker, void* end) {
  // `to` and `toStream` are the file to which the bytes are copied. If that file is kept in a
  // different kind of place than `from`, the type of its stream's handle is unknown, and the copy
  // is refused.
  const bool isWrapped = from->location == to->location;
  pfa *const real = realOf(stream), *const target = isWrapped ? realOf(toStream) : nullptr;
  return real && target ? pfaloc_call_FLFLPP(real, PfaCopyThruCookie, target, marker, end)
                        : int32_t{PFA_E_INVALID_INPUT};
}

}  // namespace

// ---- The real file

pfa* pfawrap_get_appinfo_pfa(pfa* file) {
  const Info* info = pfaAttached<Info>(file, infoType());
  if (!info) {
    const std::u16string path = pathOf(file);
    trace("pfawrap_get_appinfo_pfa", "regenerating for %s", path);
    const size_t colon = path.find(u':');
    // Passing null for the last argument asks only for the record, not for the parts of the name.
    // The second pointer starts at the colon: for "wrap:/deep.er/" it is ":/deep.er/". Both point
    // into `path`, which has to outlive the call.
    const int32_t status =
        pfaloc_call_FPPP(file, PfaClaimLocation, path.c_str(),
                         colon == path.npos ? nullptr : path.c_str() + colon, nullptr);
    info = pfaAttached<Info>(file, infoType());
    if (status != 0) trace("pfawrap_get_appinfo_pfa", "no one claims %s", path);
    if (status != 0 || !info) return nullptr;
  }
  pfa* const real = info->real.get();
  // `file` decides the version. A change to it reaches the real record at the next call of this
  // function, for instance when the file is opened.
  if (real && real->version != file->version) real->version = file->version;
  return real;
}

int32_t pfawrap_put_appinfo_pfa(pfa* file, pfa* real) {
  // Takes ownership at once, so `real` is also freed if no slot can be had. The caller must not
  // use it after a failure.
  pfaOwner owner(real);
  void** const slot = pfa_attached_slot(file, infoType(), true);
  if (!slot) {
    dbg_err_crash("pfawrap_dir_read_next", "can't get apinfo");
    return PFA_E_ERROR;
  }
  // The new data is in the slot before the old is deleted. Pointers to the previous real record
  // are invalid afterwards.
  pfaDelete<Info>(std::exchange(*slot, new Info{std::move(owner)}));
  return PFA_E_NO_ERROR;
}

// ---- Registration

void pfawrap_register_stream_methods(int32_t type, bool dropsFile) {
  if (dropsFile) {
    pfaRegister<PfaCloseFile, dropFile>(type);
  } else {
    pfaRegister<PfaCloseFile, closeFile>(type);
  }
  // Reading or putting back a byte without a real file gives -1, while the functions below answer
  // with PFA_E_INVALID_INPUT.
  pfaRegister<PfaFgetc, OnReal<pfa_fgetc, -1>::run>(type);
  pfaRegister<PfaUngetc, OnReal<putBack, -1>::run>(type);
  pfaRegister<PfaReadFile, OnReal<readBytes>::run>(type);
  pfaRegister<PfaFgets, OnReal<readLine>::run>(type);
  pfaRegister<PfaWriteFile, OnReal<writeBytes>::run>(type);
  pfaRegister<PfaFputs, OnReal<pfa_fputs>::run>(type);
  pfaRegister<PfaFlushFile, OnReal<pfa_flush>::run>(type);
  pfaRegister<PfaCopyThruCookie, copyToMarker>(type);
  pfaRegister<PfaSetbuf, OnReal<setBuffer>::run>(type);
  pfaRegister<PfaGetFilePosition, OnReal<pfa_get_file_position>::run>(type);
  pfaRegister<PfaSetFilePosition, OnReal<setPosition>::run>(type);
  pfaRegister<PfaRewindFile, OnReal<pfa_rewind>::run>(type);
  pfaRegister<PfaUnwindFile, OnReal<pfa_unwind>::run>(type);
  pfaRegister<PfaFseek, OnReal<pfa_fseek>::run>(type);
}

void pfawrap_register_methods(int32_t type) {
  // False, because the attached data owns the real record: closing must leave it in place for the
  // next use.
  pfawrap_register_stream_methods(type, false);
  pfaRegister<PfaGetLocationString, locationText>(type);
  pfaRegister<PfaGetNeutralLocation, neutralText>(type);
  pfaRegister<PfaAccess, checkAccess>(type);
  pfaRegister<PfaDirOpen, openFolder>(type);
  pfaRegister<PfaDirClose, closeFolder>(type);
  pfaRegister<PfaDirReadNext, readEntry>(type);
  pfaRegister<PfaDirCacheEligible, isNeverKept>(type);
  pfaRegister<PfaIsVirtualFolder, isVirtual>(type);
  pfaRegister<PfaTopParentName, parentName>(type);
  pfaRegister<PfaGetUIInfo, showsNothing>(type);
  pfaRegister<PfaIsFolder, isFolder>(type);
  pfaRegister<PfaLocIsTransient, isTransient>(type);
  pfaRegister<PfaCaseSensitiveLoc, tellsCase>(type);
  pfaRegister<PfaGetFileSize, fileSize>(type);
  pfaRegister<PfaOpen, openDescriptor>(type);
  pfaRegister<PfaFopen, openStream>(type);
}

// ---- The name of the place that contains a file

int32_t pfa_get_top_parent_wname(pfa* file, pfaText& name) {
  *name = 0;
  const int32_t status = pfaloc_call_FP(file, PfaTopParentName, name);
  const auto change = pfaUserInterface().parentName;
  // Without a function that changes names, the answer of the location stands as it is.
  if (status != 0 || !change) return status;
  pfaLongNarrow narrow, scratch;
  const std::string text = plat::ToUtf8(name);
  // copy returns the number of bytes it copied, so the 0 lands right behind them. Longer text is
  // cut to leave room for it.
  narrow[text.copy(narrow, sizeof(narrow) - 1)] = 0;
  change(file, narrow, scratch);
  const std::u16string changed = plat::ToUtf16(narrow);
  // A text of exactly kPfaRoom characters is also refused, as its final 0 wouldn't fit. `name`
  // then still holds the unchanged answer.
  if (changed.size() >= kPfaRoom) return PFA_E_NO_SPACE;
  name[changed.copy(name, kPfaRoom - 1)] = 0;
  return PFA_E_NO_ERROR;
}

int32_t pfa_get_top_parent_name(pfa* file, pfaNarrow& name) {
  pfaText wide;
  *name = 0;
  const int32_t status = pfa_get_top_parent_wname(file, wide);
  return status == 0 ? pfa_wstrtos(wide, name, sizeof(name)) : status;
}

int32_t pfa_get_file_owners(pfa* file, char* owner, char* group, char* sameOwner) {
  return pfa_is_valid(file) ? pfaloc_call_FPPP(file, PfaGetOwners, owner, group, sameOwner)
                            : int32_t{PFA_E_NOT_VALID};
}
