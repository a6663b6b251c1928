#include "toolkit/files/services/temp_names.h"

#include <cinttypes>
#include <cstdio>
#include <cstring>
#include <string>

#include "platform/plat/text.h"
#include "toolkit/files/named_files.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/table.h"

namespace {

// Returns the folder for temporary files, or "" if it is unknown.
std::string temporaryFolder() {
  pfaScratch file;
  pfaText folder;
  const bool isKnown =
      pfa_set_temp_name(&file, OBJ_TYPE_PLAIN) == 0 && pfa_get_location(&file, folder) == 0;
  return isKnown ? plat::ToUtf8(folder) : "";
}

bool isTaken(const std::string& name) { return btk_access(name.c_str(), 0) == 0; }

// Returns an unused name with a random number in it, or "" on failure.
std::string newName(const char* dir, const char* prefix, const char* ending) {
  constexpr size_t kLongestPrefix = 31;
  constexpr int kTries = 1024;
  std::string start = dir && *dir ? dir : temporaryFolder();
  if (start.empty() || !isTaken(start)) return "";
  if (!start.ends_with('\\') && !start.ends_with('/')) start += '\\';
  if (prefix) {
    if (strlen(prefix) > kLongestPrefix || strpbrk(prefix, "\\/")) return "";
    start += prefix;
  }
  for (int i = 0; i < kTries; i++) {
    uint64_t number;
    if (!btk_disk().randomNumber(&number)) break;
    char digits[17];
    snprintf(digits, sizeof(digits), "%016" PRIx64, number);
    const std::string name = start + digits + (ending ? ending : "");
    if (!isTaken(name)) return name;
  }
  return "";
}

}  // namespace

int32_t temp_file_name_a(const char* dir, const char* prefix, const char* ending,
                         char (&name)[280]) {
  const std::string made = newName(dir, prefix, ending);
  const bool fits = made.size() < sizeof(name);
  name[fits ? made.copy(name, sizeof(name)) : 0] = 0;
  return *name != 0;
}

int32_t temp_file_name_w(const char16_t* dir, const char16_t* prefix, const char16_t* ending,
                         pfaText& name) {
  const auto narrow = [](const char16_t* text) { return text ? plat::ToUtf8(text) : ""; };
  const std::string made = newName(narrow(dir).c_str(), narrow(prefix).c_str(),
                                   ending ? narrow(ending).c_str() : ".tmp");
  const std::u16string wide = plat::ToUtf16(made);
  pfaGive(wide.size() < kPfaRoom ? wide : u"", name);
  return *name != 0;
}

int32_t temp_name_reordered(pfaText& name, const char16_t* dir, const char16_t* ending) {
  return temp_file_name_w(dir, nullptr, ending, name);
}

int32_t zem_temp_path(pfaNarrow* dir) {
  if (!dir) {
    dbg_err_order_debug(__func__, "NULL string pointer");
    return 0;
  }
  const std::string folder = temporaryFolder();
  const bool fits = folder.size() < sizeof(*dir);
  (*dir)[fits ? folder.copy(*dir, sizeof(*dir)) : 0] = 0;
  return **dir != 0;
}
