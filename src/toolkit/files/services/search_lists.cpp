#include "toolkit/files/services/search_lists.h"

#include <algorithm>
#include <array>
#include <mutex>
#include <string>
#include <vector>

#include "platform/plat/lasting.h"
#include "toolkit/files/services/error_log.h"
#include "toolkit/files/services/files_by_name.h"
#include "toolkit/files/services/folders_by_name.h"
#include "toolkit/files/services/versions_by_name.h"
#include "toolkit/report/console.h"

namespace {

using List = std::vector<std::u16string>;

constexpr int32_t kLists = 7;

constinit std::mutex lock;
plat::Lasting<std::array<List, kLists>> lists;

List* listOf(int32_t number) {
  return number >= 1 && number <= kLists ? &lists->at(number - 1) : nullptr;
}

}  // namespace

int32_t search_path_add(int32_t list, const char16_t* dir) {
  List* const dirs = listOf(list);
  const std::u16string name = dir ? dir : u"";
  if (!dirs || name.size() >= kPfaRoom) return 0;
  const std::lock_guard guard(lock);
  if (std::ranges::find(*dirs, name) == dirs->end()) dirs->push_back(name);
  return 1;
}

int32_t search_path_remove(int32_t list, const char16_t* dir) {
  List* const dirs = listOf(list);
  if (!dirs || !dir) return 0;
  const std::lock_guard guard(lock);
  return std::erase(*dirs, dir) != 0;
}

int32_t search_path_find(const char16_t* name, int32_t list, pfaText* found) {
  const List* const dirs = listOf(list);
  if (!dirs) return 0;
  std::unique_lock guard(lock);
  const List places = *dirs;
  guard.unlock();  // not while searching, since disks may be slow
  for (const std::u16string& dir : places) {
    pfaText whole;
    if (name_in_dir_w(name, dir.c_str(), nullptr, whole) != 0 || !file_exists_w(whole)) continue;
    if (found) std::copy_n(whole, kPfaRoom, *found);
    return 1;
  }
  return 0;
}

FILE* open_in_search_path(const char16_t* name, int32_t list, bool reports) {
  if (FILE* const file = versioned_fopen_w(name, "r")) return file;
  pfaText found;
  if (search_path_find(name, list, &found)) {
    if (FILE* const file = versioned_fopen_w(found, "r")) return file;
  }
  if (reports) {
    msg_printf("Could not find file %ws\n", name);
    msg_append_error(
        (u"\nFile Not Found:\nCould not find file " + std::u16string(name) + u"\n").c_str());
    close_error_log();
  }
  return nullptr;
}
