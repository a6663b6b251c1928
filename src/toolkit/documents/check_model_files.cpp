// Checks model files that another program has given wrong line ends, and tells the user about them.
#include <string>
#include <vector>

#include "toolkit/documents/model_file.h"
#include "toolkit/files/folders/entries.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/path_text_files.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/stream.h"
#include "toolkit/report/console.h"
#include "toolkit/runtime/streams.h"

namespace {

template <class... Arguments>
void tell(const char* format, Arguments... arguments) {
  stderr_printf(btk_stderr(), format, arguments...);
}

bool isNewest(pfa* file) {
  int32_t newest = 0;
  return pfa_get_file_version(file, PFA_NEWEST, &newest) == 0 && newest == file->version;
}

// Returns true if there is enough space, and the permission to write, for a corrected copy beside
// the file.
bool hasRoom(pfa* file, const char* name) {
  int64_t size = 0;
  if (file_fits_in_dir(file, &size)) return true;
  if (size == 0) {
    tell("%s: no write permission to convert file.\n", name);
  } else {
    char text[40];
    size_text(size, text);
    tell("%s: insufficient disk space.  %s required.\n", name, text);
  }
  return false;
}

void convert(pfa* file, const char* name, const char* release) {
  tell("%s: Tarn %s file.\n", name, release);
  tell("  Invalid file format detected. File is being converted.....\n");
  const pfaOwner corrected(pfa_duplicate(file));
  pfaLongNarrow newName;
  const bool isDone = corrected &&
                      convert_model_line_ends(file, corrected.get(), nullptr, nullptr) &&
                      pfa_get_file_name_mixed_sized(corrected.get(), PFA_NAME_EXT_VERSION, newName,
                                                    sizeof(newName), false) == 0;
  if (isDone) {
    static_cast<void>(pfa_delete_file(file, PFA_DELETE_NAMED));
    tell("  ...File has been converted to %s\n", newName);
  } else {
    tell("...conversion failed\n");
  }
}

void checkFile(pfa* file, bool onlyChecks) {
  pfaLongNarrow name;
  const int32_t named =
      pfa_get_file_name_mixed_sized(file, PFA_NAME_EXT_VERSION, name, sizeof(name), false);
  if (named != 0) return;
  onlyChecks = onlyChecks || !isNewest(file);
  if (!onlyChecks && !hasRoom(file, name)) return;

  btkModelRelease found = "";
  bool isWrong = false;
  if (pfa_fopen_a(file, PFA_AS_NAMED, "rb") == 0) {
    isWrong = model_header_check(file, nullptr, found);
    static_cast<void>(pfa_close(file));
  }
  if (!*found && !isWrong) {
    tell("%s: Not a recognized Tarn file\n", name);
    return;
  }
  const std::string release = *found ? std::string("Release ") + found : "";
  if (!isWrong) {
    tell("%s: Tarn %s file.\n", name, release.c_str());
    tell("  File format is correct and does not need to be corrected.\n");
  } else if (onlyChecks) {
    tell("%s: Tarn %s file. Invalid file format detected.\n", name, release.c_str());
    tell("  File needs to be corrected to allow retrieval into Tarn.\n");
    tell("  Temporary additional disk space may be needed to correct file.\n");
  } else {
    convert(file, name, release.c_str());
  }
}

}  // namespace

void check_convert_model_files(pfa* file, bool onlyChecks, bool recursive) {
  if (!pfa_is_dir(file)) {
    checkFile(file, onlyChecks);
    return;
  }
  std::vector<pfaOwner> entries;
  const int32_t status = pfa_access(file, 0) ? pfaReadEntries(file, &entries) : PFA_E_NOT_FOUND;
  if (status != 0 && status != PFA_E_NO_SPACE && status != PFA_E_INVALID_NAME) {
    tell("Could not open directory.\n");
    return;
  }
  for (const pfaOwner& entry : entries) {
    const bool isEntered = recursive && !pfa_has_flag(entry.get(), PFA_LINK);
    if (pfa_is_dir(entry.get()) && !isEntered) continue;
    check_convert_model_files(entry.get(), onlyChecks, recursive);
  }
}
