#include "toolkit/files/services/files_by_name.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "platform/plat/text.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/files/names/path_text_files.h"
#include "toolkit/files/names/remote.h"
#include "toolkit/files/names/versioned_name.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/services/as_written.h"
#include "toolkit/files/services/versions_by_name.h"
#include "toolkit/files/stream.h"
#include "toolkit/files/versions.h"
#include "toolkit/memory/array.h"
#include "toolkit/report/console.h"
#include "toolkit/runtime/table.h"
#include "toolkit/unicode/classes.h"

namespace {

using View = std::u16string_view;

bool readStatus(const char16_t* name, win::Status<int64_t>* status) {
  return name && btk_stat64(plat::ToUtf8(name).c_str(), status) == 0;
}

bool isThere(const std::u16string& name) { return btk_access(plat::ToUtf8(name).c_str(), 0) == 0; }

}  // namespace

// ---- Questions

int32_t wfile_access(const char16_t* name, int32_t mode) {
  if (mode == 0 && file_mtime_w(name, nullptr)) return 0;
  const pfaOwner file = pfaExistingFile(name);
  if (!file || !find_file_case_variant(file.get())) return -1;
  return mode == 0 || pfa_access(file.get(), mode) ? 0 : -1;
}

int32_t file_access_a(const char* name, int32_t mode) {
  return name ? pfa_access(pfaExistingFile(plat::ToUtf16(name).c_str()).get(), mode) : 0;
}

bool file_exists_w(const char16_t* name) { return wfile_access(name, 0) == 0; }

int32_t file_is_local_w(const char16_t* name) {
  const pfaOwner file(name ? pfa_alloc_parsed_w(name) : nullptr);
  return pfa_is_local_host(file.get()) == 1;
}

int32_t file_mtime_w(const char16_t* name, int64_t* time) {
  win::Status<int64_t> status;
  if (!readStatus(name, &status)) return 0;
  if (time) *time = status.written;
  return 1;
}

int32_t file_ctime_w(const char16_t* name, int32_t* time) {
  win::Status<int64_t> status;
  if (!readStatus(name, &status)) return 0;
  if (time) *time = static_cast<int32_t>(status.changed);
  return 1;
}

// ---- Names

pfa* pfa_with_default_ext(const char16_t* name, const char16_t* ext, bool onlyWithout) {
  pfaOwner file(name ? pfa_alloc_parsed_w(name) : nullptr);
  if (!file) return nullptr;
  const bool stays =
      onlyWithout && !pfa_is_dir(file.get()) && pfa_has_part(file.get(), PFA_PART_EXT);
  if (ext && *ext && !stays && pfa_put_part(file.get(), PFA_PART_EXT, ext) != 0) return nullptr;
  pfa_put_version(file.get(), 0);
  return file.release();
}

int32_t full_name_with_ext_w(const char16_t* name, const char16_t* ext, char16_t* full) {
  if (!name || !full) return BTK_NAME_MISSING;
  const pfaOwner file(pfa_with_default_ext(name, ext, false));
  if (!file) return BTK_NAME_INVALID;
  pfaText text;
  const bool isWritten = pfa_get_full_wname_fold(file.get(), text, true) == 0 && *text;
  pfaGive(isWritten ? text : u"", full);
  return isWritten ? BTK_NAME_OK : BTK_NAME_NOT_PARSED;
}

int32_t lower_base_name_w(const char16_t* name, char16_t* lower) {
  if (!name || !lower) return 0;
  if (!*name) return pfaGive(u"", lower), 1;
  const pfaOwner file(pfa_alloc_parsed_w(name));
  pfaText text;
  if (!file || pfa_fold_name_ext(file.get()) != 0 || pfa_get_full_wname(file.get(), text) != 0) {
    return 0;
  }
  pfaGive(text, lower);
  return 1;
}

bool path_is_rooted_w(const char16_t* path) {
  const View text = path;
  const size_t colon = text.find(u':');
  if (colon != View::npos) return text.substr(colon + 1).starts_with(u'\\');
  const auto first = std::find_if_not(text.begin(), text.end(), btk_iswspace);
  return first != text.end() && *first == u'\\';
}

// ---- Changes

int32_t copy_file_by_name_w(const char16_t* from, const char16_t* to) {
  const pfaOwner source = pfaExistingFile(from);
  const pfaOwner target(to ? pfa_alloc_parsed_w(to) : nullptr);
  if (!source || !target) return 0;
  pfa_exists_or_unversioned(source.get());
  return pfa_copy_file(false, source.get(), PFA_AS_NAMED, target.get(), PFA_AS_NAMED) == 0;
}

int32_t move_file_by_name(const char* from, const char* to) {
  const pfaOwner source = pfaExistingFile(from ? plat::ToUtf16(from).c_str() : nullptr);
  const pfaOwner target(to ? pfa_alloc_parsed(to) : nullptr);
  return source && target ? pfa_move_file(source.get(), target.get())
                          : int32_t{PFA_E_INVALID_INPUT};
}

int32_t delete_file_by_name_w(const char16_t* name) {
  const pfaOwner file = pfaExistingFile(name);
  if (file) static_cast<void>(pfa_delete_file(file.get(), PFA_DELETE_NAMED));
  return 0;
}
int32_t delete_file_by_name(const char16_t* name) { return delete_file_by_name_w(name); }

int32_t set_file_writable_w(const char16_t* name, bool on) {
  const pfaOwner file = pfaExistingFile(name);
  if (!file) return PFA_E_ERROR;
  const int32_t status = pfa_put_obj_type(file.get(), OBJ_TYPE_PLAIN);
  return status != 0 ? status : pfa_make_file_read_only(file.get(), !on);
}

int32_t close_and_drop_copy(pfa* file, const char16_t* name, const char* mode,
                            const char16_t* copy) {
  const int32_t status = pfa_close(file);
  const bool isRead = mode && std::string_view(mode) == "r";
  if (isRead && name && copy && View(name) != copy) delete_file_by_name_w(copy);
  return status == 0 ? 0 : -1;
}

// ---- Renaming

const char16_t* find_version_dot_w(const char16_t* name) {
  const View text = name;
  const size_t first = text.find(u'.', text.find_last_of(u"\\/") + 1);
  const size_t second = first == View::npos ? first : text.find(u'.', first + 1);
  return second == View::npos ? nullptr : name + second;
}

namespace {

std::u16string numbered(const std::u16string& name, int32_t version) {
  return name + u"." + plat::ToUtf16(std::to_string(version));
}

bool move(const std::u16string& from, const std::u16string& to) {
  return move_file_by_name(plat::ToUtf8(from).c_str(), plat::ToUtf8(to).c_str()) == 0;
}

std::u16string withoutVersion(const std::u16string& name) {
  const size_t dot = name.rfind(u'.');
  if (dot == name.npos || name.find_first_of(u"\\/", dot) != name.npos) return name;
  const View ending = View(name).substr(dot + 1);
  return ending == u"*" || pfaVersionOfText(ending) != 0 ? name.substr(0, dot) : name;
}

// Moves all versions of a file: bolt.prt.1, bolt.prt.2 and so on. `from` and `to` are names without
// a version. Returns false if there are none, or one can't be moved.
bool moveVersions(const std::u16string& from, const std::u16string& to) {
  if (zem_get_highest_version(from.c_str()) < 1) return false;
  uint16_t* versions = nullptr;
  zem_get_all_versions(from.c_str(), &versions, 0, 0);
  bool isDone = versions != nullptr;
  for (int32_t before = 0; const int32_t version : xar_elements(versions)) {
    // Version 1 is in the list twice if both "bolt.prt" and "bolt.prt.1" exist. Skip the second
    // one.
    if (version == before) continue;
    before = version;
    std::u16string source = numbered(from, version);
    if (version == 1 && !isThere(source)) source = from;
    if (!(isDone = move(source, numbered(to, version)))) break;
  }
  xar_free(&versions);
  return isDone;
}

}  // namespace

int32_t File_rename(const char16_t* from, const char16_t* to) {
  constexpr size_t kLongest = 256;
  if (View(from).size() > kLongest || View(to).size() > kLongest) {
    msg_printf("File_rename: invalid filenames :\n %ws \n %ws\n", from, to);
    return 0;
  }
  const bool isEach = find_version_dot_w(from) && View(from).ends_with(u".*");
  return isEach ? moveVersions(withoutVersion(from), withoutVersion(to)) : move(from, to);
}
