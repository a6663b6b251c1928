/*
 * Builds the name of a file record from its pieces: location, name, extension, and then an
 * iteration or a version. Whole names and names with a selection of pieces both end in compose,
 * which adds the pieces to a Text; for a part of the location it gets a temporary record that
 * holds only the selected parts. Neutral names are put together separately, with rules that don't
 * depend on the location. The char functions first build the UTF-16 name and then convert it with
 * pfa_wstrtos.
 */
#include <atomic>
#include <charconv>

#include "platform/plat/text.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/names/record_text.h"
#include "toolkit/files/names/registry_calls.h"
#include "toolkit/files/names/remote.h"
#include "toolkit/files/names/type_queries.h"
#include "toolkit/report/errors.h"
#include "toolkit/report/run_mode.h"
#include "toolkit/text/convert.h"

namespace {

using View = std::u16string_view;

// Switched off by reportVersion around its report. It is shared by all threads, so a report in one
// thread can also hold back one in another.
constinit std::atomic<bool> reportsVersions = true;

// A text in a buffer, to which pieces are added. If a piece doesn't fit, the text becomes empty and
// remains so.
class Text {
 public:
  // Keeps a reference to the caller's buffer and empties it at once, so the buffer must outlive
  // this object.
  explicit Text(pfaText* buffer) : buffer_(*buffer) { clear(); }

  // Adds separator and text together or not at all. The sum must stay below kPfaRoom because the
  // closing zero needs a place: if the room were 10 and 6 units were filled, ".c" would fit and
  // ".prt" would not.
  void add(View separator, View text, bool fold) {
    if (status_ != 0) return;
    const size_t added = separator.size() + text.size();
    if (fill_ + added >= kPfaRoom) return fail(PFA_E_ERROR);
    separator.copy(buffer_ + fill_, separator.size());
    text.copy(buffer_ + fill_ + separator.size(), text.size());
    // The old end marks where the new piece begins, so folding leaves the pieces before it, such
    // as the location, as they are.
    const int16_t start = fill_;
    fill_ += static_cast<int16_t>(added);
    buffer_[fill_] = 0;
    if (fold) wstr_lower_range(buffer_, start, fill_);
  }

  void addVersion(int32_t version) {
    char digits[8];
    const auto end = std::to_chars(digits, std::end(digits), version).ptr;
    // An earlier failure has to keep its own status. Without this check the last line would turn
    // it into PFA_E_NO_SPACE, which is meant for a version that doesn't fit.
    if (status_ != 0) return;
    add(u".", std::u16string(digits, end), false);
    if (status_ != 0) status_ = PFA_E_NO_SPACE;
  }

  // Hands the buffer and the fill position to the method of the file's location. A location
  // without this method adds nothing, and that is no error. Unlike add, this doesn't look at an
  // earlier status, so it has to be the first piece.
  void addLocation(pfa* file, pfaMethod method) {
    const int32_t status = pfaloc_call_FPPS(file, method, buffer_, &fill_, uint32_t{kPfaRoom});
    if (status != 0 && status != PFA_NO_METHOD) fail(status);
  }

  bool isEmpty() const { return fill_ == 0; }
  int32_t status() const { return status_; }

 private:
  void clear() {
    fill_ = 0;
    buffer_[0] = 0;
  }
  // Empties the buffer as well, since a name that is cut off could mean another file.
  void fail(int32_t status) {
    clear();
    status_ = status;
  }

  pfaText& buffer_;
  int16_t fill_ = 0;
  int32_t status_ = PFA_E_NO_ERROR;
};

// Versions from -2 to 0 pass silently. Any other, such as 3, is reported only outside the normal
// run mode and for a file in a PDM location. The name is built in either case.
void reportVersion(pfa* file) {
  const bool isUsual = file->version >= -2 && file->version <= 0;
  if (isUsual || run_mode_is_normal() || !reportsVersions || !pfa_in_pdm_location(file)) return;
  reportsVersions = false;  // writing the report may call this function again
  dbg_err_crash("pfa_get_full_name_low", "%d on %s", file->version,
                plat::ToUtf8(file->text).c_str());
  reportsVersions = true;
}

// Writes the pieces of a file's name that `pieces` selects into `buffer`. `place` holds the
// selected parts of its folder, which takePlace has chosen. `fold` writes name and extension in
// lower case. Returns a pfaStatus.
int32_t compose(pfa* file, pfa* place, pfaText* buffer, bool fold, int32_t pieces) {
  // Records with this flag keep their case, whatever the caller has asked for.
  if (file->flags & PFA_LISTED) fold = false;
  Text text(buffer);
  if (pieces & PFA_WHOLE_LOCATION) {
    text.addLocation(place, PfaGetLocationString);
    // A folder without a location would otherwise have an empty name. The text is also empty after
    // addLocation has failed, but then add does nothing and the error remains.
    if (pfa_is_dir(file) && text.isEmpty()) text.add(u".\\", u"", false);
  }
  if (pieces & PFA_PIECE_NAME) text.add(u"", pfaPartView(file, PFA_PART_NAME), fold);
  if (pieces & PFA_PIECE_EXT && pfa_has_part(file, PFA_PART_EXT) && !pfa_is_dir(file)) {
    text.add(u".", pfaPartView(file, PFA_PART_EXT), fold);
  }
  // An iteration takes the place of the version even if both are set and selected. Without one,
  // Bolt, prt and version 3 give Bolt.prt.3, or bolt.prt.3 if folded.
  if (pieces & PFA_PIECE_ITER && pfa_has_part(file, PFA_PART_ITER)) {
    text.add(u"|", pfaPartView(file, PFA_PART_ITER), false);
  } else if (pieces & PFA_PIECE_VERSION && file->version != 0) {
    text.addVersion(file->version);
  }
  return text.status();
}

// Copies host, drive and folder of `file` into the file record `place`, but only those that
// `pieces` selects. Returns a pfaStatus.
int32_t takePlace(pfa* file, int32_t pieces, pfa* place) {
  int32_t status = pfa_copy_loc_parts(file, place);
  int32_t parts[3];
  pfaloc_get_part_indices(place, &parts[0], &parts[1], &parts[2]);
  // Bit i of `pieces` belongs to parts[i], in the order host, drive, path. With only bit 2 set,
  // host and drive are emptied and the path stays. A negative index means that this location has
  // no such part.
  for (int32_t i = 0; i < 3 && status == 0; i++) {
    if (!(pieces & 1 << i) && parts[i] >= 0) status = pfaPutPart(place, parts[i], u"");
  }
  return status;
}

// Takes the status of the step that has built `text` and converts only if that succeeded. The
// callers make sure that `room` is at least 1, which the first line needs.
int32_t narrow(int32_t status, const pfaText& text, char* buffer, int32_t room) {
  buffer[0] = 0;
  return status != 0 ? status : pfa_wstrtos(text, buffer, room);
}

}  // namespace

// Decides whether name and extension are written in lower case. Plain and unknown types keep their
// case, as do indirect locations and types that ask for it; without a record the answer is true.
bool pfa_names_fold_case(const pfa* file) {
  if (!file) return true;
  if (file->objectType == OBJ_TYPE_PLAIN || file->objectType == OBJ_TYPE_UNKNOWN) return false;
  return file->location != PFA_INDIRECT && !obj_type_keeps_case(file->objectType);
}

// ---- Whole names

int32_t pfa_get_full_name_low(pfa* file, pfaText& buffer, bool fold, int32_t pieces) {
  buffer[0] = 0;
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  reportVersion(file);
  const int32_t location = pieces & PFA_WHOLE_LOCATION;
  // The record itself serves as the place, so its location can only be written as a whole or left
  // out. pfa_get_file_name_mixed_case handles a selection.
  if (location != 0 && location != PFA_WHOLE_LOCATION) {
    dbg_err_crash(__func__, "can't split location");
    return PFA_E_INVALID_INPUT;
  }
  return compose(file, file, &buffer, fold, pieces);
}

int32_t pfa_get_full_wname_fold(pfa* file, pfaText& buffer, bool fold) {
  return pfa_get_full_name_low(file, buffer, fold, PFA_WHOLE_NAME);
}

int32_t pfa_get_full_wname(pfa* file, pfaText& buffer) {
  return pfa_get_full_wname_fold(file, buffer, pfa_names_fold_case(file));
}

// If the record, buffer or room is refused, the buffer isn't touched. Later failures in building
// the name leave it empty.
int32_t pfa_get_full_name_sized(pfa* file, char* buffer, int32_t room, bool fold, int32_t pieces) {
  if (!pfa_is_valid(file) || !buffer || room < 1) return PFA_E_NOT_VALID;
  pfaText text;
  // `text` is passed by reference, so narrow reads it after the name has been written, whatever
  // the order in which the arguments are evaluated.
  return narrow(pfa_get_full_name_low(file, text, fold, pieces), text, buffer, room);
}

int32_t pfa_get_full_name_masked(pfa* file, pfaNarrow& buffer, bool fold, int32_t pieces) {
  return pfa_get_full_name_sized(file, buffer, sizeof(buffer), fold, pieces);
}

int32_t pfa_get_full_name_fold(pfa* file, pfaNarrow& buffer, bool fold) {
  return pfa_get_full_name_masked(file, buffer, fold, PFA_WHOLE_NAME);
}

int32_t pfa_get_full_name(pfa* file, pfaNarrow& buffer) {
  return pfa_get_full_name_fold(file, buffer, pfa_names_fold_case(file));
}

int32_t pfa_get_full_name_long(pfa* file, pfaLongNarrow& buffer) {
  return pfa_get_full_name_sized(file, buffer, sizeof(buffer), pfa_names_fold_case(file),
                                 PFA_WHOLE_NAME);
}

// Tries it out by building the name. The answer is therefore also false if the name can't be
// converted, and for each file outside the local file system.
bool pfa_full_name_fits(pfa* file) {
  pfaNarrow name;
  return pfaloc_is_local_filesystem(file) && pfa_get_full_name(file, name) == 0;
}

// ---- Names with single pieces of the location

int32_t pfa_get_file_name_mixed_case(pfa* file, int32_t pieces, pfaText& buffer, bool fold) {
  buffer[0] = 0;
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  const int32_t location = pieces & PFA_WHOLE_LOCATION;
  // Without a path and a name there would be little to write for a folder, so its last name is
  // returned: b for /a/b/. The other bits of `pieces` have no effect then.
  if (!(pieces & PFA_PIECE_PATH) && !pfa_has_part(file, PFA_PART_NAME)) {
    return pfa_get_name_tail_w(file, buffer);
  }
  if (location == 0 || location == PFA_WHOLE_LOCATION) {
    return pfa_get_full_name_low(file, buffer, fold, pieces);
  }
  if (!pfaloc_is_type_effective(file, PFA_STD_FILESYSTEM)) {
    dbg_err_crash(__func__, "can't split non-standard location %d %s", file->location,
                  plat::ToUtf8(file->text).c_str());
    return PFA_E_INVALID_INPUT;
  }
  // The selection is made in a copy, so `file` keeps its location. Name, extension and version
  // still come from `file`.
  pfa place;
  const int32_t status = takePlace(file, pieces, &place);
  return status != 0 ? status : compose(file, &place, &buffer, fold, pieces);
}

int32_t pfa_get_file_wname_masked(pfa* file, int32_t pieces, pfaText& buffer) {
  return pfa_get_file_name_mixed_case(file, pieces, buffer, pfa_names_fold_case(file));
}

int32_t pfa_get_file_name_mixed_sized(pfa* file, int32_t pieces, char* buffer, int32_t room,
                                      bool fold) {
  if (!pfa_is_valid(file) || !buffer || room < 1) return PFA_E_NOT_VALID;
  pfaText text;
  return narrow(pfa_get_file_name_mixed_case(file, pieces, text, fold), text, buffer, room);
}

int32_t pfa_get_file_name_mixed_a(pfa* file, int32_t pieces, pfaNarrow& buffer, bool fold) {
  return pfa_get_file_name_mixed_sized(file, pieces, buffer, sizeof(buffer), fold);
}

int32_t pfa_get_file_name_masked(pfa* file, int32_t pieces, pfaNarrow& buffer) {
  return pfa_get_file_name_mixed_a(file, pieces, buffer, pfa_names_fold_case(file));
}

// ---- Names that are the same on every system

int32_t pfa_get_neutral_name(pfa* file, pfaText& buffer) {
  buffer[0] = 0;
  if (!pfa_is_valid(file) || file->objectType == OBJ_TYPE_UNKNOWN) return PFA_E_NOT_VALID;
  // Depends on the type alone. PFA_LISTED, indirect locations and types that keep their case,
  // which matter for the other names, are ignored.
  const bool fold = file->objectType != OBJ_TYPE_PLAIN;
  Text text(&buffer);
  text.addLocation(file, PfaGetNeutralLocation);
  if (pfa_is_dir(file) && text.isEmpty()) text.add(u"./", u"", false);
  text.add(u"", pfaPartView(file, PFA_PART_NAME), fold);
  if (!pfa_is_dir(file) && pfa_has_part(file, PFA_PART_EXT)) {
    text.add(u".", pfaPartView(file, PFA_PART_EXT), fold);
  }
  // An iteration is never written in this form and doesn't suppress the version.
  if (file->version != 0) text.addVersion(file->version);
  return text.status();
}

// ---- The last name alone

int32_t pfa_get_name_tail_w(const pfa* file, pfaText& buffer) {
  buffer[0] = 0;
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  if (!pfa_is_dir(file)) return pfa_get_part(file, PFA_PART_NAME, buffer, kPfaRoom);
  // Goes from the last part of the location to the first and skips a bare "/". With C in loc2 and
  // "/" in loc3 the result comes from the drive.
  for (int32_t part = PFA_PART_LOC3; part >= PFA_PART_LOC1; part--) {
    const View text = pfaPartView(file, part);
    if (text.empty() || text == u"/") continue;
    return pfa_get_part_last_component(file, part, u'/', buffer);
  }
  // A folder with no usable part has an empty last name, which counts as success.
  return PFA_E_NO_ERROR;
}

int32_t pfa_get_name_tail_n(const pfa* file, char* buffer, int32_t room) {
  if (!pfa_is_valid(file) || !buffer || room < 1) return PFA_E_NOT_VALID;
  pfaText text;
  return narrow(pfa_get_name_tail_w(file, text), text, buffer, room);
}

int32_t pfa_get_name_tail(const pfa* file, pfaNarrow& buffer) {
  return pfa_get_name_tail_n(file, buffer, sizeof(buffer));
}

int32_t pfa_get_ext_sized(pfa* file, char* buffer, int32_t room) {
  if (!pfa_is_valid(file) || !buffer || room < 1) return PFA_E_NOT_VALID;
  pfaText text;
  return narrow(pfa_get_wext(file, text), text, buffer, room);
}

int32_t pfa_get_ext(pfa* file, pfaNarrow& buffer) {
  return pfa_get_ext_sized(file, buffer, sizeof(buffer));
}

// Turns the result of the conversion into a pfaStatus. Text that is too long or invalid is also
// reported; the other failures are only returned.
int32_t pfa_wstrtos(const char16_t* text, char* buffer, int32_t room) {
  switch (wstr_to_str_buf(text, buffer, room)) {
    case BTK_TEXT_FITS:
      return PFA_E_NO_ERROR;
    case BTK_TEXT_TOO_LONG:
      dbg_err_info(__func__, "no space for wstrtos");
      return PFA_E_NO_SPACE;
    case BTK_TEXT_INVALID:
      dbg_err_info(__func__, "invalid wstrtos");
      return PFA_E_INVALID_NAME;
    case BTK_TEXT_NO_MEMORY:
      return PFA_E_OUT_OF_MEMORY;
    case BTK_TEXT_BAD_ARGUMENT:
      return PFA_E_INVALID_INPUT;
  }
  return PFA_E_ERROR;
}
