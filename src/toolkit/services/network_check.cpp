#include "toolkit/services/network_check.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>

#include "platform/plat/ascii.h"
#include "toolkit/report/console.h"
#include "toolkit/runtime/streams.h"
#include "toolkit/runtime/system_calls.h"
#include "toolkit/services/environment.h"

namespace {

constexpr int kStream = 1;

uint32_t faults = 0;

class Addresses {
 public:
  Addresses(const char* host, const char* service, int family, int flags) {
    win::AddressRecord hints = {};
    hints.flags = flags;
    hints.family = family;
    hints.type = kStream;
    error = btk_getaddrinfo(host, service, &hints, &first);
    if (error != 0) first = nullptr;
  }
  ~Addresses() {
    if (first) btk_freeaddrinfo(first);
  }
  Addresses(const Addresses&) = delete;

  int error;
  win::AddressRecord* first = nullptr;
};

class Connection {
 public:
  explicit Connection(const win::AddressRecord& address)
      : socket(btk_socket(address.family, address.type, address.protocol)) {}
  ~Connection() {
    if (socket != win::NO_SOCKET) btk_closesocket(socket);
  }
  Connection(const Connection&) = delete;

  const win::Socket socket;
};

void checkNames() {
  std::string host = btk_own_host();
  char computer[256];
  if (host.empty() || !get_computer_name(computer, sizeof(computer))) {
    faults |= NETWORK_NO_NAME;
    return;
  }
  // `host` and `computer` are both names of this machine. Each may include the domain, so compare
  // only the parts before the first dot.
  host.resize(std::min(host.find('.'), host.size()));
  computer[strcspn(computer, ".")] = 0;
  if (!plat::IsSameIgnoringCase(host, computer)) {
    faults |= NETWORK_NAMES_DIFFER;
  } else if (host.find_first_not_of("abcdefghijklmnopqrstuvwxyz"
                                    "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789-_") != host.npos) {
    faults |= NETWORK_BAD_NAME;
  }
}

bool checkAddress() {
  const std::string host = btk_own_host();
  if (host.empty()) return true;
  const Addresses found(host.c_str(), nullptr, win::FAMILY_ANY, 0);
  char text[1025] = "";
  if (found.first) {
    btk_getnameinfo_rtl(found.first->address, static_cast<int>(found.first->size), text,
                        sizeof(text), nullptr, 0, win::NAME_NUMERIC_HOST);
  }
  if (!found.first || strcmp(text, "0.0.0.0") == 0) faults |= NETWORK_NO_ADDRESS;
  return found.first;
}

bool resolved(const Addresses& addresses, const char* call) {
  if (addresses.first) return true;
  stderr_printf(btk_stderr(), "%s failed with error %d: %s\n", call, addresses.error,
                system_error_text(addresses.error));
  return false;
}

// Checks whether two sockets of this process can be connected; if they can't, adds
// NETWORK_NO_CONNECTION to the faults. Returns false if no address was found for the sockets.
bool checkConnection() {
  const Addresses own(nullptr, "0", win::FAMILY_ANY, win::LOOKUP_PASSIVE);
  if (!resolved(own, "getaddrinfo")) return false;

  const Connection listener(*own.first);
  win::SocketAddress address;
  int size = sizeof(address);
  if (listener.socket == win::NO_SOCKET ||
      btk_bind(listener.socket, own.first->address, static_cast<int>(own.first->size)) != 0 ||
      btk_getsockname(listener.socket, &address, &size) != 0 ||
      btk_listen(listener.socket, 1) != 0) {
    faults |= NETWORK_NO_CONNECTION;
    return true;
  }

  const int port = address.port >> 8 | (address.port & 0xFF) << 8;
  const Addresses loop(nullptr, std::to_string(port).c_str(), own.first->family, 0);
  if (!resolved(loop, "btk_get_nodeaddrinfo")) return false;
  const Connection client(*loop.first);
  if (client.socket == win::NO_SOCKET ||
      btk_connect(client.socket, loop.first->address, static_cast<int>(loop.first->size)) != 0) {
    faults |= NETWORK_NO_CONNECTION;
  }
  return true;
}

}  // namespace

int32_t network_check() {
  faults = 0;
  checkNames();
  if (btk_getenv("OLD_NETWORK_CHECKS") && !checkAddress()) return 0;
  return checkConnection() && faults == 0;
}

int32_t network_check_has(uint32_t bits) { return (faults & bits) == bits; }

int32_t network_check_note(uint32_t bits) {
  faults = bits ? faults | bits : 0;
  return bits != 0;
}

bool get_computer_name(char* name, uint32_t room) { return btk_GetComputerNameA(name, &room); }

const char* system_error_text(uint32_t error) {
  static char text[1024];
  snprintf(text, sizeof(text), "%s", win::ErrorText(error).c_str());
  return text;
}
