#include "toolkit/files/streams/container.h"

#include <algorithm>
#include <cstring>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "platform/plat/text.h"
#include "toolkit/containers/attached_data.h"
#include "toolkit/files/folders/local_disk.h"
#include "toolkit/files/host.h"
#include "toolkit/files/names.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/stream.h"
#include "toolkit/files/streams/file_system.h"
#include "toolkit/files/streams/replacement.h"
#include "toolkit/memory/array.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/table.h"

namespace {

constexpr char kMagic[] = {'\x1D', '\x9F', '\xA5', '\xA6'};
constexpr int32_t kKeyRoom = 32;

pfacChoice* choose = nullptr;  // null: encryption is off
uint8_t key[kKeyRoom];
int32_t keyLength = 0;

// A list of the full names of all encrypted files. A file has only one name there (listedName),
// however it was opened.
class FileList {
 public:
  bool has(const std::string& name) const {
    const std::lock_guard lock(mutex_);
    return names_.contains(name);
  }
  bool add(const std::string& name) {
    const std::lock_guard lock(mutex_);
    return names_.insert(name).second;
  }
  void remove(const std::string& name) {
    const std::lock_guard lock(mutex_);
    names_.erase(name);
  }
  // Updates the list of encrypted files after a file or folder was renamed from `from` to `to`. If
  // the list contained a file with the new name before, that entry is removed, since the file was
  // replaced.
  void move(const std::string& from, const std::string& to) {
    const std::lock_guard lock(mutex_);
    std::vector<std::string> moved;
    std::erase_if(names_, [&](const std::string& name) {
      const bool isMoved = isIn(name, from);
      if (isMoved) moved.push_back(to + name.substr(from.size()));
      return isMoved || isIn(name, to);
    });
    names_.insert(moved.begin(), moved.end());
  }
  void removeAll(const std::string& place) {  // a file, or a folder with all files in it
    const std::lock_guard lock(mutex_);
    std::erase_if(names_, [&](const std::string& name) { return isIn(name, place); });
  }
  template <class Visit>
  void visit(Visit visit) const {
    const std::lock_guard lock(mutex_);
    std::for_each(names_.begin(), names_.end(), visit);
  }

 private:
  static bool isIn(const std::string& name, const std::string& place) {
    return name.starts_with(place) && (name.size() == place.size() || name[place.size()] == '\\');
  }

  mutable std::mutex mutex_;
  std::set<std::string> names_;
};

FileList& files() {
  static auto* const list = new FileList;  // never freed, because it is used until the process ends
  return *list;
}

std::string nameOf(pfa* file) {
  pfaScratch rooted;
  pfaLongNarrow name;
  const bool isNamed = pfa_copy_record(file, &rooted) == 0 && pfa_make_rooted(&rooted) == 0 &&
                       pfa_get_full_name_long(&rooted, name) == 0;
  return isNamed ? name : "";
}

// Returns the name under which the file `path` on the local disk is listed. It has no links in it.
// With `isMoved`, the path means a link itself, not the file that it leads to.
std::string listedName(const std::string& path, bool isMoved = false) {
  const plat::Disk& disk = btk_disk();
  std::string real = isMoved ? "" : disk.realPath(path.c_str());
  if (real.empty()) {
    const size_t end = path.rfind('/') + 1;
    const std::string folder = end > 0 ? path.substr(0, end) : "./";
    real = disk.realPath(folder.c_str());
    if (real.empty()) real = folder;
    if (!real.ends_with('/')) real += '/';
    real += path.substr(end);
  }
  std::replace(real.begin(), real.end(), '/', '\\');
  return "C:" + real;
}

std::string listedNameOf(pfa* file) {
  return file->location == PFA_STD_FILESYSTEM ? listedName(pfafs_path(file)) : nameOf(file);
}

// Returns the name under which a file is listed if its name is spelt exactly so. This also works
// after the file was moved away: another file whose name differs in case isn't taken for it.
std::string earlierNameOf(pfa* file) {
  pfaScratch exact;
  if (pfa_copy_record(file, &exact) != 0) return "";
  exact.flags |= PFA_LISTED;
  return file->location == PFA_STD_FILESYSTEM ? listedName(pfafs_path(&exact), true) : nameOf(file);
}

// ---- The real file and its plain contents

int32_t targetType() {
  static const int32_t type = [] {
    int32_t number = -1;
    cbdata_register_type_locked(
        [](void* data) {
          auto* target = static_cast<pfa*>(data);
          pfa_dispose(&target);
        },
        nullptr, nullptr, &number);
    return number;
  }();
  return type;
}

// Returns a record of the file that is read or written when `file` is opened. Its name has no links
// in it, and remains valid when the current folder changes. An existing file may differ in letter
// case, unless it is emptied (`isAnew`). Returns null on failure.
pfaOwner containerOf(pfa* file, bool isAnew) {
  pfaOwner container(pfa_duplicate(file));
  if (!container) return nullptr;
  bool isNew = isAnew;
  if (!isAnew && !pfa_access(container.get(), 0)) {
    isNew = pfa_use_unversioned(container.get()) != 0;
  }
  if (file->location != PFA_STD_FILESYSTEM) return container;
  const auto pathOf = isNew ? pfafs_new_path : pfafs_path;
  const std::string name = listedName(pathOf(container.get()));
  container.reset(pfa_alloc_os_path(plat::ToUtf16(name).c_str()));
  if (container) container->flags |= PFA_LISTED;
  return container;
}

// Decrypts the file `container` into the temporary file `scratch`. Fails for a file that isn't
// encrypted: its contents would be lost when the temporary file is written back. Returns a
// pfaStatus.
int32_t decipher(pfa* container, pfa* scratch) {
  int32_t status = pfa_fopen_a(container, PFA_AS_NAMED, "rb");
  if (status != 0) return status;
  char magic[sizeof kMagic];
  int32_t got = 0;
  status = pfa_read_file(container, sizeof magic, &got, magic);
  if (status == 0 && got == sizeof magic && pfac_has_magic(magic)) {
    status = pfa_and_copy(container, scratch, key, keyLength, true);
  } else if (status == 0) {
    dbg_err_info("pfac_preread", "%s: unrecognized file format", nameOf(container).c_str());
    status = PFA_E_CANT_OPEN;
  }
  const int32_t closed = pfa_close(container);
  return status != 0 && status != PFA_E_QUIT ? status : closed;
}

int32_t opening(int32_t, void*, pfa* file, const char* mode, pfa** substitute) {
  return pfac_open(file, mode, substitute);
}

int32_t moved(int32_t, void*, pfa* from, pfa* to) {
  // A file that was encrypted on the way is listed already.
  if (!pfac_enciphers_copy(from, to)) pfac_renamed(from, to);
  return 0;
}

// Called after a file was copied: lists the copy as encrypted if the original is. When only one of
// the two was opened as plain bytes (PFA_RAW), the copy is encrypted or decrypted on the way, and
// is listed correctly already. Always returns 0.
int32_t copied(int32_t, void*, pfa* from, pfa* to) {
  const bool isByDisk = from->location == PFA_STD_FILESYSTEM && to->location == PFA_STD_FILESYSTEM;
  const bool isSame = isByDisk || pfa_has_flag(from, PFA_RAW) == pfa_has_flag(to, PFA_RAW);
  if (pfac_enciphers_copy(from, to)) return 0;  // the copy is listed already
  if (files().has(listedNameOf(from))) {
    files().add(listedNameOf(to));
  } else if (isSame) {
    files().remove(listedNameOf(to));
  }
  return 0;
}

}  // namespace

int32_t pfac_open(pfa* file, const char* mode, pfa** substitute) {
  if (!pfac_is_on() || *substitute || pfa_has_flag(file, PFA_RAW)) return PFA_E_NO_ERROR;
  const std::string letters = mode;
  const auto has = [&letters](char letter) { return letters.find(letter) != letters.npos; };
  const bool isAnew = has('w');
  const bool writes = isAnew || has('a') || has('+');

  pfaOwner container = containerOf(file, isAnew);
  if (!container) return PFA_E_CANT_OPEN;
  const bool isThere = pfa_access(container.get(), 0);
  if (!files().has(listedNameOf(container.get()))) {
    // `isNew` says that the file is created or loses its old contents. Only then may it become an
    // encrypted file; a plain file to which data are added stays plain.
    const bool isNew = isAnew || (has('a') && !isThere);
    if (!isNew || choose(file, nameOf(file).c_str()) == 0) return PFA_E_NO_ERROR;
  } else if (!isThere && !isAnew && !has('a')) {
    return PFA_E_NO_ERROR;  // opening the file will fail
  }
  // Closing writes a new file beside the old one. If that can't work, no changes may be taken.
  pfaScratch folder;
  if (writes && (pfa_get_parent(container.get(), &folder) != 0 || !pfa_access(&folder, 2))) {
    return PFA_E_NO_ACCESS;
  }

  pfaOwner scratch(pfafs_alloc_scratch_pfa());
  if (!scratch) return PFA_E_CANT_OPEN;
  container->flags |= PFA_RAW;
  container->encoding = ENC_T_RAW;
  if (isThere && !isAnew) {
    if (const int32_t status = decipher(container.get(), scratch.get())) return status;
    if (!has('a')) static_cast<void>(pfa_rewind(scratch.get()));
  }
  const char* const way = has('a') ? "a+" : writes ? nullptr : "r";
  if (way && !pfafs_set_scratch_mode(scratch.get(), way)) return PFA_E_CANT_OPEN;
  if (writes) *pfa_attached_slot(scratch.get(), targetType(), true) = container.release();
  *substitute = scratch.release();
  return PFA_E_NO_ERROR;
}

bool pfac_enciphers_copy(pfa* from, pfa* to) {
  return pfac_is_on() && !pfa_has_flag(from, PFA_RAW) && !pfa_has_flag(to, PFA_RAW) &&
         !files().has(earlierNameOf(from)) && choose(to, nameOf(to).c_str()) != 0;
}

static std::string withoutEnd(std::string name) {
  if (name.ends_with('\\')) name.pop_back();
  return name;
}

void pfac_renamed(pfa* from, pfa* to) {
  if (!pfac_is_on()) return;
  const bool isOnDisk = to->location == PFA_STD_FILESYSTEM;
  const std::string before = withoutEnd(earlierNameOf(from));
  const std::string now = withoutEnd(isOnDisk ? listedName(pfafs_path(to), true) : nameOf(to));
  if (!before.empty() && !now.empty()) files().move(before, now);
}

void pfac_removed(pfa* from) {
  const std::string name = pfac_is_on() ? withoutEnd(earlierNameOf(from)) : "";
  if (!name.empty()) files().removeAll(name);
}

bool pfac_is_on() { return choose; }
bool pfac_has_magic(const char bytes[4]) { return memcmp(bytes, kMagic, sizeof kMagic) == 0; }

int32_t pfac_store(pfa* substitute) {
  void** const slot = pfa_attached_slot(substitute, targetType(), false);
  if (!slot || !*slot) return PFA_E_NO_ERROR;
  auto* const container = static_cast<pfa*>(*slot);
  pfaReplacement fresh(container);
  int32_t status = fresh.open(u"wb");
  if (status == 0) status = pfa_write_file(fresh.file(), sizeof kMagic, kMagic);
  if (status == 0) status = pfa_rewind(substitute);
  if (status == 0) status = pfa_and_copy(substitute, fresh.file(), key, keyLength, false);
  if (status == 0) status = fresh.finish();
  if (status == 0) files().add(listedNameOf(container));
  return status;
}

void pfac_init(pfacChoice* choice, const uint8_t* bytes, int32_t length) {
  if (choose) {
    dbg_err_crash(__func__, "callback already set!");
    return;
  }
  if (length > kKeyRoom) {
    dbg_err_info(__func__, "only using first 32 bytes of provided %d", length);
    length = kKeyRoom;
  }
  if (!choice || !bytes || length < 1) return;
  choose = choice;
  keyLength = length;
  std::copy_n(bytes, length, key);
  const auto listen = [](pfaEvent event, auto* function) {
    zem_notification_add(pfa_notification_key(), event, reinterpret_cast<btkFunction*>(function),
                         nullptr, nullptr);
  };
  listen(PFA_OPENS_FILE, opening);
  listen(PFA_MOVED_FILE, moved);
  listen(PFA_COPIED_FILE, copied);
}

void pfac_filelist_set(char** names) {
  for (char* name : xar_elements(names)) {
    const std::string path = btk_disk().existingPath(name);  // "" if it isn't on the local disk
    if (!files().add(path.empty() ? name : listedName(path))) {
      dbg_err_info(__func__, "duplicate name? %s", name);
    }
    freemem(name);
  }
  xar_free(&names);
}

void pfac_filelist_get(const char*** names) {
  *names = nullptr;
  files().visit([names](const std::string& name) {
    const char* const text = name.c_str();
    xar_alloc_or_append(names, 1, sizeof text, 16, &text);
  });
}
