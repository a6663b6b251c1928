// Host names and addresses as texts, and the look-ups that other rooms ask for.
//
// Texts go into a caller's room as btk_copy_text has it (address.h). Functions in _alloc make one that btk_free_text
// frees, with its length; without a place for the text the length is what a room needs. A failure leaves an empty text,
// or null.
#pragma once

#include "toolkit/network/address.h"

btkAddressStatus btk_dup_text(std::string_view text, char** copy, size_t* length);
void btk_free_text(char** text);

// ---- Addresses: "10.1.2.3", "::1"

btkAddressStatus btk_addr_to_text(const win::SocketAddress& address, char* room, size_t size,
                                  size_t* length);
btkAddressStatus btk_addr_to_text_alloc(const win::SocketAddress& address, char** text,
                                        size_t* length);

// `found` becomes the family; it may be null.
btkAddressStatus btk_addr_loopback_text(int family, char* room, size_t size, size_t* length,
                                        int* found);
btkAddressStatus btk_addr_loopback_text_alloc(int family, char** text, size_t* length, int* found);

// A numeric text stays as it is, a name is looked up.
btkAddressStatus btk_host_numeric_text(const char* host, char* room, size_t size, size_t* length,
                                       int* found);
btkAddressStatus btk_host_numeric_text_alloc(const char* host, char** text, size_t* length,
                                             int* found);

// ---- Host and port: "server:81", "[::1]:80"; port 0 is left out

btkAddressStatus btk_addr_format_hostport(std::string_view host, int port, bool hasBrackets,
                                          char* room, size_t size, size_t* length);

btkAddressStatus btk_hostport_text(std::string_view host, int port, char* room, size_t size,
                                   size_t* length);  // without a look-up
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

btkAddressStatus btk_local_hostport(int port, char* room, size_t size,
                                    size_t* length);  // this machine's address
btkAddressStatus btk_local_hostport_alloc(int port, char** text, size_t* length);

// What the text of a host, its port and a path begins with: "server:81/index". The views lie in the text.
struct btkHostPort {
  std::string_view host;  // without brackets
  int port = 0;
  int family = 0;         // of a numeric host
  std::string_view rest;  // "/index"
};
btkAddressStatus btk_hostport_parse(std::string_view text, btkHostPort* parts);
btkAddressStatus btk_hostport_split(std::string_view text, char* host, size_t size, size_t* length,
                                    int* port, const char** end);
btkAddressStatus btk_hostport_split_alloc(std::string_view text, char** host, size_t* length,
                                          int* port, const char** end);

// ---- The same for strings. An empty one when it fails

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
// 1 for one of this machine's addresses, 0 for others, -1 when that can't be found out.
int32_t btk_addr_is_local(const win::SocketAddress& address);
// The address alone, in network order: 4 or 16 bytes, 0 when there is none, -1 for bad arguments.
int32_t btk_host_address_bytes(const char* host, uint8_t* bytes, size_t size);

// One record, which btk_free_hostent frees, with the name that `hints` ask for. 0, or the error of the look-up.
inline constexpr int BTK_NO_HOST_DATA = 11003;
int btk_gethostbyname(const char* host, const char* service, const win::AddressRecord* hints,
                      win::AddressRecord** result);
void btk_free_hostent(win::AddressRecord* record);
std::string btk_canonical_host(const char* host);  // "" when the network doesn't know it
int btk_getnameinfo(const win::SocketAddress& address, char* host, uint32_t hostSize, char* service,
                    uint32_t serviceSize, int flags);
