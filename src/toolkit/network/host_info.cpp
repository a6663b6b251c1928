#include "toolkit/network/host_info.h"

#include <cstring>
#include <fstream>
#include <sstream>

#include "platform/plat/ascii.h"
#include "toolkit/core/machine.h"
#include "toolkit/network/address_text.h"
#include "toolkit/report/system_version.h"
#include "toolkit/runtime/system_calls.h"
#include "toolkit/services/environment.h"
#include "toolkit/services/network_check.h"
#include "toolkit/services/open_key.h"
#include "toolkit/time/calendar.h"

namespace {

using Servers = btkXArray<btkString>;

constexpr uint32_t kNameRoom = 256;
constexpr uint32_t kValueRoom = 1024;

btkOpenKey openKey(const btkString& path) {
  constexpr uint32_t kRead = 0x20019;
  return btkOpenKey::open(win::LOCAL_MACHINE, path, kRead);
}

void appendWords(const btkString& text, const char* separators, Servers* words) {
  const int count = text.WordCount(separators);
  for (int i = 0; i < count; i++) words->Append(text.GetWord(i, separators));
}

btkString withoutOuterDots(const btkString& domain) { return domain.GetWords(0, -1, "."); }

bool readSystemResolver(btkString* domain, Servers* servers) {
  std::ostringstream text;
  text << std::ifstream("/etc/resolv.conf").rdbuf();
  return btk_dns_read_resolver(text.str().c_str(), domain, servers);
}

// Determines the domain and the name servers, and returns true if both are known. Reads the
// settings of one network device after another, and completes them with the settings for all
// devices.
bool readDevices(const btkString& commonDomain, const Servers& commonServers, btkString* domain,
                 Servers* servers) {
  const btkString services = "SYSTEM\\CurrentControlSet\\Services\\Tcpip\\";
  const btkOpenKey linkage = openKey(services + "Linkage");
  char devices[kValueRoom + 2] = {};  // a list of zero-terminated names
  uint32_t size = kValueRoom;
  if (!linkage || !btk_reg_query_nonempty(linkage.get(), "Bind", devices, &size)) return false;
  for (const char* device = devices; *device; device += strlen(device) + 1) {
    const char* const slash = strrchr(device, '\\');
    const btkOpenKey key =
        openKey(services + "Parameters\\Interfaces\\" + (slash ? slash + 1 : device));
    if (!key) continue;
    *domain = "";
    *servers = {};
    btk_dns_read_params(key.get(), domain, servers);
    if (domain->IsEmpty() && servers->IsEmpty()) continue;
    if (domain->IsEmpty()) *domain = commonDomain;
    if (servers->IsEmpty()) *servers = commonServers;
    if (!domain->IsEmpty() && !servers->IsEmpty()) return true;
  }
  return false;
}

bool findIn(const btkFSEntry& folder, const char* name, btkString* path) {
  const btkFSEntry candidate = folder / btkFSEntry(name);
  if (!candidate.Exists()) return false;
  *path = candidate.MB();
  return true;
}

btkFSEntry joined(std::initializer_list<btkString> components) {
  btkFSEntry path;
  for (const btkString& component : components) {
    if (component.IsEmpty()) continue;
    path.Path().IsEmpty() ? static_cast<void>(path = btkFSEntry(component))
                          : static_cast<void>(path /= btkFSEntry(component));
  }
  return path;
}

btkString volumeLabel(char drive) {
  enum { REMOVABLE = 2, FIXED = 3, REMOTE = 4, COMPACT_DISC = 5 };
  const char root[] = {drive, ':', '\\', 0};
  char label[100] = "";
  switch (btk_GetDriveTypeA(root)) {
    case FIXED:
    case REMOTE:
      if (!GetVolumeInformation_AW(root, label, sizeof(label), nullptr, nullptr, 0)) label[0] = 0;
      return label[0] ? label : "no label";
    case REMOVABLE:
      return "removable";
    case COMPACT_DISC:
      return "cdrom";
    default:
      return "no label";
  }
}

int copyCut(const btkString& text, char* buffer, size_t size) {
  strncpy(buffer, text, size - 1);
  buffer[size - 1] = 0;
  return 1;
}

int copyAnswer(bool (*ask)(btkString*), char* buffer, size_t size) {
  btkString text;
  return buffer && size > 0 && ask(&text) ? copyCut(text, buffer, size) : 0;
}

}  // namespace

// ---- The machine

bool btk_machine_type(btkString* type) {
  *type = btk_current_machine_type().c_str();
  return true;
}

bool btk_os_type(btkString* type) {
  *type = ZEM_OS_TYPE;
  return true;
}

bool btk_computer_name(btkString* name) {
  char text[kNameRoom];
  if (!get_computer_name(text, sizeof(text))) return false;
  *name = text;
  return true;
}

bool btk_host_name(btkString* name) {
  const std::string host = btk_own_host();
  win::AddressRecord hints = {};
  hints.flags = win::LOOKUP_CANONICAL_NAME;
  win::AddressRecord* found = nullptr;
  if (host.empty() || btk_gethostbyname(host.c_str(), nullptr, &hints, &found) != 0) return false;
  *name = btkString(found->name ? found->name : host.c_str()).GetWord(0, ".");
  btk_free_hostent(found);
  return true;
}

btkHostNameStatus btk_host_name_canonical(char* buffer, int32_t room) {
  const std::string host = btk_own_host();
  const std::string name = host.empty() ? "" : btk_canonical_host(host.c_str());
  if (name.empty()) return BTK_HOST_NAME_UNKNOWN;
  if (static_cast<int64_t>(name.size()) >= room) return BTK_HOST_NAME_TOO_LONG;
  memcpy(buffer, name.c_str(), name.size() + 1);
  return BTK_HOST_NAME_OK;
}

bool btk_host_address(btkString* address) {
  const std::string host = btk_own_host();
  return !host.empty() && btkGetNumericHostText(address, host.c_str());
}

bool btk_user_name(btkString* name) {
  char text[kNameRoom];
  uint32_t size = sizeof(text);
  if (!GetUserName_AW(text, &size)) return false;
  *name = text;
  return true;
}

bool btk_domain_name(btkString* domain) {
  btkString found;
  Servers servers;
  btk_dns_config(&found, &servers);
  if (found.IsEmpty()) found = btkString(btk_own_host().c_str()).GetWords(1, -1, ".");
  if (found.IsEmpty()) return false;
  *domain = found;
  return true;
}

bool btk_host_info(btkHostInfo* info) {
  *info = {};
  btk_machine_type(&info->machineType);
  info->cores = btk_num_processor_cores();
  const bool hasName = btk_computer_name(&info->computerName);
  return btk_host_address(&info->address) && hasName;
}

int btk_os_version_class_of(uint32_t major, uint32_t minor, bool isServer) {
  constexpr int kUnknown = 3;
  if (major < 3) return 0;
  if (major < 5) return 1;
  if (major == 5) return minor < 3 ? static_cast<int>(minor) + 2 : kUnknown;
  if (major == 6 && minor > 3) return kUnknown;
  if (major == 6 && minor < 2) return isServer ? 7 : static_cast<int>(minor) + 5;
  if (major == 6) return isServer ? 10 : static_cast<int>(minor) + 6;
  return major == 10 && isServer ? 12 : 11;
}

bool btk_os_version_class(int* result) {
  constexpr uint8_t kServer = 3;
  btkSystemVersion<char> version = {};
  version.size = sizeof(version);
  if (!GetVersionEx_cached(&version)) return false;
  *result = btk_os_version_class_of(version.major, version.minor, version.product == kServer);
  return true;
}

// ---- Name servers

bool btk_reg_query_nonempty(win::RegistryKey key, const char* name, char* buffer, uint32_t* size) {
  return btk_RegQueryValueExA(key, name, nullptr, buffer, size) == 0 && *size > 0 && buffer[0];
}

bool btk_dns_read_params(win::RegistryKey key, btkString* domain, Servers* servers) {
  const auto read = [&](const char* name, const char* otherName) -> btkString {
    for (const char* each : {name, otherName}) {
      char text[kValueRoom];
      uint32_t size = sizeof(text);
      if (btk_reg_query_nonempty(key, each, text, &size)) return text;
    }
    return "";
  };
  const btkString list = read("NameServer", "DhcpNameServer");
  appendWords(list, ", ", servers);
  const btkString found = read("Domain", "DhcpDomain");
  if (found.IsEmpty()) return false;
  *domain = withoutOuterDots(found);
  return !list.IsEmpty();
}

bool btk_dns_read_resolver(const btkString& text, btkString* domain, Servers* servers) {
  const int count = text.WordCount("\r\n");
  for (int i = 0; i < count; i++) {
    const btkString line = text.GetWord(i, "\r\n");
    const btkString keyword = line.GetWord(0, " \t"), value = line.GetWord(1, " \t");
    if (keyword == "nameserver" && !value.IsEmpty()) servers->Append(value);
    if (keyword == "domain" || keyword == "search") *domain = withoutOuterDots(value);
  }
  return !domain->IsEmpty() && !servers->IsEmpty();
}

bool btk_dns_config(btkString* domain, Servers* servers) {
  *domain = "";
  *servers = {};
  btkString commonDomain;
  Servers commonServers;
  const btkOpenKey parameters = openKey("SYSTEM\\CurrentControlSet\\Services\\Tcpip\\Parameters");
  const bool isWhole = parameters
                           ? btk_dns_read_params(parameters.get(), &commonDomain, &commonServers)
                           : readSystemResolver(&commonDomain, &commonServers);
  if (!isWhole && readDevices(commonDomain, commonServers, domain, servers)) return true;
  if (domain->IsEmpty()) *domain = commonDomain;
  if (servers->IsEmpty()) *servers = commonServers;
  return isWhole;
}

// ---- Files

int btk_find_installed_file(const char* name, btkString* path) {
  btkString installation, machine, project, projects, tests;
  if (!btk_env_get("ZEM_DIRECTORY", &installation) || !btk_env_get("ZEM_MACHINE_TYPE", &machine)) {
    return 1;
  }
  const bool isFound =
      (btk_env_get("Z_CURR_PROJ", &project) && btk_env_get("Z_PROJECT_PATH", &projects) &&
       findIn(joined({projects, project, machine, "obj"}), name, path)) ||
      (btk_env_get("Z_REGRES_BIN", &tests) && findIn(btkFSEntry(tests), name, path)) ||
      findIn(joined({installation, machine, "obj"}), name, path);
  return isFound ? 0 : 1;
}

bool btk_fs_entry_url(const btkFSEntry& entry, btkString* url, bool hasSlash, unsigned port) {
  const std::string path = entry.MB();
  char* host = nullptr;
  if (!entry.IsAbsolute() || path.size() < 2 || path[1] != ':' ||
      btk_local_hostport_alloc(static_cast<int>(port), &host, nullptr) != btkAddressStatus::Done) {
    return false;
  }
  const char drive = plat::ToUpper(path[0]);
  btkString place = path.c_str() + 2;
  place.Substitute("\\", "/");
  url->Format("bnfs://%s/%c [%s]/%s%s", host, drive, volumeLabel(drive).c_str(), place.c_str(),
              hasSlash ? "/" : "");
  btk_free_text(&host);
  return true;
}

bool btk_split_net_path(const char* text, btkString* host, int* port, btkString* path) {
  if (!text || text[0] != '/') return false;
  if (text[1] != '/') {
    *path = text;  // first, because `text` may be the text of `host`
    *host = "localhost";
    *port = -1;
    return true;
  }
  char name[254];
  const char* rest = nullptr;
  int given = 0;
  if (btk_hostport_split(text + strspn(text, "/"), name, sizeof(name), nullptr, &given, &rest) !=
      btkAddressStatus::Done) {
    return false;
  }
  *path = *rest == '/' ? btkString(rest) : btkString("/") + rest;
  *host = name;
  *port = given == 0 ? -1 : given;
  return true;
}

bool btk_split_host_rest(const char* text, btkString* first, btkString* rest) {
  const btkString whole = text;
  const btkString end = whole.GetWords(1, -1, ":");
  if (end.IsEmpty()) return false;
  *first = whole.GetWord(0, ":");
  *rest = end;
  return true;
}

// ---- Results in a buffer of the caller

int btk_get_date(char* buffer, size_t size) {
  const auto now = [](btkString* text) {
    btkTime time;
    btk_time_format(btk_time_now(&time), text, "%Y/%m/%d  %H:%M:%S", false);
    return true;
  };
  return copyAnswer(now, buffer, size);
}

int btk_get_domain(char* buffer, size_t size) { return copyAnswer(btk_domain_name, buffer, size); }
int btk_get_host_name(char* buffer, size_t size) { return copyAnswer(btk_host_name, buffer, size); }
int btk_get_user_name(char* buffer, size_t size) { return copyAnswer(btk_user_name, buffer, size); }

int btk_get_full_host_name(char* buffer, size_t size) {
  if (size < 2 || !btk_get_host_name(buffer, size - 1)) return 0;
  const size_t length = strlen(buffer);
  buffer[length] = '.';
  buffer[length + 1] = 0;
  const size_t left = size - length - 1;
  return btk_get_domain(buffer + length + 1, left);
}

int btk_get_temp_dir(char* buffer, size_t size) {
  const auto folder = [](btkString* text) {
    btkFSEntry entry;
    if (!entry.SetToTempDirectory()) return false;
    *text = entry.MB();
    return true;
  };
  return copyAnswer(folder, buffer, size);
}

btkString btk_empty_text() { return ""; }
