// Host names and addresses as texts, and look-ups for other parts of the toolkit.
//
// Functions with a `room` write into the caller's buffer, as btk_copy_text does (address.h).
// Functions that end in _alloc allocate the text, which the caller frees with btk_free_text. If
// `text` is null, they only set `length` to the size of the buffer that the text needs. On failure
// the text is empty or null.
#pragma once

#include "toolkit/network/address.h"

btkAddressStatus btk_dup_text(std::string_view text, char** copy, size_t* length);
void btk_free_text(char** text);

// ---- Addresses: "10.1.2.3", "::1"

btkAddressStatus btk_addr_to_text(const win::SocketAddress& address, char* room, size_t size,
                                  size_t* length);
btkAddressStatus btk_addr_to_text_alloc(const win::SocketAddress& address, char** text,
                                        size_t* length);

// The two functions below write the address of this machine itself as text: "127.0.0.1" or "::1".
// The first one writes to the buffer `room` of `size` bytes, the second one allocates the text.
// `length` becomes the length of the text. `family` chooses between IPv4 and IPv6. If `found` isn't
// null, it becomes the family of that address.
btkAddressStatus btk_addr_loopback_text(int family, char* room, size_t size, size_t* length,
                                        int* found);
btkAddressStatus btk_addr_loopback_text_alloc(int family, char** text, size_t* length, int* found);

// The two functions below write the address of a host as text, such as "10.1.2.3". If `host` is a
// numeric address, it is copied; a name is looked up. The first function writes to the buffer
// `room` of `size` bytes, the second one allocates the text. `length` becomes the length of the
// text. If `found` isn't null, it becomes the family of the address, which tells IPv4 from IPv6.
btkAddressStatus btk_host_numeric_text(const char* host, char* room, size_t size, size_t* length,
                                       int* found);
btkAddressStatus btk_host_numeric_text_alloc(const char* host, char** text, size_t* length,
                                             int* found);

// ---- Host and port: "server:81", "[::1]:80"; port 0 is left out

btkAddressStatus btk_addr_format_hostport(std::string_view host, int port, bool hasBrackets,
                                          char* room, size_t size, size_t* length);

btkAddressStatus btk_hostport_text(std::string_view host, int port, char* room, size_t size,
                                   size_t* length);  // doesn't look the host up
btkAddressStatus btk_hostport_text_alloc(std::string_view host, int port, char** text,
                                         size_t* length);

btkAddressStatus btk_hostport_resolved(const char* host, int port, char* room, size_t size,
                                       size_t* length);
btkAddressStatus btk_hostport_resolved_alloc(const char* host, int port, char** text,
                                             size_t* length);

btkAddressStatus btk_addr_loopback_hostport(int family, int port, char* room, size_t size,
                                            size_t* length);
btkAddressStatus btk_addr_loopback_hostport_alloc(int family, int port, char** text,
                                                  size_t* length);

// The two functions below look up this machine's own name, and write the address that belongs to it
// together with `port`, such as "10.1.2.3:80".
btkAddressStatus btk_local_hostport(int port, char* room, size_t size, size_t* length);
btkAddressStatus btk_local_hostport_alloc(int port, char** text, size_t* length);

// The parts of a text such as "server:81/index". The views point into that text.
struct btkHostPort {
  std::string_view host;  // without brackets
  int port = 0;
  int family = 0;         // family of a numeric host; 0 for a name
  std::string_view rest;  // "/index"
};
btkAddressStatus btk_hostport_parse(std::string_view text, btkHostPort* parts);
btkAddressStatus btk_hostport_split(std::string_view text, char* host, size_t size, size_t* length,
                                    int* port, const char** end);
btkAddressStatus btk_hostport_split_alloc(std::string_view text, char** host, size_t* length,
                                          int* port, const char** end);

// ---- The same operations for strings. After a failure the returned string is empty

bool btkGetNumericHostText(btkString* text, const char* host);
btkString btkNumericHostText(const char* host);
btkString btkLoopbackAddressText(int family);
btkString btkPreferredLoopbackText(int* family);
bool btkAddressToName(btkString* text, const win::SocketAddress& address, int* port);
btkString btkAddressToText(const win::SocketAddress& address, int* port);

inline bool btkIsNumericAddress(const char* text) { return text && btk_addr_is_numeric(text); }
bool btkAddressFromNumeric(win::SocketAddress* address, int family, const char* text, int port);
bool btkResolveAddress(win::SocketAddress* address, int family, const char* host, int port);
bool btkLoopbackAddress(win::SocketAddress* address, int family, int port);
inline bool btkIsLoopbackAddress(const win::SocketAddress& address) {
  return btk_addr_is_loopback(address) == 1;
}
inline bool btkAddressEqual(const win::SocketAddress& a, const win::SocketAddress& b) {
  return btk_addr_compare(&a, &b) == 0;
}
inline bool btkSetAddressPort(win::SocketAddress* address, uint32_t port) {
  return btk_addr_set_port(address, port) >= 0;
}

// ---- Look-ups

btkAddressStatus btk_addr_from_numeric(win::SocketAddress* address, int family, const char* text,
                                       int port);
// Returns 1 if the address belongs to this machine, 0 if not, -1 if the machine's own addresses
// can't be found out.
int32_t btk_addr_is_local(const win::SocketAddress& address);
// Looks up a host and copies its address in network byte order. Returns the length of the address,
// 4 or 16, even if `size` is too small and nothing was copied; 0 if the host wasn't found, -1 for
// bad arguments.
int32_t btk_host_address_bytes(const char* host, uint8_t* bytes, size_t size);

// The error code that btk_gethostbyname returns if the host has only addresses of a kind that isn't
// allowed (btk_ipv6_mode).
inline constexpr int BTK_NO_HOST_DATA = 11003;

// Looks up a host like getaddrinfo, with the same `service` and `hints`. `result` becomes a single
// address, of the kind that is preferred (btk_ipv6_mode). The caller frees it with
// btk_free_hostent. Returns 0, or the error code of the look-up.
int btk_gethostbyname(const char* host, const char* service, const win::AddressRecord* hints,
                      win::AddressRecord** result);
void btk_free_hostent(win::AddressRecord* record);
std::string btk_canonical_host(const char* host);  // "" when the host wasn't found
int btk_getnameinfo(const win::SocketAddress& address, char* host, uint32_t hostSize, char* service,
                    uint32_t serviceSize, int flags);
