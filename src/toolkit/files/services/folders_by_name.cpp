#include "toolkit/files/services/folders_by_name.h"

#include <algorithm>
#include <string>

#include "platform/plat/text.h"
#include "toolkit/files/folders/local_disk.h"
#include "toolkit/files/listing.h"
#include "toolkit/files/location.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/current_dir.h"
#include "toolkit/files/names/path_text.h"
#include "toolkit/files/names/versioned_name.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/services/as_written.h"
#include "toolkit/runtime/table.h"

// ---- Questions

int32_t wpath_is_directory(const char16_t* path) {
  return path && path_is_directory(plat::ToUtf8(path).c_str());
}

bool path_is_directory(const char* path) {
  if (!path || !*path) return false;
  const uint32_t attributes = btk_GetFileAttributesA(path);
  return attributes != win::NO_ATTRIBUTES && (attributes & win::ATTRIBUTE_FOLDER) != 0;
}

btkEntryKind path_kind_w(const char16_t* name) {
  const pfaOwner file = pfaExistingFile(name);
  if (!pfa_access(file.get(), 0)) return BTK_ENTRY_MISSING;
  return pfa_is_dir(file.get()) ? BTK_ENTRY_FOLDER : BTK_ENTRY_FILE;
}

bool name_is_dir_w(const char16_t* name) {
  const pfaOwner file(name ? pfa_alloc_parsed_w(name) : nullptr);
  return pfa_is_dir(file.get());
}

bool name_in_dir_is_dir_w(const char16_t* dir, const char16_t* name) {
  pfaText whole;
  return zem_cat_full_path_name(nullptr, nullptr, dir, name, 0, whole) && name_is_dir_w(whole);
}

bool dir_is_writable_w(const char16_t* dir) {
  if (!dir || !*dir) return pfa_access(pfa_get_cur_dir(), 2) != 0;
  const pfaOwner folder(pfa_alloc_dir_wide(dir));
  return pfa_access(folder.get(), 2) != 0;
}

// ---- Names

int32_t name_in_dir_w(const char16_t* file, const char16_t* dir, const char16_t* below,
                      pfaText& full) {
  pfaOwner place(pfa_alloc_dir_wide(dir));
  const std::u16string name = file ? file : u"";
  std::u16string path = below ? below : u"";
  full[0] = 0;  // only here, since `full` may be one of the arguments
  if (!place) return BTK_NAME_MISSING;
  if (!path.empty()) {
    std::ranges::replace(path, u'%', u'/');
    const char16_t* const relative = path.c_str() + path.starts_with(u'/');
    if (pfa_descend(place.get(), relative, place.get()) != 0) return BTK_NAME_NOT_PARSED;
  }
  if (!name.empty()) place.reset(pfa_alloc_parsed_base_w(place.get(), name.c_str()));
  return pfa_get_full_wname(place.get(), full) == 0 ? BTK_NAME_OK : BTK_NAME_NOT_PARSED;
}

// ---- The current folder

int32_t get_cur_dir_w(pfaText& dir) { return pfa_get_full_wname(pfa_get_cur_dir(), dir) == 0; }

int32_t set_cur_dir_w(const char16_t* dir) {
  const pfaOwner folder(dir ? pfa_alloc_parsed_w(dir) : nullptr);
  return folder && pfa_chdir(folder.get()) == 0;
}

// ---- Changes

int32_t make_dir_like_parent_w(const char16_t* dir, bool unlocks) {
  constexpr int32_t kPermissions = 0777, kOwnerWrites = 0200;
  const pfaOwner made(pfa_alloc_dir_wide(dir));
  pfaScratch parent;
  if (!made || pfa_get_parent(made.get(), &parent) != 0) return 0;
  int32_t mode = 0;
  char owner[32], group[32];
  if (pfa_get_mode(&parent, &mode) != 0) return 0;
  mode &= kPermissions;
  const bool hasOwners = pfa_get_file_owners(&parent, owner, group, nullptr) == 0;

  const bool isUnlocked =
      unlocks && !(mode & kOwnerWrites) && pfa_chmod(&parent, mode | kOwnerWrites) == 0;
  const bool isMade = pfa_make_dir(made.get()) == 0;
  if (isUnlocked) pfa_chmod(&parent, mode);
  if (!isMade) return 0;
  const bool isOwned = hasOwners && pfa_chown(made.get(), owner, group) == 0;
  const int32_t status = made->location == PFA_STD_FILESYSTEM
                             ? pfafs_copy_permissions(&parent, made.get())
                             : pfa_chmod(made.get(), mode);
  return isOwned && status == 0 ? 1 : -1;
}

int32_t move_dir_by_name(const char* from, const char* to) {
  const pfaOwner source(pfa_alloc_dir(from)), target(pfa_alloc_dir(to));
  if (!source || !target) return PFA_E_INVALID_INPUT;
  if (!pfa_access(source.get(), 0)) return PFA_E_NOT_FOUND;
  if (!pfa_access(target.get(), 0)) return pfa_move_dir(source.get(), target.get());
  return pfa_replace_dir(source.get(), target.get());
}

int32_t remove_dir_by_name(const char* dir, bool force, bool recursive) {
  const pfaOwner folder(pfa_alloc_dir(dir));
  return folder && pfa_delete_dir(folder.get(), recursive, force) == 0;
}
int32_t remove_dir_tree(const char* dir, bool force) {
  return remove_dir_by_name(dir, force, true);
}
int32_t remove_dir_tree_w(const char16_t* dir, bool force) {
  return dir && remove_dir_tree(plat::ToUtf8(dir).c_str(), force);
}

int32_t empty_dir_by_name(const char* dir, bool force) {
  const pfaOwner folder(pfa_alloc_dir(dir));
  return folder && pfa_empty_dir(folder.get(), force) == 0;
}
int32_t empty_dir_by_name_w(const char16_t* dir, bool force) {
  return dir && empty_dir_by_name(plat::ToUtf8(dir).c_str(), force);
}
