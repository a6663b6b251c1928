/*
 * Changes settings of the host's session for a job and puts some of them back: configuration
 * options, the texture folder and the working directory. The texture folder and the working
 * directory are saved in file-wide variables when they are changed, and the matching restore
 * function uses and clears them. The thick display of cables and pipes is only switched on here,
 * never off. All options go through dtarnConfigoptGet and dtarnConfigoptSet, which convert the
 * texts and write failures to the debug log, so callers decide whether to report an error.
 */
#include "converter/entry/options.h"

#include <cstdlib>
#include <optional>

#include "converter/client/client.h"
#include "converter/client/host.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/session.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/message.h"

namespace {

constexpr char kTexturePath[] = "texture_path";

// The host's former working directory, to which dtarnDirectoryRestore returns. In the host's
// spelling; empty if there is nothing to restore.
std::u16string savedDirectory;

// The folder in which the host looks for pictures when no job has changed it. Not set unless the
// current job has.
std::optional<std::string> savedTexturePath;

bool thickCablesEnabled = false;
bool thickPipesEnabled = false;

void toBackslashes(std::u16string& path) {
  for (char16_t& c : path) {
    if (c == u'/') c = u'\\';
  }
}

bool enableThickDisplay(const char* option, bool* enabled, int32_t errorCode, const char* what) {
  // The flag saves a repeated call to the host. While dtarnSessionIsUsers returns true it is
  // ignored, and the option is written each time.
  if (*enabled && !dtarnSessionIsUsers()) return true;
  if (dtarnConfigoptSet(option, "yes") != 0) {
    dpgError(errorCode, 1, "Call to ZemConfigoptSet to enable thick %s failed\n", what);
    return false;
  }
  *enabled = true;
  return true;
}

}  // namespace

int dtarnConfigoptGet(const char* option, std::string* value) {
  if (!option || !value) return -1;
  char16_t wide[ZEM_PATH_SIZE] = {};
  const int status = ZemConfigoptGet(dtarnWide(option).c_str(), wide);
  if (status != 0) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB,
               "ZemConfigoptGet failed for option{%s] with err[%d]\n", option, status);
    return status;
  }
  *value = dtarnNarrow(wide);
  return 0;
}

int dtarnConfigoptSet(const char* option, const char* value) {
  if (!option || !value) return -1;
  const int status = ZemConfigoptSet(dtarnWide(option).c_str(), dtarnWide(value).c_str());
  if (status != 0) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB,
               "ZemConfigoptSet failed for option{%s] and value[%s] with err[%d]\n", option, value,
               status);
  }
  return status;
}

int dtarnTexturePathSet(const char* directory) {
  // Saves only on the first change, since a second one would otherwise store the job's own folder
  // as the former one. emplace marks the value as set even before the option is read.
  if (!savedTexturePath) dtarnConfigoptGet(kTexturePath, &savedTexturePath.emplace());
  ZemTextureResetSearchpath();
  if (directory) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB, "Adding texture search path [%s]\n",
               directory);
    // A copy, because the slashes are replaced in place.
    std::string path = directory;
    dpgFileNameToBackslashes(path.data());
    if (dtarnConfigoptSet(kTexturePath, path.c_str()) == 0) return 0;
  }
  return dpgError(56286, 1, "Call to ZemConfigoptSet to set texture search path failed\n");
}

void dtarnTexturePathRestore() {
  if (!savedTexturePath) return;
  ZemTextureResetSearchpath();
  dtarnConfigoptSet(kTexturePath, savedTexturePath->c_str());
  // Makes a repeated restore do nothing, and lets the next job save the folder afresh.
  savedTexturePath.reset();
}

int dtarnThickCablesEnable() {
  return enableThickDisplay("show_thick_cables", &thickCablesEnabled, 56285, "cables") ? 0 : -1;
}

int dtarnThickPipesEnable() {
  return enableThickDisplay("show_thick_pipes", &thickPipesEnabled, 56333, "pipeline") ? 0 : -1;
}

// There is room for one saved folder, so each change needs its dtarnDirectoryRestore before the
// next change; otherwise the first folder is forgotten.
int dtarnDirectoryChange(const char* path) {
  std::u16string wanted = dtarnWide(path);
  // Counts UTF-16 units after the conversion, not bytes. A length equal to the limit is refused
  // too, as the closing null needs a place. The saved folder is still untouched here.
  if (wanted.size() >= ZEM_PATH_SIZE) {
    return dpgError(56287, 1, "Path [%s] given to dtarnDirectoryChange too long\n", path);
  }
  char16_t current[ZEM_PATH_SIZE] = {};
  // If the host can't tell its folder, the change still goes ahead, but there is nothing to
  // restore later.
  savedDirectory = ZemDirectoryCurrentGet(current) == 0 ? current : u"";
  toBackslashes(savedDirectory);
  toBackslashes(wanted);
  // Both sides have backslashes by now, so "C:/jobs" equals "C:\jobs". Clearing the saved folder
  // keeps the restore from doing anything.
  if (savedDirectory == wanted) {
    savedDirectory.clear();
    return 0;
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB, "Changing to Directory [%s]\n", path);
  if (ZemDirectoryChange(wanted.c_str()) != 0) {
    savedDirectory.clear();
    return dpgError(56288, 1, "ZemDirectoryChange failed changing to %s\n", path);
  }
  return 0;
}

int dtarnDirectoryRestore() {
  if (savedDirectory.empty()) return 0;
  if (ZemDirectoryChange(savedDirectory.c_str()) != 0) {
    // The saved folder is kept on failure, so a later call tries again.
    return dpgError(56289, 1, "ZemDirectoryChange failed changing back to initial path %s\n",
                    dtarnNarrow(savedDirectory.c_str()).c_str());
  }
  savedDirectory.clear();
  return 0;
}

// Returns 1 on success and 0 on failure or if nothing is asked for, unlike the functions above,
// where 0 means success. If the release can't be read, `dateCode` isn't written.
int dtarnReleaseGet(int32_t* release, int32_t* dateCode) {
  if (!release && !dateCode) return 0;
  if (release) {
    int number = 0;
    *release = 0;
    if (get_host_release(&number) != 0) {
      dpgWarning(1, "Failed to get Tarn Release Version Number\n");
      return 0;
    }
    *release = number;
  }
  if (dateCode) {
    *dateCode = 0;
    char* text = nullptr;
    if (ZemHostDisplaydatecodeGet(&text) != 0 || !text) {
      dpgWarning(1, "Failed to get Tarn datecode\n");
      return 0;
    }
    // "M040" gives 40. A text that starts otherwise leaves 0, and the function still returns 1.
    if (text[0] == 'M') *dateCode = atoi(text + 1);
    ZemStringFree(text);
  }
  return 1;
}
