#include "toolkit/network/address_text.h"

#include <charconv>
#include <cstring>

#include "toolkit/memory/alloc.h"
#include "toolkit/runtime/table.h"
#include "toolkit/services/environment.h"

using win::SocketAddress;
using Status = btkAddressStatus;

namespace {

struct Result {
  Status status = Status::Done;
  std::string text;

  Status copy(char* room, size_t size, size_t* length) const {
    if (status == Status::Done) return btk_copy_text(text, room, size, length);
    if (room && size > 0) room[0] = 0;
    if (length) *length = 0;
    return status;
  }
  Status allocate(char** copy, size_t* length) const {
    if (status == Status::Done) return btk_dup_text(text, copy, length);
    if (copy) *copy = nullptr;
    if (length) *length = 0;
    return status;
  }
};

Result numericText(const SocketAddress& address) {
  if (btk_addr_size(address.family) == 0) return {Status::BadArgument, ""};
  const std::string text = btk_addr_text(address);
  return {text.empty() ? Status::NotFound : Status::Done, text};
}

Result loopbackText(int family, int* found) {
  SocketAddress address = {};
  const Status status = btk_addr_loopback(&address, family, 0);
  if (found) *found = address.family;
  return status == Status::Done ? numericText(address) : Result{status, ""};
}

Result numericHost(const char* host, int* found) {
  if (found) *found = 0;
  if (!host) return {Status::BadArgument, ""};
  if (btk_addr_is_numeric(host, found)) return {Status::Done, host};
  SocketAddress address;
  const Status status = btk_addr_resolve(&address, win::FAMILY_ANY, host, 0);
  if (status != Status::Done) return {status, ""};
  if (found) *found = address.family;
  return numericText(address);
}

Result withPort(const Result& host, int port) {
  if (port < 0 || port > 65535) return {Status::BadArgument, ""};
  return host.status == Status::Done ? Result{Status::Done, btk_hostport(host.text, port)} : host;
}

Result localHost() {
  const std::string name = btk_own_host();
  return name.empty() ? Result{Status::NotFound, ""} : numericHost(name.c_str(), nullptr);
}

Result hostOf(std::string_view text, int* port, const char** end) {
  btkHostPort parts;
  const Status status = btk_hostport_parse(text, &parts);
  if (port) *port = parts.port;
  if (end) *end = text.data() + (text.size() - parts.rest.size());
  return {status, std::string(parts.host)};
}

}  // namespace

Status btk_dup_text(std::string_view text, char** copy, size_t* length) {
  if (!copy) return btk_copy_text(text, nullptr, 0, length);
  if (length) *length = 0;
  *copy = static_cast<char*>(btk_malloc(text.size() + 1));
  if (!*copy) return Status::NoMemory;
  return btk_copy_text(text, *copy, text.size() + 1, length);
}

void btk_free_text(char** text) {
  if (!text) return;
  btk_free(*text);
  *text = nullptr;
}

// ---- Addresses

Status btk_addr_to_text(const SocketAddress& address, char* room, size_t size, size_t* length) {
  return numericText(address).copy(room, size, length);
}

Status btk_addr_to_text_alloc(const SocketAddress& address, char** text, size_t* length) {
  return numericText(address).allocate(text, length);
}

Status btk_addr_loopback_text(int family, char* room, size_t size, size_t* length, int* found) {
  return loopbackText(family, found).copy(room, size, length);
}

Status btk_addr_loopback_text_alloc(int family, char** text, size_t* length, int* found) {
  return loopbackText(family, found).allocate(text, length);
}

Status btk_host_numeric_text(const char* host, char* room, size_t size, size_t* length,
                             int* found) {
  return numericHost(host, found).copy(room, size, length);
}

Status btk_host_numeric_text_alloc(const char* host, char** text, size_t* length, int* found) {
  return numericHost(host, found).allocate(text, length);
}

// ---- Host and port

Status btk_addr_format_hostport(std::string_view host, int port, bool hasBrackets, char* room,
                                size_t size, size_t* length) {
  std::string text(host);
  if (hasBrackets) text = "[" + text + "]";
  if (port != 0) text += ":" + std::to_string(port);
  return btk_copy_text(text, room, size, length);
}

Status btk_hostport_text(std::string_view host, int port, char* room, size_t size, size_t* length) {
  return withPort({Status::Done, std::string(host)}, port).copy(room, size, length);
}

Status btk_hostport_text_alloc(std::string_view host, int port, char** text, size_t* length) {
  return withPort({Status::Done, std::string(host)}, port).allocate(text, length);
}

Status btk_hostport_resolved(const char* host, int port, char* room, size_t size, size_t* length) {
  return withPort(numericHost(host, nullptr), port).copy(room, size, length);
}

Status btk_hostport_resolved_alloc(const char* host, int port, char** text, size_t* length) {
  return withPort(numericHost(host, nullptr), port).allocate(text, length);
}

Status btk_addr_loopback_hostport(int family, int port, char* room, size_t size, size_t* length) {
  return withPort(loopbackText(family, nullptr), port).copy(room, size, length);
}

Status btk_addr_loopback_hostport_alloc(int family, int port, char** text, size_t* length) {
  return withPort(loopbackText(family, nullptr), port).allocate(text, length);
}

Status btk_local_hostport(int port, char* room, size_t size, size_t* length) {
  return withPort(localHost(), port).copy(room, size, length);
}

Status btk_local_hostport_alloc(int port, char** text, size_t* length) {
  return withPort(localHost(), port).allocate(text, length);
}

Status btk_hostport_parse(std::string_view text, btkHostPort* parts) {
  *parts = {};
  parts->rest = text;
  const std::string_view whole = text.substr(0, text.find('/'));
  btkParsedAddress parsed;
  if ((btk_addrrec_parse(whole, &parsed) == Status::Done && parsed.length == whole.size()) ||
      (btk_addr_parse(whole, btkAddressForm::Any, false, &parsed) == Status::Done &&
       parsed.length == whole.size())) {
    *parts = {parsed.text, btk_addr_get_port(parsed.address), parsed.address.family,
              text.substr(whole.size())};
    return Status::Done;
  }
  const size_t colon = whole.find(':');
  if (colon != whole.npos) {
    const char* const end = whole.data() + whole.size();
    uint32_t port = 0;
    const auto read = std::from_chars(whole.data() + colon + 1, end, port);
    if (read.ec != std::errc() || read.ptr != end || port > 65535) return Status::Malformed;
    parts->port = static_cast<int>(port);
  }
  parts->host = whole.substr(0, colon);
  parts->rest = text.substr(whole.size());
  return Status::Done;
}

Status btk_hostport_split(std::string_view text, char* host, size_t size, size_t* length, int* port,
                          const char** end) {
  return hostOf(text, port, end).copy(host, size, length);
}

Status btk_hostport_split_alloc(std::string_view text, char** host, size_t* length, int* port,
                                const char** end) {
  return hostOf(text, port, end).allocate(host, length);
}

// ---- Strings

bool btkGetNumericHostText(btkString* text, const char* host) {
  const Result result = numericHost(host, nullptr);
  if (result.status == Status::Done) *text = result.text.c_str();
  return result.status == Status::Done;
}

btkString btkNumericHostText(const char* host) { return numericHost(host, nullptr).text.c_str(); }
btkString btkLoopbackAddressText(int family) { return loopbackText(family, nullptr).text.c_str(); }
btkString btkPreferredLoopbackText(int* family) {
  return loopbackText(win::FAMILY_ANY, family).text.c_str();
}

bool btkAddressToName(btkString* text, const SocketAddress& address, int* port) {
  if (btk_addr_to_name(address, text) != Status::Done) return false;
  if (port) *port = btk_addr_get_port(address);
  return true;
}

btkString btkAddressToText(const SocketAddress& address, int* port) {
  const Result result = numericText(address);
  if (port && result.status == Status::Done) *port = btk_addr_get_port(address);
  return result.text.c_str();
}

bool btkAddressFromNumeric(SocketAddress* address, int family, const char* text, int port) {
  return btk_addr_from_numeric(address, family, text, port) == Status::Done;
}

bool btkResolveAddress(SocketAddress* address, int family, const char* host, int port) {
  return btk_addr_resolve(address, family, host, port) == Status::Done;
}

bool btkLoopbackAddress(SocketAddress* address, int family, int port) {
  return btk_addr_loopback(address, family, port) == Status::Done;
}

// ---- Look-ups

Status btk_addr_from_numeric(SocketAddress* address, int family, const char* text, int port) {
  if (!address || !text) return Status::BadArgument;
  return btk_addr_is_numeric(text) ? btk_addr_resolve(address, family, text, port)
                                   : Status::NotFound;
}

int32_t btk_addr_is_local(const SocketAddress& address) {
  const int32_t isLoopback = btk_addr_is_loopback(address);
  if (isLoopback != 0) return isLoopback;
  const std::string name = btk_own_host();
  win::AddressRecord* found = nullptr;
  if (name.empty() || btk_getaddrinfo(name.c_str(), nullptr, nullptr, &found)) return -1;
  bool isLocal = false;
  for (const win::AddressRecord* entry = found; entry; entry = entry->next) {
    isLocal = isLocal || btk_addr_compare(entry->address, &address) == 0;
  }
  btk_freeaddrinfo(found);
  return isLocal;
}

int32_t btk_host_address_bytes(const char* host, uint8_t* bytes, size_t size) {
  if (!host || (!bytes && size > 0)) return -1;
  if (size > 0) memset(bytes, 0, size);
  SocketAddress address;
  if (btk_addr_resolve(&address, win::FAMILY_ANY, host, 0) != Status::Done) return 0;
  const bool isIPv6 = address.family == win::FAMILY_IPV6;
  const size_t length = isIPv6 ? 16 : 4;
  if (length <= size) memcpy(bytes, address.rest + (isIPv6 ? 4 : 0), length);
  return static_cast<int32_t>(length);
}

int btk_gethostbyname(const char* host, const char* service, const win::AddressRecord* hints,
                      win::AddressRecord** result) {
  *result = nullptr;
  win::AddressRecord* found = nullptr;
  const int error = btk_getaddrinfo(host, service, hints, &found);
  if (error != 0) return error;
  int status = BTK_NO_HOST_DATA;
  if (const win::AddressRecord* chosen = btk_addr_choose(found)) {
    auto* const record = static_cast<win::AddressRecord*>(btk_malloc(sizeof(win::AddressRecord)));
    *record = *chosen;
    record->next = nullptr;
    record->address = static_cast<SocketAddress*>(btk_malloc(sizeof(SocketAddress)));
    *record->address = *chosen->address;
    record->name = nullptr;
    if (found->name && *found->name) btk_dup_text(found->name, &record->name, nullptr);
    *result = record;
    status = 0;
  }
  btk_freeaddrinfo(found);
  return status;
}

void btk_free_hostent(win::AddressRecord* record) {
  if (!record) return;
  btk_free(record->address);
  btk_free(record->name);
  btk_free(record);
}

std::string btk_canonical_host(const char* host) {
  win::AddressRecord hints = {};
  hints.flags = win::LOOKUP_CANONICAL_NAME;
  win::AddressRecord* found = nullptr;
  if (btk_gethostbyname(host, nullptr, &hints, &found) != 0) return "";
  const std::string name = found->name ? found->name : "";
  btk_free_hostent(found);
  return name;
}

int btk_getnameinfo(const SocketAddress& address, char* host, uint32_t hostSize, char* service,
                    uint32_t serviceSize, int flags) {
  const int size = address.family == win::FAMILY_IPV4 ? 16 : 28;
  return btk_getnameinfo_rtl(&address, size, host, hostSize, service, serviceSize, flags);
}
