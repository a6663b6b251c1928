#include "toolkit/services/release.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

#include "toolkit/report/errors.h"
#include "toolkit/services/libraries.h"
#include "toolkit/services/version.h"
#include "toolkit/text/convert.h"
#include "toolkit/text/wide.h"

namespace {

const int kRelease = 10000000;
const int kOwnRelease = 36;

char hostTexts[2][16];
int hostBuild = 180000;  // until set_host_release is called; older than any current build
int ownBuild = -1;       // -1 until it is first needed

bool hasMarker(win::Module module, int build) {
  for (int suffix : {0, 222, 223, 224, 253}) {
    char name[32];
    snprintf(name, sizeof(name), "i_am_%09d_%03d", build, suffix);
    void* marker;
    if (dll_get_func_ptr_quiet(module, nullptr, name, &marker)) return true;
  }
  return false;
}

int limited(int64_t number) {
  return static_cast<int>(std::clamp<int64_t>(number, INT32_MIN, INT32_MAX));
}
int64_t numberOf(const char* text) { return limited(strtoll(text, nullptr, 10)); }

// Looks for a marker in a library: an exported function whose name says which build of the host
// application the library needs. Returns the build number of the newest marker if that is newer
// than the host, else 0.
//
// There is at most one marker for each week, and its build number ends in 0. The week before week 0
// is week 52 of the previous year.
int newestMarker(win::Module module) {
  int build = own_build_number() / 10 * 10;
  while (build > hostBuild) {
    if (build % 1000 == 990) build -= 470;
    if (build <= hostBuild) break;
    if (hasMarker(module, build)) return build;
    build -= 10;
  }
  return 0;
}

void writeSkew(int dateCode, char16_t* message) {
  const int number = own_build_number() / kRelease;
  const char* const name = release_name_of_number(number);
  const std::string release = name ? name : std::to_string(number);
  str_to_wstr(message, (release + "|" + datecode_release_name(dateCode)).c_str());
  str_to_wstr(message + wstrlen(message) + 1, std::to_string(dateCode).c_str());
}

}  // namespace

int parse_host_release(const char* release, const char* build) {
  const bool isOld = strstr(release, "G-03") || strstr(release, "17.");
  hostBuild = limited((isOld ? 17 : numberOf(release)) * kRelease + numberOf(build));
  return 0;
}

int set_host_release(const char* release, const char* build) {
  snprintf(hostTexts[0], sizeof(hostTexts[0]), "%s", release);
  snprintf(hostTexts[1], sizeof(hostTexts[1]), "%s", build);
  parse_host_release(release, build);
  return 1;
}

int get_host_release(char* release, char* build) {
  strcpy(release, hostTexts[0]);
  strcpy(build, hostTexts[1]);
  return 1;
}

int host_build_number() { return hostBuild; }

int own_build_number() {
  if (ownBuild == -1) ownBuild = kOwnRelease * kRelease + atoi(build_datecode());
  return ownBuild;
}

int own_build_number2() { return own_build_number(); }

int set_own_build_number(int number) {
  int before = own_build_number();
  ownBuild = number;
  return before;
}

int tk_uinit_VersionSkewCheck(const char* path, const char16_t* widePath, char16_t* message) {
  const int own = own_build_number();
  if (own <= hostBuild) return 0;
  if (own / kRelease > hostBuild / kRelease) {
    writeSkew(0, message);
    return -98;
  }
  if (!path) return 0;
  win::Module module;
  if (!dll_load(path, &module, 0)) {
    dbg_err_order_debug("tk_uinit_VersionSkewCheck", "couldn't open %s for version info\n", path);
    writeSkew(0, message);
    return -96;
  }
  const int marker = newestMarker(module);
  dll_unload(module, widePath);
  if (marker == 0) return 0;
  writeSkew(marker % kRelease, message);
  return -96;
}
