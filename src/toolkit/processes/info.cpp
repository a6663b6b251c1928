#include "toolkit/processes/info.h"

#include <algorithm>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "platform/plat/path.h"
#include "platform/win/error.h"
#include "platform/win/handle.h"
#include "platform/win/process.h"
#include "platform/win/texts.h"
#include "platform/win/thread.h"
#include "toolkit/locks/win_handle.h"
#include "toolkit/memory/alloc.h"
#include "toolkit/processes/primitives.h"
#include "toolkit/runtime/system_calls.h"
#include "toolkit/sandbox/controller.h"
#include "toolkit/sandbox/processes.h"
#include "toolkit/unicode/compare.h"

using win::Handle;

namespace {

btkStatus openStatus() {
  return win::GetLastError() == win::ERROR_BAD_ARGUMENT ? BTK_E_PROCESS_NOT_FOUND
                                                        : btk_map_win32_error();
}

// ---- Command lines and folders

std::string commandLineOf(Handle process) {
  const auto ask = [](Handle asked) {
    std::string line = btkCommandLineOf(win::GetProcessArguments(asked));
    line.erase(line.find_last_not_of(' ') + 1);
    return line;
  };
  return btkSbProcessText("GetProcessArguments", process, ask);
}

std::string folderOf(Handle process) {
  return btkSbProcessText("GetProcessFolder", process, win::GetProcessFolder);
}

// Copies a text about a process to the caller's buffer. Such a text is never empty in reality, so
// an empty one means that it couldn't be read.
template <class Unit>
btkStatus answer(Handle process, const std::string& narrow, Unit* buffer, size_t room,
                 size_t* length) {
  if (process == win::NO_HANDLE || (!buffer && (room > 0 || !length))) return BTK_E_INVALID_ARG;
  if (narrow.empty()) return BTK_E_ERROR;
  const std::basic_string<Unit> text = win::textOf<Unit>(narrow);
  if (length) *length = text.size();
  if (text.size() < room) {
    std::copy_n(text.c_str(), text.size() + 1, buffer);
    return BTK_E_OK;
  }
  if (room > 0) *buffer = 0;
  return BTK_E_BUFFER_OVERFLOW;
}

template <class String>
btkStatus answer(Handle process, const std::string& narrow, String* text) {
  *text = "";
  if (process == win::NO_HANDLE) return BTK_E_INVALID_ARG;
  *text = narrow.c_str();
  return narrow.empty() ? BTK_E_ERROR : BTK_E_OK;
}

// ---- Finding

using Ids = std::vector<uint32_t>;

// Collects the ids of those processes for which `isWanted` returns true. In a replay they come from
// the recording. Returns false after setting the last error if the system doesn't list processes.
bool findIds(Ids* found, const std::function<bool(const win::ProcessEntry&)>& isWanted) {
  bool isListed = false;
  const auto find = [&] {
    std::vector<win::ProcessEntry> all;
    isListed = win::ListProcesses(&all);
    for (const win::ProcessEntry& entry : all) {
      if (isWanted(entry)) found->push_back(entry.id);
    }
  };
  btkSbCall("find_processes", find, [&](btkSbRecord& record) {
    record.tag(isListed);
    record.errors();
    auto count = static_cast<uint32_t>(found->size());
    record.number(count);
    for (uint32_t i = 0; i < count && record.isRight(); i++) {
      if (record.isReading()) found->push_back(0);
      record.number((*found)[i]);
    }
  });
  return isListed;
}

btkStatus answerIds(uint32_t** ids, uint32_t* count,
                    const std::function<bool(const win::ProcessEntry&)>& isWanted) {
  Ids found;
  if (!findIds(&found, isWanted)) return BTK_E_ERROR;
  if (found.empty()) return BTK_E_OK;
  *ids = static_cast<uint32_t*>(btk_malloc(found.size() * sizeof(uint32_t)));
  if (!*ids) return BTK_E_NO_MEMORY;
  std::copy(found.begin(), found.end(), *ids);
  *count = static_cast<uint32_t>(found.size());
  return BTK_E_OK;
}

// Returns a path without symbolic links. The paths that the system reports for a process have this
// form, too.
std::filesystem::path pathOf(const std::string& name) {
  const std::filesystem::path path = plat::ExistingPath(name);
  std::error_code error;
  const std::filesystem::path whole = std::filesystem::canonical(path, error);
  return error ? path : whole;
}

btkStatus findProcesses(uint32_t** ids, uint32_t* count,
                        const std::function<std::string(Handle)>& nameOf,
                        const std::function<bool(const std::filesystem::path&)>& isWanted) {
  return answerIds(ids, count, [&](const win::ProcessEntry& entry) {
    const Handle process = win::OpenProcess(entry.id);
    if (process == win::NO_HANDLE) return false;
    const std::string name = nameOf(process);
    win::CloseHandle(process);
    return !name.empty() && isWanted(plat::LinuxPath(name));
  });
}

bool isAny(const win::ProcessEntry&) { return true; }

bool clearIds(uint32_t** ids, uint32_t* count) {
  if (!ids || !count) return false;
  *ids = nullptr;
  *count = 0;
  return true;
}

btkStatus findByImage(uint32_t** ids, uint32_t* count, const std::string& name) {
  if (!clearIds(ids, count) || name.empty()) return BTK_E_INVALID_ARG;
  const std::filesystem::path plain = plat::LinuxPath(name);
  const std::filesystem::path wanted = plain.is_absolute() ? pathOf(name) : plain.filename();
  return findProcesses(ids, count, win::GetProcessImage, [&](const std::filesystem::path& image) {
    return (wanted.is_absolute() ? image : image.filename()) == wanted;
  });
}

btkStatus findByFolder(uint32_t** ids, uint32_t* count, const std::string& name, bool below) {
  if (!clearIds(ids, count) || !std::filesystem::path(plat::LinuxPath(name)).is_absolute()) {
    return BTK_E_INVALID_ARG;
  }
  const std::filesystem::path wanted = pathOf(name);
  return findProcesses(ids, count, win::GetProcessFolder, [&](const std::filesystem::path& folder) {
    const auto [end, other] =
        std::mismatch(wanted.begin(), wanted.end(), folder.begin(), folder.end());
    return end == wanted.end() && (below || other == folder.end());
  });
}

}  // namespace

// ---- One process

btkStatus btk_process_open(Handle* process, uint32_t id, uint32_t) {
  if (!process || id == 0) return BTK_E_INVALID_ARG;
  return Process_Open(process, id) ? BTK_E_OK : openStatus();
}

bool btk_process_is_running(Handle process) {
  return process == win::THIS_PROCESS || btk_event_timedwait(process, 0) == BTK_E_TIMEDOUT;
}
bool btk_process_is_defunct(Handle process) { return Process_CheckZombie(process); }
bool btk_process_is_active(Handle process) {
  return btk_process_is_running(process) && !btk_process_is_defunct(process);
}
bool btk_process_has_ended(Handle process) { return Process_HasExited(process); }

bool btk_process_get_creation_time(Handle process, uint64_t* time) {
  if (!time) return false;
  bool isKnown = false;
  win::FileTime start = {};
  btkSbCall(
      "GetProcessTimes", [&] { isKnown = win::GetProcessStart(process, &start); },
      [&](btkSbRecord& record) {
        record.tag(isKnown);
        record.block(&start, sizeof(start));
      });
  if (isKnown) *time = uint64_t{start.high} << 32 | start.low;
  return isKnown;
}

btkStatus btk_process_is_same(uint32_t id, uint64_t creationTime) {
  Handle process;
  const btkStatus status = btk_process_open(&process, id, 0);
  if (status != BTK_E_OK) return status;
  uint64_t time;
  const bool isSame = btk_process_is_active(process) &&
                      btk_process_get_creation_time(process, &time) && time == creationTime;
  Process_Close(process);
  return isSame ? BTK_E_OK : BTK_E_PROCESS_NOT_FOUND;
}

// ---- Command lines and folders

btkStatus btk_process_get_cmdline(Handle process, char* line, size_t room, size_t* length) {
  return answer(process, commandLineOf(process), line, room, length);
}
btkStatus btk_process_get_cmdline_w(Handle process, char16_t* line, size_t room, size_t* length) {
  return answer(process, commandLineOf(process), line, room, length);
}
btkStatus btk_process_get_curdir(Handle process, char* folder, size_t room, size_t* length) {
  return answer(process, folderOf(process), folder, room, length);
}
btkStatus btk_process_get_curdir_w(Handle process, char16_t* folder, size_t room, size_t* length) {
  return answer(process, folderOf(process), folder, room, length);
}

btkStatus btk_process_get_cmdline_str(Handle process, btkString* line) {
  return answer(process, commandLineOf(process), line);
}
btkStatus btk_process_get_cmdline_wstr(Handle process, btkWString* line) {
  return answer(process, commandLineOf(process), line);
}
btkStatus btk_process_get_curdir_str(Handle process, btkString* folder) {
  return answer(process, folderOf(process), folder);
}
btkStatus btk_process_get_curdir_wstr(Handle process, btkWString* folder) {
  return answer(process, folderOf(process), folder);
}

// ---- Finding processes

btkStatus btk_process_list_ids(uint32_t** ids, uint32_t* count) {
  if (!clearIds(ids, count)) return BTK_E_INVALID_ARG;
  return answerIds(ids, count, isAny);
}

int32_t btk_process_enum_ids(uint32_t* ids, int32_t room) {
  if (!ids || room < 1) return -1;
  Ids found;
  if (!findIds(&found, isAny)) return -1;
  const int32_t count = std::min(room, static_cast<int32_t>(found.size()));
  std::copy_n(found.begin(), count, ids);
  return count;
}

int32_t btk_process_free_ids(uint32_t* ids) {
  btk_free(ids);
  return 1;
}

btkStatus btk_process_find_by_image(uint32_t** ids, uint32_t* count, const char* path) {
  return findByImage(ids, count, win::narrowOf(path));
}
btkStatus btk_process_find_by_image_w(uint32_t** ids, uint32_t* count, const char16_t* path) {
  return findByImage(ids, count, win::narrowOf(path));
}
btkStatus btk_process_find_by_curdir(uint32_t** ids, uint32_t* count, const char* folder,
                                     bool below) {
  return findByFolder(ids, count, win::narrowOf(folder), below);
}
btkStatus btk_process_find_by_curdir_w(uint32_t** ids, uint32_t* count, const char16_t* folder,
                                       bool below) {
  return findByFolder(ids, count, win::narrowOf(folder), below);
}

uint32_t btk_process_find_child(const char* program, uint32_t parent) {
  Ids found;
  findIds(&found, [&](const win::ProcessEntry& entry) {
    const std::string withEnding = entry.program + ".exe";  // callers may use the name with ".exe"
    return entry.parent == parent && (ustr_casecmp_u8(entry.program.c_str(), program) == 0 ||
                                      ustr_casecmp_u8(withEnding.c_str(), program) == 0);
  });
  return found.empty() ? 0 : found[0];
}
