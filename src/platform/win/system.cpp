#include "platform/win/system.h"

#include <pwd.h>
#include <sched.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <fstream>
#include <set>
#include <utility>

#include "platform/plat/ascii.h"
#include "platform/plat/env.h"
#include "platform/plat/host_name.h"
#include "platform/win/error.h"
#include "platform/win/texts.h"

namespace win {
namespace {

// ---- The machine

// Returns the package (the processor chip) and the core to which a logical processor belongs. When
// the system doesn't tell, each logical processor counts as a core of its own.
std::pair<int, int> coreOf(int processor) {
  const std::string folder =
      "/sys/devices/system/cpu/cpu" + std::to_string(processor) + "/topology/";
  int package = 0;
  int core = 0;
  if (std::ifstream(folder + "physical_package_id") >> package &&
      std::ifstream(folder + "core_id") >> core) {
    return {package, core};
  }
  return {-1, processor};
}

// ---- The user

struct User {
  std::string name;
  std::string home;
};

User currentUser() {
  char room[16384];
  passwd entry;
  passwd* found = nullptr;
  if (getpwuid_r(geteuid(), &entry, room, sizeof room, &found) != 0 || !found) return {};
  return {found->pw_name, found->pw_dir};
}

// ---- Languages, by the beginning of a locale's name; special forms before the general one

constexpr struct {
  const char* locale;
  uint16_t id;
} kLanguages[] = {
    {"cs", 0x0405},    {"de_AT", 0x0C07}, {"de_CH", 0x0807}, {"de", 0x0407},    {"el", 0x0408},
    {"en_GB", 0x0809}, {"en", 0x0409},    {"es", 0x0C0A},    {"fr_CA", 0x0C0C}, {"fr", 0x040C},
    {"he", 0x040D},    {"hu", 0x040E},    {"it", 0x0410},    {"ja", 0x0411},    {"ko", 0x0412},
    {"pl", 0x0415},    {"pt_BR", 0x0416}, {"pt", 0x0816},    {"ru", 0x0419},    {"sk", 0x041B},
    {"sl", 0x0424},    {"tr", 0x041F},    {"zh_HK", 0x0C04}, {"zh_MO", 0x1404}, {"zh_TW", 0x0404},
    {"zh", 0x0804},
};
constexpr uint32_t kEnglish = 0x0409;

// Returns true when a locale belongs to a language: "de" fits "de" and "de_DE.UTF-8", but not
// "dev".
bool isOf(const char* locale, const char* language) {
  const size_t length = strlen(language);
  return plat::StartsIgnoringCase(locale, language) && !plat::IsLetter(locale[length]);
}

// ---- Folders

// Creates a folder and all missing folders above it, accessible only to the user.
void makeFolder(const std::string& path) {
  for (size_t end = 1; end < path.size(); end++) {
    end = std::min(path.find('/', end), path.size());
    mkdir(path.substr(0, end).c_str(), 0700);
  }
}

// Returns the folder that the environment variable `variable` names. If it isn't set, returns the
// folder `within` below the user's home. The folder is created.
std::string userFolder(const char* variable, const char* within) {
  const char* given = plat::GetEnv(variable);
  const char* home = plat::GetEnv("HOME");
  std::string folder = home ? home : currentUser().home;
  if (!folder.empty()) folder += within;
  if (given && *given == '/') folder = given;
  makeFolder(folder);
  return folder;
}

std::string folderOf(int32_t folder) {
  switch (folder) {
    case FOLDER_USER_DATA:
      return userFolder("XDG_CONFIG_HOME", "/.config");
    case FOLDER_LOCAL_DATA:
      return userFolder("XDG_DATA_HOME", "/.local/share");
    case FOLDER_SHARED_DATA:
      return "/var/lib";
    case FOLDER_SYSTEM:
      return "/usr";
    case FOLDER_LIBRARIES:
    case FOLDER_LIBRARIES_32:
      return "/usr/lib";
    case FOLDER_PROGRAMS:
    case FOLDER_SHARED_PROGRAMS:
      return "/opt";
    default:
      return "";
  }
}

template <class Character>
bool computerName(Character* name, uint32_t* size) {
  const uint32_t room = *size;
  *size = answerText(plat::HostName(), room, name);
  return *size < room || Fail(ERROR_NAME_TOO_LONG_FOR_BUFFER);
}

}  // namespace

// ---- The machine

MachineFacts GetMachineFacts() {
  MachineFacts facts = {};
  facts.pageSize = static_cast<uint32_t>(sysconf(_SC_PAGESIZE));
  facts.memory = static_cast<uint64_t>(sysconf(_SC_PHYS_PAGES)) * facts.pageSize;
  std::set<std::pair<int, int>> cores;
  cpu_set_t usable;  // the processors that this process may use
  if (sched_getaffinity(0, sizeof usable, &usable) == 0) {
    for (int i = 0; i < CPU_SETSIZE; i++) {
      if (!CPU_ISSET(i, &usable)) continue;
      facts.processors++;
      cores.insert(coreOf(i));
    }
  } else {  // the machine has more processors than a cpu_set_t can hold
    facts.processors = static_cast<uint32_t>(sysconf(_SC_NPROCESSORS_ONLN));
  }
  facts.cores = cores.empty() ? facts.processors : static_cast<uint32_t>(cores.size());
  return facts;
}

SystemVersion GetSystemVersion() { return {}; }

bool GetComputerNameA(char* name, uint32_t* size) { return computerName(name, size); }
bool GetComputerNameW(char16_t* name, uint32_t* size) { return computerName(name, size); }

std::string GetUserName() { return currentUser().name; }

uint32_t GetUserDefaultLangID() {
  for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
    const char* locale = plat::GetEnv(variable);
    if (!locale) continue;
    for (const auto& language : kLanguages) {
      if (isOf(locale, language.locale)) return language.id;
    }
    break;
  }
  return kEnglish;
}

std::string GetKnownFolder(int32_t folder) {
  const std::string path = folderOf(folder);
  return path.empty() ? "" : windowsName(path);
}

// ---- Debugging

bool IsDebuggerPresent() {
  std::ifstream status("/proc/self/status");
  for (std::string word; status >> word;) {
    int tracer = 0;
    if (word == "TracerPid:") return status >> tracer && tracer != 0;
  }
  return false;
}

// ---- Other machines' clocks

uint32_t NetRemoteTOD(const char16_t*, uint8_t**) { return ERROR_NOT_SUPPORTED; }
uint32_t NetApiBufferFree(void*) { return ERROR_NOT_SUPPORTED; }

}  // namespace win
