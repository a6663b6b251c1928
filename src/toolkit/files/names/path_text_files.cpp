#include "toolkit/files/names/path_text_files.h"

#include <cinttypes>
#include <cstdlib>
#include <string>

#include "platform/plat/text.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/versioned_name.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/services/as_written.h"
#include "toolkit/files/versions.h"
#include "toolkit/network/system_names.h"
#include "toolkit/runtime/table.h"
#include "toolkit/text/wide.h"

bool pfa_exists_or_unversioned(pfa* file) {
  if (pfa_access(file, 0)) return true;
  if (!pfa_is_valid(file) || file->version != 1) return false;
  file->version = 0;
  if (pfa_access(file, 0)) return true;
  file->version = 1;
  return false;
}

bool file_exists_not_dir(const char* name) {
  if (!name || !*name) return false;
  std::string pattern = name;
  const size_t lastName = pattern.find_last_of("\\/") + 1;
  if (pattern.find('.', lastName) == pattern.npos) pattern += ".*";
  win::FindData<char> found;
  const win::Handle search = btk_FindFirstFileA(pattern.c_str(), &found);
  if (search == win::INVALID_HANDLE) return false;
  btk_FindClose(search);
  return (found.attributes & win::ATTRIBUTE_FOLDER) == 0;
}

FILE* try_open_for_read(const char16_t* name, char16_t* found) {
  if (std::u16string_view(name).size() >= kPfaRoom) return nullptr;
  FILE* const file = btk_fopen(plat::ToUtf8(name).c_str(), "r");
  if (file && found != name) wstrcpy(found, name);
  return file;
}

bool file_fits_in_dir(pfa* file, int64_t* size) {
  *size = 0;
  pfaScratch folder;
  double room = 0;
  int64_t needed = 0;
  if (pfa_get_parent(file, &folder) != 0 || !pfa_access(&folder, 2) ||
      pfa_get_avail_bytes(&folder, &room) != 0 || pfa_get_file_size(file, &needed) != 0) {
    return false;
  }
  if (static_cast<double>(needed) <= room) return true;
  *size = needed;
  return false;
}

// ---- Deleting by name

static int32_t takeNewest(pfa* file) {
  int32_t newest = 0;
  const int32_t status = pfa_get_file_version(file, PFA_NEWEST, &newest);
  if (status == 0) file->version = static_cast<int16_t>(newest);
  return status;
}

int32_t delete_file_w(const char16_t* name, bool toLowerCase, bool isExact) {
  pfaOwner file = pfaAsWritten(name);
  const bool isNewest = !isExact && file && file->version < 1;
  const bool isWritten = isNewest ? takeNewest(file.get()) == 0 : pfaMeansAsSpelt(file.get());
  if (!isWritten) file.reset(name ? pfa_alloc_parsed_w(name) : nullptr);
  if (!file) return BTK_NAME_INVALID;
  int32_t status = !isWritten && isNewest ? takeNewest(file.get()) : int32_t{PFA_E_NO_ERROR};
  if (status == 0 && !pfaMeansAsSpelt(file.get())) {
    status =
        toLowerCase ? pfa_fold_name_ext(file.get()) : pfa_put_obj_type(file.get(), OBJ_TYPE_PLAIN);
  }
  return status != 0 ? status : pfa_delete_file(file.get(), PFA_DELETE_NAMED);
}

int32_t delete_file_exact_quiet(const char16_t* name) {
  static_cast<void>(delete_file_exact(name));
  return 0;
}
int32_t delete_file_exact(const char16_t* name) { return delete_file_w(name, true, true); }
int32_t delete_file_latest(const char16_t* name) { return delete_file_w(name, true, false); }

// ---- Texts

void size_text(uint64_t size, char* text) {
  const char* const units[] = {"bytes", "Kbytes", "Mbytes", "Gbytes"};
  int unit = 0;
  for (; unit < 3 && size >= 1024; unit++) size /= 1024;
  sprintf(text, "%" PRIu64 " %s", size, units[unit]);
}

int32_t system_signature_w(char16_t* text) {
  if (!text) return BTK_NAME_MISSING;
  const btkPlatformDescription& system = *btk_platform_description();
  char narrow[64];
  const int length = snprintf(narrow, sizeof(narrow), "%.15s_%.15s_%.15s_%.15s", system.reserved,
                              system.name, system.version, system.build);
  wstrcpy(text, plat::ToUtf16(narrow).c_str());
  return length + 1;
}

// ---- A variable that owns a block of malloc

void** heap_ptr_init(void** variable) { return heap_ptr_init_with(variable, nullptr); }
void** heap_ptr_init_with(void** variable, void* block) {
  *variable = block;
  return variable;
}
void heap_ptr_release(void** variable) {
  free(*variable);
  *variable = nullptr;
}
void heap_ptr_release2(void** variable) { heap_ptr_release(variable); }
void* heap_ptr_get(void* const* variable) { return *variable; }
bool heap_ptr_equals(void* const* variable, const void* block) { return *variable == block; }
