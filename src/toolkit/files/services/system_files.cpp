#include "toolkit/files/services/system_files.h"

#include "toolkit/files/dir_cache.h"
#include "toolkit/files/stream.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/table.h"
#include "toolkit/text/convert.h"

// ---- Headers

int32_t zemdevtest_get_header(const char* fileName, char** header, uint32_t* size) {
  static char bytes[80];
  const char routine[] = "zemdevtest_get_header";
  pfa* file = pfa_fopen_name(fileName, "rb", PFA_AS_NAMED);
  if (!file) {
    dbg_err_order_debug(routine, "pfa_fopen of %s returned %d\n", fileName, PFA_E_ERROR);
    return 0;
  }
  int32_t got = 0;
  const int32_t read = pfa_read_file(file, sizeof(bytes), &got, bytes);
  const int32_t closed = pfa_dispose(&file);
  // The header is the first 80 bytes of the file. PFA_E_QUIT means that the file has ended, so an
  // empty file has an empty header.
  if (read != PFA_E_NO_ERROR && read != PFA_E_QUIT) {
    dbg_err_order_debug(routine, "pfa_read_file on %s returned %d\n", fileName, read);
    return 0;
  }
  if (closed != PFA_E_NO_ERROR) {
    dbg_err_order_debug(routine, "pfa_dispose returned %d\n", closed);
    return 0;
  }
  *header = bytes;
  *size = got;
  return 1;
}

int32_t zemdevtest_check_header(const char* fileName) {
  char* header;
  uint32_t size;
  return zemdevtest_get_header(fileName, &header, &size);
}

// ---- System calls

int32_t os_copy_file_w(const char16_t* from, const char16_t* to, int32_t onlyNew) {
  const bool isCopied = btk_CopyFileW(from, to, onlyNew != 0);
  char* const path = wstr_to_str_dup(to);
  dir_cache_invalidate_path(path);
  freemem(path);
  return !isCopied;
}

int32_t os_set_current_dir_w(const char16_t* folder) { return btk_wchdir(folder) == 0; }

int32_t os_get_current_dir_w(char16_t* folder) {
  const uint32_t length = btk_GetCurrentDirectoryW(259, folder);
  return length < 259 ? static_cast<int32_t>(length) : 0;
}

int32_t os_volume_info_w(const char16_t* root, char16_t* label, char16_t* fileSystem) {
  return btk_GetVolumeInformationW(root, label, 259, nullptr, fileSystem, 31);
}

char* os_tempnam(const char* folder, const char* prefix) { return btk_tempnam_rtl(folder, prefix); }
