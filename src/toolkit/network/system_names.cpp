/*
 * Answers questions about the system, the user and hosts, and keeps most answers in static storage
 * to which it hands out pointers. The user's names sit in one User object whose buffers are
 * overwritten in place, while this machine's host names are computed at the first call. Looked-up
 * hosts are kept in a table inside zem_gethostbyname. The functions that give addresses go through
 * this table as well, so their calls also count as uses and can displace a host. Nothing here
 * takes a lock around the buffers or the table.
 */
#include "toolkit/network/system_names.h"

#include <array>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <string>

#include "platform/plat/ascii.h"
#include "platform/plat/lasting.h"
#include "platform/plat/text.h"
#include "platform/win/crt.h"
#include "toolkit/network/address.h"
#include "toolkit/report/run_mode.h"
#include "toolkit/runtime/table.h"
#include "toolkit/sandbox/controller.h"
#include "toolkit/services/environment.h"
#include "toolkit/strings/string.h"

namespace {

constexpr int32_t kTraceHosts = 3985241;  // a run mode
constexpr size_t kUserRoom = 32;

bool isSystem(uint32_t major, uint32_t minor) {
  const win::SystemVersion version = win::GetSystemVersion();
  return version.major > major || (version.major == major && version.minor >= minor);
}

// Takes the first processor's line and skips the colon and the space after it. If the file or the
// line is missing, the loop ends without a result.
std::string processorName() {
  std::ifstream facts("/proc/cpuinfo");
  for (std::string line; std::getline(facts, line);) {
    const size_t colon = line.find(": ");
    if (line.starts_with("model name") && colon != line.npos) return line.substr(colon + 2);
  }
  return "Unknown";
}

std::u16string userName() {
  std::string name = win::GetUserName();
  for (const char* variable : {"USER", "user", "USERNAME"}) {
    // The environment is asked only while the name is still empty, so the first variable with a
    // text wins and an empty one is passed over.
    const char* value = name.empty() ? btk_getenv(variable) : nullptr;
    if (value) name = value;
  }
  return plat::ToUtf16(name.empty() ? "nobody" : name);
}

// The user's name: as it is now, as it was before the last change, and in capitals. Each form has a
// buffer that is never freed, so that callers can go on using a pointer after the name was changed.
struct User {
  using Name = char16_t[kUserRoom];
  Name name = {}, before = {}, upper = {};

  User() { set(name, userName()); }
  // copy() returns how many units it copied, at most 31, and the zero goes right behind them. A
  // text of 40 units ends with the zero at index 31, an empty one with it at index 0.
  static void set(Name& to, const std::u16string& text) { to[text.copy(to, kUserRoom - 1)] = 0; }
};
User& userNames() {
  static User current;
  return current;
}

// ---- Hosts

struct KnownHost {
  std::string name;  // the name that was looked up
  win::AddressRecord* addresses = nullptr;
  uint64_t lastUse = 0;
};

// Returns whether `name` is a name of a host that was looked up before. A name without a domain,
// such as "www", matches the first part of the host's full name.
bool isNamed(const KnownHost& host, const std::string& name) {
  // An unused entry matches nothing, not even an empty name.
  if (!host.addresses) return false;
  const char* whole = host.addresses->name ? host.addresses->name : "";
  const size_t length = name.find('.') == name.npos ? strcspn(whole, ".") : strlen(whole);
  return host.name == name || plat::IsSameIgnoringCase({whole, length}, name);
}

}  // namespace

// ---- The system

bool btk_is_vista_or_later() { return isSystem(6, 0); }
bool btk_is_win7_or_later() { return isSystem(6, 1); }

// Gives 1507 for every version from 10.0 on. The 0 for older systems makes
// btk_platform_description show the build number instead.
uint32_t btk_windows_release_id() {
  constexpr uint32_t kFirstRelease = 1507;
  return isSystem(10, 0) ? kFirstRelease : 0;
}

// Both numbers must match a row exactly, so 10.1 is "Unknown". Desktop and server systems share
// version numbers; the server flag chooses the column.
const char* btk_windows_name(const win::SystemVersion& version) {
  constexpr struct {
    uint32_t major, minor;
    const char *name, *server;
  } kNames[] = {
      {10, 0, "Windows 10", "Windows Server 2016"},
      {6, 3, "Windows 8.1", "Windows Server 2012 R2"},
      {6, 2, "Windows 8", "Windows Server 2012"},
      {6, 1, "Windows 7", "Windows Server 2008 R2"},
      {6, 0, "Windows Vista", "Windows Server 2008"},
      {5, 2, "Windows XP", "Windows Server 2003"},
      {5, 1, "Windows XP", "Windows XP"},
      {5, 0, "Windows 2000", "Windows 2000"},
  };
  for (const auto& row : kNames) {
    if (row.major == version.major && row.minor == version.minor) {
      return version.server ? row.server : row.name;
    }
  }
  return "Unknown";
}

const btkPlatformDescription* btk_platform_description() {
  // Filled at the first call, so the returned pointer stays the same. Texts too long for their
  // field are cut by snprintf.
  static const btkPlatformDescription description = [] {
    const win::SystemVersion version = win::GetSystemVersion();
    btkPlatformDescription texts = {};
    snprintf(texts.name, sizeof(texts.name), "%s", btk_windows_name(version));
    snprintf(texts.version, sizeof(texts.version), "%u.%u", version.major, version.minor);
    const uint32_t release = btk_windows_release_id();
    // Without a release, only the low 16 bits of the build count: 0x01011DB1 gives 0x1DB1, which
    // is 7601.
    snprintf(texts.build, sizeof(texts.build), "%u", release ? release : version.build & 0xFFFF);
    snprintf(texts.processor, sizeof(texts.processor), "%s", processorName().c_str());
    return texts;
  }();
  return &description;
}

int32_t btk_putenv_string(const char* assignment) { return btk_putenv(assignment); }

// ---- The user's name

const char16_t* btk_user_name() { return userNames().name; }

const char16_t* btk_user_name_upper() {
  // Computed at each call, so a pointer from an earlier call shows the old capitals until this
  // function is called again after a change.
  User::set(userNames().upper, btkWString(btk_user_name()).ToUpperCopy().c_str());
  return userNames().upper;
}

const char16_t* btk_set_user_name(const char16_t* name) {
  // Make a copy first, since `name` may be one of the buffers that are changed here.
  const std::u16string given = name ? name : u"";
  // This overwrites the text that the last call returned. If that pointer is passed back to undo a
  // change, the copy above still has the old name, and the two names swap. With null, the result
  // is the present name.
  User::set(userNames().before, userNames().name);
  if (name) User::set(userNames().name, given);
  return userNames().before;
}

void btk_login_name(char* name, size_t room) {
  const std::string login = win::GetUserName();
  // A name that doesn't fit together with its zero becomes "" and isn't cut: 8 characters need a
  // room of 9. The name set by btk_set_user_name plays no part here.
  snprintf(name, room, "%s", login.size() < room ? login.c_str() : "");
}

// ---- Hosts

const char16_t* btk_host_name() {
  static plat::Lasting<std::u16string> name([] {
    const btkSbNested nested;  // prevents recording: which thread gets here first is random
    return plat::ToUtf16(btk_own_host()).substr(0, 63);
  });
  return name->c_str();
}

const char16_t* btk_display_host() {
  static plat::Lasting<std::u16string> host([]() -> std::u16string {
    const char* display = btk_getenv("DISPLAY");
    // "alpha:0.0" gives "alpha". ":0" gives an empty name, and that, "unix" or a missing variable
    // stands for this machine.
    const std::string name(display ? display : "", display ? strcspn(display, ":") : 0);
    return name.empty() || name == "unix" ? btk_host_name() : plat::ToUtf16(name);
  });
  return host->c_str();
}

const win::AddressRecord* zem_gethostbyname(const char* host) {
  static plat::Lasting<std::array<KnownHost, 30>> known;
  static uint64_t uses = 0;
  const bool isTraced = get_run_mode() == kTraceHosts;
  // Lower case makes "LOCALHOST" and "localhost" share an entry.
  const std::string name = btkString(host).ToLowerCopy().c_str();
  if (isTraced) printf("zem_gethostbyname( %s ): ", name.c_str());

  // Finds the least recently used entry while searching for the name. Unused entries have lastUse
  // 0, and `uses` is raised before it is stored, so free places are taken before any host is
  // displaced.
  KnownHost* oldest = &known->front();
  for (KnownHost& entry : *known) {
    if (isNamed(entry, name)) {
      if (isTraced) printf("cache HIT\n");
      entry.lastUse = ++uses;
      return entry.addresses;
    }
    if (entry.lastUse < oldest->lastUse) oldest = &entry;
  }
  if (isTraced) printf("cache MISS\n");
  win::AddressRecord hints = {};
  hints.flags = win::LOOKUP_CANONICAL_NAME;
  win::AddressRecord* found = nullptr;
  // A failed lookup returns before the table is changed. It displaces no host and isn't
  // remembered, so the next call asks again.
  if (win::getaddrinfo(name.c_str(), nullptr, &hints, &found) != 0) return nullptr;
  // From here on, pointers that callers got for the displaced host are invalid.
  if (oldest->addresses) win::freeaddrinfo(oldest->addresses);
  *oldest = {name, found, ++uses};
  return found;
}

int32_t btk_host_address(const char* host, btkAddressBytes& address) {
  const win::AddressRecord* found = zem_gethostbyname(host);
  if (!found) return 0;
  const bool isLong = found->family == win::FAMILY_IPV6;
  const int32_t count = isLong ? 16 : 4;
  // Only the first address in the list is used. In an IPv6 socket address, four bytes of flow
  // information stand between the port and the address; in IPv4 the address follows the port
  // directly.
  memcpy(address, found->address->rest + (isLong ? 4 : 0), static_cast<size_t>(count));
  return count;
}

int32_t btk_own_address(btkAddressBytes& address) {
  return btk_host_address(btk_own_host().c_str(), address);
}

void btk_own_address_text(char* text, size_t room) {
  const win::AddressRecord* found = zem_gethostbyname(btk_own_host().c_str());
  // An address that doesn't fit with its zero gives "", since a cut one could pass for another
  // address.
  const std::string address = found ? btk_addr_text(*found->address) : "";
  snprintf(text, room, "%s", address.size() < room ? address.c_str() : "");
}

void btk_make_sockaddr(const uint8_t* address, int32_t count, win::SocketAddress* result) {
  *result = {};
  // With any other count, such as the 0 that btk_host_address returns for an unknown host, the
  // result stays all zero. The port is 0 in every case.
  if (count != 4 && count != 16) return;
  const bool isLong = count == 16;
  result->family = static_cast<uint16_t>(isLong ? win::FAMILY_IPV6 : win::FAMILY_IPV4);
  memcpy(result->rest + (isLong ? 4 : 0), address, static_cast<size_t>(count));
}
