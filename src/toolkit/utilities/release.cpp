#include "toolkit/utilities/release.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

#include "platform/plat/module.h"
#include "toolkit/report/errors.h"
#include "toolkit/text/convert.h"
#include "toolkit/text/wide.h"

namespace {

const int kRelease = 10000000;
const int kOwnRelease = 36;
const char kDateCode[] = "2019010";

int hostBuild = 180000;  // until set_host_release: older than any build of today
int ownBuild = -1;       // until first asked for

bool hasMarker(void* module, int build) {
  for (int suffix : {0, 222, 223, 224, 253}) {
    char name[32];
    snprintf(name, sizeof(name), "i_am_%09d_%03d", build, suffix);
    if (plat::ModuleSymbol(module, name)) return true;
  }
  return false;
}

// The newest marker above the host's build, or 0. Markers end in 0, one for each week; before week
// 0 of a year comes week 52 of the year before.
int newestMarker(void* module) {
  int build = own_build_number() / 10 * 10;
  while (build > hostBuild) {
    if (build % 1000 == 990) build -= 470;
    if (build <= hostBuild) break;
    if (hasMarker(module, build)) return build;
    build -= 10;
  }
  return 0;
}

const char* buildName(int dateCode) {
  if (dateCode >= 2019010) return "U450";
  if (dateCode > 2018100) return "6.0.0.0";
  if (dateCode > 2018050) return "5.0.1.0";
  if (dateCode > 2018030) return "5.0.0.0";
  return "Unreleased";
}

void writeSkew(int dateCode, char16_t* message) {
  std::string release = std::to_string(own_build_number() / kRelease) + "|" + buildName(dateCode);
  str_to_wstr(message, release.c_str());
  str_to_wstr(message + wstrlen(message) + 1, std::to_string(dateCode).c_str());
}

}  // namespace

int set_host_release(const char* release, const char* build) {
  bool isOld = strstr(release, "G-03") || strstr(release, "17.");
  hostBuild = (isOld ? 17 : atoi(release)) * kRelease + atoi(build);
  return 1;
}

int host_build_number() { return hostBuild; }

int own_build_number() {
  if (ownBuild == -1) ownBuild = kOwnRelease * kRelease + atoi(kDateCode);
  return ownBuild;
}

int set_own_build_number(int number) {
  int before = own_build_number();
  ownBuild = number;
  return before;
}

int tk_uinit_VersionSkewCheck(const char* path, const char16_t*, char16_t* message) {
  int own = own_build_number();
  if (own <= hostBuild) return 0;
  if (own / kRelease > hostBuild / kRelease) {
    writeSkew(0, message);
    return -98;
  }
  void* module = path ? plat::ModuleLoad(path) : nullptr;
  if (path && !module) {
    dbg_err_crash("tk_uinit_VersionSkewCheck", "couldn't open %s for version info\n", path);
    writeSkew(0, message);
    return -96;
  }
  int marker = module ? newestMarker(module) : 0;
  if (module) plat::ModuleUnload(module);
  if (marker == 0) return 0;
  writeSkew(marker % kRelease, message);
  return -96;
}
