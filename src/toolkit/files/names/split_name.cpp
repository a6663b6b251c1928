/*
 * Takes the name in a file record apart into separate text fields and puts it together again.
 * pfa_to_split_name and pfa_from_split_name ask the location which part holds the host, device or
 * folder, whereas pfa_split_to_strings and pfa_put_from_strings copy the stored parts directly. In
 * each sequence the first failure ends the work, because later steps run only while the status is
 * 0.
 */
#include "toolkit/files/names/split_name.h"

#include <string>

#include "toolkit/files/listing.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/names/parse_location.h"
#include "toolkit/files/operations.h"
#include "toolkit/text/copies.h"

namespace {

using View = std::u16string_view;
using FindPart = int32_t(pfa* file);

// The index depends on the location type, so it is asked for each time. If it stays -1, the
// callers return PFA_E_NOT_VALID.
int32_t hostPart(pfa* file) {
  int32_t part = -1;
  pfaloc_get_part_indices(file, &part, nullptr, nullptr);
  return part;
}

int32_t devicePart(pfa* file) {
  int32_t part = -1;
  pfaloc_get_part_indices(file, nullptr, &part, nullptr);
  return part;
}

int32_t pathPart(pfa* file) {
  int32_t part = -1;
  pfaloc_get_part_indices(file, nullptr, nullptr, &part);
  return part;
}

int32_t putPart(pfa* file, FindPart* find, const char16_t* text) {
  // The limit is the size of pfaShortText, so whatever is stored here fits when getPart reads it.
  if (!pfa_is_valid(file) || !text || View(text).size() >= std::size(pfaShortText{})) {
    return PFA_E_INVALID_INPUT;
  }
  // This has to come before `find`, which needs a location type to tell the index.
  if (file->location == PFA_NO_LOCATION) file->location = PFA_STD_FILESYSTEM;
  const int32_t part = find(file);
  return part < 0 ? int32_t{PFA_E_NOT_VALID} : pfa_put_part(file, part, text);
}

int32_t getPart(pfa* file, FindPart* find, pfaShortText& text) {
  text[0] = 0;
  const int32_t part = pfa_is_valid(file) ? find(file) : -1;
  return part < 0 ? int32_t{PFA_E_NOT_VALID} : pfa_get_part(file, part, text, std::size(text));
}

int32_t getNarrow(pfa* file, FindPart* find, pfaNarrow& text) {
  text[0] = 0;
  pfaShortText wide;
  const int32_t status = getPart(file, find, wide);
  return status != 0 ? status : pfa_wstrtos(wide, text, sizeof(text));
}

template <size_t room>
int32_t store(View text, char16_t (&field)[room]) {
  // In a field of 4, abc is copied and the zero goes to index 3; abcd doesn't fit, so the zero
  // goes to index 0 and the field is empty.
  const bool fits = text.size() < room;
  field[fits ? text.copy(field, text.size()) : 0] = 0;
  return fits ? PFA_E_NO_ERROR : PFA_E_NO_SPACE;
}

template <size_t room>
int32_t store(View text, char (&field)[room]) {
  return pfa_wstrtos(std::u16string(text).c_str(), field, room);
}

int32_t splitLocation(pfa* file, pfaSplitName* split) {
  // Only names on a standard disk are split into host and device. For others the whole location
  // goes into `path`, and putLocation recognises it by the two empty fields.
  if (file->location != PFA_STD_FILESYSTEM) {
    split->host[0] = split->device[0] = 0;
    return pfa_get_location(file, split->path);
  }
  pfaShortText host, device;
  int32_t status = pfa_get_host(file, host);
  if (status == 0) status = store(host, split->host);
  if (status == 0) status = pfa_get_device(file, device);
  if (status == 0) status = store(device, split->device);
  return status != 0 ? status : pfa_get_dir_wpath(file, split->path);
}

int32_t putLocation(const pfaSplitName& split, pfa* file) {
  if (!split.host[0] && !split.device[0]) return pfa_set_location(file, split.path, -1);
  int32_t status = pfa_put_host(file, split.host);
  if (status == 0) status = pfa_put_device(file, split.device);
  if (status != 0) return status;
  if (split.path[0]) return pfa_set_dir_path(file, split.path);
  // clearTail leaves the old folder in the record, so it has to be emptied here.
  return putPart(file, pathPart, u"");  // the drive's current folder, as in C:bolt.prt
}

// Removes everything behind the folder from the name in a file record. Returns a pfaStatus.
int32_t clearTail(pfa* file) {
  int32_t status = PFA_E_NO_ERROR;
  for (int32_t part = PFA_PART_NAME; part < PFA_PARTS && status == 0; part++) {
    status = pfa_put_part(file, part, u"");
  }
  file->version = 0;
  file->objectType = OBJ_TYPE_UNKNOWN;
  return status;
}

}  // namespace

// ---- Parts of a location

int32_t pfa_put_host(pfa* file, const char16_t* host) { return putPart(file, hostPart, host); }
int32_t pfa_put_device(pfa* file, const char16_t* device) {
  return putPart(file, devicePart, device);
}
int32_t pfa_put_host_a(pfa* file, const char* host) {
  return host ? pfa_put_host(file, wstr_of(host).c_str()) : int32_t{PFA_E_INVALID_INPUT};
}
int32_t pfa_put_device_a(pfa* file, const char* device) {
  return device ? pfa_put_device(file, wstr_of(device).c_str()) : int32_t{PFA_E_INVALID_INPUT};
}
int32_t pfa_set_dir_path_a(pfa* file, const char* path) {
  return path ? pfa_set_dir_path(file, wstr_of(path).c_str()) : int32_t{PFA_E_INVALID_INPUT};
}

int32_t pfa_get_host(pfa* file, pfaShortText& host) { return getPart(file, hostPart, host); }
int32_t pfa_get_device(pfa* file, pfaShortText& device) {
  return getPart(file, devicePart, device);
}
int32_t pfa_get_host_a(pfa* file, pfaNarrow& host) { return getNarrow(file, hostPart, host); }
int32_t pfa_get_device_a(pfa* file, pfaNarrow& device) {
  return getNarrow(file, devicePart, device);
}

// ---- A record

int32_t pfa_to_split_name(pfa* file, pfaSplitName* split) {
  *split = {};
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  if (pfa_has_part(file, PFA_PART_ITER)) return PFA_E_NO_SPACE;  // a version such as B.2
  int32_t status = splitLocation(file, split);
  if (status != 0 || pfa_is_dir(file)) return status;
  pfaText text;
  status = pfa_get_name_tail_w(file, text);
  if (status == 0) status = store(text, split->name);
  if (status == 0) status = pfa_get_wext(file, text);
  if (status == 0) status = store(text, split->ext);
  return status != 0 ? status : pfa_get_file_version(file, PFA_AS_NAMED, &split->version);
}

int32_t pfa_from_split_name(const pfaSplitName& split, pfa* file) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  // Done first, because the old tail would otherwise count against the room when the new location
  // is put in. After a later failure the old name is therefore gone.
  int32_t status = clearTail(file);
  if (status == 0) status = putLocation(split, file);
  if (status == 0 && !split.name[0] && !split.ext[0]) return pfa_put_obj_type(file, OBJ_TYPE_DIR);
  if (status == 0) status = pfa_put_name(file, split.name);
  if (status == 0) status = pfa_put_ext(file, split.ext);
  // The record keeps 16 bits. 40000 would become -25536, which differs from the given value and is
  // refused.
  if (status == 0 && split.version != static_cast<int16_t>(split.version)) {
    status = PFA_E_INVALID_INPUT;
  }
  if (status != 0) return status;
  file->version = static_cast<int16_t>(split.version);
  file->flags &= ~PFA_LISTED;
  return PFA_E_NO_ERROR;
}

// ---- Texts

int32_t pfa_split_to_strings(const pfa* file, pfaNameTexts* texts) {
  *texts = {};
  if (!pfa_is_valid(file)) return PFA_E_NO_ERROR;
  std::u16string path(pfaPartView(file, PFA_PART_LOC3));
  View name = pfaPartView(file, PFA_PART_NAME);
  View ext = pfaPartView(file, PFA_PART_EXT);
  // If either is too long for its field, both move into the path, so that /a/, bolt and prt become
  // /a/bolt.prt. pfa_put_from_strings undoes this.
  if (name.size() >= sizeof(texts->name) || ext.size() >= sizeof(texts->ext)) {
    path += name;
    if (!ext.empty()) (path += u'.') += ext;
    name = ext = View();
  }
  int32_t status = store(pfaPartView(file, PFA_PART_LOC1), texts->loc1);
  if (status == 0) status = store(pfaPartView(file, PFA_PART_LOC2), texts->loc2);
  if (status == 0) status = store(path, texts->path);
  if (status == 0) status = store(name, texts->name);
  return status != 0 ? status : store(ext, texts->ext);
}

int32_t pfa_put_from_strings(pfa* file, const char* loc1, const char* loc2, const char* path,
                             const char* name, const char* ext) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  std::u16string texts[] = {wstr_of(loc1), wstr_of(loc2), wstr_of(path), wstr_of(name),
                            wstr_of(ext)};
  // These names refer to the entries of `texts`, so changes to them reach the loop below, which
  // needs the entries in the order of the part indices.
  auto& [first, second, folder, last, type] = texts;
  // A path that doesn't end in '/' may carry the name. For /a/bolt.prt the last '/' is at 2, which
  // gives /a/ and bolt.prt; the dot at 4 splits that into bolt and prt. Without a '/', rfind
  // returns npos, and npos + 1 is 0, so all of it is the name.
  if (!folder.empty() && !folder.ends_with(u'/') && last.empty() && type.empty()) {
    last = folder.substr(folder.rfind(u'/') + 1);
    folder.resize(folder.size() - last.size());
    const size_t dot = last.rfind(u'.');
    if (dot != last.npos) {
      type = last.substr(dot + 1);
      last.resize(dot);
    }
  }
  // PFA_PART_ITER isn't replaced, so its length counts too. The sum is checked before the first
  // change, so texts that are too long leave the record as it was.
  size_t length = pfa_part_len(file, PFA_PART_ITER);
  for (const std::u16string& text : texts) length += text.size();
  if (length >= kPfaRoom) return PFA_E_INVALID_INPUT;

  int32_t status = PFA_E_NO_ERROR;
  // All are emptied before any is filled; otherwise a long new folder beside a long old name could
  // exceed the room, although the new texts fit.
  for (int32_t i = 0; i < PFA_PART_ITER && status == 0; i++) status = pfa_put_part(file, i, u"");
  for (int32_t i = 0; i < PFA_PART_ITER && status == 0; i++) {
    status = pfa_put_part(file, i, texts[i].c_str());
  }
  const bool isDir = last.empty() && type == u"DIR";  // as pfa_split_to_strings writes a folder
  file->objectType = isDir ? OBJ_TYPE_DIR : OBJ_TYPE_UNKNOWN;
  return status;
}
