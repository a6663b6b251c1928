#include "toolkit/files/names/current_dir.h"

#include <atomic>
#include <mutex>
#include <string>
#include <utility>

#include "platform/plat/lasting.h"
#include "platform/plat/text.h"
#include "platform/win/registry.h"
#include "toolkit/core/cleanup.h"
#include "toolkit/files/host.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/content_hint.h"
#include "toolkit/files/names/registry_calls.h"
#include "toolkit/files/names/remote.h"
#include "toolkit/files/services/system_files.h"
#include "toolkit/files/stream.h"
#include "toolkit/report/console.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/table.h"
#include "toolkit/services/file_types.h"

namespace {

constinit std::atomic<pfa*> current = nullptr;
constinit std::atomic<pfa*> atStart = nullptr;

// The folders that pfa_chdir_temp has left, the first one first, and their number `depth`.
constexpr int32_t kDeepest = 3;
constinit pfa* left[kDeepest] = {};
constinit int32_t depth = 0;

// The lock for `current`, the file record of the current folder. It is a standard mutex, which also
// works in threads that the toolkit hasn't started.
std::mutex& currentLock() {
  static std::mutex lock;
  return lock;
}

// The working folder that the process had when the file record `current` was made, protected by
// currentLock. If the process is in another folder now, other code has changed it without the
// toolkit.
plat::Lasting<std::string> recordedAt;

bool isRecorded() {
  const std::lock_guard locker(currentLock());
  return current && btk_disk().currentFolder() == *recordedAt;
}

// Calls the functions that were added to an event (listeners), each of which may name a folder to
// use instead of the current one. Returns the first folder that one of them names, or `dir` if
// there is none. The listeners get `recorded`, which is the toolkit's own record of the current
// folder.
pfa* askForAnother(pfaEvent event, pfa* dir, pfa* recorded) {
  using Listener = int32_t(int32_t, void*, pfa*, pfa**);
  zemForEachListener(pfa_notification_key(), event, [&](btkFunction* call, int32_t id, void* data) {
    pfa* other = nullptr;
    const bool isOther = reinterpret_cast<Listener*>(call)(id, data, recorded, &other) && other;
    if (isOther) dir = other;
    return !isOther;
  });
  return dir;
}

void freeAll(void*) {
  pfa_free_value(current.exchange(nullptr));
  pfa_free_value(atStart.exchange(nullptr));
  while (depth > 0) pfa_free_value(std::exchange(left[--depth], nullptr));
}

// Returns the working folder of the process, with a separator at the end, or an empty text if it is
// too long for a file record.
std::u16string folderOfProcess() {
  char16_t folder[259];
  std::u16string text(folder, os_get_current_dir_w(folder));
  if (!text.empty() && !text.ends_with(u'\\')) text += u'\\';
  return text;
}

int32_t refuse(const char* routine, const char* reason, int32_t status) {
  dbg_err_crash(routine, "%s", reason);
  return status;
}

}  // namespace

// ---- The record

pfa* pfa_cur_dir_raw() { return current; }

void pfa_record_cur_dir(pfa* dir) {
  const std::lock_guard locker(currentLock());
  pfa* record = current;
  if (!record) {
    if (pfa_alloc_zem_file(&record) != 0) return;
    btk_module_register_object(freeAll, nullptr);
    current = record;
  }
  *recordedAt = btk_disk().currentFolder();
  if (pfa_is_rooted(dir)) {
    if (dir != record) pfa_copy_record(dir, record);
    return;
  }
  pfa_w_parse_in_location(record, -1, folderOfProcess().c_str(), PFA_PARSE_TEXT, false);
  record->version = 0;
  if (!atStart) atStart = pfa_duplicate(record);
}

pfa* pfa_get_cur_dir() {
  if (!isRecorded()) pfa_record_cur_dir(nullptr);
  pfa* const dir = current;
  return dir ? askForAnother(PFA_ASKS_CUR_DIR, dir, dir) : nullptr;
}

pfa* pfa_get_start_dir() {
  pfa* const dir = atStart;
  return dir ? askForAnother(PFA_ASKS_CUR_DIR, dir, dir) : nullptr;
}

void pfa_refresh_start_dir() {
  pfa* before = atStart;
  pfaText name;
  if (!before || pfa_get_full_wname(before, name) != 0) return;
  pfa* fresh = pfa_alloc_os_path(name);
  if (!fresh) return;
  atStart = fresh;
  pfa_dispose(&before);
}

// ---- Changing it

bool unc_check_disabled() {
  uint32_t value = 0;
  return reg_read_dword(win::CURRENT_USER, "Software\\Microsoft\\Command Processor",
                        "DisableUNCCheck", &value) &&
         value != 0;
}

int32_t pfa_chdir(pfa* dir) {
  if (!current) pfa_record_cur_dir(nullptr);  // keeps the folder in which the process was started
  dir = askForAnother(PFA_CHANGES_CUR_DIR, dir, current);
  if (!pfa_is_dir(dir) || !pfaloc_is_local_filesystem(dir)) return PFA_E_NOT_VALID;
  if (!pfa_is_local_host(dir)) return PFA_E_NO_ACCESS;
  pfaText folder;
  if (pfa_get_location(dir, folder) != 0) return PFA_E_INVALID_NAME;
  if (!os_set_current_dir_w(folder)) return PFA_E_ERROR;
  pfa_record_cur_dir(dir);
  return PFA_E_NO_ERROR;
}

int32_t pfa_chdir_temp(pfa* dir) {
  if (!pfa_is_dir(dir)) return refuse(__func__, "invalid PFA", PFA_E_INVALID_INPUT);
  if (depth == kDeepest) return refuse(__func__, "called too recursively", PFA_E_NOT_ALLOWED);
  pfa* const before = pfa_get_cur_dir();
  if (!pfa_is_dir(before)) return refuse(__func__, "bad CWD", PFA_E_ERROR);
  if (before != current) dbg_err_info(__func__, "cur_dir was overridden");
  if (depth > 0 && pfa_same_dir(dir, left[depth - 1])) {
    dbg_err_info(__func__, "setting to same dir");
  }
  pfa* saved = pfa_duplicate(before);
  if (!saved || pfa_chdir(dir) != 0) {
    dbg_err_info(__func__, "pfa_chdir() failed");
    pfa_free_value(saved);
    return PFA_E_ERROR;
  }
  left[depth++] = saved;
  return PFA_E_NO_ERROR;
}

int32_t pfa_chdir_undo(pfa* dir) {
  if (!pfa_is_dir(dir)) return refuse(__func__, "invalid PFA", PFA_E_INVALID_INPUT);
  if (depth == 0) return refuse(__func__, "nothing to undo", PFA_E_INVALID_INPUT);
  pfa* saved = std::exchange(left[--depth], nullptr);
  if (!pfa_same_dir(dir, saved)) dbg_err_crash(__func__, "path mismatch");
  const int32_t status = pfa_chdir(dir);
  pfa_free_zem_file(&saved);  // `dir` may be the same record
  return status != 0 ? refuse(__func__, "couldn't change back", PFA_E_ERROR) : status;
}

pfa* pfa_get_user_cur_dir() {
  if (!pfa_is_dir(left[0])) return pfa_get_cur_dir();
  dbg_err_info(__func__, "returning original");
  return left[0];
}

// ---- Printing

void pfa_dump(pfa* file, const pfa* currentDir) {
  if (!pfa_is_valid(file)) return;
  if (file == currentDir) msg_printf("This file represents the Current Directory\n");
  msg_printf("The used fields of this file are:\n");
  constexpr const char* kLabels[PFA_PARTS] = {"loc1", "loc2", "loc3", "name", " ext", "iter"};
  for (int32_t part = 0; part < PFA_PARTS; part++) {
    pfaText text;
    if (!pfa_has_part(file, part) || pfa_get_part(file, part, text, kPfaRoom) != 0) continue;
    msg_printf("      %s: %ws\n", kLabels[part], text);
  }
  if (file->version != 0) msg_printf("   version:  %d\n", file->version);
  msg_printf("      type: %d\n", file->objectType);
  const bool hasSubstitute = pfa_has_flag(file, PFA_SUBSTITUTE) && file->stream;
  if (hasSubstitute) {
    msg_printf("Substitute stream will be displayed below.\n");
  } else if (file->stream) {
    pfaloc_call_FL(file, PfaDbgShowStream);
  }
  pfaContentHints hints;
  if (pfa_get_content_hints(file, &hints) == 0) {
    if (hints.model) msg_printf(" modelname: %ws\n", hints.model);
    if (hints.text) msg_printf("  category: %ws\n", hints.text);
  }
  msg_printf("End of this file.\n\n");
  if (hasSubstitute) pfa_dump(static_cast<pfa*>(file->stream->handle), currentDir);
}
