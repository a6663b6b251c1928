#include "toolkit/core/folders.h"

#include <atomic>
#include <cstring>
#include <iterator>
#include <string>
#include <string_view>

#include "platform/plat/env.h"
#include "platform/plat/text.h"
#include "platform/win/files.h"
#include "platform/win/system.h"
#include "toolkit/core/cleanup.h"
#include "toolkit/core/context.h"
#include "toolkit/core/heap.h"

namespace {

struct Texts {
  std::atomic<const char*> narrow;
  std::atomic<const char16_t*> wide;
};
constinit Texts folders[static_cast<int>(btkFolder::TEMPORARY) + 1] = {};

// Returns a copy of `text` that is freed when the program or library that contains this copy of the
// toolkit is unloaded. Returns null when memory is short.
template <class Character>
const Character* keep(std::basic_string_view<Character> text) {
  auto* copy = static_cast<Character*>(btk_heap_malloc((text.size() + 1) * sizeof(Character)));
  if (!copy) return nullptr;
  copy[text.copy(copy, text.size())] = 0;
  if (btk_module_keep(copy)) return copy;
  btk_heap_free(copy);
  return nullptr;
}

// ---- Where they are

// Returns the value of an environment variable. Returns "" when it isn't set, or when it is longer
// than NAME_ROOM, the usual size of callers' buffers.
std::string variable(const char* name) {
  const char* value = plat::GetEnv(name);
  return value && strlen(value) <= win::NAME_ROOM ? value : "";
}

std::string fullName(const std::string& path) {
  if (path.empty()) return "";
  std::string full(win::GetFullPathNameA(path.c_str(), 0, nullptr, nullptr), 0);
  full.resize(win::GetFullPathNameA(path.c_str(), full.size(), full.data(), nullptr));
  return full;
}

std::string home() {
  const std::string drive = variable("HOMEDRIVE"), path = variable("HOMEPATH");
  if (!drive.empty() && !path.empty() && drive.size() + path.size() <= win::NAME_ROOM) {
    return drive + path;
  }
  return variable("HOME");
}

std::string temporary() {
  for (const char* name : {"TMP", "TEMP"}) {
    if (std::string folder = variable(name); !folder.empty()) return folder;
  }
  return plat::TempFolder();
}

constexpr win::KnownFolder kOfTheSystem[] = {
    win::FOLDER_SYSTEM,           // WINDOWS
    win::FOLDER_LIBRARIES,        // SYSTEM
    win::FOLDER_LIBRARIES_32,     // SYSTEM_32
    win::FOLDER_PROGRAMS,         // PROGRAMS
    win::FOLDER_PROGRAMS,         // PROGRAMS_32
    win::FOLDER_SHARED_PROGRAMS,  // COMMON_PROGRAMS
    win::FOLDER_SHARED_PROGRAMS,  // COMMON_PROGRAMS_32
    win::FOLDER_USER_DATA,        // USER_DATA
    win::FOLDER_LOCAL_DATA,       // LOCAL_DATA
    win::FOLDER_SHARED_DATA,      // SHARED_DATA
};
static_assert(std::size(kOfTheSystem) == static_cast<size_t>(btkFolder::START));

std::string find(btkFolder folder) {
  if (folder < btkFolder::START) {
    return win::GetKnownFolder(kOfTheSystem[static_cast<int>(folder)]);
  }
  if (folder == btkFolder::START) {
    const LIBS_CTX* module = btk_get_library_context();
    return module && module->root->startFolder ? plat::ToUtf8(module->root->startFolder) : "";
  }
  const bool isHome = folder == btkFolder::HOME;
  const std::string found = fullName(isHome ? home() : temporary());
  if (!found.empty()) return found;
  return btk_folder(isHome ? btkFolder::USER_DATA : btkFolder::START);
}

// Returns the text that is stored in `place`. The first call determines it with find() and stores
// it. If two threads do that at the same time, the first result is kept.
template <class Character, class Find>
const Character* once(std::atomic<const Character*>& place, const Find& find) {
  const Character* known = place;
  if (known) return known;
  const auto found = find();
  const Character* kept = keep(std::basic_string_view<Character>(found));
  if (!kept) return nullptr;
  return place.compare_exchange_strong(known, kept) ? kept : known;
}

// ---- Paths that the program sets

// A path that the program sets. When a new path is set, the old one isn't freed, since another
// thread may be reading it.
using SetPath = std::atomic<const char*>;
constinit SetPath programName{""}, hostPath{""};

btkStatus setPath(SetPath* path, const char* value) {
  if (!value || !*value) return BTK_E_INVALID_ARG;
  const char* kept = keep(std::string_view(value));
  if (!kept) return BTK_E_NO_MEMORY;
  *path = kept;
  return BTK_E_OK;
}
btkStatus setPath(SetPath* path, const char16_t* value) {
  return setPath(path, value ? plat::ToUtf8(value).c_str() : nullptr);
}

template <class Character>
int32_t copyOut(const std::basic_string<Character>& text, Character* buffer, int32_t room) {
  if (!buffer && room != 0) return -1;
  const auto length = static_cast<int32_t>(text.size());
  if (!buffer || room <= length) return length + 1;
  buffer[text.copy(buffer, length)] = 0;
  return length;
}

}  // namespace

const char* btk_folder(btkFolder folder) {
  const char* found = once(folders[static_cast<int>(folder)].narrow, [&] { return find(folder); });
  return found ? found : "";
}

const char16_t* btk_folder_w(btkFolder folder) {
  const char16_t* found = once(folders[static_cast<int>(folder)].wide,
                               [&] { return plat::ToUtf16(btk_folder(folder)); });
  return found ? found : u"";
}

#define BTK_SET_PATH(name, path)                                                      \
  btkStatus btk_##name##_set(const char* value) { return setPath(&path, value); }     \
  btkStatus btk_##name##_set(const char16_t* value) { return setPath(&path, value); } \
  int32_t btk_##name##_copy(char* buffer, int32_t room) {                             \
    return copyOut(std::string(path), buffer, room);                                  \
  }                                                                                   \
  int32_t btk_##name##_copy_w(char16_t* buffer, int32_t room) {                       \
    return copyOut(plat::ToUtf16(path.load()), buffer, room);                         \
  }
BTK_SET_PATH(program_name, programName)
BTK_SET_PATH(host_path, hostPath)
#undef BTK_SET_PATH

int32_t btk_start_folder_copy(char* buffer, int32_t room) {
  return copyOut(std::string(btk_folder(btkFolder::START)), buffer, room);
}
int32_t btk_start_folder_copy_w(char16_t* buffer, int32_t room) {
  return copyOut(std::u16string(btk_folder_w(btkFolder::START)), buffer, room);
}
