#include "toolkit/utilities/host.h"

#include <chrono>
#include <cstring>
#include <string>
#include <thread>

#include "platform/win/socket_numbers.h"
#include "toolkit/network/address.h"
#include "toolkit/runtime/table.h"

namespace {

// "" when the network doesn't know the host. An address stays as it is.
std::string canonicalName(const char* host) {
  if (btk_addr_is_numeric(host)) return host;
  win::AddressRecord hints = {};
  hints.flags = win::LOOKUP_CANONICAL_NAME;
  win::AddressRecord* found = nullptr;
  if (btk_getaddrinfo(host, nullptr, &hints, &found) != 0) return "";
  const std::string name = found && found->name ? found->name : "";
  btk_freeaddrinfo(found);
  return name;
}

}  // namespace

btkHostNameStatus btk_host_name_canonical(char* buffer, int32_t room) {
  char host[256];
  if (btk_gethostname(host, sizeof(host)) != 0) return BTK_HOST_NAME_UNKNOWN;
  const std::string name = canonicalName(host);
  if (name.empty()) return BTK_HOST_NAME_UNKNOWN;
  if (static_cast<int64_t>(name.size()) >= room) return BTK_HOST_NAME_TOO_LONG;
  memcpy(buffer, name.c_str(), name.size() + 1);
  return BTK_HOST_NAME_OK;
}

void btk_sleep_seconds(uint32_t seconds) {
  std::this_thread::sleep_for(std::chrono::seconds(seconds));
}

int btk_run_configured_command() { return -1; }
